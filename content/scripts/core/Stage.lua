-- The men in front of the stadium.
local Stage = {}

-- From the hips up: the lens, how far away he stands and how high the camera is.
local lens, far, high = 24, 3.6, 1.32
local models = {}

-- Puts a man into a picture of a panel. `pose`: crossed, ball, cheer or nothing. The same picture keeps its model.
function Stage.Show(image, man, pose)
    local manager, now = LuaHelper.GetPlayerModelManager(), Club.now
    local model = models[image]
    if not model then
        model = manager:GetPlayerModel()
        models[image] = model
    end
    manager:ShowPlayerModel(model, LineUp.Player(man), now.shirts[1], now.crest, now.eleven.captain == man.id)
    model.renderCamera.Fov = lens
    model.rollGO.Position = Vector3(0, -high, far)
    if pose then manager:PlayAnimatorSetTrigger(model, pose) end
    image.Texture = model.image
    return model
end

-- Gives the man of a picture back.
function Stage.Clear(image)
    local model = models[image]
    if not model then return end
    models[image] = nil
    image.Texture = nil
    LuaHelper.GetPlayerModelManager():RecylePlayerModel(model)
end

return Stage
