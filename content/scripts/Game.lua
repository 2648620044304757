-- Functions that the C# code calls: on the way from the menus into a match and back, and for panels, story and guides.
local Game = {}

-- The packages of the panels shown after full time.
Game.Afterwards = { "Menu", "Result" }

-- Loading

function Game.ShowLoadingPanel()
    Screen.Close()
    Screen.Cover("MatchLoading")
end

function Game.GetLoadProgressBar() return MatchLoading.GetBar() end

function Game.EventBrocast(name, value)
    if name == "ChangeLoadingValue" then
        local bar = MatchLoading.GetBar()
        if bar then bar.Value = value end
    end
    Event.Brocast(name, value)
end

function Game.CloseLoading() Screen.Uncover("MatchLoading") end

-- The menus

-- Returns 1 if an episode of the story is waiting, 0 if not, -1 while the club is still loading.
function Game.CanLoadStoryAsset()
    if LuaHelper.GetLevelManager().waitLoginMsg then return -1 end
    return Club.now and not Game.next and not CurrentMatch.episode and Story.GetWaitingEpisode() > 0 and 1 or 0
end
function Game.GetStoryAssetList() return { "Story" .. Episode.GetStoryName(Game.coming or Story.GetWaitingEpisode()) } end
function Game.EnterSceneMainPre() end

function Game.Music() LuaHelper.GetSoundManager():SwitchBacksound("Audio/UI/main_screen") end

function Game.EnterSceneMain()
    Game.CloseLoading()
    Game.Music()
    if not Club.now then return Screen.Open("NewClub") end
    MenuStage.SetClubColor(Club.Colour())
    -- An episode continues after its match.
    local episode = CurrentMatch.episode
    CurrentMatch.episode = nil
    if episode then
        Episode.goals = episode.goals
        return Game.ShowEpisode(episode.number, episode.talk)
    end
    -- An episode's match may have been abandoned. The next match needs the original line-up again.
    Episode.RestoreLineUp()
    local name = Game.next or "Home"
    Game.next = nil
    Screen.Open(name)
    FriendMatch.ReportMissedMatches()
    Game.AskAboutProgram(false)
    Game.ShowUpdateNews()
end

-- Shows what an update has brought: once, and only to users who have played before it. Waits while another panel is open.
function Game.ShowUpdateNews()
    local seen, version = Club.now.seen, AppConst.GetVersion()
    if seen.Version == version or LuaHelper.GetPanelManager().IsCovered then return end
    local new = seen.Version and LuaHelper.GetPlayerModelManager():LoadGoFromHotFixAB("New")
    seen.Version = version
    ClubStorage.Save()
    if new then Dialog.ShowMessage(Texts.Get("UpdateNew", version), { LTLocalization.Half(new) }) end
end

function Game.SceneMainReconnect() Screen.Close() end
function Game.OpenStoryPanel()
    Game.CloseLoading()
    Game.Music()
    MenuStage.SetClubColor(Club.Colour())
    Game.ShowEpisode(Story.GetWaitingEpisode())
end

function Game.LeaveSceneMain()
    Game.coming = nil
    -- A match against a friend may begin while a message box is open, which must not stay on top of the pitch.
    LuaHelper.GetPanelManager():CloseCSharpPanel("MessageBox")
    Screen.Close()
end

-- Reports a new club, and plays a film. Called when the user has taken the club over.
function Game.HandleNewClub()
    Club.now.seen.Version = AppConst.GetVersion()
    Club.ReportEvent("OnCreateRole")
    -- Plays a film that leads from the new club to its ground.
    local film = LuaHelper.GetResManager():LoadOtherAsset("", "Video/Intro", Node)
    LuaHelper.Instantiate(film):Move(Screen.Panel().Node)
end

-- Opens an episode from the menus, behind a loading screen of its own.
function Game.LoadStory(episode)
    local levels = LuaHelper.GetLevelManager()
    if not alive(levels) then return Game.ShowEpisode(episode) end
    Game.coming = episode
    levels:LoadStory(function()
        Game.coming = nil
        Game.ShowEpisode(episode)
    end)
end

function Game.ShowEpisode(episode, talk) Screen.Open("Episode", episode, talk) end

-- Handles Esc. Returns -1 if there was nothing to close: the user is then asked whether to quit.
function Game.OneKeyReturn() return Screen.Back() and 1 or -1 end

-- Matches

