-- A player of the squad: how strong he is, what he learns, and how new ones are created.
local Man = {}

-- The eight abilities, in the order of `a`.
Man.Abilities = { "Pass", "Shoot", "Defend", "Body", "Control", "Pace", "Mind", "Keep" }
local pass, shoot, defend, body, control, pace, mind, keep = 1, 2, 3, 4, 5, 6, 7, 8

-- The maximum of any ability. With less pace than `minPace`, a player would never reach a sprint with the ball.
Man.Best = 95
local lowest, minPace = 15, 55

-- The abilities that make a player strong: goalkeepers, defenders, midfielders, forwards.
local keyAbilities = { { keep, mind }, { defend, body, pace }, { pass, control, mind }, { shoot, control, pace } }
-- How good a player is at each task: captain, penalties, free kicks and corners.
local function CornerValue(man) return man.a[pass] end
Man.Tasks = {
    captain = function(man) return man.a[mind] + man.age end, penalty = function(man) return man.a[shoot] end,
    free = function(man) return man.a[shoot] + man.a[pass] end, left = CornerValue, right = CornerValue,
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

-- 1 goalkeepers, 2 defenders, 3 midfielders, 4 forwards.
function Man.Line(man)
    return Roles[man.role].line
end

-- The abilities that determine his strength.
function Man.Strong(man)
    return keyAbilities[Man.Line(man)]
end

function Man.Strength(man)
    local sum, abilities = 0, Man.Strong(man)
    for i = 1, #abilities do sum = sum + man.a[abilities[i]] end
    return math.floor(sum / #abilities)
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

-- How much of his abilities he can use in a role, in percent.
function Man.Fits(man, role)
    return fits[man.role][role]
end

-- The player as he is in this role: only in his own can he use all his abilities.
function Man.Playing(man, role)
    local share, adapted = Man.Fits(man, role), {}
    if share == 100 then return man end
    for key, value in pairs(man) do adapted[key] = value end
    adapted.a = {}
    for ability, value in ipairs(man.a) do
        adapted.a[ability] = math.max(ability == pace and math.min(value, minPace) or 0, math.floor(value * share / 100))
    end
    return adapted
end

local function ChangeAbility(man, ability, by)
    local highest = ability == keep and man.role ~= 1 and 30 or Man.Best
    local minimum = ability == pace and minPace or lowest
    man.a[ability] = math.max(minimum, math.min(highest, man.a[ability] + by))
end

-- The indices of the abilities that he can have. "Keep" is for goalkeepers only.
local keeperAbilities, outfieldAbilities = { 1, 2, 3, 4, 5, 6, 7, 8 }, { 1, 2, 3, 4, 5, 6, 7 }
function Man.Can(man) return man.role == 1 and keeperAbilities or outfieldAbilities end

-- Changes all his abilities until he has exactly this strength.
function Man.Bring(man, strength)
    for _ = 1, 100 do
        local missing = strength - Man.Strength(man)
        if missing == 0 then return man end
        local before = Man.Strength(man)
        for _, ability in ipairs(Man.Can(man)) do ChangeAbility(man, ability, missing > 0 and 1 or -1) end
        if Man.Strength(man) == before and missing > 0 and strength >= Man.Best then break end
    end
    return man
end

-- The strength that he can reach by playing alone. Young players improve further.
function Man.Ceiling(man, draw)
    return math.min(Man.Best, Man.Strength(man) + math.max(2, 27 - man.age) + draw:Whole(0, 6))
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

-- Everybody has a skill or a technique. Of the better players, about a third have a skill.
function Man.Gift(man, draw)
    local line = Roles[man.role].line
    local function Choose(gifts)
        local best, highest = 0, -1
        for _, gift in ipairs(gifts) do
            local worth = man.a[gift[2]] + draw:Whole(0, 12)
            if worth > highest then best, highest = gift[1], worth end
        end
        return best
    end
    man.skill = Man.Strength(man) >= 70 and draw:Part() < 0.3 and Choose(skills[line]) or 0
    man.tech = { man.skill == 0 and Choose(techniques[line]) or nil }
end

-- Creates a new player. `taken`: names already used in the club.
function Man.New(draw, role, age, strength, taken)
    local man = { role = role, age = age, a = {}, tech = {}, cards = 0, out = 0, played = 0, goals = 0 }
    repeat man.name = draw:One(Names.first) .. draw:One(Names.last) until not taken[man.name]
    taken[man.name] = true
    for ability, middle in ipairs(typical[Roles[role].line]) do
        man.a[ability] = 0
        ChangeAbility(man, ability, math.floor(draw:Near(middle, spread[ability]) + 0.5))
    end
    Man.Bring(man, strength)
    man.h = math.max(165, math.min(200, math.floor(draw:Near(height[role], 5) + 0.5)))
    man.b = draw:Whole(man.h > 184 and 1 or -2, man.h > 184 and 5 or 4)
    man.skin, man.head = draw:Whole(1, 6), draw:Whole(1, 6)
    Man.Gift(man, draw)
    man.top = Man.Ceiling(man, draw)
    return man
end

-- Up to this age, a match teaches a player several things at once.
local maxBoyAge, boyLessons = 20, 4
-- One match in this many also raises a boy's ceiling.
local ceilingInterval = 4

function Man.IsBoy(man) return man.age <= maxBoyAge end

-- From age `learnsUntil` on, nobody learns by playing. Before that, a player learns in as many of ten matches as he is years
-- younger. `matchesPerSeason`: the mean number of matches that a player plays.
local learnsUntil, matchesPerSeason = 26, 9

-- How strong he will become by playing. Late starters rarely reach their ceiling, while boys raise theirs on the way.
function Man.Reach(man)
    local gained, top = 0, man.top
    for age = man.age, learnsUntil - 1 do
        local learningMatches = (learnsUntil - age) / 10 * matchesPerSeason
        gained = gained + learningMatches * (age <= maxBoyAge and boyLessons or 1) / #Man.Strong(man)
        if age <= maxBoyAge then top = top + learningMatches / ceilingInterval end
    end
    return math.max(Man.Strength(man), math.min(Man.Best, math.floor(top), Man.Strength(man) + math.floor(gained)))
end

-- After a match, one of the abilities that make him strong grows, until he has reached his ceiling. Young players learn in nearly
-- every match, others now and then; boys learn several things at once. Returns the last ability that has grown.
function Man.Learn(man, draw)
    if draw:Whole(1, 10) > learnsUntil - man.age then return nil end
    local learnt
    if Man.IsBoy(man) and draw:Whole(1, ceilingInterval) == 1 then man.top = man.top + 1 end
    for _ = 1, Man.IsBoy(man) and boyLessons or 1 do
        local improvable = {}
        for _, ability in ipairs(Man.Strong(man)) do
            if man.a[ability] < Man.Best then table.insert(improvable, ability) end
        end
        if #improvable == 0 or Man.Strength(man) >= man.top then break end
        learnt = draw:One(improvable)
        man.a[learnt] = man.a[learnt] + 1
    end
    return learnt
end

-- Sessions left until he has learnt an ability for good. From then on he is better at it in every match, except against friends.
function Man.Missing(man, ability)
    return math.max(0, Certificates[ability].sessions - (man.done and man.done[ability] or 0))
end

-- Whether he can still be trained in an ability.
function Man.Learns(man, ability)
    return Man.Can(man)[ability] ~= nil and (man.a[ability] < Man.Best or Man.Missing(man, ability) > 0)
end

-- Above this value, a session adds only a single point.
local slowAbove = 90

-- Holds one session. Returns by how much the ability has grown, and whether this session was the last one needed to learn it for
-- good.
function Man.Train(man, ability, by)
    local before = man.a[ability]
    man.a[ability] = math.min(Man.Best, math.max(before + 1, math.min(slowAbove, before + by)))
    man.done = man.done or { 0, 0, 0, 0, 0, 0, 0, 0 }
    man.done[ability] = man.done[ability] + 1
    return man.a[ability] - before, man.done[ability] == Certificates[ability].sessions
end

Man.Stops = 35

-- From this age on, a player loses some of the abilities that make him strong every year.
local declineAge, yearlyLoss = 30, 2

-- Makes him a year older. Returns false if he retires.
function Man.Ages(man)
    man.age = man.age + 1
    if man.age >= Man.Stops then return false end
    if man.age >= declineAge then
        for _, ability in ipairs(Man.Strong(man)) do ChangeAbility(man, ability, -yearlyLoss) end
    end
    return true
end

return Man
