-- Page of the squad: its players, and what they can do.
local SquadMen = {}

-- The abilities at the six corners of the radar chart, from the top on, as indices of `a`. Goalkeepers show "Keep" instead of
-- "Shoot".
local corners = { 1, 5, 6, 4, 3, 2 }
local lowest, highest, radius = 30, 95, 112
local transparent = "#0b111c00"
-- Factor for the camera's distance from goalkeepers, who would otherwise cover the numbers beside them with their padding.
local keeperDistance = 1.2

function SquadMen.DrawRadar(radar, player, colour)
    local shares, values = {}, ClubLineUp.Corners(player)
    for i, ability in ipairs(corners) do
        if player.role == 1 and ability == 2 then ability = 8 end
        local value = values[i]
        shares[i] = math.max(0.04, math.min(1, (value - lowest) / (highest - lowest)))
        radar:Find(Text, "value" .. i).Value = value
        radar:Find(Text, "what" .. i).Value = Texts.Get("Ability" .. Player.Abilities[ability])
    end
    for ring = 1, 3 do
        local web, side = radar:Find(Image, "ring" .. ring), 2 * radius * ring / 3
        web.Size = Vector2(side, side)
        local line, ground = ring == 3 and "#ffffff59" or "#ffffff24", ring == 3 and "#0b111c66" or transparent
        LuaHelper.DrawRegularPolygon(web, 6, 1, transparent, line, ground, 30, {})
    end
    LuaHelper.DrawRadarChart(radar, radius, shares, colour * Color(1, 1, 1, 0.6), colour * Color(1, 1, 1, 0.95))
end

-- The eleven by position, then the bench.
local function SortedPlayers()
    local players = LineUp.Players()
    for _, player in ipairs(LineUp.Bench()) do table.insert(players, player) end
    return players
end

function SquadMen:Show(ui, fresh)
    local list, eleven = ui:Find(ListView, "list"), #Club.now.eleven.men
    self.ui, self.men = ui, SortedPlayers()
    list.Render = function(i, row)
        local player = self.men[i + 1]
        row.Title = player.name
        row:Find(Text, "no").Value = player.no
        LuaHelper.ShowPortrait(row:Find(Widget, "face"), ClubLineUp.Player(player), Club.Colour())
        row:Find(Text, "role").Value = Texts.Get("Short" .. Roles[player.role].name)
        row:Find(Text, "power").Value = Player.Strength(player)
        row:Find(Image, "line").Visible = i == eleven
        row:Find(Image, "out").Visible = player.out > 0
        local mark = row:Find(Image, "mark")
        mark.Visible, mark.Color = player == self.picked, Club.Colour()
    end
    list.Changed = function() self:ShowPlayer(self.men[list.Selected + 1]) end
    list.Chosen = function(row)
        if self.picked or MenuBar.IsChosen(row) then self:Choose(self.men[list.Selected + 1]) end
    end
    list.Count = #self.men
    if list.Selected < 0 then list.Selected = 0 end
    if fresh and self.makesRoom then
        local spare = Club.ReleaseCandidates()
        for i, player in ipairs(self.men) do
            if player == spare then list.Selected = i - 1 end
        end
    end
    list:RowAt(list.Selected).Focused = true
    self:ShowPlayer(self.men[list.Selected + 1])
end

function SquadMen:ShowPlayer(player)
    local ui = self.ui
    self.man = player
    PlayerModels.Show(ui:Find(Image, "man"), player, "crossed", nil, player.role == 1 and keeperDistance or 1)
    ui:Find(Text, "who/name").Value = player.name
    ui:Find(Text, "who/about").Value = Texts.List(Texts.Role(player.role), Texts.Get("Age", player.age),
        player.from == Club.now.slot and Texts.Get("OurOwn") or Texts.Get("CameFrom", Club.DisplayName(player.from)))
    SquadMen.DrawRadar(ui:Find(Widget, "who/radar"), player, Club.Colour())
    local skill, does = "", ""
    if player.out > 0 then skill, does = Texts.Get("IsBanned"), Texts.Get("BannedNext")
    elseif player.skill > 0 then skill, does = Texts.Get("Skill" .. player.skill), Texts.Get("SkillDoes" .. player.skill)
    elseif #player.tech > 0 then skill = Texts.Get("Tech" .. player.tech[1]) end
    -- The player's other strengths.
    local more = { does ~= "" and does or nil }
    for _, tech in ipairs(player.tech) do
        local what = Texts.Get("TechDoes" .. tech)
        table.insert(more, Ranks[tech] > 1 and Texts.Get("FewCan", what) or what)
    end
    local reach = Player.Potential(player)
    if reach > Player.Strength(player) and player.out == 0 then
        table.insert(more, Texts.Get(Player.IsBoy(player) and "GrowsFast" or "GrowsUntil", reach))
    end
    local home = Season.HomeBonus(player.from)
    if home > 0 then table.insert(more, Texts.Get(home == Gains.own and "HomeOwn" or "HomeLeague", home)) end
    ui:Find(Text, "who/skill").Value, ui:Find(Text, "who/does").Value = skill, table.concat(more, "\n")
end

-- Swaps two players who are chosen one after the other. A user who has to make room for a new player releases one instead.
function SquadMen:Choose(player)
    if self.makesRoom then return self:ReleasePlayer(player) end
    if not self.picked then self.picked = player
    else
        local done, why = true, nil
        if self.picked ~= player then done, why = LineUp.Swap(self.picked.id, player.id) end
        self.picked = nil
        if done then ClubStorage.Save() else Dialog.ShowTip(why) end
    end
    self:Show(self.ui)
    MenuBar.ShowHints()
end

function SquadMen:Back()
    if not self.picked then return false end
    self.picked = nil
    self:Show(self.ui)
    MenuBar.ShowHints()
    return true
end

function SquadMen:Hints()
    local function Choose() self:Choose(self.man) end
    if self.makesRoom then return { { key = "Enter", pad = "A", text = "HintLetGo", call = Choose } } end
    local hints = { { key = "Enter", pad = "A", text = self.picked and "HintPutDown" or "HintSwap", call = Choose } }
    if not self.picked then
        local function Train() Screen.Open("Academy", self.man.id) end
        table.insert(hints, { key = "T", pad = "X", text = "HintTrain", call = Train })
        table.insert(hints, { key = "X", pad = "Y", text = "HintLetGo", call = function() self:ReleasePlayer(self.man) end })
    end
    return hints
end

function SquadMen:ReleasePlayer(player)
    local can, why = Club.CanRelease(player)
    if not can then return Dialog.ShowTip(why) end
    Dialog.Confirm(Texts.Get("LetGoAsk", player.name), Texts.Get("LetGoSure"), function()
        Club.Release(player)
        ClubStorage.Save()
        local returnsToCard = self.makesRoom and Club.now.scout
        self.makesRoom = false
        if returnsToCard then return Screen.Open("Card") end
        self:Show(self.ui)
    end)
end

return SquadMen
