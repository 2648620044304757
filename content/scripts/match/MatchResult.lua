-- What happens after full time: the result changes the club, and is shown.
local MatchResult = {}

-- Yellow cards that lead to a ban from the next league match.
local yellowsForBan = 3

-- Updates a player after a match: his goals, his cards, and what he has learnt.
local function UpdatePlayer(player, record, canBan, random, news)
    local now = Club.now
    player.played, player.goals = player.played + 1, player.goals + (record.goals or 0)
    player.cards = player.cards + (record.yellow or 0)
    if canBan and ((record.red or 0) > 0 or player.cards >= yellowsForBan) then
        player.cards, player.out = player.cards >= yellowsForBan and 0 or player.cards, 1
        table.insert(news.banned, player.id)
    end
    -- In the first season, all players are new, so only the boy's first match is news.
    local isFirstMatch = player.played == 1 and (now.season.no > 1 or player.id == Club.StoryPlayer)
    if isFirstMatch and player.from == now.slot and Player.IsBoy(player) then news.debut = player.id end
    local ability = not news.left and Player.LearnFromMatch(player, random)
    if ability then table.insert(news.learnt, { id = player.id, ability = ability }) end
end

local function FinishLeagueMatch(own, other, random, news)
    local season = Club.now.season
    table.insert(season.results, { own, other })
    if Season.IsOver() then season.own = Club.CountHomegrown() end
    if news.won then news.scouted = Club.Scout(random) end
end

local function FinishCupMatch(random, news)
    local cup = Club.now.cup
    if not news.won then
        cup.out = true
        return
    end
    cup.round = cup.round + 1
    if Season.IsCupWon() then
        Club.AddHonour(Club.Honours.Cup)
        news.scouted = Club.Scout(random, true)
    end
end

-- Applies what a match changes, and returns the news. `records`: goals, yellow and red cards of those who played, by id.
-- `left`: abandoned before it was decided; then no task is done, and nobody has learnt anything. `penalties`: the margin in the
-- shoot-out, below 0 if it was lost.
function MatchResult.Apply(kind, own, other, records, left, penalties)
    local now = Club.now
    local random = Random.New(now.season.seed, Season.Played(), now.cup.round, 5)
    local lead = own == other and penalties or own - other
    local news = { lead = lead, won = lead > 0, learnt = {}, banned = {} }
    if kind == "moment" then
        local tasks = CurrentMatch.report and CurrentMatch.report.tasks
        news.tasks = left and 0 or Moments.CountTasks(CurrentMatch.number, own, other, tasks)
    end
    if kind ~= "league" and kind ~= "cup" then return news end
    news.left = left
    -- Bans end with the season.
    local canBan = Season.Played() + (kind == "league" and 1 or 0) < Season.Matches
    for _, player in ipairs(now.men) do
        local record = records[player.id]
        if record then UpdatePlayer(player, record, canBan, random, news)
        elseif kind == "league" and player.out > 0 then player.out = player.out - 1 end
    end
    if not left then now.sessions = math.min(Club.MaxSessions, now.sessions + 1) end
    if kind == "league" then FinishLeagueMatch(own, other, random, news) else FinishCupMatch(random, news) end
    LineUp.ReplaceUnavailable(true)
    return news
end

-- Simulates the goals of the remaining minutes, which the user has left to the computer.
function MatchResult.SimulateRest(minute)
    local duration, midfield, front = 90, 6, 10
    local played = LuaHelper.GetMatchDataManager().MatchData
    local random = Random.New(Club.now.season.seed, Story.MatchesPlayed(), CurrentMatch.number, minute)
    local home, away = Player.MeanStrength(CurrentMatch.Team(0).men), Player.MeanStrength(CurrentMatch.Team(1).men)
    local goals = {}
    for side, scored in ipairs { Season.SimulateScore(random, home, away) } do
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

-- The score after a team has given up: that of the table `GivenUp`, or the current one if that is worse.
function MatchResult.GetForfeitScore(goals, others)
    if others - goals < GivenUp.won - GivenUp.lost then return GivenUp.lost, GivenUp.won end
    return goals, others
end

-- Changes the score to one that was decided off the pitch, whose goals have no scorers. Returns whether the score was different.
function MatchResult.CorrectScore(own, other, goals, others)
    if goals == own.goals and others == other.goals then return false end
    own.goals, other.goals, own.scorers, other.scorers = goals, others, "", ""
    return true
