-- Screen: the two captains before a match, for three seconds or until a key is pressed.
local MacthReady = {}

local seconds = 3

function MacthReady:Show(ui, sides, ready)
    local manager = LuaHelper.GetPlayerModelManager()
    Screen.Uncover("MatchLoading")
    self.ui, self.models, self.ready = ui, {}, ready
    ui:After(seconds, function() self:BeginMatch() end)
    for i, side in ipairs(sides) do
        local model = manager:GetPlayerModel(i)
        manager:ShowPlayerModel(model, side.captain, side.team)
        manager:ChangeRollGoPos(model, "MacthReady")
        manager:PlayAnimatorSetTrigger(model, "crossed")
        self.models[i] = model
        ui:Find(Image, i == 1 and "men/left" or "men/right").Texture = model.image
        ui:Find(Image, "crest" .. i).Source = side.crest
        ui:Find(Text, "name" .. i).Value = side.name
        ui:Find(Text, "man" .. i).Value = side.captain.LastName
    end
end

function MacthReady:Update()
    local pressed = MenuBar.IsPressed("key:Enter", "pad:A", "mouse:Left")
    if pressed and not LuaHelper.GetPanelManager().IsCovered then self:BeginMatch() end
end

function MacthReady:BeginMatch()
    local ready = self.ready
    self.ready = nil
    if ready then ready() end
end

function MacthReady:Back()
    self:BeginMatch()
    return true
end

function MacthReady:Hide()
    for _, model in ipairs(self.models) do LuaHelper.GetPlayerModelManager():RecylePlayerModel(model) end
    self.models = {}
end

return MacthReady
