-- Random numbers that are the same on every machine: the same seed leads to the same seasons and players.
local Draw = {}
Draw.__index = Draw

local limit = 2147483647

-- The seed: any whole numbers, such as a season's seed, a round, a player's id.
function Draw.New(...)
    local state = 1
    for _, number in ipairs { ... } do state = (state * 31 + number % limit + 7) % (limit - 1) + 1 end
    local draw = setmetatable({ state = state }, Draw)
    -- Similar seeds begin with similar numbers, which are skipped.
    for _ = 1, 4 do draw:Part() end
    return draw
end

-- From 0 up to, but not including, 1.
function Draw:Part()
    self.state = self.state * 16807 % limit
    return self.state / limit
end

function Draw:Whole(from, to)
    return from + math.floor(self:Part() * (to - from + 1))
end

function Draw:One(list)
    return list[self:Whole(1, #list)]
end

-- Mostly near the middle, and never further from it than three times the spread.
function Draw:Near(middle, spread)
    return middle + (self:Part() + self:Part() + self:Part() - 1.5) * 2 * spread
end

function Draw:Mix(list)
    for i = #list, 2, -1 do
        local other = self:Whole(1, i)
        list[i], list[other] = list[other], list[i]
    end
    return list
end

-- A seed for the next season.
function Draw:Seed()
    self:Part()
    return self.state
end

return Draw
