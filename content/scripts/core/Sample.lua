-- Sample clubs for screenshots of the menus and for tests: one in the middle of a season, and special cases.
local Sample = {}

local function Usual()
    Club.Create { slot = 12, name = "Ironquay", short = "IRO", crest = 12, shirts = { 6, 3, 1 }, captain = 9, seed = 1908 }
    local now = Club.now
    now.season.order = { 11, 10, 13, 14, 15, 16, 9 }
    now.season.seed = 4
    now.season.results = { { 2, 0 }, { 1, 1 }, { 3, 1 } }
    now.sessions = 2
    now.seen = { Welcome = true, LineUp = true, Gentler = "no" }
    now.moments = { ["1"] = 3, ["2"] = 1, ["3"] = 2 }
    Club.Scout(Random.New(7))
    return now
end

local function Played(own, other)
    local now = Usual()
    for round = 1, 7 do now.season.results[round] = { own, other } end
    return now
end

-- Adds players until the squad is full.
local function Fill()
    while #Club.now.men < Club.MaxPlayers do
        Club.SignScouted()
        Club.Scout(Random.New(#Club.now.men))
    end
end

-- Simulates this many league matches. Players found by the scout may join.
local function Play(matches)
    local random = Random.New(Club.now.season.seed, matches)
    for _ = 1, matches do
        local won, lost = Season.SimulateScore(random, math.floor(LineUp.Strength()), Season.Strength(Season.Fixture().other))
        local players = {}
        for place, id in ipairs(Club.now.eleven.men) do players[id] = { goals = place == 11 and won or 0 } end
        MatchResult.Apply("league", won, lost, players)
        Club.SignScouted()
    end
end

-- The sample clubs, by name.
local clubs = {
    Usual = Usual,
    Fresh = function()
        Usual()
        Club.Create { slot = 9, name = "W", short = "WWW", crest = 9, shirts = { 1, 6, 5 }, captain = 7, seed = 3 }
        Club.Scout(Random.New(8))
    end,
    -- The scout has found an exceptional talent.
    Talent = function() Usual().scout.top = 93 end,
    Full = function()
        Usual()
        Fill()
    end,
    -- Nobody can be released, and hardly anybody can be swapped.
    Few = function()
        local now = Usual()
        for i = #now.men, 1, -1 do
            if not LineUp.SlotOf(now.men[i].id) and #now.men > 11 then table.remove(now.men, i) end
        end
        LineUp.ReplaceUnavailable(true)
    end,
    Banned = function()
        for _, player in ipairs(Usual().men) do player.out, player.cards = 1, 2 end
        LineUp.ReplaceUnavailable(true)
    end,
    Lost = function()
        local now = Played(0, 5)
        now.cup.out = true
    end,
    -- The last match was a draw.
    Level = function() Usual().season.results[3] = { 1, 1 } end,
    -- Two defeats in a row, and the user has not been offered easier opponents yet.
    Beaten = function()
        local now = Usual()
        now.season.results, now.seen.Gentler = { { 2, 0 }, { 0, 1 }, { 1, 2 } }, nil
    end,
    -- Promoted from League 2 as runner-up.
    Up = function()
        local results = Played(2, 0).season.results
        for round = 1, Season.Matches do
            if Season.Place() > 1 then break end
            results[round] = { 0, 1 }
        end
    end,
    Down = function() Played(0, 2).season.league = 1 end,
    Won = function()
        local now = Played(4, 0)
        now.season.league, now.season.titles, now.cup.round = 1, 3, 4
        now.honours = { { 101, 1 }, { 201, 1 }, { 102, 2 } }
        for i = 1, 12 do now.moments[tostring(i)] = 3 end
    end,
    -- In its third season, with the longest name that fits and a full squad.
    Third = function()
        Usual()
        Club.Create {
            slot = 9, name = "Wanderers Bluehavn", short = "WAN", crest = 9, shirts = { 1, 6, 5 }, captain = 7, seed = 12,
        }
        Club.now.seen = { Welcome = true, LineUp = true, Gentler = "no" }
        for _ = 1, 2 do
            Play(Season.Matches)
            Club.NextSeason()
        end
        Play(4)
        Club.Scout(Random.New(10))
    end,
    Over = function()
        Played(1, 1)
        Club.NextSeason()
        Club.Scout(Random.New(9))
    end,
}

-- Returns what the result panel shows for the last match, as one of the league or of the cup.
local function Report(kind)
    local now, players = Club.now, {}
    local round = math.max(1, Season.Played())
    local score = now.season.results[round] or { 2, 1 }
    if kind == "league" then table.remove(now.season.results) else now.cup.round = math.min(3, now.cup.round) end
    for _, id in ipairs(now.eleven.men) do players[id] = {} end
    local level = kind == "cup" and score[1] == score[2]
    local news = MatchResult.Apply(kind, score[1], score[2], players, false, level and 1)
    local function Side(id, goals, scorer)
        local shirts = id == now.slot and now.shirts or Squads[id].shirts
        local minutes = { scorer .. " 12'", "34'", "58'", "71'", "80'" }
        return { name = Club.DisplayName(id), crest = Club.Crest(id), goals = goals, shirt = shirts[1],
            scorers = Texts.List(unpack(minutes, 1, goals)) }
    end
    return {
        own = Side(now.slot, score[1], "Kovarin"), other = Side(now.season.order[round], score[2], "Fendale"),
        ending = level and Texts.Get("AfterPenalties", 4, 3), news = MatchNews.Get(kind, news),
        scouted = news.scouted ~= nil, back = "Home",
        figures = { "54%", "46%", "11(6)", "8(2)", "4(1)", "7(3)", "5", "3", "7", "4", "81%", "77%" },
        best = { man = Club.Player(now.eleven.men[11]), rating = 8.4, ofAll = true, praise = { "HatTrick", "MostPasses" } },
    }
end

-- A server's response to the request for the list of friends.
local friends = {
    code = "K7PQ2M", asks = { { user = 4, name = "Dunmarsh", crest = 3 } },
    friends = {
        { user = 2, name = "Saltmere", crest = 7, code = "Q4MZ7A", here = true },
        { user = 3, name = "Wanderers Bluehavn", crest = 9, code = "H8TK2C" },
        -- Two clubs may have the same name, because users can keep the suggested one.
        { user = 5, name = "Saltmere", crest = 7, code = "B6WX3R" },
    },
}

-- Shows a screen with one of these clubs: "Squad LineUp", "OtherLineUp 14".
function Sample.Show(club, screen)
    clubs[club]()
    MenuStage.SetClubColor(Club.Colour())
    local name, thing = screen:match("^(%S+)%s*(.*)$")
    Screen.Close()
    if name == "MatchLoading" then CurrentMatch.preview = { Club.now, CurrentMatch.PreviewOf(14) } end
    if name == "MacthReady" then
        Sample.Teams()
        -- The shirts that the teams have once a match has been loaded.
        for side = 0, 1 do
            LuaHelper.GetMatchDataManager():GetTeamData(side):SetTeamShirtData(LuaHelper.GetMatchSetting():GetTeamShirtID(side))
        end
        return CurrentMatch.EnterPitch()
    end
    if name == "Result" then thing = Report(thing == "cup" and thing or "league") end
    -- Skips the film that introduces the player.
    if name == "Card" then Card.known = Club.now.scout and Club.now.scout.name end
    if thing == "Friends" then
        Connection.IsLocal, Online.RequestFriends = function() return false end, function(online) online:Draw(friends) end
    end
    -- "Episode 3 Lights": the conversation after its match.
    local number, talk = tostring(thing):match("^(%d+) (%S+)$")
    if talk then return Screen.Open(name, tonumber(number), talk) end
    Screen.Open(name, tonumber(thing) or thing ~= "" and thing or nil)
end

-- Returns all screens of the menus, as arguments for `Open`: `./play screen all` saves a screenshot of each.
function Sample.Screens()
    return "Home", "Squad Men", "Squad LineUp", "Squad Shirts", "League", "League Honours Won", "Cup Cup", "Cup Moments",
        "Academy", "Online", "Online Friends", "Story", "Settings Match", "Settings Picture", "Settings Sound", "Settings Keys",
        "Settings About", "Card", "Result", "Result Won", "Result Up", "Result Lost", "Result cup Won", "Result cup Lost",
        "Result cup Level", "NewClub", "OtherLineUp 14", "MatchLoading", "MacthReady", "Episode 1", "Home Won", "Home Up",
        "Home Lost", "Home Down", "Home Fresh", "Squad LineUp Won", "Cup Cup Won", "Squad Men Banned"
end

-- Changes the club: four matches of the season have been played, and its squad is full.
function Sample.PlayFour()
    Club.now.season.results = { { 1, 0 }, { 0, 0 }, { 1, 0 }, { 0, 1 } }
    Fill()
end

function Sample.Choose(...) Club.now.eleven.moves = { ... } end

-- Creates the teams for a kind of match, with one of these clubs or the current one.
function Sample.Teams(kind, number, club)
    if club then clubs[club]() end
    CurrentMatch.kind, CurrentMatch.number, Academy.man = kind or "league", number, Club.now.men[3]
    if CurrentMatch.kind == "league" and Season.IsOver() then Club.NextSeason() end
    LuaHelper.GetMatchSetting():SetMatchDefine(MatchKinds.Get("define"))
    CurrentMatch.CreateTeams()
end

-- Opens a screen. The last word may name a sample club.
function Sample.Open(...)
    local words, club = { ... }, "Usual"
    if clubs[words[#words]] then club = table.remove(words) end
    if #words > 0 then Sample.Show(club, table.concat(words, " ")) end
end

return Sample
