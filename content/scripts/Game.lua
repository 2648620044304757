-- What the game's own code calls: the way from the menus into a match and back, and what happens around them.
local Game = {}

-- The packages of what he reads after the last whistle.
Game.Afterwards = { "Menu", "Result" }

-- Loading

function Game.ShowLoadingPanel()
    Screen.Close()
    Screen.Cover("MatchLoading")
end

function Game.GetLoadProgressBar() return MatchLoading.Bar() end

function Game.EventBrocast(name, value)
    if name == "ChangeLoadingValue" then
        local bar = MatchLoading.Bar()
        if bar then bar.Value = value end
    end
    Event.Brocast(name, value)
end

function Game.CloseLoading() Screen.Uncover("MatchLoading") end

-- The menus

-- Below 0: the club is not there yet.
function Game.CanLoadStoryAsset()
    if LuaHelper.GetLevelManager().waitLoginMsg then return -1 end
    return Club.now and not Game.next and not Matches.after and Story.Waiting() > 0 and 1 or 0
end
function Game.GetStoryAssetList() return { "Story" .. Evening.Story(Game.coming or Story.Waiting()) } end
function Game.EnterSceneMainPre() end

function Game.Music() LuaHelper.GetSoundManager():SwitchBacksound("Audio/UI/main_screen") end

function Game.EnterSceneMain()
    Game.CloseLoading()
    Game.Music()
    if not Club.now then return Screen.Open("Found") end
    MenuStage.Wear(Club.Colour())
    -- An evening goes on after its match.
    local after = Matches.after
    Matches.after = nil
    if after then
        Evening.goals = after[3]
        return Game.TellStory(after[1], after[2])
    end
    -- Its match may have been broken off: the next one is played by the eleven of before.
    Evening.Return()
    local name = Game.next or "Home"
    Game.next = nil
    Screen.Open(name)
    Friendly.TellMissed()
    Game.AskAboutProgram(false)
    Game.TellNew()
end

-- What an update has brought, once, to whoever has played before it. It waits while he reads something else.
function Game.TellNew()
    local seen, version = Club.now.seen, AppConst.GetVersion()
    if seen.Version == version or LuaHelper.GetPanelManager().IsCovered then return end
    local new = seen.Version and LuaHelper.GetPlayerModelManager():LoadGoFromHotFixAB("New")
    seen.Version = version
    Club.Save()
    if new then Screen.Letter(Words.Of("UpdateNew", version), { LTLocalization.Half(new) }) end
end

function Game.SceneMainReconnect() Screen.Close() end
function Game.OpenStoryPanel()
    Game.CloseLoading()
    Game.Music()
    MenuStage.Wear(Club.Colour())
    Game.TellStory(Story.Waiting())
end

function Game.LeaveSceneMain()
    Game.coming = nil
    -- A friend's match may call him away from a letter: it must not lie on the pitch.
    LuaHelper.GetPanelManager():CloseCSharpPanel("MessageBox")
    Screen.Close()
end

-- The club has just been taken over.
function Game.Founded()
    Club.now.seen.Version = AppConst.GetVersion()
    Network.Report("OnCreateRole")
    -- A few words on the way to the ground.
    local film = LuaHelper.GetResManager():LoadOtherAsset("", "Video/Intro", Node)
    LuaHelper.Instantiate(film):Move(Screen.Panel().Node)
end

-- From the menus it comes behind a picture of its own.
function Game.LoadStory(evening)
    local levels = LuaHelper.GetLevelManager()
    if not alive(levels) then return Game.TellStory(evening) end
    Game.coming = evening
    levels:LoadStory(function()
        Game.coming = nil
        Game.TellStory(evening)
    end)
end

function Game.TellStory(evening, talk) Screen.Open("Evening", evening, talk) end

-- Esc. Below 0: nothing is open that could be closed, so the player is asked whether he leaves.
function Game.OneKeyReturn() return Screen.Back() and 1 or -1 end

-- Matches

-- On the pitch the crowd sings.
function Game.InitMatchTeamData()
    LuaHelper.GetSoundManager():CloseBacksound()
    Screen.Cover("MatchLoading")
    Matches.Teams()
end

-- Whoever taps on the pitch steers: only his men answer. While the match is still being loaded all is read that comes after it:
-- later the disk may sleep.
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

function Game.ShowMatchEndPanel() Matches.Ended() end
function Game.CalcTeamExpChange() end
function Game.PauseMatchLoading() end
function Game.ResumeMatchLoading() end
-- Whether the club has ever won this row of "ClubHonour".
function Game.CheckClubTitleActive(id)
    for _, honour in ipairs(Club.now and Club.now.honours or {}) do
        if honour[1] == id then return true end
    end
    return false
end
function Game.ChangeTeamData() end

-- The eleven of any club by its row, for a side. Nobody plays against himself: then the next club sends its men.
function Game.CreateNPCTeamData(id, side)
    if not Squads[id] then return end
    local other = Matches.sides and Matches.sides[2 - side]
    if other and other.club == id then id = id % #Squads + 1 end
    local team = ClubLineUp.Team(Matches.Shaped(LineUp.Other(id)), side)
    -- Whoever plays best is then none of the own men.
    if side == 0 then Matches.lent = true end
    return team
end

function Game.OpenPanel(name)
    if name == "Finish" then Matches.Ended() end
end

-- Panels

function Game.PanelAddPackageAsyncCallBack() end
function Game.ClosePanel(name) Screen.Uncover(name) end
function Game.ClearAllPage() Screen.Close() end

-- Signing in again: his captain stands beside the panel, unless somebody else wants to play.
local left
function Game.ReloadModule() left = Club.now end
function Game.ShowCaptain(image)
    if not left or LuaHelper.GetGameSDKManager():GetIsSwitch() then return end
    for _, man in ipairs(left.men) do
        if man.id == left.eleven.captain then Stage.Show(image, man, "crossed", nil, nil, left) end
    end
end

-- Radar and names of a match would shine through what he is asked.
function Game.IsTipsShowDeepBlock() return LuaHelper.GetMatchSetting():IsGameing() end

function Game.ShowVersionUpdateWindow()
    LuaHelper.SendMessageCommand(NotiConst.Show_Update_Window)
end

-- A newer program can be had: he is asked once about each, or when he has looked for it himself.
function Game.AskAboutProgram(again)
    local manager = LuaHelper.GetMainManager().GameManager
    local version = Club.now and manager:NewProgram(again)
    if not version then return false end
    Screen.Ask(Words.Of("NewProgram", version), Words.Of("NewProgramCt"), function() manager:DownLoadApk() end)
    return true
end

-- Guides

function Game.CloseGameGuide() Guide.End() end
function Game.guideCallBack(step) Guide.Step(step) end
function Game.finishCallBack() Guide.Last() end
function Game.nodeCallBack(_, step) Guide.Waits(step) end
function Game.DestroyConversation() end
function Game.PlayVideoFinish()
    LuaHelper.GetResManager():UnloadAssetBundle("Video")
    Game.TellStory(1)
end

function Game.OnDestroy() end
function Game.OnRestartAndroidAPP() LuaHelper.GetGameSDKManager():OnRestartAndroid() end
-- The first start asks which pictures suit this machine, by the name of its system. Normal ones suit all; what more it can do
-- the first matches find out.
function Game.SetAndroidDefaultGraphics() end

return Game
