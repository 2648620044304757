-- While something is loaded: a bar and one tip.
local MatchLoading = {}

local tips = 5

function MatchLoading:Show(ui)
    self.ui, self.mark = ui, nil
    LuaHelper.GetPanelManager():CloseBlock("Begin")
    ui:Find(Text, "tip").Value = Words.Of("LoadTips" .. math.random(1, tips))
    ui:Find(Slider, "bar").Value = 0
    self:Sides(ui)
end

-- The second one wears another where both have the same colour.
local function Shirt(sides, i)
    local shirts = sides[i].shirts
    return i == 2 and shirts[1] % 10 == sides[1].shirts[1] % 10 and shirts[2] or shirts[1]
end

-- Who meets whom, as soon as it is known; on the way back to the menus nobody does.
function MatchLoading:Sides(ui)
    local sides = Matches.coming
    ui:Find(Widget, "sides").Visible = sides ~= nil
    for i, side in ipairs(sides or {}) do
        ui:Find(Text, "sides/name" .. i).Value = side.name
        ui:Find(Image, "sides/crest" .. i).Source = Club.Picture(side.crest)
        ui:Find(Image, "sides/half" .. i).Color = TeamLook.ColorOf(Shirt(sides, i))
    end
end

-- On the way to a match only marks are known, in percent: the bar glides from one to the next.
function MatchLoading:Update()
    local bar = self.mark and MatchLoading.Bar()
    if bar then bar.Value = bar.Value + (self.mark - bar.Value) * 0.08 end
end

function MatchLoading.Bar()
    return alive(MatchLoading.ui) and MatchLoading.ui:Find(Slider, "bar") or nil
end

return MatchLoading
