-- The kinds of matches, and what their results change.
local Matches = {}

-- Yellow cards that lead to a ban from the next league match.
local yellowsForBan = 3

-- Applies what a match changes. `men`: goals, yellow and red cards of those who played, by id. `left`: abandoned before it was
-- decided; then no task is done, and nobody has learnt anything. `penalties`: the margin in the shoot-out, below 0 if it was
-- lost.
function Matches.Count(kind, own, other, players, left, penalties)
    local now = Club.now
    local random = Random.New(now.season.seed, Season.Played(), now.cup.round, 5)
    local lead = own == other and penalties or own - other
    local news = { lead = lead, won = lead > 0, learnt = {}, banned = {} }
    if kind == "moment" then news.tasks = left and 0 or Matches.CountTasks(own, other) end
    if kind ~= "league" and kind ~= "cup" then return news end
    news.left = left
    -- Bans end with the season.
    local seasonContinues = Season.Played() + (kind == "league" and 1 or 0) < Season.Matches
    for _, player in ipairs(now.men) do
        local record = players[player.id]
        if kind == "league" and player.out > 0 and not record then player.out = player.out - 1 end
        if record then
            player.played, player.goals = player.played + 1, player.goals + (record.goals or 0)
            player.cards = player.cards + (record.yellow or 0)
            if seasonContinues and ((record.red or 0) > 0 or player.cards >= yellowsForBan) then
                player.cards, player.out = player.cards >= yellowsForBan and 0 or player.cards, 1
                table.insert(news.banned, player.id)
            end
            -- In the first season, all players are new.
            local isFirstMatch = player.played == 1 and (now.season.no > 1 or player.id == Club.StoryPlayer)
            if isFirstMatch and player.from == now.slot and Player.IsBoy(player) then news.debut = player.id end
            local ability = not left and Player.LearnFromMatch(player, random)
            if ability then table.insert(news.learnt, { id = player.id, ability = ability }) end
        end
    end
    if not left then now.sessions = math.min(Club.MaxSessions, now.sessions + 1) end
    if kind == "league" then
        table.insert(now.season.results, { own, other })
        if Season.IsOver() then now.season.own = Club.CountHomegrown() end
        if news.won then news.scouted = Club.Scout(random) end
    elseif news.won then
        now.cup.round = now.cup.round + 1
        if now.cup.round > 3 then
            Club.AddHonour(201)
            news.scouted = Club.Scout(random, true)
        end
    else now.cup.out = true end
    LineUp.ReplaceUnavailable(true)
    return news
end

-- The tasks: do not lose; win; concede no more goals. The best attempt is kept.
function Matches.CountTasks(own, other)
    local number, done = tostring(Matches.number), 0
    local tasks = { own >= other, own > other, other <= Stages[Matches.number].score[2] }
    -- Used instead if the match has tracked the tasks itself.
    for i, task in ipairs(Matches.told and Matches.told.tasks or {}) do tasks[i] = task == 1 end
    for _, task in ipairs(tasks) do done = done + (task and 1 or 0) end
    local now, before = Club.now, Matches.Tasks()
    now.tasks = now.tasks or {}
    local account = LuaHelper.GetGameSDKManager()
    if alive(account) then account:OnAwardButtonClick(number, tostring(done)) end
    if done > (now.moments[number] or 0) then now.moments[number], now.tasks[number] = done, tasks end
    if Matches.Tasks() == 3 * #Stages and before < 3 * #Stages then Club.AddHonour(301) end
    return done
end

-- Whether a task of a moment is done. Older saved clubs only know how many are.
function Matches.TaskDone(number, task)
    local now = Club.now
    local tasks = now.tasks and now.tasks[tostring(number)]
    if tasks then return tasks[task] end
    return task <= (now.moments[tostring(number)] or 0)
end

-- The cup's rounds open after the second, fourth and sixth league match.
function Matches.CupOpen()
    local cup = Club.now.cup
    return not cup.out and cup.round <= 3 and Season.Played() >= 2 * cup.round
