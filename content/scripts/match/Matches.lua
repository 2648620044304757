-- The current match: from the menus to the kick-off, and back. Its kind is in `MatchModule.Kind`.
local Matches = {}

-- The number of a moment or an episode, or the row of a drill.
Matches.number = nil
-- Both teams, the user's own first: as shown while the match is loaded, and as they play.
Matches.coming, Matches.sides = nil, nil
-- Whether the user has changed to another club's team.
Matches.leadsOtherClub = false
-- Reported at full time by matches with tasks: the goals of the boy in the story, and for each task, 1 if it is done.
Matches.report = nil
-- The episode that continues after this match: its number, the conversation, and the goal difference.
Matches.episode = nil

-- A club as shown on the loading screen.
function Matches.Guests(id) return { name = Club.DisplayName(id), crest = Squads[id].crest, shirts = Squads[id].shirts } end

-- Starts loading a match. `Teams` is called later to create both teams.
function Matches.Begin(kind, number)
    MatchModule.Kind, Matches.number = kind, number
    local settings, opponent = LuaHelper.GetMatchSetting(), kind ~= "drill" and MatchKinds.Get("opponent")
    Matches.coming = opponent and { Club.now, Matches.Guests(opponent) } or nil
    Matches.leadsOtherClub = false
    -- Clears what was set for the last match.
    settings:SetMatchDefine(0)
    settings:SetMatchDefine(MatchKinds.Get("define"))
    if MatchKinds.Get("isAway") then settings.HostSide = 1 end
    local setup, rules = MatchKinds.Get("setup"), MatchKinds.Get("rules")
    if setup then settings:InitMatchBG(setup) end
    if rules then settings:SetMatchRule(rules) end
    Matches.report = nil
    -- Receives the goals of both teams, the boy's rating and goals, and the tasks.
    settings:SetCallback(function(_, _, _, goals, ...) Matches.report = { boy = goals, tasks = { ... } } end)
    -- Blocks input until the loading screen appears.
    LuaHelper.GetPanelManager():ShowBlock("Begin", 0)
    LuaHelper.GetMainManager():LoadSceneBattle(0, MatchKinds.Get("level") or settings.AILevel, true, 0)
end

-- Lessons are written for one formation.
function Matches.Shaped(side)
    if MatchKinds.Get("isLesson") then
        local slots = Formations["4-4-2"]
        side.men, side.slots = LineUp.Choose(side.men, slots), slots
    end
    return side
end

function Matches.Teams()
    local kind, opponent = MatchModule.Kind, MatchKinds.Get("opponent")
    if kind == "friend" then return FriendMatch.InitTeams() end
    local other = opponent and MatchTeams.Of(opponent, MatchKinds.Get("strength")) or MatchTeams.Reserves()
    local sides = { Matches.Shaped(MatchTeams.Own(kind == "league")), Matches.Shaped(other) }
    Matches.sides = sides
    if not MatchKinds.Get("isLesson") then Tactics.Compare(unpack(sides)) end
    local settings = LuaHelper.GetMatchSetting()
    if kind == "cup" and settings:GetMatchPlayerNum() < #sides[1].men then
        MatchTeams.MakeSmallSided(sides[1], settings.MatchPlayer1)
        MatchTeams.MakeSmallSided(sides[2], settings.MatchPlayer2)
    end
    -- In a drill, the trainee plays in the required position and keeps his full abilities.
    if kind == "drill" then Academy.Bring(sides[1].men, Matches.number == 13 and 8 or 10)
    else for _, side in ipairs(sides) do MatchTeams.AdaptToRoles(side) end end
    LuaHelper.GetMatchDataManager():InitMatchTeamData(unpack(sides))
end

-- Presents the captains of both teams, then calls `start`.
local function PresentCaptains(start)
    local shown = {}
    for i, side in ipairs(Matches.sides) do
        local team = LuaHelper.GetMatchDataManager():GetTeamData(i - 1)
        local captain = team:GetPlayerDataByDatabaseID(team.LeaderDatabaseID)
        shown[i] = { name = side.name, crest = Club.Crest(side.club), team = team, captain = captain }
    end
    Screen.Open("MacthReady", shown, start)
end

-- Both teams are ready.
function Matches.Ready()
    Matches.coming = nil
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
        if MatchModule.Kind ~= "practice" then return end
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
    ClubStorage.Save()
end)

-- After an episode's match, a film leads back. It reports the goal difference.
local function PlayReturnFilm()
    local settings = LuaHelper.GetMatchSetting()
    settings:SetCallback(function(difference)
        settings:SetCallback(nil)
        if Matches.episode then Matches.episode.goals = difference end
    end)
    return LuaHelper.GetGuideManager():StartTimeLineByName("Leaving", 0)
end

-- Returns to a screen of the menus.
function Matches.Leave(screen)
    if Matches.episode and PlayReturnFilm() then return Screen.Close() end
    Game.next = screen ~= "Home" and screen or nil
    LuaHelper.GetMainManager():BackToSceneMain()
end

return Matches
