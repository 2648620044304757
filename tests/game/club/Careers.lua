-- Simulates whole careers with the club's rules alone. The club's own matches are not played: their results are drawn at random,
-- with the odds that users of three skill levels have in real matches.
local Careers = {}

local function Fail(text, ...)
    local season = Club.now and Club.now.season.no or 0
    error(string.format("career %d, season %d: " .. text, Careers.career, season, ...), 0)
end

local function IsWhole(number)
    return type(number) == "number" and number == math.floor(number)
end

-- Checks the invariants of a club: squad, line-up, league and table.
function Careers.Check()
    local now, ids, numbers, keepers = Club.now, {}, {}, 0
    for _, player in ipairs(now.men) do
        if ids[player.id] or player.id > now.last then Fail("the id %d is not unique", player.id) end
        if numbers[player.no] then Fail("two players have the shirt number %d", player.no) end
        ids[player.id], numbers[player.no] = player, true
        if player.no < 1 or player.no > 99 then Fail("invalid shirt number %d", player.no) end
        if player.age >= 35 or player.age < 17 then Fail("%s is %d years old", player.name, player.age) end
        if player.role == 1 then
            keepers = keepers + 1
            if player.no > 1 and player.no < 12 then Fail("goalkeeper %s has the shirt number %d", player.name, player.no) end
        end
        for ability = 1, 8 do
            local value = player.a[ability]
            if not IsWhole(value) or value < 10 or value > Player.MaxAbility then
                Fail("%s has an ability of %s", player.name, tostring(value))
            end
        end
        if player.a[6] < 55 then Fail("%s is too slow to play", player.name) end
    end
    local count = #now.men
    if count < Club.MinPlayers or count > Club.MaxPlayers or keepers < 2 then Fail("%d players, %d keepers", count, keepers) end
    local on = {}
    for place = 1, 11 do
        local player = ids[now.eleven.men[place] or 0]
        if not player or on[player] then Fail("position %d of the line-up is empty or filled twice", place) end
        on[player] = true
        if (place == 1) ~= (player.role == 1) then
            Fail("%s, %s, plays in position %d", player.name, Roles[player.role].name, place)
        end
    end
    for _, task in ipairs { "captain", "penalty", "free", "left", "right" } do
        if not on[ids[now.eleven[task]]] then Fail("the %s is not on the pitch", task) end
    end
    if not LineUpCheck.IsValid(MatchTeams.CreateOwn()) then Fail("other clients would reject the line-up") end
    local clubs = { [now.slot] = true }
    for _, id in ipairs(now.season.order) do
        if clubs[id] or id < 1 or id > Season.Clubs then Fail("club %d is in the league twice", id) end
        clubs[id] = true
    end
    if #now.season.order ~= 7 then Fail("%d clubs", #now.season.order) end
    local points, difference, rows = 0, 0, Season.Table()
    if #rows ~= 8 then Fail("%d clubs in the table", #rows) end
    for place, row in ipairs(rows) do
        local above = rows[place - 1] or row
        if above.points < row.points or above.points == row.points and above.difference < row.difference then
            Fail("position %d of the table is in the wrong order", place)
        end
        points, difference = points + row.points, difference + row.difference
        if row.played ~= Season.Played() then Fail("club %d has played %d matches", row.id, row.played) end
    end
    if difference ~= 0 or points < 8 * Season.Played() or points > 12 * Season.Played() then Fail("the table is impossible") end
end

-- Slots of the line-up that play: all of them, or those of the first two rounds of the cup, with three and five a side.
local allSlots, cupSlots = { 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11 }, { { 1, 6, 9 }, { 1, 3, 6, 8, 9 } }

