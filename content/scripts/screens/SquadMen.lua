-- Page of the squad: its players, and what they can do.
local SquadMen = {}

-- The abilities at the six corners of the radar chart, from the top on, as indices of `a`. Goalkeepers show "Keep" instead of
-- "Shoot".
local corners = { 1, 5, 6, 4, 3, 2 }
local lowest, highest, radius = 30, 95, 112
local transparent = "#0b111c00"
-- Goalkeepers are further away. In their padding, they would otherwise cover the figures beside them.
local keeperDistance = 1.2

function SquadMen.Web(radar, man, colour)
    local shares, values = {}, ClubLineUp.Corners(man)
    for i, ability in ipairs(corners) do
        if man.role == 1 and ability == 2 then ability = 8 end
        local value = values[i]
        shares[i] = math.max(0.04, math.min(1, (value - lowest) / (highest - lowest)))
        radar:Find(Text, "value" .. i).Value = value
        radar:Find(Text, "what" .. i).Value = Words.Of("Ability" .. Man.Abilities[ability])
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
    local men = LineUp.Men()
    for _, man in ipairs(LineUp.Bench()) do table.insert(men, man) end
    return men
end

function SquadMen:Show(ui, fresh)
    local list, eleven = ui:Find(ListView, "list"), #Club.now.eleven.men
    self.ui, self.men = ui, SortedPlayers()
    list.Render = function(i, row)
        local man = self.men[i + 1]
        row.Title = man.name
        row:Find(Text, "no").Value = man.no
        LuaHelper.ShowPortrait(row:Find(Widget, "face"), LineUp.Player(man), Club.Colour())
        row:Find(Text, "role").Value = Words.Of("Short" .. Roles[man.role].name)
        row:Find(Text, "power").Value = Man.Strength(man)
        row:Find(Image, "line").Visible = i == eleven
        row:Find(Image, "out").Visible = man.out > 0
        local mark = row:Find(Image, "mark")
        mark.Visible, mark.Color = man == self.picked, Club.Colour()
    end
    list.Changed = function() self:ShowMan(self.men[list.Selected + 1]) end
    list.Chosen = function(row)
        if self.picked or Screen.Means(row) then self:Choose(self.men[list.Selected + 1]) end
    end
    list.Count = #self.men
    if list.Selected < 0 then list.Selected = 0 end
    if fresh and self.makesRoom then
        local spare = Club.Spare()
        for i, man in ipairs(self.men) do
            if man == spare then list.Selected = i - 1 end
        end
    end
    list:RowAt(list.Selected).Focused = true
    self:ShowMan(self.men[list.Selected + 1])
end

function SquadMen:ShowMan(man)
    local ui = self.ui
    self.man = man
    Stage.Show(ui:Find(Image, "man"), man, "crossed", nil, man.role == 1 and keeperDistance or 1)
    ui:Find(Text, "who/name").Value = man.name
    ui:Find(Text, "who/about").Value = Words.List(Words.Role(man.role), Words.Of("Age", man.age),
        man.from == Club.now.slot and Words.Of("OurOwn") or Words.Of("CameFrom", Club.Town(man.from)))
    SquadMen.Web(ui:Find(Widget, "who/radar"), man, Club.Colour())
    local skill, does = "", ""
    if man.out > 0 then skill, does = Words.Of("IsBanned"), Words.Of("BannedNext")
    elseif man.skill > 0 then skill, does = Words.Of("Skill" .. man.skill), Words.Of("SkillDoes" .. man.skill)
    elseif #man.tech > 0 then skill = Words.Of("Tech" .. man.tech[1]) end
    -- The player's other strengths.
    local more = { does ~= "" and does or nil }
    for _, tech in ipairs(man.tech) do
        local what = Words.Of("TechDoes" .. tech)
        table.insert(more, Ranks[tech] > 1 and Words.Of("FewCan", what) or what)
    end
    local reach = Man.Reach(man)
    if reach > Man.Strength(man) and man.out == 0 then
        table.insert(more, Words.Of(Man.IsBoy(man) and "GrowsFast" or "GrowsUntil", reach))
    end
    local home = Season.Home(man.from)
    if home > 0 then table.insert(more, Words.Of(home == Gains.own and "HomeOwn" or "HomeLeague", home)) end
    ui:Find(Text, "who/skill").Value, ui:Find(Text, "who/does").Value = skill, table.concat(more, "\n")
end

-- Swaps two players who are chosen one after the other.
function SquadMen:Choose(man)
    if not self.picked then self.picked = man
    else
        local done, why = true, nil
        if self.picked ~= man then done, why = LineUp.Swap(self.picked.id, man.id) end
        self.picked = nil
        if done then Club.Save() else Screen.Tell(why) end
    end
    self:Show(self.ui)
    Screen.Hints()
end

function SquadMen:Back()
    if not self.picked then return false end
    self.picked = nil
    self:Show(self.ui)
    Screen.Hints()
    return true
end

function SquadMen:Hints()
    local function Choose() self:Choose(self.man) end
    local hints = { { key = "Enter", pad = "A", text = self.picked and "HintPutDown" or "HintSwap", call = Choose } }
    if not self.picked then
        local function Train() Screen.Open("Academy", self.man.id) end
        table.insert(hints, { key = "T", pad = "X", text = "HintTrain", call = Train })
        table.insert(hints, { key = "X", pad = "Y", text = "HintLetGo", call = function() self:LetGo(self.man) end })
    end
    return hints
end

function SquadMen:LetGo(man)
    local can, why = Club.CanLetGo(man)
    if not can then return Screen.Tell(why) end
    Screen.AskTwice(Words.Of("LetGoAsk", man.name), Words.Of("LetGoSure"), function()
        Club.LetGo(man)
        Club.Save()
        local returnsToCard = self.makesRoom and Club.now.scout
        self.makesRoom = false
        if returnsToCard then return Screen.Open("Card") end
        self:Show(self.ui)
    end)
end

return SquadMen
