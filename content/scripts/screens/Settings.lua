-- Screen: the settings, also during a match.
local Settings = { tab = "Settings", pages = { "Match", "Picture", "Sound", "Keys", "About" } }

local function GetSettings() return LuaHelper.GetMatchSetting() end
-- Returns the row of a volume, from silent to full. If all sounds were switched off, the first step up switches on this one and
-- no other.
local function Volume(text, group, isOn, switch)
    local settings = GetSettings()
    return {
        text = text, about = text .. "About", volume = true,
        get = function() return isOn() and settings:GetVolume(group) or 0 end,
        set = function(to)
            if not isOn() and group ~= "Music" then
                for _, other in ipairs { "Crowd", "Match" } do settings:SetVolume(other, 0) end
            end
            settings:SetVolume(group, to)
            if not isOn() then switch(true) end
            -- Plays a sound at the new volume.
            if group == "Match" then LuaHelper.GetSoundManager():PlaySoundEffect("Audio/UI/click") end
        end,
    }
end

local function Switch(text, get, set)
    return {
        text = text, about = text .. "About", values = { "Off", "On" },
        get = function() return get() and 2 or 1 end, set = function(i) set(i == 2) end,
    }
end

local languages = { "english", "chinese" }
-- Overscan margin on each side, in percent of the window.
local margins = { 0, 2, 4, 6, 8, 10 }

