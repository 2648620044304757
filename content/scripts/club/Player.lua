-- A player of the squad: how strong he is, what he learns, and how new ones are created.
local Player = {}

-- The eight abilities, in the order of `a`.
Player.Abilities = { "Pass", "Shoot", "Defend", "Body", "Control", "Pace", "Mind", "Keep" }
local pass, shoot, defend, body, control, pace, mind, keep = 1, 2, 3, 4, 5, 6, 7, 8

-- The maximum of any ability. With less pace than `minPace`, a player would never reach a sprint with the ball.
Player.MaxAbility = 95
local lowest, minPace = 15, 55

-- The abilities that make a player strong: goalkeepers, defenders, midfielders, forwards.
local keyAbilities = { { keep, mind }, { defend, body, pace }, { pass, control, mind }, { shoot, control, pace } }
-- How good a player is at each task: captain, penalties, free kicks and corners.
local function CornerValue(player) return player.a[pass] end
Player.TaskValues = {
    captain = function(player) return player.a[mind] + player.age end, penalty = function(player) return player.a[shoot] end,
    free = function(player) return player.a[shoot] + player.a[pass] end, left = CornerValue, right = CornerValue,
}
-- Typical abilities by line, in percent, before they are adjusted to the required strength.
local typical = {
    { 52, 38, 48, 63, 55, 62, 70, 78 },
    { 62, 55, 78, 76, 66, 72, 71, 20 },
    { 77, 65, 67, 69, 77, 73, 74, 20 },
    { 67, 78, 50, 71, 79, 77, 72, 20 },
}
local spread = { 6, 6, 6, 5, 6, 5, 5, 3 }
-- Height in centimetres, by role.
local height = { 191, 189, 177, 177, 182, 175, 175, 180, 176, 175, 175, 186, 180 }

-- Returns the line of a player: 1 goalkeepers, 2 defenders, 3 midfielders, 4 forwards.
function Player.Line(player)
    return Roles[player.role].line
end

-- The abilities that determine a player's strength.
function Player.KeyAbilities(player)
    return keyAbilities[Player.Line(player)]
end