end

-- The opponent in the cup: a different club of the user's league in each round, and in the final the strongest one left.
function Matches.CupOpponent()
    local season, round = Club.now.season, Club.now.cup.round
    local function Opponent(of) return season.order[(season.seed + 2 * of) % 7 + 1] end
    if round < 3 then return Opponent(round) end
    local best
    for _, id in ipairs(season.order) do
        local isNew = id ~= Opponent(1) and id ~= Opponent(2)
        if isNew and (not best or Season.Strength(id) > Season.Strength(best)) then best = id end
    end
    return best
end

-- A moment has the same opponent all through a season.
function Matches.MomentOpponent(number)
    return Club.now.season.order[(number - 1) % 7 + 1]
end

-- Rows of `MatchDefine` by kind of match. In the cup, teams grow from three players to eleven.
local matchDefines = { league = 1, moment = 7, practice = 2, friend = 1, story = 1, first = 5 }
local cupDefines = { 3, 4, 1 }

-- The situation at the start of a moment, with the earlier goals and their minutes, so that the scoreboard tells a story.
local function Background(number)
    local stage = Stages[number]
    -- With `BecomeHard`, opponents get stronger while the user leads by two goals.
    local story = { StartTime = stage.start, InitScore = stage.score, TeamStrategy = true, BecomeHard = true,
        Task_1 = stage.tasks[1], Task_2 = stage.tasks[2], Task_3 = stage.tasks[3] }
    for rule, value in pairs(stage.rules) do story[rule] = value end
    for side, name in ipairs { "PC", "NPC" } do
        local scorers, times, goals = {}, {}, stage.score[side]
        for i = 1, goals do scorers[i], times[i] = 12 - i, math.floor(stage.start[1] * (i - 0.4) / (goals + 0.3)) end
        story[name .. "GoalScorer"], story[name .. "GoalTime"] = scorers, times
    end
    return story
end

-- The matches of the evenings. The second evening: 60 minutes played and a goal behind, until the boy scores. The third: level,
-- played to the end.
local scenes = {
    [2] = {
        StartTime = { 60, 0, 1, 0 }, InitScore = { 0, 1 }, NPCGoalScorer = { 10 }, NPCGoalTime = { 23 }, Task_1 = 13,
        FinishCondition = 3, FinishParameter = { 1, 0 }, BackCondition = 1, BackParameter = { 88, 3, 1, 1 },
        SkipCondition = 2, SkipParameter = { 75 }, ReduceDifficulty = true, BecomeEasy = true, TeamStrategy = true,
    },
    [3] = {
        StartTime = { 70, 0, 1, 0 }, InitScore = { 1, 1 },
        PCGoalScorer = { 10 }, PCGoalTime = { 31 }, NPCGoalScorer = { 11 }, NPCGoalTime = { 52 },
        Task_1 = 2, Task_2 = 13, Task_3 = 4, GoldTaskIcon = 1, UseFunctionSkipMatch = true, SkipType = 1,
        ReduceDifficulty = true, TeamStrategy = true,
    },
}

-- The opponent by kind of match; nil if it is not one of the island's clubs.
local opponents = {
    league = function() return Season.Fixture().other end, cup = function() return Matches.CupOpponent() end,
    moment = function() return Matches.MomentOpponent(Matches.number) end,
}

-- The opponent in a lesson or on an evening. In the user's first match it is not the one who comes first in the league.
local function Visitor(kind) return Club.now.season.order[kind == "first" and Season.Matches or 1] end

-- If the boy is not in the eleven, somebody else has to score.
local function Scene(number)
    local scene = {}
    for key, value in pairs(scenes[number]) do scene[key] = value end
    if LineUp.SlotOf(Club.StoryPlayer) then return scene end
    if number == 3 then scene.Task_2 = 1
    else
        scene.Task_1, scene.FinishCondition, scene.FinishParameter, scene.BackParameter = 1, 1, { 1, -1 }, { 88, 3, 1, 0 }
    end
    return scene
