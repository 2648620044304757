-- Scenarios for the tests of single rules. Each of them founds a new club.
local Scenarios = {}

local function FoundClub()
    Club.Create { slot = 9, name = "Testers", short = "TST", crest = 12, shirts = { 6, 3, 1 }, captain = 9, seed = 1 }
end

-- Plays the first cup moment, which starts at 0–0, with each of these results in turn. Returns after each which tasks are done.
function Scenarios.After(...)
    FoundClub()
    local after = {}
    for _, result in ipairs { ... } do
        Moments.CountTasks(1, tonumber(result:sub(1, 1)), tonumber(result:sub(3, 3)))
        local done = {}
        for task = 1, 3 do table.insert(done, Moments.IsTaskDone(1, task) and task or "-") end
        table.insert(after, table.concat(done))
    end
    return table.concat(after, " ")
end

-- Loses a league match. Returns whether anybody has improved, the number of training sessions, and of rounds played. `left`: the
-- user quit early.
function Scenarios.Lost(left)
    FoundClub()
    local players = {}
    -- Young players improve most.
    for _, player in ipairs(Club.now.men) do player.age = 18 end
    for _, id in ipairs(Club.now.eleven.men) do players[id] = {} end
    local news = MatchResult.Apply("league", 0, 3, players, left)
    return #news.learnt > 0, Club.now.sessions, Season.Played()
end

