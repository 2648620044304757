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

-- The roles of the slots that are used in small-sided matches.
local smallSidedRoles = { [1] = 1, [3] = 2, [6] = 5, [8] = 9, [9] = 12 }

-- For small-sided matches: only these slots play. The best of the eleven for each of them take it, and the others watch.
function LineUp.MakeSmallSided(side, places)
    local players, slots, roles = { unpack(side.men) }, { unpack(side.slots) }, {}
    for i, place in ipairs(places) do roles[i] = { role = smallSidedRoles[place] } end
    for i, player in ipairs(LineUp.Choose(players, roles)) do
        local to, from = places[i]
        for place, other in ipairs(players) do
            if other == player then from = place end
        end
        players[to], players[from], slots[to], slots[from] = players[from], players[to], slots[from], slots[to]
    end
    -- The captain must be one of those who play.
    local captain = side.captain
    side.men, side.slots, side.captain = players, slots, players[places[#places]].id
    for _, place in ipairs(places) do
        if players[place].id == captain then side.captain = captain end
    end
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

-- After his ban, a player takes his position back from his replacement, and the captain's armband if it was his.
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

-- The id of the player with the highest value; `best` if several are equal.
local function Best(players, best, worth)
    for _, player in ipairs(players) do
        if worth(player) > worth(best) then best = player end
    end
    return best and best.id
end

-- The captain and the takers of set pieces are always on the pitch.
function LineUp.AssignTakers()
    local eleven, players = Club.now.eleven, LineUp.Players()
    for task, worth in pairs(Player.TaskValues) do
        if not LineUp.SlotOf(eleven[task]) then eleven[task] = Best(players, players[1], worth) end
    end
end

function LineUp.Strength()
    local sum, players = 0, LineUp.Players()
    for _, player in ipairs(players) do sum = sum + Player.Strength(player) end
    return #players == 0 and 0 or sum / #players
end

-- The average value of the eleven in a formation, each where he fits best.
function LineUp.FormationValue(form)
    local slots, sum = LineUp.Slots(form), 0
    for place, player in ipairs(LineUp.Choose(LineUp.Players(), slots)) do sum = sum + ValueIn(player, slots[place].role) end
    return sum / #slots
end

-- The player whom a new one would replace, which is where he improves the team most. Also returns the gain, and the value of the
-- player replaced.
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

-- How well the eleven have practised a move with its own coach.
function LineUp.Practised(move)
    return CoachMoves.Practised(Moves[move].coach, move, LineUp.Players())
end

-- How the tactics of two teams counter each other

-- Finds the name of a formation by the number of players in each line.
function LineUp.FormationOf(slots)
    local function Lines(of)
        local count = { 0, 0, 0, 0 }
        for _, slot in ipairs(of) do
            local line = Roles[slot.role].line
            count[line] = count[line] + 1
        end
        return table.concat(count, "-")
    end
    for _, form in ipairs(LineUp.FormationNames) do
        if Lines(Formations[form]) == Lines(slots) then return form end
    end
end

-- The choices of one team that counter the other team, as rows of `TeamStrategy`. Of its moves, only the coach's own counts.
function LineUp.Counters(side, other)
    local rows, style, shape = {}, Styles[side.style], Shapes[LineUp.FormationOf(side.slots)]
    local move, against = Moves[side.moves and side.moves[1] or 0], Styles[other.style].name
    if style.answers == against then table.insert(rows, style.row) end
    if shape and shape.answers == LineUp.FormationOf(other.slots) then table.insert(rows, shape.row) end
    if move and move.coach == side.coach and move.answers == against then table.insert(rows, move.row) end
    return rows
end

function LineUp.CompareTactics(first, second)
    first.answers, second.answers = LineUp.Counters(first, second), LineUp.Counters(second, first)
end

-- The choice that counters the one with this name.
function LineUp.FindCounter(choices, name)
    for _, choice in pairs(choices) do
        if choice.answers == name then return choice end
    end
end

-- The scout's advice about a club: how to counter its style, then its formation, and which move to use once its coach has joined.
-- He praises choices that already counter it.
function LineUp.ScoutReport(id)
    local eleven, style = Club.now.eleven, Styles[Season.Style(id)].name
    local first, second = LineUp.FindCounter(Styles, style), LineUp.FindCounter(Shapes, Squads[id].form)
    local function Say(choice, ours) return Texts.Get((choice == ours and "Answered" or "Advice") .. choice.row) end
    -- Not every formation can be countered.
    local text = second and Say(second, Shapes[eleven.form]) or ""
    for _, move in ipairs(Moments.KnownMoves()) do
        if Moves[move].answers == style and move ~= eleven.moves[1] then
            text = Texts.Join(text, Texts.Get("AdviceMove", Texts.Get("Move" .. move)))
        end
    end
    return Say(first, Styles[eleven.style]), text
end

-- A team ready for its match, with each player as good as he is in his position.
function LineUp.AdaptToRoles(side)
    local players = {}
    for place, player in ipairs(side.men) do players[place] = Player.InRole(player, side.slots[place].role) end
    side.men = players
    return side
end

-- The kinds of honours that the club has won. Champions can be recognised on the pitch.
local function Titles()
    local titles, known = {}, {}
    for _, honour in ipairs(Club.now.honours) do
        if not known[honour[1]] then table.insert(titles, honour[1]) end
        known[honour[1]] = true
    end
    return titles
end

-- The user's team for a match.
function LineUp.OwnTeam(league)
    LineUp.ReplaceUnavailable(league)
    local now, eleven = Club.now, Club.now.eleven
    return {
        name = now.name, club = now.slot, crest = now.crest, shirts = now.shirts,
        men = LineUp.Players(), slots = LineUp.Slots(), style = eleven.style,
        captain = eleven.captain, penalty = eleven.penalty, free = eleven.free, left = eleven.left, right = eleven.right,
        moves = eleven.moves, coach = eleven.coach, titles = Titles(),
    }
end

-- A team to try the line-up against: the players on the bench, made up to eleven with boys from the academy.
function LineUp.Reserves()
    local now, players, taken, worn = Club.now, LineUp.Bench(), {}, {}
    local random = Random.New(now.season.seed, Season.Played(), 11)
    for _, player in ipairs(now.men) do taken[player.name], worn[player.no] = true, true end
    local slots, line = Formations["4-4-2"], {}
    for _, player in ipairs(players) do line[Player.Line(player)] = (line[Player.Line(player)] or 0) + 1 end
    for _, slot in ipairs(slots) do
        if #players < #slots and (line[slot.line] or 0) > 0 then line[slot.line] = line[slot.line] - 1
        elseif #players < #slots then
            local boy = Player.New(random, slot.role, 17, math.floor(LineUp.Strength()) - 8, taken)
            boy.no = 30
            while worn[boy.no] do boy.no = boy.no + 1 end
            boy.id, boy.from, worn[boy.no] = now.last + #players + 1, now.slot, true
            table.insert(players, boy)
        end
    end
    players = LineUp.Choose(players, slots)
    local first, shirts = players[#players].id, now.shirts
    return {
        name = Texts.Get("Reserves"), club = now.slot, crest = now.crest, shirts = { shirts[2], shirts[1], shirts[3] },
        men = players, slots = slots, style = 1,
        captain = players[1].id, penalty = first, free = first, left = first, right = first, moves = {},
    }
end

-- Another club's team, as strong as its league and its place in the table require, or as `strength` says.
function LineUp.TeamOf(id, strength)
    local squad, players = Squads[id], {}
    for i, row in ipairs(squad.men) do
        players[i] = {
            id = row.no, no = row.no, name = row.name, role = row.role, h = row.h, b = row.b, skin = row.skin, head = row.head,
            skill = row.skill, tech = row.tech, a = { unpack(row.a) }, from = id, age = 25,
        }
    end
    local slots = Formations[squad.form]
    local eleven, sum = LineUp.Choose(players, slots), 0
    for _, player in ipairs(eleven) do sum = sum + Player.Strength(player) end
    local by = math.floor((strength or Season.Strength(id)) - sum / #eleven + 0.5)
    for _, player in ipairs(eleven) do Player.SetStrength(player, Player.Strength(player) + by) end
    local side = {
        name = Club.DisplayName(id), club = id, crest = squad.crest, shirts = squad.shirts,
        men = eleven, slots = slots, style = Season.Style(id),
        -- In League 1, every team has practised a move.
        moves = Club.now.season.league == 1 and { 1001 + id % 3 } or {},
    }
    for task, worth in pairs(Player.TaskValues) do side[task] = Best(eleven, eleven[2], worth) end
    return side
end

return LineUp