end

-- The level follows the difference in strength, by at most `maxHarder` against stronger clubs and `maxEasier` against weaker
-- ones. In a club's first match, it is lower by `beginnerHelp`, and with every match played this help shrinks by `helpPerMatch`.
local maxHarder, maxEasier, beginnerHelp, helpPerMatch = 6, 12, 12, 3

-- In League 1, the level is higher by `leagueOneLevel`, and by `levelPerTitle` for every title of the user's club, up to
-- `maxTitles`.
local leagueOneLevel, levelPerTitle, maxTitles = 10, 5, 5

-- How well the opponents play. `level`: the user's setting, for opponents as strong as his team.
function Matches.Level(level, strength)
    local difference, season = math.max(-maxEasier, math.min(maxHarder, strength - LineUp.Strength())), Club.now.season
    if season.league == 1 then level = level + leagueOneLevel + levelPerTitle * math.min(maxTitles, season.titles) end
    return level + math.floor(difference + 0.5) - math.max(0, beginnerHelp - helpPerMatch * Story.Played())
end

-- How much harder than a league match each round of the cup is.
local cupLevels = { 0, 8, 16 }
-- Rules "Overtime" and "ShootOut": a level score leads into extra time, and then to penalties.
local knockoutRules = 512 + 1024

local function BeginCup(settings, level)
    settings:InitMatchBG { Difficult = level + cupLevels[Club.now.cup.round], TeamStrategy = true }
    settings:SetMatchRule(knockoutRules)
end

-- Users who have just lost twice, or won four times, may not know that another level would suit them better. After accepting an
-- offer, they get the next one after `again` more matches.
local offers = {
    { name = "Gentler", text = "LostTwice", matches = 2, again = 2, step = -1, other = "Harder" },
    { name = "Harder", text = "WonFour", matches = 4, again = 2, step = 1, other = "Gentler" },
}
-- The highest level has to be chosen in the settings.
local highestOffered = 3

local function IsDue(offer)
    local settings, answer, results = LuaHelper.GetMatchSetting(), Club.now.seen[offer.name], Club.now.season.results
    for i = #results - offer.matches + 1, #results do
        if not results[i] or (results[i][2] - results[i][1]) * offer.step >= 0 then return false end
    end
    local level = settings.MatchDifficulty + offer.step
    return level >= 0 and level <= highestOffered and answer ~= "no" and not (answer and Story.Played() < answer + offer.again)
end

-- The change of level that would suit the user now, or nil.
function Matches.Offer()
    for _, offer in ipairs(offers) do
        if IsDue(offer) then return offer end
    end
end

function Matches.Accept(offer)
    local settings, seen = LuaHelper.GetMatchSetting(), Club.now.seen
    settings:SetMatchDifficulty(settings.MatchDifficulty + offer.step)
    -- If it was too much, he may be offered the way back.
    seen[offer.name], seen[offer.other] = Story.Played(), nil
end

-- A club as shown on the loading screen.
function Matches.Guests(id) return { name = Club.DisplayName(id), crest = Squads[id].crest, shirts = Squads[id].shirts } end

