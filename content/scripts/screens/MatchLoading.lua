-- While something is loaded: a bar and one tip.
local MatchLoading = {}

local tips = 5

function MatchLoading:Show(ui)
    self.ui = ui
    ui:Find(Text, "tip").Value = Words.Of("LoadTips" .. math.random(1, tips))
    ui:Find(Slider, "bar").Value = 0
    self:Sides(ui)
end

-- Who meets whom, as soon as it is known; on the way back to the menus nobody does.
function MatchLoading:Sides(ui)
    local sides = Matches.coming
    ui:Find(Widget, "sides").Visible = sides ~= nil
    for i, side in ipairs(sides or {}) do
        ui:Find(Text, "sides/name" .. i).Value = side.name
        ui:Find(Image, "sides/crest" .. i).Source = Club.Crest(side.club)
    end
end

function MatchLoading.Bar()
    return alive(MatchLoading.ui) and MatchLoading.ui:Find(Slider, "bar") or nil
end

return MatchLoading