-- The rows of each page: texts of the values, the index of the current value from 1, and a function that changes it. `before`:
-- not available during a match.
local choices = {
    Match = function()
        local settings = GetSettings()
        local rows = {
            { text = "SetCamera", values = { "Camera1", "Camera2", "Camera3", "Camera4" }, about = "SetCameraAbout",
                get = function() return math.max(1, math.min(4, settings.CameraMoveType)) end,
                set = function(i) settings:SetCameraMoveType(i) end },
            { text = "SetOpponents", before = true, about = "SetOpponentsAbout",
                values = { "Level0", "Level1", "Level2", "Level3", "Level4" },
                get = function() return math.min(4, settings.MatchDifficulty) + 1 end,
                set = function(i) settings:SetMatchDifficulty(i - 1) end },
            Switch("SetRadar", function() return settings.RadarMode end, function(on) settings:SetRadarMode(on) end),
            Switch("SetMarks", function() return settings.CursorMode end, function(on) settings:SetCursorMode(on) end),
            Switch("SetLines", function() return settings.TacticLineShowMode end,
                function(on) settings:SetTacticLineShow(on) end),
            Switch("SetStamina", function() return settings.DamageNumShowMode end,
                function(on) settings:SetDamageNumShow(on) end),
            Switch("SetHelp", function() return settings.AutoMode end, function(on) settings:SetAutoMode(on) end),
        }
        -- Only for users with a touchscreen.
        if settings.HasTouched then
            table.insert(rows, { text = "SetStick", values = { "Stick1", "Stick2" }, about = "SetStickAbout",
                get = function() return settings.JoystickType + 1 end, set = function(i) settings:SetJoystickType(i - 1) end })
            table.insert(rows, { text = "SetStickSize", values = { "StickSize3", "StickSize2", "StickSize1" },
                about = "SetStickSizeAbout",
                get = function() return 3 - settings.JoystickRadiusType end,
                set = function(i) settings:SetJoystickRadiusType(3 - i) end })
        end
        return rows
    end,
    Picture = function()
        local settings = GetSettings()
        return {
            Switch("SetScreen", function() return settings.FillsScreen end, function(on) settings:SetFillsScreen(on) end),
            { text = "SetQuality", values = { "Quality4", "Quality3", "Quality2", "Quality1" },
                about = settings.GuidePlayerSetting and "QualityTips" or "SetQualityAbout",
                get = function() return 4 - settings.QualitySettings end,
                set = function(i)
                    settings:SetGuidPlayerSetting(false)
                    settings:SetQualitySettings(4 - i)
                end },
            { text = "SetWriting", values = { "Writing1", "Writing2" }, about = "SetWritingAbout",
                get = function() return settings.LargeWriting and 2 or 1 end,
                set = function(i) settings:SetLargeWriting(i == 2) end },
            { text = "SetLanguage", before = true, values = languages, about = "SetLanguageAbout",
                say = function(i) return Texts.Get("Language" .. i) end,
                get = function()
                    for i, language in ipairs(languages) do
                        if language == LTLocalization.Chosen then return i end
                    end
                    return 1
                end,
                set = function(i)
                    LTLocalization.Chosen = languages[i]
                    local running = LTLocalization.languageName == languages[i]
                    LuaHelper.SendMessageCommand(running and NotiConst.Close_Quit_Game or NotiConst.Show_Quit_Game)
                end },
            { text = "SetShadows", values = { "Shadows1", "Shadows2", "Shadows3" }, about = "SetShadowsAbout",
                get = function() return settings.ShadowMode + 1 end, set = function(i) settings:SetShadowMode(i - 1) end },
            { text = "SetEdges", before = true, values = { "Off", "On" }, about = "SetEdgesAbout",
                get = function() return settings.SmoothEdges and 2 or 1 end,
                set = function(i) settings:SetSmoothEdges(i == 2) end },
            { text = "SetScreenEdge", values = margins, about = "SetScreenEdgeAbout",
                say = function(i) return Texts.Get("Percent", margins[i]) end,
                get = function() return math.floor(settings.ScreenEdge / 2) + 1 end,
                set = function(i) settings:SetScreenEdge(margins[i]) end },
            { text = "SetSharpness", values = { "Sharpness1", "Sharpness2", "Sharpness3" }, about = "SetSharpnessAbout",
                get = function() return settings.Sharpness + 1 end, set = function(i) settings:SetSharpness(i - 1) end },
            { text = "SetRate", before = true, values = { "Rate30", "Rate60" }, about = "SetRateAbout",
                get = function() return settings.FrameRate == 30 and 1 or 2 end,
                set = function(i) settings:SetFrameRate(i * 30) end },
        }
    end,
    Sound = function()
        local settings = GetSettings()
        return {
            Volume("SetMusic", "Music", function() return settings.BgMusicMode end, function(on)
                settings:SetBgMusic(on)
                -- During a match the crowd sings instead.
                if not Settings.inMatch then Game.Music() end
            end),
            Volume("SetCrowd", "Crowd", function() return settings.MusicMode end, function(on) settings:SetMusic(on) end),
            Volume("SetEffects", "Match", function() return settings.MusicMode end, function(on) settings:SetMusic(on) end),
        }
    end,
    -- Texts to read, and actions.
    About = function()
        local account = LuaHelper.GetGameSDKManager()
        local function AccountName(i)
            local club = account and account:GetClubOf(i - 1) or ""
            return club ~= "" and club or Texts.Get("PlayerNo", i)
        end
        -- The title of the latest news.
        local function Newest()
            local main = LuaHelper.GetMainManager()
            return alive(main) and main:GetBannerConfig() or ""
        end
        Settings.player = account and account:GetAccount() or 0
        local rows = {
            { text = "News", about = "NewsAbout", newest = Newest, act = function()
                LuaHelper.GetPanelManager():OpenNoticeView()
            end },
            { text = "LoginRules", about = "AboutAbout", act = function() Settings:ShowText(0, "LoginRules") end },
            { text = "LoginPrivacy", about = "AboutAbout", act = function() Settings:ShowText(1, "LoginPrivacy") end },
            { text = "LookForUpdate", about = "LookForUpdateAbout", act = function()
                Dialog.ShowTip("BootUpdates")
                LuaHelper.GetMainManager():CheckHotFix(true)
            end },
            { text = "SignOut", about = "SignOutAbout", act = function()
                Dialog.Ask(Texts.Get("SignOutAsk"), Texts.Get("SignOutCt"), function() account:OnLogOut() end)
            end },
            -- Left and right select an account, Enter switches to it.
            { text = "SetPlayer", about = "SetPlayerAbout", values = { 1, 2, 3, 4 }, say = AccountName,
                get = function() return Settings.player + 1 end, set = function(i) Settings.player = i - 1 end,
                act = function()
                    local player = Settings.player
                    if player == account:GetAccount() then return end
                    Dialog.Ask(Texts.Get("PlayerAsk", AccountName(player + 1)), Texts.Get("SignOutCt"), function()
                        account:SwitchAccount(player)
                    end)
                end },
        }
        if Club.now then
            table.insert(rows, 5, { text = "ClubName", about = "ClubNameAbout", act = function() Settings:RenameClub(true) end })
        end
        return rows
    end,
}