-- Starts loading a match. `Teams` is called later to create both teams.
function Matches.Begin(kind, number)
    MatchModule.Kind, Matches.number = kind, number
    local other = opponents[kind] and opponents[kind]()
    local guests = other or (kind == "first" or kind == "story") and Visitor(kind)
    Matches.coming = guests and { Club.now, Matches.Guests(guests) } or nil
    local settings = LuaHelper.GetMatchSetting()
    Matches.lent = false
    -- Clears what was set for the last match.
    settings:SetMatchDefine(0)
    settings:SetMatchDefine(Matches.Define())
    if kind == "league" and not Season.Fixture().home then settings.HostSide = 1 end
    if kind == "moment" then settings:InitMatchBG(Background(number)) end
    if kind == "story" then settings:InitMatchBG(Scene(number)) end
    -- Receives the goals of both teams, the boy's rating and goals, and which of the three tasks are done.
    Matches.told = nil
    settings:SetCallback(function(home, away, mark, goals, ...)
        Matches.told = { boy = goals, tasks = { ... } }
    end)
    -- Easy enough for everyone who has followed the lesson.
    local level = kind == "first" and 60 or settings.AILevel
    if kind == "league" or kind == "cup" then level = Matches.Level(level, Season.Strength(other)) end
    if kind == "cup" then BeginCup(settings, level) end
    -- Blocks input until the loading screen appears.
    LuaHelper.GetPanelManager():ShowBlock("Begin", 0)
    LuaHelper.GetMainManager():LoadSceneBattle(0, level, true, 0)
end

function Matches.IsFriendly() return MatchModule.Kind == "practice" and (Matches.number or 0) > 0 end

function Matches.Define()
    local kind = MatchModule.Kind
    -- The last moment has players of its own.
    if kind == "moment" and Matches.number == #Stages then return 9 end
    -- A friendly of the academy is a practice match with its own row.
    if kind == "drill" or Matches.IsFriendly() then return Matches.number end
    -- Help for beginners.
    if kind == "league" and Club.now.season.no == 1 and Season.Played() < 3 then return 6 end
    return kind == "cup" and cupDefines[Club.now.cup.round] or matchDefines[kind] or 1
end

-- Lessons are written for one formation.
function Matches.Shaped(side)
    if MatchModule.Kind == "first" or MatchModule.Kind == "drill" then
        local slots = Formations["4-4-2"]
        side.men, side.slots = LineUp.Choose(side.men, slots), slots
    end
    return side
end

function Matches.Teams()
    local kind, other = MatchModule.Kind
    if kind == "friend" then return FriendMatch.InitTeams() end
    if opponents[kind] then other = LineUp.TeamOf(opponents[kind]())
    elseif kind == "practice" then other = LineUp.Reserves()
    else other = LineUp.TeamOf(Visitor(kind), math.floor(LineUp.Strength()) - 4) end
    Matches.sides = { Matches.Shaped(LineUp.OwnTeam(kind == "league")), Matches.Shaped(other) }
    -- Lessons are the same for everybody, so tactics don't matter there.
    if kind ~= "first" and kind ~= "drill" then LineUp.CompareTactics(unpack(Matches.sides)) end
    local settings = LuaHelper.GetMatchSetting()
    if kind == "cup" and settings:GetMatchPlayerNum() < #Matches.sides[1].men then
        LineUp.MakeSmallSided(Matches.sides[1], settings.MatchPlayer1)
        LineUp.MakeSmallSided(Matches.sides[2], settings.MatchPlayer2)
    end
    -- In a drill, the trainee plays in the required position and keeps his full abilities.
    if kind == "drill" then Academy.Bring(Matches.sides[1].men, Matches.number == 13 and 8 or 10)
    else for _, side in ipairs(Matches.sides) do LineUp.AdaptToRoles(side) end end
    LuaHelper.GetMatchDataManager():InitMatchTeamData(unpack(Matches.sides))
end

-- Matches that begin in the middle of play, or with a friend who waits.
local withoutIntroduction = { friend = true, drill = true, moment = true, story = true }

