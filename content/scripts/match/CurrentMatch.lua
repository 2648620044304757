-- The current match: `Begin` starts one from the menus, and `Leave` returns to them. MatchKinds.lua says how the kinds of matches
-- differ. FriendMatch.lua starts the matches against friends.
local CurrentMatch = {}

-- One of the kinds listed in MatchKinds.lua; nil outside of matches.
CurrentMatch.kind = nil
-- The number of a moment or of an episode, or the row of a drill in `MatchDefine`.
CurrentMatch.number = nil
-- Name, crest and shirts of both teams for the loading screen, the home team first.
CurrentMatch.preview = nil
-- Both teams with everything that the match needs, the user's own first. `Side`: 0 for the home team, 1 for the away team.
CurrentMatch.teams = nil
-- Whether the user has changed to another club's team.
CurrentMatch.leadsOtherClub = false
-- Reported at full time by matches with tasks: the goals of the boy in the story, and for each task, 1 if it is done.
CurrentMatch.report = nil
-- The episode that continues after this match: its number, the conversation, and the goal difference.
CurrentMatch.episode = nil

-- Returns another club as the loading screen shows it.
function CurrentMatch.PreviewOf(id)
    return { name = Club.DisplayName(id), crest = Squads[id].crest, shirts = Squads[id].shirts }
end

-- Replaces state and settings of the last match. `define`: a row of `MatchDefine`, if it is not that of the kind.
function CurrentMatch.Prepare(kind, number, define)
    CurrentMatch.kind, CurrentMatch.number, CurrentMatch.leadsOtherClub, CurrentMatch.report = kind, number, false, nil
    local settings = LuaHelper.GetMatchSetting()
    -- Row 0 restores the defaults.
    settings:SetMatchDefine(0)
    settings:SetMatchDefine(define or MatchKinds.Get("define"))
    return settings
end

-- Starts loading a match. Later, the C# code calls `Game.InitMatchTeamData`, which creates both teams.
function CurrentMatch.Begin(kind, number)
    local settings = CurrentMatch.Prepare(kind, number)
    -- The loading screen of a drill shows no teams.
    local opponent = kind ~= "drill" and MatchKinds.Get("opponent")
    local other, isAway = opponent and CurrentMatch.PreviewOf(opponent), MatchKinds.Get("isAway")
    CurrentMatch.preview = other and (isAway and { other, Club.now } or { Club.now, other }) or nil
    local setup, rules = MatchKinds.Get("setup"), MatchKinds.Get("rules")
    if setup then settings:InitMatchBG(setup) end
    if rules then settings:SetMatchRule(rules) end
    -- Receives the goals of both teams, the boy's rating and goals, and the tasks.
    settings:SetCallback(function(_, _, _, goals, ...) CurrentMatch.report = { boy = goals, tasks = { ... } } end)
    local main = LuaHelper.GetMainManager()
    if not alive(main) then error("./play screen can't start matches. Use ./play or ./play match.", 0) end
    -- Blocks input until the loading screen appears.
    LuaHelper.GetPanelManager():ShowBlock("Begin", 0)
    main:LoadSceneBattle(isAway and 1 or 0, MatchKinds.Get("level") or settings.AILevel, true, 0)
end

-- Returns the home team (0) or the away team (1).
function CurrentMatch.Team(side)
    local own, other = unpack(CurrentMatch.teams)
    return own.Side == side and own or other
end

-- Puts a team into the formation that lessons are written for, if the match is a lesson.
function CurrentMatch.UseLessonFormation(team)
    if MatchKinds.Get("isLesson") then
        local slots = Formations["4-4-2"]
        team.men, team.slots = LineUp.Choose(team.men, slots), slots
    end
    return team
end

