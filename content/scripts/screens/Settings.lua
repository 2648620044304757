-- How do I like it?
local Settings = { tab = "Settings", pages = { "Match", "Picture", "Sound", "Keys", "About" } }

local function Set() return LuaHelper.GetMatchSetting() end
local function Switch(text, get, set) return { text = text, values = { "Off", "On" }, get = function() return get() and 2 or 1 end, set = function(i) set(i == 2) end } end

-- What each page offers: the texts of its values, which one holds now (from 1), and how to change it.
local choices = {
    Match = function()
        local set = Set()
        return {
            { text = "SetCamera", values = { "Camera1", "Camera2", "Camera3", "Camera4" }, about = "SetCameraAbout",
                get = function() return math.max(1, math.min(4, set.CameraMoveType)) end, set = function(i) set:SetCameraMoveType(i) end },
            { text = "SetOpponents", values = { "Level0", "Level1", "Level2", "Level3", "Level4" }, about = "SetOpponentsAbout",
                get = function() return math.min(4, set.MatchDifficulty) + 1 end, set = function(i) set:SetMatchDifficulty(i - 1) end },
            Switch("SetRadar", function() return set.RadarMode end, function(on) set:SetRadarMode(on) end),
            Switch("SetMarks", function() return set.CursorMode end, function(on) set:SetCursorMode(on) end),
            Switch("SetLines", function() return set.TacticLineShowMode end, function(on) set:SetTacticLineShow(on) end),
            Switch("SetStamina", function() return set.DamageNumShowMode end, function(on) set:SetDamageNumShow(on) end),
            Switch("SetHelp", function() return set.AutoMode end, function(on) set:SetAutoMode(on) end),
        }
    end,
    Picture = function()
        local set = Set()
        return {
            { text = "SetQuality", values = { "Quality4", "Quality3", "Quality2", "Quality1" }, about = "SetQualityAbout",
                get = function() return 4 - set.QualitySettings end, set = function(i) set:SetQualitySettings(4 - i) end },
            { text = "SetRate", values = { "Rate30", "Rate60" }, about = "SetRateAbout",
                get = function() return set.FrameRate == 30 and 1 or 2 end, set = function(i) set:SetFrameRate(i * 30) end },
        }
    end,
    Sound = function()
        local set = Set()
        return {
            Switch("SetMusic", function() return set.BgMusicMode end, function(on)
                set:SetBgMusic(on)
                Game.Music()
            end),
            Switch("SetEffects", function() return set.MusicMode end, function(on) set:SetMusic(on) end),
        }
    end,
}

local keys = {
    { "S", "KeyPass" }, { "A", "KeyHigh" }, { "W", "KeyThrough" }, { "D", "KeyShoot" }, { "E", "KeySprint" }, { "C", "KeyClose" },
    { "Q", "KeySwitch" }, { "R", "KeyPress" }, { "Space", "KeySkill" }, { "Tab", "KeyAuto" }, { "Esc", "KeyPause" },
}

function Settings:Show(ui)
    self.ui = ui
    self:Turn()
end

function Settings:Turn()
    local ui, page = self.ui, self.page
    local list = ui:Find(ListView, "list")
    ui:Find(ListView, "keys").Visible, list.Visible = page == "Keys", choices[page] ~= nil
    ui:Find(Text, "about").Value = page == "Keys" and "" or Words.Of("About" .. page)
    MenuStage.Look(page == "Match" and "Camera" .. math.max(1, math.min(4, Set().CameraMoveType)) or "Stand")
    MenuStage.Play(page == "Match" and Club.now and Club.now.shirts[1] or 0)
    if page == "Keys" then return self:Keys() end
    if not choices[page] then return end
    self.rows = choices[page]()
    list.Render = function(i, row) self:Row(i, row) end
    list.Changed = function() self:Mark(list) end
    list.Count = #self.rows
    list.Selected = 0
    list:RowAt(0).Focused = true
    self:Mark(list)
end

function Settings:Row(i, row)
    local choice = self.rows[i + 1]
    row.Title = Words.Of(choice.text)
    row:Find(Text, "value").Value = Words.Of(choice.values[choice.get()])
    row.Turned = function(way)
        choice.set((choice.get() - 1 + way) % #choice.values + 1)
        row:Find(Text, "value").Value = Words.Of(choice.values[choice.get()])
        if choice.text == "SetCamera" then MenuStage.Look("Camera" .. choice.get()) end
        self:Mark(self.ui:Find(ListView, "list"))
    end
    row.Clicked = function() row.Turned(1) end
end

function Settings:Hide() MenuStage.Play(0) end

-- The arrows stand beside the value that left and right would change.
function Settings:Mark(list)
    for i = 0, list.Count - 1 do
        local row, on = list:RowAt(i), i == list.Selected
        local value = row:Find(Text, "value")
        row:Find(Image, "less").Visible, row:Find(Image, "more").Visible = on, on
        value.At = Vector2(on and 186 or 210, 0)
        row:Find(Image, "less").At = Vector2(396 - value.Extent.X - 30, 16)
    end
    local choice = self.rows[list.Selected + 1]
    self.ui:Find(Text, "about").Value = Words.Of(choice.about or "About" .. self.page)
end

function Settings:Keys()
    local list = self.ui:Find(ListView, "keys")
    list.Render = function(i, row)
        local key = keys[i + 1]
        local cap, name = row:Find(Image, "key"), row:Find(Text, "key/title")
        name.Value = key[1]
        cap.Size = Vector2(math.max(28, name.Extent.X + 18), 28)
        name.Size = cap.Size
        row:Find(Text, "title").Value = Words.Of(key[2])
        row:Find(Text, "title").At = Vector2(88, 0)
    end
    list.Count = #keys
end

function Settings:Hints()
    if not choices[self.page] then return { { key = "Esc", pad = "B", text = "HintBack", call = function() Screen.Back() end } } end
    return { { key = "← →", pad = "← →", text = "HintChange" }, { key = "Esc", pad = "B", text = "HintBack", call = function() Screen.Back() end } }
end

return Settings