-- Random goals and cards of everybody who plays, if we score `own` goals.
local function RandomEvents(kind, random, own)
    local players, eleven = {}, Club.now.eleven.men
    local places = kind == "cup" and cupSlots[Club.now.cup.round] or allSlots
    for _, place in ipairs(places) do
        players[eleven[place]] =
            { goals = 0, yellow = random:Fraction() < 0.12 and 1 or 0, red = random:Fraction() < 0.02 and 1 or 0 }
    end
    for _ = 1, own do
        local scorer = players[eleven[places[random:Integer(2, #places)]]]
        scorer.goals = scorer.goals + 1
    end
    return players
end

-- Checks the texts that the match shows in its captions: the competition, and the coach of each tactic routine.
local function CheckNames(kind)
    CurrentMatch.kind = kind
    local name = MatchModule.GetMatchName()
    if not name or name:find("NoDefine") then Fail("a match of the %s is called %s", kind, tostring(name)) end
    for move in pairs(Moves) do
        local coach = MatchModule.GetMoveCoach("Move" .. move)
        if not coach or coach:find("NoDefine") then Fail("the coach of move %d is called %s", move, tostring(coach)) end
    end
    CurrentMatch.kind = nil
end

-- How users play, fitted to some 600 matches that were actually played. `goals`: of both teams together. `edge`: a user's mean
-- goal difference at level 80 against an equal team. `perLevel`, `perPoint`: its change per level and per point of strength.
-- `skillOffsets`: by how many levels a match is harder or easier for a type of user. Counters to the opponent's tactics have too
-- small an effect to show in that many matches.
local goals, edge, perLevel, perPoint = 2.7, 0.45, 0.043, 0.1
local skillOffsets = { ordinary = 0, beginner = 14, good = -18 }

local function Goals(random, mean)
    local limit, product, count = math.exp(-math.max(0.2, mean)), random:Fraction(), 0
    while product > limit do product, count = product * random:Fraction(), count + 1 end
    return count
end

-- Returns a random result for a user of this type (a key of `skillOffsets`).
function Careers.Result(random, userType, level, difference)
    local gain = edge - (level + skillOffsets[userType] - 80) * perLevel + difference * perPoint
    return Goals(random, (goals + gain) / 2), Goals(random, (goals - gain) / 2)
end

local function Match(kind, random, userType, young)
    CheckNames(kind)
    local settings = LuaHelper.GetMatchSetting()
    local other = kind == "cup" and Season.CupOpponent() or Season.Fixture().other
    -- Follows the scout's advice in half of the matches.
    Manager.Prepare(other, random:Fraction() < 0.5)
    if young then Manager.Boys() end
    Tactics.Compare(MatchTeams.CreateOwn(kind == "league"), MatchTeams.CreateOpponent(other))
    local strength = Season.Strength(other)
    assert(MatchLevel.Get(settings.AILevel, 99) > MatchLevel.Get(settings.AILevel, 1), "A weaker club gets a higher level.")
    local level = MatchLevel.Get(settings.AILevel, strength)
    local own, against = Careers.Result(random, userType, level, LineUp.Strength() - strength)
    -- A shoot-out is a coin toss.
    local penalties = kind == "cup" and own == against and (random:Fraction() < 0.5 and 1 or -1)
    local news = MatchResult.Apply(kind, own, against, RandomEvents(kind, random, own), false, penalties)
    Manager.Train(4)
    if random:Fraction() < 0.9 then Manager.Scouted() end
    local offer = kind == "league" and MatchLevel.Offer()
    if offer then MatchLevel.Accept(offer) end
    return news
end

local function FoundClub(slot, seed)
    Club.Create { slot = slot, name = "Testers", short = "TST", crest = 12, shirts = { 6, 3, 1 }, captain = 9, seed = seed }
end

-- Whether the season is still undecided before its last two rounds. Simulates the other clubs' results `ways` times: in at least
-- `enough` cases, two wins have to lead to another outcome than two defeats.
local ways, enough = 8, 2
local outcomes = { 3, 3, 3, 1, 1, 0, 0, 0 }

local function IsOpen(random)
    local league, rows, differ = Club.now.season.league, Season.Table(), 0
    local function Ending(own)
        local place = 1
        for _, row in ipairs(rows) do place = place + (row.after > own and 1 or 0) end
        return place == 1 and "Champion" or league == 2 and place == 2 and "Up" or league == 1 and place > 6 and "Down" or "Stays"
    end
    for _ = 1, ways do
        local own
        for _, row in ipairs(rows) do
            if row.id == Club.now.slot then own, row.after = row.points + row.difference / 100, -100
            else row.after = row.points + row.difference / 100 + random:Choose(outcomes) + random:Choose(outcomes) end
        end
        differ = differ + (Ending(own + 6) ~= Ending(own) and 1 or 0)
    end
    return differ >= enough
end

-- Checks that promotion or relegation follows as announced after the last match.
local function CheckEnding(ending, league)
    local now = Club.now.season.league
    local came = now < league and "Up" or now > league and "Down" or "Stays"
    if ending == "Champion" then ending = league == 2 and "Up" or "Stays" end
    if came ~= ending then Fail("league %d announced %s, but it was %s", league, ending, came) end
end

-- Plays this many careers of one type of user. Returns three shares: careers with a promotion in the first two seasons, titles in
-- League 1 from season 6 on, and seasons that were undecided before the last two matches; then the mean number of titles and the
-- mean strength at the end. `young`: academy players always play.
function Careers.Play(careers, seasons, userType, young)
    local risen, late, champions, open, titles, strength = 0, 0, 0, 0, 0, 0
    for career = 1, careers do
        Careers.career = career
        local random = Random.New(career, 77)
        FoundClub(random:Integer(9, 16), career)
        LuaHelper.GetMatchSetting():SetMatchDifficulty(0)
        local up = false
        for season = 1, seasons do
            local cups, won = Club.CountHonours(Club.Honours.Cup), 0
            while not Season.IsOver() do
                if Season.Played() == Season.Matches - 2 and IsOpen(random) then open = open + 1 end
                Match("league", random, userType, young)
                while Season.IsCupOpen() do won = won + (Match("cup", random, userType, young).won and 1 or 0) end
                local rounds = math.min(3, math.floor(Season.Played() / 2))
                if not Club.now.cup.out and won ~= rounds then Fail("%d rounds of the cup were won, not %d", won, rounds) end
                Careers.Check()
            end
            if Club.CountHonours(Club.Honours.Cup) - cups ~= (won == 3 and 1 or 0) then
                Fail("wrong number of cups after %d wins", won)
            end
            local ending, league = Season.Ending(), Club.now.season.league
            local champion = league == 1 and ending == "Champion"
            if season > 5 then late, champions = late + 1, champions + (champion and 1 or 0) end
            local news = Club.NextSeason()
            CheckEnding(ending, league)
            Club.PromoteBoys(news.ready, news.spare)
            Careers.Check()
            up = up or season <= 2 and Club.now.season.league == 1
        end
        risen, titles, strength = risen + (up and 1 or 0), titles + Club.now.season.titles, strength + LineUp.Strength()
        -- Only surplus players can be released.
        for _, player in ipairs({ Club.ReleaseCandidates() }) do Club.Release(player) end
        Careers.Check()
    end
    return risen / careers, champions / math.max(1, late), open / careers / seasons, titles / careers, strength / careers
end

-- Plays one career. Returns a line for each season: the strength of the line-up and its league, and what happened.
function Careers.Course(career, seasons)
    Careers.career = career
    local random, lines = Random.New(career, 77), {}
    FoundClub(9 + career % 8, career)
    LuaHelper.GetMatchSetting():SetMatchDifficulty(0)
    for season = 1, seasons do
        local before, known, joined, cups = LineUp.Strength(), {}, 0, 0
        for _, player in ipairs(Club.now.men) do known[player.id] = true end
        local league, mean = Club.now.season.league, Season.MeanStrength()
        while not Season.IsOver() do
            Match("league", random, "ordinary")
            while Season.IsCupOpen() do
                Match("cup", random, "ordinary")
                cups = cups + 1
            end
        end
        for _, player in ipairs(Club.now.men) do joined = joined + (known[player.id] and 0 or 1) end
        local newcomers, own = 0, 0
        for _, player in ipairs(LineUp.Players()) do
            newcomers, own = newcomers + (known[player.id] and 0 or 1), own + (player.from == Club.now.slot and 1 or 0)
        end
        local place, row = Season.Place()
        table.insert(lines, string.format("season %2d  league %d  %d. with %2d points  line-up %.1f > %.1f, league %d  "
            .. "cup matches %d  %d new, %d play  %d home-grown  squad %d  level %d", season, league, place, row.points,
            before, LineUp.Strength(), mean, cups, joined, newcomers, own, #Club.now.men, LuaHelper.GetMatchSetting().AILevel))
        local news = Club.NextSeason()
        Club.PromoteBoys(news.ready, news.spare)
    end
    return table.concat(lines, "\n")
end

return Careers
