-- Screen: at the first start, the user creates a club in four steps. A footballer and the stand behind him show each choice at
-- once.
local NewClub = { view = "Home" }

-- Each step has a function of the same name, which shows its choices.
local steps = { "Town", "Name", "Shirts", "Captain" }
local shirts = { 1, 2, 3, 4, 5, 6 }

function NewClub:Show(ui)
    self.ui, self.step = ui, 1
    self.wish = { slot = 12, seed = os.time() % 1000000 + 1 }
    self:UseTown(12)
    self:ShowStep()
    -- Meanwhile loads the episode that follows. It is released together with the menus.
    LuaHelper.GetResManager():LoadUGUIAssetBundleSync({ "Story" .. Episode.GetStoryName(1) }, nil, true, true)
end

-- Shows the club as it would be with the choices so far.
function NewClub:ShowPreview()
    local wish = self.wish
    Club.Create(wish)
    MenuStage.SetClubColor(Club.Colour())
    self.ui:Find(Image, "step/bar").Color = Club.Colour()
    PlayerModels.Show(self.ui:Find(Image, "man"), Club.Player(Club.now.eleven.captain), "crossed")
end

function NewClub:UseTown(slot)
    local squad, wish = Squads[slot], self.wish
    wish.slot, wish.crest, wish.name, wish.short = slot, squad.crest, squad.name, Towns[slot].short
    wish.shirts, wish.captain = { unpack(squad.shirts) }, squad.captain
    -- Replaces the town's first shirt by the closest of those that can be chosen.
    wish.shirts[1] = wish.shirts[1] % 10
    self:ShowPreview()
end

function NewClub:ShowStep()
    local ui, step = self.ui, steps[self.step]
    ui:Find(Text, "step/count").Value = Texts.Get("StepOf", self.step, #steps)
    ui:Find(Text, "step/ask").Value = Texts.Get("Found" .. step)
    ui:Find(Text, "step/why").Value = Texts.Get("Found" .. step .. "Why")
    local list, name, go = ui:Find(ListView, "list"), ui:Find(Widget, "name"), ui:Find(Widget, "go")
    list.Visible, name.Visible, go.Visible = step ~= "Name", step == "Name", step == "Name"
    -- The second click of a double click must not answer the next question.
    self.fresh = true
    ui:After(0.3, function() self.fresh = false end)
    self[step](self, list)
    MenuBar.ShowHints()
end

-- Shows a list of choices. The one that has the focus is tried out, Enter takes it.
function NewClub:ShowChoices(list, choices, show, try, first)
    list.Render = function(i, row)
        local icon = row:Find(Image, "icon")
        icon.Source, icon.Color, icon.Corner = "", "#fff", 0
        row:Find(Text, "what").Value = ""
        show(choices[i + 1], row, icon)
    end
    list.Changed = function() try(choices[list.Selected + 1]) end
    list.Chosen = function()
        try(choices[list.Selected + 1])
        self:Next()
    end
    list.Count = #choices
    for i, choice in ipairs(choices) do
        if choice == first then
            list.Selected = i - 1
            list:RowAt(i - 1).Focused = true
        end
    end
end

function NewClub:Town(list)
    local towns = {}
    for slot = Season.Clubs / 2 + 1, Season.Clubs do table.insert(towns, slot) end
    self:ShowChoices(list, towns, function(slot, row, icon)
        row.Title = Squads[slot].name:match("^%S+")
        icon.Source = Club.CrestImage(Squads[slot].crest)
        row:Find(Text, "what").Value = Squads[slot].form
    end, function(slot)
        -- If the user returns to this step, the other choices are kept.
        if slot ~= self.wish.slot then self:UseTown(slot) end
    end, self.wish.slot)
end

function NewClub:Name()
    local text = self.ui:Find(Text, "name/text")
    text.Value = self.wish.name
    -- The name is only a suggestion: the first letter typed replaces it.
    text.Focused, text.Marked = true, true
    local function Confirm()
        local name, short = Club.CleanName(text.Value, self.wish.slot)
        if not name then
            self.ui:Find(Text, "step/why").Value = Texts.Get("FoundNameLong")
            return
        end
        self.wish.name, self.wish.short = name, short
        self:Next()
    end
    -- Enter in the text field continues, too.
    self.ui:Find(Widget, "go").Clicked, text.Clicked = Confirm, Confirm
end

function NewClub:Shirts(list)
    self:ShowChoices(list, shirts, function(shirt, row, icon)
        row.Title = Texts.Get("Shirt" .. shirt)
        icon.Color, icon.Corner = Club.ListColour(shirt), 17
    end, function(shirt)
        -- Adds the two shirts that the town already has, or others of a different colour.
        local worn = { shirt }
        for _, other in ipairs({ 3, 1, 5, 2 }) do
            if other ~= shirt and #worn < 3 then table.insert(worn, other) end
        end
        self.wish.shirts = worn
        self:ShowPreview()
    end, self.wish.shirts[1])
end

function NewClub:Captain(list)
    local numbers, about, first = {}, {}, nil
    for i, leader in ipairs(Captains[self.wish.slot]) do
        numbers[i] = leader.no
        for _, player in ipairs(Club.now.men) do
            if player.no == leader.no then
                about[player.no] =
                    { name = player.name, role = player.role, age = player.age, leads = leader.leads, how = leader.how }
            end
        end
        if leader.no == self.wish.captain then first = leader.no end
    end
    first = first or numbers[1]
    self.wish.captain = first
    self:ShowChoices(list, numbers, function(no, row, icon)
        row.Title = about[no].name
        local player, manager = about[no], LuaHelper.GetPlayerModelManager()
        icon.Texture = manager:GetShirtPicture(self.wish.shirts[1], player.role == 1, tostring(no), player.name)
        row:Find(Text, "what").Value = Texts.Get(player.leads)
    end, function(no)
        self.wish.captain = no
        local player = about[no]
        local who = Texts.List(Texts.Role(player.role), Texts.Get("Age", player.age))
        self.ui:Find(Text, "step/why").Value = who .. "\n" .. Texts.Get(player.how)
        self:ShowPreview()
    end, first)
    -- Shows the captain at once.
    self:ShowPreview()
end

function NewClub:Next()
    if self.fresh then return end
    if self.step < #steps then
        self.step = self.step + 1
        return self:ShowStep()
    end
    self:ShowPreview()
    ClubStorage.Save()
    -- Starts with the easiest opponents. Users who keep winning are offered stronger ones.
    LuaHelper.GetMatchSetting():SetMatchDifficulty(0)
    Game.HandleNewClub()
end

-- Returns another account on this computer that has a club. Users who have only tried out a new account can go back to it.
local function OtherAccount()
    local accounts = LuaHelper.GetGameSDKManager()
    for i = 0, alive(accounts) and 3 or -1 do
        if accounts:GetClubOf(i) ~= "" and i ~= accounts:GetAccount() then return i end
    end
end

function NewClub:Back()
    if self.step == 1 then
        local other = OtherAccount()
        if other then LuaHelper.GetGameSDKManager():SwitchAccount(other) end
        return other ~= nil
    end
    self.step = self.step - 1
    self:ShowStep()
    return true
end

function NewClub:Hints()
    local canGoBack = self.step and (self.step > 1 or OtherAccount())
    local isName = steps[self.step] == "Name"
    local enter = { key = "Enter", pad = "A", text = isName and "HintGoOn" or "HintChoose", hasButton = isName }
    return { enter, canGoBack and MenuBar.HintBack or nil }
end

function NewClub:Hide()
    PlayerModels.Clear(self.ui:Find(Image, "man"))
end

return NewClub
