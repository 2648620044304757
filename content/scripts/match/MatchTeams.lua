-- The teams of a match: the user's own, the reserves, and other clubs.
local MatchTeams = {}

-- Adapts the players of a team to their positions, in which they may be weaker than in their own.
function MatchTeams.AdaptToRoles(side)
    local players = {}
    for place, player in ipairs(side.men) do players[place] = Player.InRole(player, side.slots[place].role) end
    side.men = players
    return side
end

-- The kinds of honours that the club has won, for the effect that marks champions on the pitch.
local function Titles()
    local titles, known = {}, {}
    for _, honour in ipairs(Club.now.honours) do
        if not known[honour[1]] then table.insert(titles, honour[1]) end
        known[honour[1]] = true
    end
    return titles
end

-- The user's team for a match.
function MatchTeams.CreateOwn(league)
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
function MatchTeams.CreateReserves()
    local now, players, taken, worn = Club.now, LineUp.Bench(), {}, {}
    local random = Random.New(now.season.seed, Season.Played(), 11)
    for _, player in ipairs(now.men) do taken[Player.NameStart(player.name)], worn[player.no] = true, true end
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

-- Another club's team, as strong as `Season.Strength` says, or as `strength`, if given.
function MatchTeams.CreateOpponent(id, strength)
    local squad, players = Squads[id], {}
    for i, row in ipairs(squad.men) do
        players[i] = {
            id = row.no, no = row.no, name = row.name, role = row.role, h = row.h, b = row.b, skin = row.skin, head = row.head,
            skill = row.skill, tech = row.tech, a = { unpack(row.a) }, from = id, age = 25,
        }
    end
    local slots = Formations[squad.form]
    local eleven = LineUp.Choose(players, slots)
    local by = math.floor((strength or Season.Strength(id)) - Player.MeanStrength(eleven) + 0.5)
    for _, player in ipairs(eleven) do Player.SetStrength(player, Player.Strength(player) + by) end
    local side = {
        name = Club.DisplayName(id), club = id, crest = squad.crest, shirts = squad.shirts,
        men = eleven, slots = slots, style = Season.Style(id),
        -- In League 1, every team has practised a move.
        moves = Club.now.season.league == 1 and { 1001 + id % 3 } or {},
    }
    for task, worth in pairs(Player.TaskValues) do side[task] = LineUp.FindBest(eleven, eleven[2], worth) end
    return side
end

-- The roles of the slots that are used in small-sided matches.
local smallSidedRoles = { [1] = 1, [3] = 2, [6] = 5, [8] = 9, [9] = 12 }

-- Prepares a team for a small-sided match, in which only these slots play: gives each to the best of the eleven for it, while the
-- others watch.
function MatchTeams.MakeSmallSided(side, places)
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

return MatchTeams
