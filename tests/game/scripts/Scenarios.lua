-- Scenarios for the tests of single rules. Each of them founds a new club.
local Scenarios = {}

local function FoundClub()
    Club.Found { slot = 9, name = "Testers", short = "TST", crest = 12, shirts = { 6, 3, 1 }, captain = 9, seed = 1 }
end

-- Plays the first cup moment, which starts at 0–0, with each of these results in turn. Returns after each which tasks are done.
function Scenarios.After(...)
    FoundClub()
    Matches.number = 1
    local after = {}
    for _, result in ipairs { ... } do
        Matches.CountTasks(tonumber(result:sub(1, 1)), tonumber(result:sub(3, 3)))
        local done = {}
        for task = 1, 3 do table.insert(done, Matches.TaskDone(1, task) and task or "-") end
        table.insert(after, table.concat(done))
    end
    return table.concat(after, " ")
end

-- Loses a league match. Returns whether anybody has improved, the number of training sessions, and of rounds played. `left`: the
-- user quit early.
function Scenarios.Lost(left)
    FoundClub()
    local men = {}
    -- Young players improve most.
    for _, man in ipairs(Club.now.men) do man.age = 18 end
    for _, id in ipairs(Club.now.eleven.men) do men[id] = {} end
    local news = Matches.Count("league", 0, 3, men, left)
    return #news.learnt > 0, Club.now.sessions, Season.Round()
end

