-- How the tactics of two teams counter each other: styles of play, formations and moves.
local Tactics = {}

-- How well the eleven have practised a move with its own coach.
function Tactics.Practised(move)
    return CoachMoves.Practised(Moves[move].coach, move, LineUp.Players())
end

-- Finds the name of a formation by the number of players in each line.
function Tactics.FormationOf(slots)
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

-- Returns the choices of one team that counter the other team, as rows of `TeamStrategy`. Of its moves, only the first one
-- counts, whose coach is in charge.
function Tactics.Counters(side, other)
    local rows, style, shape = {}, Styles[side.style], Shapes[Tactics.FormationOf(side.slots)]
    local move, against = Moves[side.moves and side.moves[1] or 0], Styles[other.style].name
    if style.answers == against then table.insert(rows, style.row) end
    if shape and shape.answers == Tactics.FormationOf(other.slots) then table.insert(rows, shape.row) end
    if move and move.coach == side.coach and move.answers == against then table.insert(rows, move.row) end
    return rows
end

function Tactics.Compare(first, second)
    first.answers, second.answers = Tactics.Counters(first, second), Tactics.Counters(second, first)
end

-- The choice that counters the one with this name.
function Tactics.FindCounter(choices, name)
    for _, choice in pairs(choices) do
        if choice.answers == name then return choice end
    end
end

-- The scout's advice about a club: how to counter its style, then its formation, and which move to use once its coach has joined.
-- He praises choices that already counter it.
function Tactics.ScoutReport(id)
    local eleven, style = Club.now.eleven, Styles[Season.Style(id)].name
    local first, second = Tactics.FindCounter(Styles, style), Tactics.FindCounter(Shapes, Squads[id].form)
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

return Tactics
