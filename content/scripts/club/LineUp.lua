-- The line-up: who plays in which position.
local LineUp = {}

LineUp.FormationNames = { "4-3-3", "4-4-2", "4-2-3-1", "3-5-2" }

function LineUp.Slots(form)
    return Formations[form or Club.now.eleven.form]
end

-- A player's value in a position, for comparisons.
local function ValueIn(player, role)
    return Player.Strength(player) * Player.Fit(player, role) / 100
end

-- Returns the strongest line-up from a list of players, in the order of the formation's slots. It is shorter if there are too few
-- players.
function LineUp.Choose(players, slots)
    local free, worth, count = {}, {}, math.min(#slots, #players)
    for i, player in ipairs(players) do
        free[i], worth[player] = player, {}
        for place = 1, #slots do worth[player][place] = ValueIn(player, slots[place].role) end
    end
    table.sort(free, function(a, b) return a.id < b.id end)
    for place = 1, count do
        local best = place
        for i = place + 1, #free do
            if worth[free[i]][place] > worth[free[best]][place] then best = i end
        end
        free[place], free[best] = free[best], free[place]
    end
    -- Then swaps any two players, on the pitch or with the bench, as long as this improves the total.
    local better = true
    while better do
        better = false
        for i = 1, count do
            for k = i + 1, #free do
                local a, b = free[i], free[k]
                local gain = worth[b][i] - worth[a][i]
                if k <= count then gain = gain + worth[a][k] - worth[b][k] end
                if gain > 0.001 then free[i], free[k], better = b, a, true end
            end
        end
    end
    for i = #free, count + 1, -1 do free[i] = nil end
    return free
end

local function IDs(players)
    local ids = {}
    for i, player in ipairs(players) do ids[i] = player.id end
    return ids
end

-- The players available for the next match. A ban is postponed if there would otherwise be no goalkeeper, or one would have to
-- play outfield.
function LineUp.Available(league)
    local ready, banned, keepers, outfielders = {}, {}, 0, 10
    local function Add(player)
        table.insert(ready, player)
        if player.role == 1 then keepers = keepers + 1 end
    end
    for _, player in ipairs(Club.now.men) do
        if league and player.out > 0 then table.insert(banned, player) else Add(player) end
    end
    for _, player in ipairs(banned) do
        local missing = player.role == 1 and keepers == 0 or player.role ~= 1 and #ready - keepers < outfielders
        if missing then Add(player) end
    end
    return ready
end

function LineUp.PickStrongest(form)
    local eleven = Club.now.eleven
    eleven.form = form or eleven.form
    eleven.men = IDs(LineUp.Choose(LineUp.Available(true), LineUp.Slots()))
    LineUp.AssignTakers()
end

-- Changes the formation and keeps the players, each where he fits best.
function LineUp.ChangeFormation(form)
    local eleven = Club.now.eleven
    eleven.form = form
    eleven.men = IDs(LineUp.Choose(LineUp.Players(), LineUp.Slots()))
end

-- The eleven, by slot.
function LineUp.Players()
    local players = {}
    for place, id in ipairs(Club.now.eleven.men) do players[place] = Club.Player(id) end
    return players
end

function LineUp.SlotOf(id)
    for place, other in ipairs(Club.now.eleven.men) do
        if other == id then return place end
    end
end

function LineUp.Bench()
    local bench = {}
    for _, player in ipairs(Club.now.men) do
        if not LineUp.SlotOf(player.id) then table.insert(bench, player) end
    end
    table.sort(bench, function(a, b) return a.no < b.no end)
    return bench
end

-- Swaps two players on the pitch, or one with a substitute. Returns false and the reason if that is not possible.
function LineUp.Swap(first, second)
    local players, a, b = Club.now.eleven.men, LineUp.SlotOf(first), LineUp.SlotOf(second)
    if not a and not b or first == second then return false, "SwapBench" end
    local coming = not a and first or not b and second
    if coming and Club.Player(coming).out > 0 then return false, "SwapBanned" end
    local function Belongs(id, place) return not place or (place == 1) == (Club.Player(id).role == 1) end
    if not Belongs(first, b) or not Belongs(second, a) then return false, "SwapKeeper" end
    if a then players[a] = second end
    if b then players[b] = first end
    LineUp.AssignTakers()
    return true
end

-- Gives players their positions back after a ban, and the captain's armband to its owner.
local function ReturnFromBan()
    for _, player in ipairs(Club.now.men) do
        if player.instead and player.out == 0 then
            local back = not LineUp.SlotOf(player.id) and LineUp.SlotOf(player.instead) and LineUp.Swap(player.id, player.instead)
            if back and player.led then Club.now.eleven.captain = player.id end
            player.instead, player.led = nil, nil
        end
    end
end

-- Replaces players who have left or must not play. Returns whether anybody was replaced.
function LineUp.ReplaceUnavailable(league)
    ReturnFromBan()
    local eleven, ready, on, missing = Club.now.eleven, {}, {}, {}
    for _, player in ipairs(LineUp.Available(league)) do ready[player.id] = player end
    for place = 1, #LineUp.Slots() do
        local id = eleven.men[place]
        if id and ready[id] and not on[id] then on[id] = true
        else table.insert(missing, place) end
    end
    for _, place in ipairs(missing) do
        local best, role = nil, LineUp.Slots()[place].role
        for id, player in pairs(ready) do
            if not on[id] then
                local more = best and ValueIn(player, role) - ValueIn(best, role) or 1
                if more > 0 or more == 0 and id < best.id then best = player end
            end
        end
        local absent = Club.Player(eleven.men[place] or 0)
        if best and absent and absent.out > 0 then absent.instead, absent.led = best.id, eleven.captain == absent.id end
        eleven.men[place] = best and best.id
        if best then on[best.id] = true end
    end
    LineUp.AssignTakers()
    return #missing > 0
end

-- The id of the player for whom `worth` returns the highest value. If others only equal `best`, he is preferred.
function LineUp.FindBest(players, best, worth)
    for _, player in ipairs(players) do
        if worth(player) > worth(best) then best = player end
    end
    return best and best.id
end

-- Replaces the captain and the takers of set pieces by the best players for the task, unless they are on the pitch.
function LineUp.AssignTakers()
    local eleven, players = Club.now.eleven, LineUp.Players()
    for task, worth in pairs(Player.TaskValues) do
        if not LineUp.SlotOf(eleven[task]) then eleven[task] = LineUp.FindBest(players, players[1], worth) end
    end
end

function LineUp.Strength() return Player.MeanStrength(LineUp.Players()) end

-- The average value of the eleven in a formation, each where he fits best.
function LineUp.FormationValue(form)
    local slots, sum = LineUp.Slots(form), 0
    for place, player in ipairs(LineUp.Choose(LineUp.Players(), slots)) do sum = sum + ValueIn(player, slots[place].role) end
    return sum / #slots
end

-- The player whose position a new one would take, chosen so that the team improves most. Also returns the gain, and the value of
-- the player replaced.
function LineUp.ReplacedBy(player)
    local best, most, worth
    for place, one in ipairs(LineUp.Players()) do
        local role = LineUp.Slots()[place].role
        local now = ValueIn(one, role)
        local gain = ValueIn(player, role) - now
        if not best or gain > most then best, most, worth = one, gain, math.floor(now) end
    end
    return best, most, worth
end

return LineUp