-- The captain is sent off. Returns who is captain after that match and after the next one, "he" or "another", and whether he is
-- back in his old position.
function Scenarios.Banned()
    FoundClub()
    local captain, place = Club.now.eleven.captain, LineUp.Place(Club.now.eleven.captain)
    local leads = {}
    for _ = 1, 2 do
        local men = {}
        for _, id in ipairs(Club.now.eleven.men) do men[id] = { red = id == captain and #leads == 0 and 1 or 0 } end
        Matches.Count("league", 1, 1, men)
        table.insert(leads, Club.now.eleven.captain == captain and "he" or "another")
    end
    return table.concat(leads, ", "), LineUp.Place(captain) == place
end

-- A player gets a yellow card in each of three matches. Returns after each match, and a fourth, whether he is suspended.
function Scenarios.Booked()
    FoundClub()
    local booked, says = Club.Man(Club.now.eleven.men[5]), {}
    for match = 1, 4 do
        Matches.Count("league", 1, 1, match < 4 and { [booked.id] = { yellow = 1 } } or {})
        table.insert(says, booked.out == 0 and "plays" or "misses one")
    end
    return table.concat(says, ", ")
end

-- The first evening of the story is interrupted and repeated, and now the other young player is chosen. Returns who has joined
-- the club, and by how many players the squad has grown.
function Scenarios.Boys()
    FoundClub()
    local before = #Club.now.men
    Evening.number = 1
    for _, name in ipairs { "Mika", "Juno" } do Evening:Choose(name) end
    return Club.Man(Club.Boy).name, #Club.now.men - before
end

-- A cup match that ends level and goes to penalties. `lead`: the difference in the shoot-out. Returns the next round, and whether
-- we are out.
function Scenarios.Penalties(lead)
    FoundClub()
    Matches.Count("cup", 1, 1, {}, false, lead)
    return Club.now.cup.round, Club.now.cup.out == true
end

-- Scouts keep searching for a full squad. Returns how often they report somebody new in this many wins, and whether each of those
-- players would improve the team.
function Scenarios.Full(wins)
    FoundClub()
    local draw, names, reported, help = Draw.New(3), {}, 0, true
    while #Club.now.men < Club.Most do Club.Add(Man.New(draw, 4, 25, 60, names)) end
    for _ = 1, wins do
        local before, man = Club.now.scout, Club.Scout(draw)
        if man then
            local _, gain, worth = LineUp.Rival(man)
            reported, help = reported + 1, help and man ~= before and (gain > 0 or Man.Reach(man) > worth)
        end
    end
    return reported, help
end

-- Players of this age play every match and never train. Returns by how much they exceed their predicted strength, on average.
function Scenarios.Grown(age)
    local draw, men, matches, above = Draw.New(age), 200, 8, 0
    for _ = 1, men do
        local man = Man.New(draw, draw:Whole(1, 13), age, draw:Whole(60, 75), {})
        above = above - Man.Reach(man) / men
        while man.age < 26 do
            for _ = 1, matches do Man.Learn(man, draw) end
            man.age = man.age + 1
        end
        above = above + Man.Strength(man) / men
    end
    return above
end

-- A scouted player of 29 never gets an answer. Returns his age after each of this many summers, or "gone".
function Scenarios.Waiting(summers)
    FoundClub()
    Club.now.scout = Man.New(Draw.New(3), 9, 29, 70, {})
    local ages = {}
    for _ = 1, summers do
        Club.NextSeason()
        table.insert(ages, Club.now.scout and Club.now.scout.age or "gone")
    end
    return table.concat(ages, " ")
end

-- Eleven home-grown players win League 1, and are then replaced. Returns how often the club holds the honour for that.
function Scenarios.Homegrown()
    FoundClub()
    local season, ourOwn = Club.now.season, 104
    season.league, season.results = 1, { { 9, 0 }, { 9, 0 }, { 9, 0 }, { 9, 0 }, { 9, 0 }, { 9, 0 } }
    Matches.Count("league", 9, 0, {})
    for _, man in ipairs(Club.now.men) do man.from = 3 end
    Club.NextSeason()
    return Club.Honours(ourOwn)
end

-- A club signs every goalkeeper it can and releases everybody else it may; the rest are suspended. Returns how many goalkeepers
-- have to play outfield, now and after the next summer.
function Scenarios.Keepers()
    FoundClub()
    local draw, names = Draw.New(3), {}
    local function Misplaced()
        local side, count = LineUp.Own(true), 0
        for place = 2, 11 do count = count + (side.men[place].role == 1 and 1 or 0) end
        return count
    end
    for _ = 1, 20 do
        if #Club.now.men < Club.Most then Club.Add(Man.New(draw, 1, 25, 90, names)) end
        for _, man in ipairs { unpack(Club.now.men) } do
            if man.role ~= 1 then Club.LetGo(man) end
        end
    end
    for _, man in ipairs(Club.now.men) do man.out, man.age = man.role == 1 and 0 or 1, man.role == 1 and 20 or 34 end
    local now = Misplaced()
    Club.NextSeason()
    return now, Misplaced()
end

-- Returns the share of his strength that a forward keeps when he plays in defence.
function Scenarios.Misplaced()
    FoundClub()
    local men = Club.now.eleven.men
    men[2], men[11] = men[11], men[2]
    local side = LineUp.Own()
    local before = Man.Strength(side.men[2])
    ClubLineUp.Team(LineUp.Playing(side), 0)
    return Man.Strength(side.men[2]) / before
end

-- Returns by how much a team of the tenth season is stronger than one of the first in an online match.
function Scenarios.Friends()
    FoundClub()
    local first = Friendly.Own()
    for _, man in ipairs(Club.now.men) do Man.Bring(man, 90) end
    local _, _, home, away = Friendly.Sides(first, Friendly.Own())
    local difference = 0
    for i = 1, 11 do difference = difference + (Man.Strength(away.men[i]) - Man.Strength(home.men[i])) / 11 end
    return difference
end

-- Returns how many of the selectable captains wear the armband once they are chosen.
function Scenarios.Leaders()
    local lead, all = 0, 0
    for slot, leaders in pairs(Captains) do
        for _, leader in ipairs(leaders) do
            Club.Found {
                slot = slot, name = "Testers", short = "TST", crest = 12, shirts = { 6, 3, 1 }, captain = leader.no, seed = 1,
            }
            local captain = Club.Man(Club.now.eleven.captain)
            local leads = captain.no == leader.no and Man.Strength(captain) >= leader.strength
            lead, all = lead + (leads and 1 or 0), all + 1
        end
    end
    return lead .. " of " .. all
end

return Scenarios