-- Creates both teams. The music stops, because the crowd sings during a match.
function Game.InitMatchTeamData()
    LuaHelper.GetSoundManager():CloseBacksound()
    Screen.Cover("MatchLoading")
    CurrentMatch.CreateTeams()
end

-- Prepares the panels for a match. Taps control players there, so they have no click effect. The panels shown after the match are
-- loaded now, because the disk may have gone to sleep by then.
function Game.EnterSceneBattle()
    LuaHelper.GetPanelManager():SetClickEffect(false)
    LuaHelper.GetAtalsManager():AddPackageAsync(Game.Afterwards, {}, "Afterwards")
end

function Game.LeaveSceneBattle()
    LuaHelper.GetPanelManager():SetClickEffect(true)
    LuaHelper.GetGuideManager():DestroyGuide()
    local packages = LuaHelper.GetAtalsManager()
    packages:AddBattleFinishStayToStay()
    Screen.Close()
    packages:RemoveAltalsPackage(Game.Afterwards, {}, "Afterwards")
    packages:RemoveBattleFinishStayToStay()
end

function Game.ShowMatchEndPanel() MatchResult.Finish() end
function Game.CalcTeamExpChange() end
function Game.PauseMatchLoading() end
function Game.ResumeMatchLoading() end
-- Whether the club has ever won this honour, a row of `ClubHonour`.
function Game.CheckClubTitleActive(id)
    for _, honour in ipairs(Club.now and Club.now.honours or {}) do
        if honour[1] == id then return true end
    end
    return false
end
function Game.ChangeTeamData() end

-- Returns the line-up of a club, by its row, for one side of the match. A club can't play against itself: the next one takes its
-- place.
function Game.CreateNPCTeamData(id, side)
    if not Squads[id] then return end
    local other = CurrentMatch.teams and CurrentMatch.Team(1 - side)
    if other and other.club == id then id = id % #Squads + 1 end
    local team = ClubLineUp.Team(CurrentMatch.UseLessonFormation(MatchTeams.CreateOpponent(id)), side)
    -- If the user leads another club, its best player is not in the user's squad, and is not shown with the result.
    if other and other == CurrentMatch.teams[2] then CurrentMatch.leadsOtherClub = true end
    return team
end

function Game.OpenPanel(name)
    if name == "Finish" then MatchResult.Finish() end
end

-- Panels

function Game.PanelAddPackageAsyncCallBack() end
function Game.ClosePanel(name) Screen.Uncover(name) end
function Game.ClearAllPage() Screen.Close() end

-- The club whose captain is shown while the user signs in again, but not when switching to another account.
local previousClub
function Game.ReloadModule() previousClub = Club.now end
function Game.ShowCaptain(image)
    if not previousClub or LuaHelper.GetGameSDKManager():GetIsSwitch() then return end
    for _, player in ipairs(previousClub.men) do
        if player.id == previousClub.eleven.captain then PlayerModels.Show(image, player, "crossed", nil, nil, previousClub) end
    end
end

-- Whether dialogs need a dark background: during a match, radar and names would show through.
function Game.IsTipsShowDeepBlock() return LuaHelper.GetMatchSetting():IsGameing() end

function Game.ShowVersionUpdateWindow()
    LuaHelper.SendMessageCommand(NotiConst.Show_Update_Window)
end

-- Offers a newer version of the program: once per version, or whenever the user has looked for one.
function Game.AskAboutProgram(isRequested)
    local manager = LuaHelper.GetMainManager().GameManager
    local version = Club.now and manager.Program:GetNewVersion(isRequested)
    if not version then return false end
    Dialog.Ask(Texts.Get("NewProgram", version), Texts.Get("NewProgramCt"), function() manager:DownLoadApk() end)
    return true
end

-- Guides

function Game.CloseGameGuide() Guide.End() end
function Game.guideCallBack(step) Guide.Step(step) end
function Game.finishCallBack() Guide.MarkLastStep() end
function Game.nodeCallBack(_, step) Guide.HandlePause(step) end
function Game.DestroyConversation() end
function Game.PlayVideoFinish()
    LuaHelper.GetResManager():UnloadAssetBundle("Video")
    Game.ShowEpisode(1)
end

function Game.OnDestroy() end
function Game.OnRestartAndroidAPP() LuaHelper.GetGameSDKManager():OnRestartAndroid() end
-- Called at the first start with the name of the system. Does nothing, because the default settings suit every computer, and the
-- first matches measure whether it can do more.
function Game.SetAndroidDefaultGraphics() end

return Game