-- The actions of the keys, two in a line. Most keys can be changed. For running, the user is asked for four keys.
local keyActions = {
    { "Move", "Up", "Left", "Down", "Right" }, { "KeySprint", "Sprint" }, { "KeyPass", "Pass" }, { "KeySwitch", "Switch" },
    { "KeyThrough", "Through" }, { "Slide", "Sliding" }, { "KeyHigh", "LongPass" }, { "KeyKeeper", "Keeper" },
    { "KeyShoot", "Shoot" }, { "KeyPress", "TeamPressure" }, { "KeyClose", "Dribble" }, { "KeySkill", "Skill" },
    { "KeyAuto", "AutoPlay" }, { "KeyPause", "Pause" }, { "KeysAsAtFirst" },
}

local allPages = Settings.pages

-- Opens the settings from the pause menu: without tabs, beside the match.
function Settings.InMatch()
    Settings.inMatch, Settings.tab, Settings.pages, Settings.page = true, nil, { "Match", "Picture", "Sound", "Keys" }, "Match"
    Screen.Open("Settings")
end

function Settings.IsInMatch() return Settings.inMatch or false end

function Settings:Show(ui)
    self.ui = ui
    self:Turn()
end

function Settings:Back()
    if self.asks then return self:AskForKey() end
    if self.names then return self:RenameClub(false) end
    -- Closes an open text first.
    local reading = self.ui:Find(Widget, "reading")
    if reading.Visible then
        reading.Visible = false
        return true
    end
    if not self.inMatch then return false end
    Screen.Close()
    return true
end

-- Changes the name of the club. Enter or the button confirms it.
function Settings:RenameClub(on)
    local name = self.ui:Find(Widget, "name")
    self.names, name.Visible, self.ui:Find(ListView, "list").Visible = on, on, not on
    self.ui:Find(Text, "about").Visible = not on
    MenuBar.ShowHints()
    if not on then
        self.ui:Find(ListView, "list"):RowAt(self.ui:Find(ListView, "list").Selected).Focused = true
        return true
    end
    local text = self.ui:Find(Text, "name/text")
    text.Value, text.Focused, text.Marked = Club.now.name, true, true
    local function Confirm()
        if not Club.Rename(text.Value) then return Dialog.ShowTip("FoundNameLong") end
        -- The name is also shown beside "Who's playing".
        self:RefreshRows()
        self:RenameClub(false)
        Dialog.ShowTip("ClubNamed", Club.now.name)
    end
    self.ui:Find(Widget, "name/go").Clicked, text.Clicked = Confirm, Confirm
end

function Settings:Turn()
    local ui, page = self.ui, self.page
    self.names, ui:Find(Widget, "name").Visible, ui:Find(Text, "about").Visible = false, false, true
    local list = ui:Find(ListView, "list")
    ui:Find(ListView, "keys").Visible, list.Visible = page == "Keys", choices[page] ~= nil
    ui:Find(Widget, "reading").Visible, ui:Find(Widget, "dark").Visible = false, Settings.IsInMatch() and page == "Keys"
    self:AskForKey()
    ui:Find(Text, "about").Value = ""
    local showsStadium = page == "Match" or page == "Picture"
    MenuStage.ShowPlayers(showsStadium and Club.now and Club.now.shirts[1] or 0)
    MenuStage.ShowView(showsStadium and "Camera" .. math.max(1, math.min(4, GetSettings().CameraMoveType)) or "Stand")
    if page == "Keys" then return self:ShowKeys() end
    if not choices[page] then return end
    self.rows = {}
    for _, choice in ipairs(choices[page]()) do
        if not (self.inMatch and choice.before) then table.insert(self.rows, choice) end
    end
    list.Render = function(i, row) self:FillRow(i, row) end
    list.Changed = function() self:MarkSelected(list) end
    list.Count = #self.rows
    list.Selected = 0
    list:RowAt(0).Focused = true
    self:MarkSelected(list)