-- The captain is sent off. Returns who is captain after that match and after the next one, "he" or "another", and whether he is
-- back in his old position.
function Scenarios.Banned()
    FoundClub()
    local captain, place = Club.now.eleven.captain, LineUp.SlotOf(Club.now.eleven.captain)
    local leads = {}
    for _ = 1, 2 do
        local players = {}
        for _, id in ipairs(Club.now.eleven.men) do players[id] = { red = id == captain and #leads == 0 and 1 or 0 } end
        MatchResult.Apply("league", 1, 1, players)
        table.insert(leads, Club.now.eleven.captain == captain and "he" or "another")
    end
    return table.concat(leads, ", "), LineUp.SlotOf(captain) == place
end

-- A player gets a yellow card in each of three matches. Returns after each match, and a fourth, whether he is suspended.
function Scenarios.Booked()
    FoundClub()
    local booked, says = Club.Player(Club.now.eleven.men[5]), {}
    for match = 1, 4 do
        MatchResult.Apply("league", 1, 1, match < 4 and { [booked.id] = { yellow = 1 } } or {})
        table.insert(says, booked.out == 0 and "plays" or "misses one")
    end
    return table.concat(says, ", ")
end

-- The first episode of the story is interrupted and repeated, and now the other young player is chosen. Returns who has joined
-- the club, and by how many players the squad has grown.
function Scenarios.Boys()
    FoundClub()
    local before = #Club.now.men
    Episode.number = 1
    for _, name in ipairs { "Mika", "Juno" } do Episode:Choose(name) end
    return Club.Player(Club.StoryPlayer).name, #Club.now.men - before
end

-- Plays a cup match that ends level and goes to penalties. `lead`: the difference in the shoot-out. Returns the next round, and
-- whether we are out.
function Scenarios.Penalties(lead)
    FoundClub()
    MatchResult.Apply("cup", 1, 1, {}, false, lead)
    return Club.now.cup.round, Club.now.cup.out == true
end

-- Scouts keep searching for a full squad. Returns how often they report somebody new in this many wins, and whether each of those
-- players would improve the team.
function Scenarios.Full(wins)
    FoundClub()
    local random, names, reported, help = Random.New(3), {}, 0, true
    while #Club.now.men < Club.MaxPlayers do Club.Add(Player.New(random, 4, 25, 60, names)) end
    for _ = 1, wins do
        local before, player = Club.now.scout, Club.Scout(random)
        if player then
            local _, gain, worth = LineUp.ReplacedBy(player)
            reported, help = reported + 1, help and player ~= before and (gain > 0 or Player.Potential(player) > worth)
        end
    end
    return reported, help
end

-- Players of this age play every match and never train. Returns by how much they exceed their predicted strength, on average.
function Scenarios.Grown(age)
    local random, players, matches, above = Random.New(age), 200, 8, 0
    for _ = 1, players do
        local player = Player.New(random, random:Integer(1, 13), age, random:Integer(60, 75), {})
        above = above - Player.Potential(player) / players
        while player.age < 26 do
            for _ = 1, matches do Player.LearnFromMatch(player, random) end
            player.age = player.age + 1
        end
        above = above + Player.Strength(player) / players
    end
    return above
end

-- A scouted player of 29 never gets an answer. Returns his age after each of this many summers, or "gone".
function Scenarios.Waiting(summers)
    FoundClub()
    Club.now.scout = Player.New(Random.New(3), 9, 29, 70, {})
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
    local season = Club.now.season
    season.league, season.results = 1, { { 9, 0 }, { 9, 0 }, { 9, 0 }, { 9, 0 }, { 9, 0 }, { 9, 0 } }
    MatchResult.Apply("league", 9, 0, {})
    for _, player in ipairs(Club.now.men) do player.from = 3 end
    Club.NextSeason()
    return Club.CountHonours(Club.Honours.Homegrown)
end

-- A club signs every goalkeeper it can and releases everybody else it may; the rest are suspended. Returns how many goalkeepers
-- have to play outfield, now and after the next summer.
function Scenarios.Keepers()
    FoundClub()
    local random, names = Random.New(3), {}
    local function Misplaced()
        local side, count = MatchTeams.CreateOwn(true), 0
        for place = 2, 11 do count = count + (side.men[place].role == 1 and 1 or 0) end
        return count
    end
    for _ = 1, 20 do
        if #Club.now.men < Club.MaxPlayers then Club.Add(Player.New(random, 1, 25, 90, names)) end
        for _, player in ipairs { unpack(Club.now.men) } do
            if player.role ~= 1 then Club.Release(player) end
        end
    end
    for _, player in ipairs(Club.now.men) do
        local isKeeper = player.role == 1
        player.out, player.age = isKeeper and 0 or 1, isKeeper and 20 or 34
    end
    local now = Misplaced()
    Club.NextSeason()
    return now, Misplaced()
end

-- Returns the share of his strength that a forward keeps when he plays in defence.
function Scenarios.Misplaced()
    FoundClub()
    local players = Club.now.eleven.men
    players[2], players[11] = players[11], players[2]
    local side = MatchTeams.CreateOwn()
    local before = Player.Strength(side.men[2])
    ClubLineUp.Team(MatchTeams.AdaptToRoles(side), 0)
    return Player.Strength(side.men[2]) / before
end

-- Returns by how much a team of the tenth season is stronger than one of the first in an online match.
function Scenarios.Friends()
    FoundClub()
    local first = FriendMatch.OwnLineUp()
    for _, player in ipairs(Club.now.men) do Player.SetStrength(player, 90) end
    local _, _, home, away = FriendMatch.CreateTeams(first, FriendMatch.OwnLineUp())
    local difference = 0
    for i = 1, 11 do difference = difference + (Player.Strength(away.men[i]) - Player.Strength(home.men[i])) / 11 end
    return difference
end

-- Returns how many of the selectable captains wear the armband once they are chosen.
function Scenarios.Leaders()
    local lead, all = 0, 0
    for slot, leaders in pairs(Captains) do
        for _, leader in ipairs(leaders) do
            Club.Create {
                slot = slot, name = "Testers", short = "TST", crest = 12, shirts = { 6, 3, 1 }, captain = leader.no, seed = 1,
            }
            local captain = Club.Player(Club.now.eleven.captain)
            local leads = captain.no == leader.no and Player.Strength(captain) >= leader.strength
            lead, all = lead + (leads and 1 or 0), all + 1
        end
    end
    return lead .. " of " .. all
end

return Scenarios