-- Both teams are ready: presents the captains, then starts the match.
function Matches.Ready()
    Matches.coming = nil
    local main, startsAtOnce = LuaHelper.GetMainManager(), withoutIntroduction[MatchModule.Kind]
    -- There is no main manager in `./play screen`.
    if startsAtOnce or alive(main) and main.IsSKIP_BATTLE then
        Screen.Uncover("MatchLoading")
        main:EnterSceneBattle()
        if startsAtOnce then return end
        Matches.PlayRest(0)
        return LuaHelper.SendMessageCommand(NotiConst.Match_End, 1)
    end
    local shown = {}
    for i, side in ipairs(Matches.sides) do
        local team = LuaHelper.GetMatchDataManager():GetTeamData(i - 1)
        local captain = team:GetPlayerDataByDatabaseID(team.LeaderDatabaseID)
        shown[i] = { name = side.name, crest = Club.Crest(side.club), team = team, captain = captain }
    end
    Screen.Open("MacthReady", shown, function()
        Screen.Close()
        LuaHelper.GetMainManager():EnterSceneBattle()
        -- The first practice match begins with a lesson about all kicks. Later, the user can end practice at any time.
        if MatchModule.Kind ~= "practice" or Matches.IsFriendly() then return end
        if Club.now.seen.Kicks then return LuaHelper.SendMessageCommand(NotiConst.Show_Training_Skip_Btn, true) end
        LuaHelper.GetGuideManager():StartTimeLineByName("Kicks", 0)
        -- The clock stands still during the lesson, so that a whole match is left to try the kicks.
        LuaHelper.GetMatchSetting().IsTimeEclipse = false
    end)
end

-- A lesson outside the menus is over, or was skipped.
Event.On("Learnt", function(name)
    LuaHelper.GetGuideManager():DestroyGuide()
    LuaHelper.GetMatchSetting().IsTimeEclipse = true
    Club.now.seen[name] = true
    Club.Save()
end)

-- The honour for winning League 1 and the cup in one season.
local doubleHonour = 202

local function Headline(kind, news)
    if kind == "league" then
        local place, ending = Season.Place(), Season.Ending()
        if ending == "Champion" then return Texts.Get("Honour" .. Club.SeasonHonours()[1]) end
        if ending == "Up" or ending == "Down" then return Texts.Get("Ends" .. ending) end
        return place == 1 and Texts.Get("TopOf", Texts.Get("League" .. Club.now.season.league))
            or Texts.Get("PlaceIn", Texts.Ordinal(place), Texts.Get("League" .. Club.now.season.league))
    end
    if kind == "cup" then
        local cup = Club.now.cup
        if news.won and Club.SeasonHonours()[1] == doubleHonour then return Texts.Get("Honour" .. doubleHonour) end
        return Texts.Get(not news.won and "CupOut" or cup.round > 3 and "CupWon" or "CupThrough")
    end
    if kind == "moment" then return Texts.Get("TasksOfThree", news.tasks) end
    return Texts.Get(news.given and "AnotherTime" or "JustPlayed")
end

-- Other news, beginning with what matters for the next match.
local function Details(kind, news)
    if kind == "first" then return Texts.Get("WasFriendly") end
    -- The button below leads to the new player.
    if news.scouted then return Texts.Get(kind == "cup" and "TalentFound" or "ScoutFound") end
    local feats = Club.SeasonHonours()
    -- Other achievements of the champions.
    if #feats > 1 and (kind == "league" or news.won) then return Texts.Get("HonourHow" .. feats[1]) end
    if #news.banned > 0 then
        local names = {}
        for i, id in ipairs(news.banned) do names[i] = Club.Player(id).name end
        return Texts.Get("NowBanned", Texts.List(unpack(names)))
    end
    if news.left then return Texts.Get("LeftEarly") end
    if news.debut then return Texts.Get("Debut", Club.Player(news.debut).name) end
    local count = #news.learnt
    local function Name(i) return Club.Player(news.learnt[i].id).name end
    if count == 0 then return "" end
    if count == 1 then return Texts.Get("HasLearnt", Name(1)) end
    if count == 3 then return Texts.Get("ThreeHaveLearnt", Name(1), Name(2), Name(3)) end
    return Texts.Get(count == 2 and "TwoHaveLearnt" or "HaveLearnt", Name(1), Name(2), count - 2)
end

