-- While something is loaded: a bar and one tip.
local MatchLoading = {}

local tips = 5

function MatchLoading:Show(ui)
    self.ui = ui
    ui:Find(Text, "tip").Value = Words.Of("LoadTips" .. math.random(1, tips))
    ui:Find(Slider, "bar").Value = 0
end

function MatchLoading.Bar()
    return alive(MatchLoading.ui) and MatchLoading.ui:Find(Slider, "bar") or nil
end

return MatchLoading