-- Creates both teams and passes them to the match.
function CurrentMatch.CreateTeams()
    local kind, opponent = CurrentMatch.kind, MatchKinds.Get("opponent")
    if kind == "friend" then return FriendMatch.InitTeams() end
    local other = opponent and MatchTeams.CreateOpponent(opponent, MatchKinds.Get("strength")) or MatchTeams.CreateReserves()
    local teams = {
        CurrentMatch.UseLessonFormation(MatchTeams.CreateOwn(kind == "league")), CurrentMatch.UseLessonFormation(other),
    }
    local isAway = MatchKinds.Get("isAway")
    teams[1].Side, teams[2].Side = isAway and 1 or 0, isAway and 0 or 1
    CurrentMatch.teams = teams
    if not MatchKinds.Get("isLesson") then Tactics.Compare(unpack(teams)) end
    local settings = LuaHelper.GetMatchSetting()
    if kind == "cup" and settings:GetMatchPlayerNum() < #teams[1].men then
        MatchTeams.MakeSmallSided(teams[1], settings.MatchPlayer1)
        MatchTeams.MakeSmallSided(teams[2], settings.MatchPlayer2)
    end
    -- In a drill, the trainee plays in the required position and keeps his full abilities.
    if kind == "drill" then Academy.PlaceTrainee(teams[1].men, CurrentMatch.number == 13 and 8 or 10)
    else for _, team in ipairs(teams) do MatchTeams.AdaptToRoles(team) end end
    LuaHelper.GetMatchDataManager():InitMatchTeamData(unpack(teams))
end

-- Presents the captains of both teams, then calls `start`.
local function PresentCaptains(start)
    local shown = {}
    for side = 0, 1 do
        local team, data = CurrentMatch.Team(side), LuaHelper.GetMatchDataManager():GetTeamData(side)
        local captain = data:GetPlayerDataByDatabaseID(data.LeaderDatabaseID)
        shown[side + 1] = { name = team.name, crest = Club.Crest(team.club), team = data, captain = captain }
    end
    Screen.Open("MacthReady", shown, start)
end

-- Leads from the loading screen to the pitch, when everything has been loaded.
function CurrentMatch.EnterPitch()
    CurrentMatch.preview = nil
    local main, startsAtOnce = LuaHelper.GetMainManager(), MatchKinds.Get("startsAtOnce")
    -- There is no main manager in `./play screen`.
    if startsAtOnce or alive(main) and main.IsSKIP_BATTLE then
        Screen.Uncover("MatchLoading")
        main:EnterSceneBattle()
        if startsAtOnce then return end
        MatchResult.SimulateRest(0)
        return LuaHelper.SendMessageCommand(NotiConst.Match_End, 1)
    end
    PresentCaptains(function()
        Screen.Close()
        LuaHelper.GetMainManager():EnterSceneBattle()
        -- The first practice match begins with a lesson about all kicks. Later, the user can end practice at any time.
        if CurrentMatch.kind ~= "practice" then return end
        if Club.now.seen.Kicks then return LuaHelper.SendMessageCommand(NotiConst.Show_Training_Skip_Btn, 1) end
        LuaHelper.GetGuideManager():StartTimeLineByName("Kicks", 0)
        -- The clock stands still during the lesson, so that a whole match is left to try the kicks.
        LuaHelper.GetMatchSetting().IsTimeEclipse = false
    end)
end

-- Ends the lesson about all kicks, and starts the clock.
Event.On("Learnt", function(name)
    LuaHelper.GetGuideManager():DestroyGuide()
    LuaHelper.GetMatchSetting().IsTimeEclipse = true
    Club.now.seen[name] = true
    ClubStorage.Save()
end)

-- Plays a film that leads from the match back to the episode, and reports the goal difference.
local function PlayReturnFilm()
    local settings = LuaHelper.GetMatchSetting()
    settings:SetCallback(function(difference)
        settings:SetCallback(nil)
        if CurrentMatch.episode then CurrentMatch.episode.goals = difference end
    end)
    return LuaHelper.GetGuideManager():StartTimeLineByName("Leaving", 0)
end

-- Returns to a screen of the menus.
function CurrentMatch.Leave(screen)
    if CurrentMatch.episode and PlayReturnFilm() then return Screen.Close() end
    Game.next = screen ~= "Home" and screen or nil
    LuaHelper.GetMainManager():BackToSceneMain()
end

return CurrentMatch