-- The texts below the score. `lead`: the margin in goals, or else in penalties. `trophy`: the match has decided a title or the
-- cup. `up`: the club is promoted.
function Matches.News(kind, news)
    local title = kind == "league" and Season.Ending() == "Champion"
    local cup = kind == "cup" and news.won and Club.now.cup.round > 3
    return { lead = news.lead, title = Headline(kind, news), what = Details(kind, news), trophy = title or cup,
        up = kind == "league" and Season.Ending() == "Up" }
end

-- The user has left the rest to his team: simulates the goals of the remaining minutes.
function Matches.PlayRest(minute)
    local duration, midfield, front = 90, 6, 10
    local played = LuaHelper.GetMatchDataManager().MatchData
    local random = Random.New(Club.now.season.seed, Story.Played(), Matches.number, minute)
    local function Strength(side)
        local sum = 0
        for _, player in ipairs(side.men) do sum = sum + Player.Strength(player) end
        return sum / #side.men
    end
    local goals = {}
    for side, scored in ipairs { Season.SimulateScore(random, Strength(Matches.sides[1]), Strength(Matches.sides[2])) } do
        for _ = 1, scored do table.insert(goals, { side = side - 1, minute = random:Integer(1, duration) }) end
    end
    table.sort(goals, function(a, b) return a.minute < b.minute end)
    for _, goal in ipairs(goals) do
        if goal.minute > minute then
            local team = played:GetTeamData(goal.side)
            local player = team:GetPlayerData(random:Integer(midfield, front))
            played:AddGoalCount(goal.side)
            player:AddGoalCountEx(0)
            team:AddGoal(player.LastName, goal.minute)
        end
    end
end

-- The score after a team has given up: as the tables say, or the current one if that is worse.
function Matches.Conceded(goals, others)
    if others - goals < GivenUp.won - GivenUp.lost then return GivenUp.lost, GivenUp.won end
    return goals, others
end

-- The screens from which another match of the same kind can be started.
local returnScreens = { cup = "Cup", moment = "Cup", practice = "Squad", friend = "Online" }

-- One team, as shown with the result.
local function TeamReport(side, name, club)
    return { name = name, crest = Club.Crest(club), goals = side.goals, scorers = side.scorers, shirt = side.shirt,
        keeper = side.keeper }
end

-- Possession, shots, fouls, corners, free kicks and passes; the user's team first in each pair.
function Matches.Figures(side)
    local figures = LuaHelper.GetMatchDataManager():GetMatchEndTeamStatistical()
    local own = {}
    for i = 1, #figures, 2 do own[i], own[i + 1] = figures[i + side], figures[i + 1 - side] end
    return own
end

-- How the match ended, if not after 90 minutes: a final may take longer, and the match of an evening may be shorter.
local function Ending(own, other)
    if own.penalties ~= other.penalties then return Texts.Get("AfterPenalties", own.penalties, other.penalties) end
    local played = LuaHelper.GetMatchDataManager()
    -- The minute alone is not enough, because the referee lets an attack finish.
    if played:HadExtraTime() then return Texts.Get("AfterExtraTime") end
    local minute = Util.GetShowTimemin(played:GetMatchActualTimeMs())
    if minute > 0 and minute < 85 then return Texts.Get("OverAfter", minute) end
end

