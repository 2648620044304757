-- Screen: a progress bar and a tip, while a match or the menus are loaded.
local MatchLoading = {}

local tips = 5

function MatchLoading:Show(ui)
    self.ui, self.mark = ui, nil
    LuaHelper.GetPanelManager():CloseBlock("Begin")
    ui:Find(Text, "tip").Value = Texts.Get("LoadTips" .. math.random(1, tips))
    ui:Find(Slider, "bar").Value = 0
    self:ShowTeams(ui)
end

-- Shows both teams as soon as they are known. On the way back to the menus there are none.
function MatchLoading:ShowTeams(ui)
    local sides = CurrentMatch.preview
    ui:Find(Widget, "sides").Visible = sides ~= nil
    if not sides then return end
    -- If both shirts look alike, the opponents change theirs. Two friends see the same colours: there, the away team changes.
    local first = MatchKinds.Get("isAway") and 2 or 1
    local worn = TeamLook.Meet(sides[first].shirts, sides[3 - first].shirts)
    for i, side in ipairs(sides) do
        ui:Find(Text, "sides/name" .. i).Value = side.name
        ui:Find(Image, "sides/crest" .. i).Source = Club.CrestImage(side.crest)
        ui:Find(Image, "sides/half" .. i).Color = TeamLook.ColorOf(worn[i == first and 1 or 2])
    end
end

-- Moves the bar. While a match loads, the progress is only known at a few points, so the bar moves smoothly from one to the next.
function MatchLoading:Update()
    local bar = self.mark and MatchLoading.GetBar()
    if bar then bar.Value = bar.Value + (self.mark - bar.Value) * 0.08 end
end

function MatchLoading.GetBar()
    return alive(MatchLoading.ui) and MatchLoading.ui:Find(Slider, "bar") or nil
end

return MatchLoading