function Player.Strength(player)
    local sum, abilities = 0, Player.KeyAbilities(player)
    for i = 1, #abilities do sum = sum + player.a[abilities[i]] end
    return math.floor(sum / #abilities)
end

-- Returns the average strength of a line-up, 0 without players.
function Player.MeanStrength(players)
    local sum = 0
    for _, player in ipairs(players) do sum = sum + Player.Strength(player) end
    return #players == 0 and 0 or sum / #players
end

local fits = {}
for role, own in ipairs(Roles) do
    fits[role] = {}
    for other, place in ipairs(Roles) do
        fits[role][other] = (role == 1 or other == 1) and 10 or own.line == place.line and 82 or 70
    end
    for _, other in ipairs(own.fits) do fits[role][other] = 97 end
    fits[role][role] = 100
end

-- Percentage of his abilities that a player can use in a role.
function Player.Fit(player, role)
    return fits[player.role][role]
end

-- Returns the player with the abilities that he has in this role. Outside of his own role, they are lower.
function Player.InRole(player, role)
    local share, adapted = Player.Fit(player, role), {}
    if share == 100 then return player end
    for key, value in pairs(player) do adapted[key] = value end
    adapted.a = {}
    for ability, value in ipairs(player.a) do
        adapted.a[ability] = math.max(ability == pace and math.min(value, minPace) or 0, math.floor(value * share / 100))
    end
    return adapted
end

local function ChangeAbility(player, ability, by)
    local highest = ability == keep and player.role ~= 1 and 30 or Player.MaxAbility
    local minimum = ability == pace and minPace or lowest
    player.a[ability] = math.max(minimum, math.min(highest, player.a[ability] + by))
end

-- Indices of the abilities that a player can have. "Keep" is for goalkeepers only.
local keeperAbilities, outfieldAbilities = { 1, 2, 3, 4, 5, 6, 7, 8 }, { 1, 2, 3, 4, 5, 6, 7 }
function Player.AvailableAbilities(player) return player.role == 1 and keeperAbilities or outfieldAbilities end

-- Changes all abilities of a player until he has exactly this strength.
function Player.SetStrength(player, strength)
    for _ = 1, 100 do
        local missing = strength - Player.Strength(player)
        if missing == 0 then return player end
        local before = Player.Strength(player)
        for _, ability in ipairs(Player.AvailableAbilities(player)) do ChangeAbility(player, ability, missing > 0 and 1 or -1) end
        if Player.Strength(player) == before and missing > 0 and strength >= Player.MaxAbility then break end
    end
    return player
end

-- Returns the ceiling of a new player: the strength that he can reach by playing. Boys raise theirs later.
function Player.Ceiling(player, random)
    return math.min(Player.MaxAbility, Player.Strength(player) + math.max(2, 27 - player.age) + random:Integer(0, 6))
end

-- The skills that suit each line, with the ability that they require.
local skills = {
    {}, { { 1004, defend }, { 1008, pass }, { 1007, pace } },
    { { 1002, pass }, { 1006, mind }, { 1007, control }, { 1001, pace } }, { { 1001, pace }, { 1003, body }, { 1005, control } },
}
local techniques = {
    { { 2007, mind }, { 2003, keep } },
    { { 2002, defend }, { 2004, body }, { 2009, defend }, { 2011, mind }, { 2012, pace } },
    { { 2010, pass }, { 2001, control }, { 2012, body }, { 2009, defend } },
    { { 2006, pace }, { 2005, body }, { 2001, control } },
}

-- Gives a player a skill or a technique. Of the better players, about a third have a skill.
function Player.ChooseSkill(player, random)
    local line = Roles[player.role].line
    local function Choose(gifts)
        local best, highest = 0, -1
        for _, gift in ipairs(gifts) do
            local worth = player.a[gift[2]] + random:Integer(0, 12)
            if worth > highest then best, highest = gift[1], worth end
        end
        return best
    end
    player.skill = Player.Strength(player) >= 70 and random:Fraction() < 0.3 and Choose(skills[line]) or 0
    player.tech = { player.skill == 0 and Choose(techniques[line]) or nil }
end

-- Names that begin with the same letters, such as Fenero and Fenore, would be confused, so a club creates only one of them.
function Player.NameStart(name) return name:sub(1, 3) end

-- Creates a new player. `taken`: the beginnings of the names already used in the club.
function Player.New(random, role, age, strength, taken)
    local player = { role = role, age = age, a = {}, tech = {}, cards = 0, out = 0, played = 0, goals = 0 }
    repeat player.name = random:Choose(Names.first) .. random:Choose(Names.last) until not taken[Player.NameStart(player.name)]
    taken[Player.NameStart(player.name)] = true
    for ability, middle in ipairs(typical[Roles[role].line]) do
        player.a[ability] = 0
        ChangeAbility(player, ability, math.floor(random:Near(middle, spread[ability]) + 0.5))
    end
    Player.SetStrength(player, strength)
    player.h = math.max(165, math.min(200, math.floor(random:Near(height[role], 5) + 0.5)))
    player.b = random:Integer(player.h > 184 and 1 or -2, player.h > 184 and 5 or 4)
    player.skin, player.head = random:Integer(1, 6), random:Integer(1, 6)
    Player.ChooseSkill(player, random)
    player.top = Player.Ceiling(player, random)
    return player
end

-- Maximum age of boys, and the number of abilities that they can improve in one match.
local maxBoyAge, boyLessons = 20, 4
-- On average, one match in `ceilingInterval` raises a boy's ceiling.
local ceilingInterval = 4

function Player.IsBoy(player) return player.age <= maxBoyAge end

-- From age `learnsUntil` on, players no longer learn from matches. Before that, the chance to learn from a match is 10% per year
-- that a player is younger. `matchesPerSeason`: mean number of matches that a player plays.
local learnsUntil, matchesPerSeason = 26, 9

-- Predicts how strong a player will become by playing. Late starters rarely reach their ceiling, while boys raise theirs on the
-- way.
function Player.Potential(player)
    local gained, top = 0, player.top
    for age = player.age, learnsUntil - 1 do
        local learningMatches = (learnsUntil - age) / 10 * matchesPerSeason
        gained = gained + learningMatches * (age <= maxBoyAge and boyLessons or 1) / #Player.KeyAbilities(player)
        if age <= maxBoyAge then top = top + learningMatches / ceilingInterval end
    end
    local strength = Player.Strength(player)
    return math.max(strength, math.min(Player.MaxAbility, math.floor(top), strength + math.floor(gained)))
end

-- Raises a key ability after a match, unless the player has reached his ceiling. The younger he is, the more often he learns;
-- boys raise up to `boyLessons` abilities at once. Returns the last ability raised, or nil.
function Player.LearnFromMatch(player, random)
    if random:Integer(1, 10) > learnsUntil - player.age then return nil end
    local learnt
    if Player.IsBoy(player) and random:Integer(1, ceilingInterval) == 1 then player.top = player.top + 1 end
    for _ = 1, Player.IsBoy(player) and boyLessons or 1 do
        local improvable = {}
        for _, ability in ipairs(Player.KeyAbilities(player)) do
            if player.a[ability] < Player.MaxAbility then table.insert(improvable, ability) end
        end
        if #improvable == 0 or Player.Strength(player) >= player.top then break end
        learnt = random:Choose(improvable)
        player.a[learnt] = player.a[learnt] + 1
    end
    return learnt
end

-- Returns the number of sessions left until a player has learnt an ability for good. From then on, he is better at it in every
-- match, except against friends.
function Player.SessionsLeft(player, ability)
    return math.max(0, Certificates[ability].sessions - (player.done and player.done[ability] or 0))
end

-- Whether a player can still be trained in an ability.
function Player.CanTrain(player, ability)
    return Player.AvailableAbilities(player)[ability] ~= nil
        and (player.a[ability] < Player.MaxAbility or Player.SessionsLeft(player, ability) > 0)
end

-- Value of an ability above which a session adds only a single point.
local slowAbove = 90

-- Holds one session. Returns by how much the ability has grown, and whether this session was the last one needed to learn it for
-- good.
function Player.Train(player, ability, by)
    local before = player.a[ability]
    player.a[ability] = math.min(Player.MaxAbility, math.max(before + 1, math.min(slowAbove, before + by)))
    player.done = player.done or { 0, 0, 0, 0, 0, 0, 0, 0 }
    player.done[ability] = player.done[ability] + 1
    return player.a[ability] - before, player.done[ability] == Certificates[ability].sessions
end

Player.RetirementAge = 35

-- Age from which a player gets weaker, and how many points his key abilities lose each year.
local declineAge, yearlyLoss = 30, 2

-- Makes a player a year older. Returns false if he retires.
function Player.GrowOlder(player)
    player.age = player.age + 1
    if player.age >= Player.RetirementAge then return false end
    if player.age >= declineAge then
        for _, ability in ipairs(Player.KeyAbilities(player)) do ChangeAbility(player, ability, -yearlyLoss) end
    end
    return true
end

return Player