-- Called after full time. Changes are saved before they are shown. A match that was given up counts as lost. `home` and `away`:
-- what each team did; by default taken from the match, which still exists.
function Matches.Ended(given, reason, home, away)
    local kind, played = MatchModule.Kind, LuaHelper.GetMatchDataManager()
    -- The user may have been the away team, as a friend's guest, or have led the reserves.
    local side = played:GetMySideID()
    local own, other = home or ClubLineUp.Report(0), away or ClubLineUp.Report(1)
    if side == 1 then own, other = other, own end
    -- After a restart, the club may still be loading.
    if not own or not Club.now then return Matches.Leave("Home") end
    -- Ending a practice match early has no consequences.
    local back = Matches.IsFriendly() and "Academy" or returnScreens[kind] or "Home"
    if kind == "practice" and given then return Matches.Leave(back) end
    local left = false
    if kind == "friend" then FriendMatch.ApplyResult(own, other)
    elseif given then
        local lost, won = Matches.Conceded(own.goals, other.goals)
        -- If he is far behind, he may leave without consequences. A moment has to be played to its end.
        left = lost ~= own.goals or won ~= other.goals or kind == "moment"
        -- Goals awarded by the tables have no scorers.
        if lost ~= own.goals or won ~= other.goals then own.scorers, other.scorers = "", "" end
        own.goals, other.goals = lost, won
    end
    if kind == "drill" then return Academy.Drilled(given) end
    local news = Matches.Count(kind, own.goals, other.goals, own.men, left, own.penalties - other.penalties)
    -- Enter alone continues. It leads to the cup only if the next round can be played.
    if kind == "cup" and not Matches.CupOpen() then back = "Home" end
    -- The friend may be the one who left.
    news.given = left or given and own.goals <= other.goals
    if kind == "first" then Club.now.story.next = math.max(Club.now.story.next, 2) end
    if kind == "story" then
        local boy = Matches.told and Matches.told.boy or 0
        local won = Matches.number == 3 and own.goals > other.goals or Matches.number == 2 and boy > 0
        Matches.after = { Matches.number, Evening.After(Matches.number, won) }
    end
    Club.Save()
    local best = Club.Player(not left and not Matches.lent and own.best or 0)
    if best then Home.best = best.id end
    Screen.Open("Result", {
        own = TeamReport(own, played:GetUserTeamName(), Club.now.slot),
        other = TeamReport(other, played:GetTeamData(1 - side).Name, Matches.sides[2].club),
        -- The statistics of the first match only make sense for a whole one.
        figures = not (kind == "first" and given) and Matches.Figures(side) or nil,
        best = best and { man = best, rating = own.rating, ofAll = own.rating >= other.rating, praise = own.praise },
        news = Matches.News(kind, news),
        -- If this match has earned an evening, the evening comes first, and the scout's player after it.
        scouted = news.scouted ~= nil and Story.Waiting() == 0, back = back,
        ending = Ending(own, other), given = given and (reason == 3 and "RGiveUp" or "GivenUp"),
    })
    -- One of the two has lost the connection.
    if kind == "friend" and given then LuaHelper.GetPanelManager():OpenSpecWindow(reason) end
end

-- After an evening's match, a film leads back. It reports the goal difference.
local function PlayReturnFilm()
    local settings = LuaHelper.GetMatchSetting()
    settings:SetCallback(function(difference)
        settings:SetCallback(nil)
        if Matches.after then Matches.after[3] = difference end
    end)
    return LuaHelper.GetGuideManager():StartTimeLineByName("Leaving", 0)
end

-- Returns to a screen of the menus.
function Matches.Leave(screen)
    if Matches.after and PlayReturnFilm() then return Screen.Close() end
    Game.next = screen ~= "Home" and screen or nil
    LuaHelper.GetMainManager():BackToSceneMain()
end

-- Number of tasks done in all moments.
function Matches.Tasks()
    local sum = 0
    for _, done in pairs(Club.now.moments) do sum = sum + done end
    return sum
end

-- The next coach to join, and the number of tasks that it takes. Nil when all have joined.
function Matches.NextCoach()
    local coach, tasks
    for _, about in pairs(Moves) do
        if about.tasks > Matches.Tasks() and (not tasks or about.tasks < tasks) then coach, tasks = about.coach, about.tasks end
    end
    return coach, tasks
end

-- The moves that can be chosen. Their coaches join one after another, and moves stay available once known.
function Matches.Moves()
    local known = {}
    for move, about in pairs(Moves) do
        if about.tasks <= Matches.Tasks() then table.insert(known, move) end
    end
    table.sort(known)
    return known
end

return Matches
