-- The line-up: who plays in which position.
local LineUp = {}

LineUp.Forms = { "4-3-3", "4-4-2", "4-2-3-1", "3-5-2" }

function LineUp.Slots(form)
    return Formations[form or Club.now.eleven.form]
end

-- A player's value in a position, for comparisons.
local function ValueIn(man, role)
    return Man.Strength(man) * Man.Fits(man, role) / 100
end

-- Returns the strongest line-up from a list of players, in the order of the formation's slots. It is shorter if there are too few
-- players.
function LineUp.Choose(men, slots)
    local free, worth, count = {}, {}, math.min(#slots, #men)
    for i, man in ipairs(men) do
        free[i], worth[man] = man, {}
        for place = 1, #slots do worth[man][place] = ValueIn(man, slots[place].role) end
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
function LineUp.Few(side, places)
    local men, slots, roles = { unpack(side.men) }, { unpack(side.slots) }, {}
    for i, place in ipairs(places) do roles[i] = { role = smallSidedRoles[place] } end
    for i, man in ipairs(LineUp.Choose(men, roles)) do
        local to, from = places[i]
        for place, other in ipairs(men) do
            if other == man then from = place end
        end
        men[to], men[from], slots[to], slots[from] = men[from], men[to], slots[from], slots[to]
    end
    -- The captain must be one of those who play.
    local captain = side.captain
    side.men, side.slots, side.captain = men, slots, men[places[#places]].id
    for _, place in ipairs(places) do
        if men[place].id == captain then side.captain = captain end
    end
end

local function IDs(men)
    local ids = {}
    for i, man in ipairs(men) do ids[i] = man.id end
    return ids
end

-- The players available for the next match. A ban is postponed if there would otherwise be no goalkeeper, or one would have to
-- play outfield.
function LineUp.Ready(league)
    local ready, banned, keepers, outfielders = {}, {}, 0, 10
    local function Add(man)
        table.insert(ready, man)
        if man.role == 1 then keepers = keepers + 1 end
    end
    for _, man in ipairs(Club.now.men) do
        if league and man.out > 0 then table.insert(banned, man) else Add(man) end
    end
    for _, man in ipairs(banned) do
        local missing = man.role == 1 and keepers == 0 or man.role ~= 1 and #ready - keepers < outfielders
        if missing then Add(man) end
    end
    return ready
end

function LineUp.Strongest(form)
    local eleven = Club.now.eleven
    eleven.form = form or eleven.form
    eleven.men = IDs(LineUp.Choose(LineUp.Ready(true), LineUp.Slots()))
    LineUp.Takers()
end

-- Changes the formation and keeps the players, each where he fits best.
function LineUp.Reform(form)
    local eleven = Club.now.eleven
    eleven.form = form
    eleven.men = IDs(LineUp.Choose(LineUp.Men(), LineUp.Slots()))
end

-- The eleven, by slot.
function LineUp.Men()
    local men = {}
    for place, id in ipairs(Club.now.eleven.men) do men[place] = Club.Man(id) end
    return men
end

function LineUp.Place(id)
    for place, other in ipairs(Club.now.eleven.men) do
        if other == id then return place end
    end
end

function LineUp.Bench()
    local bench = {}
    for _, man in ipairs(Club.now.men) do
        if not LineUp.Place(man.id) then table.insert(bench, man) end
    end
    table.sort(bench, function(a, b) return a.no < b.no end)
    return bench
end

-- Swaps two players on the pitch, or one with a substitute. Returns false and the reason if that is not possible.
function LineUp.Swap(first, second)
    local men, a, b = Club.now.eleven.men, LineUp.Place(first), LineUp.Place(second)
    if not a and not b or first == second then return false, "SwapBench" end
    local coming = not a and first or not b and second
    if coming and Club.Man(coming).out > 0 then return false, "SwapBanned" end
    local function Belongs(id, place) return not place or (place == 1) == (Club.Man(id).role == 1) end
    if not Belongs(first, b) or not Belongs(second, a) then return false, "SwapKeeper" end
    if a then men[a] = second end
    if b then men[b] = first end
    LineUp.Takers()
    return true
end

-- After his ban, a player takes his position back from his replacement, and the captain's armband if it was his.
local function ReturnFromBan()
    for _, man in ipairs(Club.now.men) do
        if man.instead and man.out == 0 then
            local back = not LineUp.Place(man.id) and LineUp.Place(man.instead) and LineUp.Swap(man.id, man.instead)
            if back and man.led then Club.now.eleven.captain = man.id end
            man.instead, man.led = nil, nil
        end
    end
end

-- Replaces players who have left or must not play. Returns whether anybody was replaced.
function LineUp.Mend(league)
    ReturnFromBan()
    local eleven, ready, on, missing = Club.now.eleven, {}, {}, {}
    for _, man in ipairs(LineUp.Ready(league)) do ready[man.id] = man end
    for place = 1, #LineUp.Slots() do
        local id = eleven.men[place]
        if id and ready[id] and not on[id] then on[id] = true
        else table.insert(missing, place) end
    end
    for _, place in ipairs(missing) do
        local best, role = nil, LineUp.Slots()[place].role
        for id, man in pairs(ready) do
            if not on[id] then
                local more = best and ValueIn(man, role) - ValueIn(best, role) or 1
                if more > 0 or more == 0 and id < best.id then best = man end
            end
        end
        local absent = Club.Man(eleven.men[place] or 0)
        if best and absent and absent.out > 0 then absent.instead, absent.led = best.id, eleven.captain == absent.id end
        eleven.men[place] = best and best.id
        if best then on[best.id] = true end
    end
    LineUp.Takers()
    return #missing > 0
end

-- The id of the player with the highest value; `best` if several are equal.
local function Best(men, best, worth)
    for _, man in ipairs(men) do
        if worth(man) > worth(best) then best = man end
    end
    return best and best.id
end

-- The captain and the takers of set pieces are always on the pitch.
function LineUp.Takers()
    local eleven, men = Club.now.eleven, LineUp.Men()
    for task, worth in pairs(Man.Tasks) do
        if not LineUp.Place(eleven[task]) then eleven[task] = Best(men, men[1], worth) end
    end
end

function LineUp.Strength()
    local sum, men = 0, LineUp.Men()
    for _, man in ipairs(men) do sum = sum + Man.Strength(man) end
    return #men == 0 and 0 or sum / #men
end

-- The average value of the eleven in a formation, each where he fits best.
function LineUp.Worth(form)
    local slots, sum = LineUp.Slots(form), 0
    for place, man in ipairs(LineUp.Choose(LineUp.Men(), slots)) do sum = sum + ValueIn(man, slots[place].role) end
    return sum / #slots
end

-- The player whom a new one would replace, which is where he improves the team most. Also returns the gain, and the value of the
-- player replaced.
function LineUp.Rival(man)
    local best, most, worth
    for place, one in ipairs(LineUp.Men()) do
        local role = LineUp.Slots()[place].role
        local now = ValueIn(one, role)
        local gain = ValueIn(man, role) - now
        if not best or gain > most then best, most, worth = one, gain, math.floor(now) end
    end
    return best, most, worth
end

-- The player in the format that the match and the models in the menus need.
function LineUp.Player(man)
    return ClubLineUp.Player(man)
end

-- How well the eleven have practised a move with its own coach.
function LineUp.Practised(move)
    return ClubLineUp.Practised(Moves[move].coach, move, LineUp.Men())
end

-- How the tactics of two teams counter each other

-- Finds the name of a formation by the number of players in each line.
function LineUp.Shape(slots)
    local function Lines(of)
        local count = { 0, 0, 0, 0 }
        for _, slot in ipairs(of) do
            local line = Roles[slot.role].line
            count[line] = count[line] + 1
        end
        return table.concat(count, "-")
    end
    for _, form in ipairs(LineUp.Forms) do
        if Lines(Formations[form]) == Lines(slots) then return form end
    end
end

-- The choices of one team that counter the other team, as rows of `TeamStrategy`. Of its moves, only the coach's own counts.
function LineUp.Answers(side, other)
    local rows, style, shape = {}, Styles[side.style], Shapes[LineUp.Shape(side.slots)]
    local move, against = Moves[side.moves and side.moves[1] or 0], Styles[other.style].name
    if style.answers == against then table.insert(rows, style.row) end
    if shape and shape.answers == LineUp.Shape(other.slots) then table.insert(rows, shape.row) end
    if move and move.coach == side.coach and move.answers == against then table.insert(rows, move.row) end
    return rows
end

function LineUp.Meet(first, second)
    first.answers, second.answers = LineUp.Answers(first, second), LineUp.Answers(second, first)
end

-- The choice that counters the one with this name.
function LineUp.Answer(choices, name)
    for _, choice in pairs(choices) do
        if choice.answers == name then return choice end
    end
end

-- The scout's advice about a club: how to counter its style, then its formation, and which move to use once its coach has joined.
-- He praises choices that already counter it.
function LineUp.Report(id)
    local eleven, style = Club.now.eleven, Styles[Season.Style(id)].name
    local first, second = LineUp.Answer(Styles, style), LineUp.Answer(Shapes, Squads[id].form)
    local function Say(choice, ours) return Words.Of((choice == ours and "Answered" or "Advice") .. choice.row) end
    -- Not every formation can be countered.
    local text = second and Say(second, Shapes[eleven.form]) or ""
    for _, move in ipairs(Matches.Moves()) do
        if Moves[move].answers == style and move ~= eleven.moves[1] then
            text = Words.Then(text, Words.Of("AdviceMove", Words.Of("Move" .. move)))
        end
    end
    return Say(first, Styles[eleven.style]), text
end

-- A team ready for its match, with each player as good as he is in his position.
function LineUp.Playing(side)
    local men = {}
    for place, man in ipairs(side.men) do men[place] = Man.Playing(man, side.slots[place].role) end
    side.men = men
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
function LineUp.Own(league)
    LineUp.Mend(league)
    local now, eleven = Club.now, Club.now.eleven
    return {
        name = now.name, club = now.slot, crest = now.crest, shirts = now.shirts,
        men = LineUp.Men(), slots = LineUp.Slots(), style = eleven.style,
        captain = eleven.captain, penalty = eleven.penalty, free = eleven.free, left = eleven.left, right = eleven.right,
        moves = eleven.moves, coach = eleven.coach, titles = Titles(),
    }
end

-- A team to try the line-up against: the players on the bench, made up to eleven with boys from the academy.
function LineUp.Reserves()
    local now, men, taken, worn = Club.now, LineUp.Bench(), {}, {}
    local draw = Draw.New(now.season.seed, Season.Round(), 11)
    for _, man in ipairs(now.men) do taken[man.name], worn[man.no] = true, true end
    local slots, line = Formations["4-4-2"], {}
    for _, man in ipairs(men) do line[Man.Line(man)] = (line[Man.Line(man)] or 0) + 1 end
    for _, slot in ipairs(slots) do
        if #men < #slots and (line[slot.line] or 0) > 0 then line[slot.line] = line[slot.line] - 1
        elseif #men < #slots then
            local boy = Man.New(draw, slot.role, 17, math.floor(LineUp.Strength()) - 8, taken)
            boy.no = 30
            while worn[boy.no] do boy.no = boy.no + 1 end
            boy.id, boy.from, worn[boy.no] = now.last + #men + 1, now.slot, true
            table.insert(men, boy)
        end
    end
    men = LineUp.Choose(men, slots)
    local first, shirts = men[#men].id, now.shirts
    return {
        name = Words.Of("Reserves"), club = now.slot, crest = now.crest, shirts = { shirts[2], shirts[1], shirts[3] },
        men = men, slots = slots, style = 1,
        captain = men[1].id, penalty = first, free = first, left = first, right = first, moves = {},
    }
end

-- Another club's team, as strong as its league and its place in the table require, or as `strength` says.
function LineUp.Other(id, strength)
    local squad, men = Squads[id], {}
    for i, man in ipairs(squad.men) do
        men[i] = {
            id = man.no, no = man.no, name = man.name, role = man.role, h = man.h, b = man.b, skin = man.skin, head = man.head,
            skill = man.skill, tech = man.tech,
            a = { unpack(man.a) }, from = id, age = 25,
        }
    end
    local slots = Formations[squad.form]
    local eleven, sum = LineUp.Choose(men, slots), 0
    for _, man in ipairs(eleven) do sum = sum + Man.Strength(man) end
    local by = math.floor((strength or Season.Strength(id)) - sum / #eleven + 0.5)
    for _, man in ipairs(eleven) do Man.Bring(man, Man.Strength(man) + by) end
    local side = {
        name = Club.Town(id), club = id, crest = squad.crest, shirts = squad.shirts,
        men = eleven, slots = slots, style = Season.Style(id),
        -- In League 1, every team has practised a move.
        moves = Club.now.season.league == 1 and { 1001 + id % 3 } or {},
    }
    for task, worth in pairs(Man.Tasks) do side[task] = Best(eleven, eleven[2], worth) end
    return side
end

return LineUp