end

-- One team, as shown with the result.
local function ShownTeam(side, name, club)
    return { name = name, crest = Club.Crest(club), goals = side.goals, scorers = side.scorers, shirt = side.shirt,
        keeper = side.keeper }
end

-- How the match ended, if not after 90 minutes: a final may take longer, and the match of an episode may be shorter.
local function Ending(home, away)
    if home.penalties ~= away.penalties then return Texts.Get("AfterPenalties", home.penalties, away.penalties) end
    local played = LuaHelper.GetMatchDataManager()
    -- Asks for extra time first: the minute does not tell, because the referee lets an attack finish.
    if played:HadExtraTime() then return Texts.Get("AfterExtraTime") end
    local minute = Util.GetShowTimemin(played:GetMatchActualTimeMs())
    if minute > 0 and minute < 85 then return Texts.Get("OverAfter", minute) end
end

-- Continues the story: after the first match, or with the rest of an episode.
local function ContinueStory(kind, own, other)
    local number, story = CurrentMatch.number, Club.now.story
    if kind == "first" then story.next = math.max(story.next, 2) end
    if kind ~= "story" then return end
    local boyGoals = CurrentMatch.report and CurrentMatch.report.boy or 0
    local won = number == 3 and own.goals > other.goals or number == 2 and boyGoals > 0
    CurrentMatch.episode = { number = number, talk = Episode.GetConversationAfterMatch(number, won) }
end

-- Applies the result after full time, saves the club, and shows what has changed. `given`: a team has given up, which counts as
-- lost, with its `reason`. `home` and `away`: what each team did; by default taken from the match, which still exists.
function MatchResult.Finish(given, reason, home, away)
    local kind, played = CurrentMatch.kind, LuaHelper.GetMatchDataManager()
    home, away = home or TeamReport.Get(0), away or TeamReport.Get(1)
    -- The user may have been the away team, or have led the reserves.
    local side, own, other = played:GetMySideID(), home, away
    if side == 1 then own, other = away, home end
    -- After a restart, the club may still be loading.
    if not own or not Club.now then return CurrentMatch.Leave("Home") end
    -- Ending a practice match early has no consequences.
    if (kind == "practice" or kind == "friendly") and given then return CurrentMatch.Leave(MatchKinds.Get("screen")) end
    if kind == "drill" then return Academy.FinishDrill(given) end
    -- The first match does not count: ended early, it keeps its score, but has no statistics and no best player.
    local endedEarly, left = given and kind == "first", false
    if kind == "friend" then FriendMatch.ApplyResult(own, other)
    elseif given and not endedEarly then
        -- Users who are far behind may leave without consequences: the score and what the players learn count as usual. A moment
        -- has to be played to its end.
        left = MatchResult.CorrectScore(own, other, MatchResult.GetForfeitScore(own.goals, other.goals)) or kind == "moment"
    end
    local news = MatchResult.Apply(kind, own.goals, other.goals, own.men, left, own.penalties - other.penalties)
    -- Whether the user has given up, and not the friend.
    news.given = left or given and own.goals <= other.goals
    ContinueStory(kind, own, other)
    ClubStorage.Save()
    local best = Club.Player(not left and not endedEarly and not CurrentMatch.leadsOtherClub and own.best or 0)
    if best then Home.best = best.id end
    Screen.Open("Result", {
        isAway = side == 1,
        own = ShownTeam(own, played:GetUserTeamName(), Club.now.slot),
        other = ShownTeam(other, played:GetTeamData(1 - side).Name, CurrentMatch.teams[2].club),
        figures = not endedEarly and played:GetMatchEndTeamStatistical() or nil,
        best = best and { man = best, rating = own.rating, ofAll = own.rating >= other.rating, praise = own.praise },
        news = MatchNews.Get(kind, news),
        -- If this match has earned an episode, the episode comes first, and the scout's player after it.
        scouted = news.scouted ~= nil and Story.GetWaitingEpisode() == 0,
        back = MatchKinds.Get("screen") or "Home",
        ending = Ending(home, away), given = given and not endedEarly and (reason == 3 and "RGiveUp" or "GivenUp"),
    })
    -- Tells the user who has given up or lost the connection.
    if kind == "friend" and given then LuaHelper.GetPanelManager():OpenSpecWindow(reason) end
end

return MatchResult