end

-- Shows a text from the server beside the list.
function Settings:ShowText(which, title)
    LuaHelper.ReadAgreement(which, function(text)
        if Screen.Now() ~= self or self.page ~= "About" then return end
        if text == "" then return Dialog.ShowTip("ConnectTips") end
        self.ui:Find(Widget, "reading").Visible = true
        self.ui:Find(Text, "reading/title").Value = Texts.Get(title)
        self.ui:Find(Text, "reading/pane/text").Value = text
        self.ui:Find(Widget, "reading/pane").Scroll = Vector2(0, 0)
    end)
end

function Settings:FillRow(i, row)
    local choice = self.rows[i + 1]
    row.Title = Texts.Get(choice.text)
    row:Find(Text, "value").Visible = choice.values ~= nil or choice.volume or false
    row:Find(Slider, "bar").Visible = choice.volume or false
    if choice.volume then return self:FillVolumeRow(choice, row) end
    local function Value() return choice.say and choice.say(choice.get()) or Texts.Get(choice.values[choice.get()]) end
    if not choice.values then
        -- Left and right scroll the text.
        row.Turned = function(way)
            local pane = self.ui:Find(Widget, "reading/pane")
            pane.Scroll = pane.Scroll + Vector2(0, way * (pane.Size.Y - 60))
        end
        row.Clicked = choice.act
        return
    end
    row:Find(Text, "value").Value = Value()
    row.Turned = function(way)
        choice.set((choice.get() - 1 + way) % #choice.values + 1)
        row:Find(Text, "value").Value = Value()
        if choice.text == "SetCamera" then MenuStage.ShowView("Camera" .. choice.get()) end
        -- Shows the change in the stadium behind the panel.
        if self.page == "Picture" then MenuStage.RenewPhotos() end
        self:MarkSelected(self.ui:Find(ListView, "list"))
    end
    row.Clicked = choice.act or function() row.Turned(1) end
    row:Find(Widget, "less").Clicked = function() row.Turned(-1) end
    row:Find(Widget, "more").Clicked = function() row.Turned(1) end
end

-- Shows the current values, which may also change without this screen.
function Settings:RefreshRows()
    local list = self.ui:Find(ListView, "list")
    list.Count = #self.rows
    self:MarkSelected(list)
end

-- Fills the row of a volume, which can be changed with left and right, or with the mouse on the bar.
function Settings:FillVolumeRow(choice, row)
    local bar, value = row:Find(Slider, "bar"), row:Find(Text, "value")
    local function Show() bar.Value, value.Value = choice.get(), Texts.Get("Percent", choice.get() * 10) end
    local function Change(to)
        if to >= 0 and to <= bar.Max and to ~= choice.get() then choice.set(to) end
        Show()
    end
    Show()
    bar.Changed = function() Change(math.floor(bar.Value + 0.5)) end
    row.Turned = function(way) Change(choice.get() + way) end
    -- A click only selects the row.
    row.Clicked = function() end
end

-- Restores the pages that are hidden during a match. A friend may end the match while the settings are open.
function Settings:Hide()
    if self.inMatch then self.inMatch, self.tab, self.pages = nil, "Settings", allPages end
    MenuStage.ShowPlayers(0)
end

-- Shows arrows beside the value that left and right would change.
function Settings:MarkSelected(list)
    for i = 0, list.Count - 1 do
        local row, on = list:RowAt(i), i == list.Selected and self.rows[i + 1].values ~= nil
        local value = row:Find(Text, "value")
        row:Find(Widget, "less").Visible, row:Find(Widget, "more").Visible = on, on
        value.At = Vector2(on and 186 or 210, 0)
        row:Find(Widget, "less").At = Vector2(358 - value.Extent.X, 0)
    end
    local choice = self.rows[list.Selected + 1]
    local newest = choice.newest and choice.newest() or ""
    self.ui:Find(Text, "about").Value = Texts.Get(choice.about) .. (newest ~= "" and "\n" .. newest or "")
end

-- F11 also works while this screen is open.
Event.On("FullScreenChanged", function()
    if Screen.Now() == Settings and Settings.page == "Picture" then Settings:RefreshRows() end
end)

function Settings:ShowKeys()
    local list = self.ui:Find(ListView, "keys")
    list.Render = function(i, row)
        local key = keyActions[i + 1]
        for device, part in pairs { ["key:"] = "key", ["pad:"] = "pad" } do
            local cap, name, labels = row:Find(Image, part), row:Find(Text, part .. "/title"), {}
            for at = 2, #key do table.insert(labels, KeyChoice.Label(device, key[at])) end
            name.Value = key[1] == "Move" and part == "pad" and Texts.Get("Stick") or table.concat(labels, " ")
            cap.Visible = name.Value ~= ""
            cap.Size = Vector2(math.max(28, name.Extent.X + 18), 28)
            name.Size = cap.Size
        end
        row.Title = Texts.Get(key[1])
        row:Find(Text, "title").At = Vector2(#key == 1 and 12 or 186, 0)
        row.Clicked = function()
            if #key == 1 then
                KeyChoice.ResetToDefaults()
                self:ShowKeys()
                Dialog.ShowTip("KeysAreAsAtFirst")
            elseif key[2] == "Pause" then Dialog.ShowTip("KeyFixed")
            else
                -- The key that has opened the question is not the answer.
                self.opened = Input.Newest
                self:AskForKey(key, 2)
            end
        end
    end
    list.Count = #keyActions
end

-- Asks for a new key for this action. Without an action, closes the question.
function Settings:AskForKey(key, at)
    local ask, previous = self.ui:Find(Widget, "ask"), self.asks
    self.asks = key and { key = key, at = at }
    ask.Visible, self.ui:Find(ListView, "keys").Visible = key ~= nil, not key and self.page == "Keys"
    if (key ~= nil) ~= (previous ~= nil) then MenuBar.ShowHints() end
    if not key then return previous ~= nil end
    self.ui:Find(Text, "ask/title").Value = Texts.Get(#key > 2 and "KeyRun" .. key[at] or key[1])
    self.ui:Find(Text, "ask/text").Value = Texts.Get("KeyAsk")
    return true
end

-- Uses the key just pressed for the action that is being changed. Returns true while a key is awaited, so that it does nothing
-- else.
function Settings:TakesKeys()
    if not self.asks then return false end
    local newest, asks, opened = Input.Newest, self.asks, self.opened
    self.opened = nil
    if not newest or newest == opened then return true end
    if newest == "key:Escape" or newest:sub(1, 6) == "mouse:" then self:AskForKey()
    elseif KeyChoice.Choose(asks.key[asks.at], newest) then
        if asks.key[asks.at + 1] then self:AskForKey(asks.key, asks.at + 1) else self:AskForKey() end
        self:ShowKeys()
    else Dialog.ShowTip("KeyTaken") end
    return true
end

function Settings:Hints()
    if self.names then return { { key = "Enter", pad = "A", text = "HintGoOn" }, MenuBar.HintBack } end
    if self.page == "About" then return { { key = "Enter", pad = "A", text = "HintChoose" }, MenuBar.HintBack } end
    if self.asks then return { MenuBar.HintBack } end
    if self.page == "Keys" then return { { key = "Enter", pad = "A", text = "HintOtherKey" }, MenuBar.HintBack } end
    -- The mouse drags the volumes.
    if self.page == "Sound" and Input.UsesMouse then return { MenuBar.HintBack } end
    local function Change()
        local list = self.ui:Find(ListView, "list")
        list:RowAt(list.Selected):Click()
    end
    return { { key = "← →", pad = "← →", text = "HintChange", call = Change }, MenuBar.HintBack }
end

return Settings
