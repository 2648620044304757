-- Random numbers that are the same on every machine: the same seed leads to the same seasons and players.
local Random = {}
Random.__index = Random

local limit = 2147483647

-- Creates a generator. The seed consists of any whole numbers, such as a season's seed, a round, a player's id.
function Random.New(...)
    local state = 1
    for _, number in ipairs { ... } do state = (state * 31 + number % limit + 7) % (limit - 1) + 1 end
    local random = setmetatable({ state = state }, Random)
    -- Similar seeds begin with similar numbers, which are skipped.
    for _ = 1, 4 do random:Fraction() end
    return random
end

-- Returns a fraction from 0 up to, but not including, 1.
function Random:Fraction()
    self.state = self.state * 16807 % limit
    return self.state / limit
end

function Random:Integer(from, to)
    return from + math.floor(self:Fraction() * (to - from + 1))
end

function Random:Choose(list)
    return list[self:Integer(1, #list)]
end

-- Returns a number that is mostly near the middle, and never further from it than three times `spread`.
function Random:Near(middle, spread)
    return middle + (self:Fraction() + self:Fraction() + self:Fraction() - 1.5) * 2 * spread
end

function Random:Shuffle(list)
    for i = #list, 2, -1 do
        local other = self:Integer(1, i)
        list[i], list[other] = list[other], list[i]
    end
    return list
end

-- A seed for the next season.
function Random:NextSeed()
    self:Fraction()
    return self.state
end

return Random
