-- The men in front of the stadium.
local Stage = {}

-- From the hips up: the lens, how far away he stands, and how high above its middle the top of his head is, in metres.
local lens, far, top = 24, 3.96, 0.5
local tall = 1.8
-- The same in the scene where newcomers are met, which fills the window, and how far he makes room for what can be chosen;
-- a great talent stands there alone.
local cardTop, aside, talent = 0.26, 0.16, 3
-- A face alone, in a picture of the size of a thumb.
local near, brow = 0.88, 0.235
local models = {}

-- Puts a man into a picture of a panel. `pose`: crossed, ball, cheer or nothing. `back`: so many times further away than others.
-- The same picture keeps its model. `club`: his, when it is not the one that is played.
function Stage.Show(image, man, pose, shirt, back, club)
    local manager, now = LuaHelper.GetPlayerModelManager(), club or Club.now
    local model = models[image]
    if not model then
        model = manager:GetPlayerModel()
        models[image] = model
    end
    manager:ShowPlayerModel(model, LineUp.Player(man), shirt or now.shirts[1], now.crest, now.eleven.captain == man.id)
    model.renderCamera.Fov = lens
    -- Heads are at one height, however tall the men are.
    back = back or 1
    model.rollGO.Position = Vector3(0, top * back - tall * model.humanoidInfo.Node.Scale.Y, far * back)
    if pose then manager:PlayAnimatorSetTrigger(model, pose) end
    manager:ShowIn(model, image)
    image.Visible = true
    return model
end

-- Only his face.
function Stage.Face(image, man)
    local model = Stage.Show(image, man, nil, man.shirt)
    model.rollGO.Position = Vector3(0, brow - tall * model.humanoidInfo.Node.Scale.Y, near)
    -- His shoulders reach from one edge to the other.
    image.Spare = 0
end

-- Somebody new. `promise`: 0 to 4.
function Stage.Meet(image, man, promise)
    local manager = LuaHelper.GetPlayerModelManager()
    manager:LoadPlayerShow(promise >= talent and 2 or 1)
    local show = manager:GetOpenCardShowInfo()
    manager:ShowOpenCardPlayerModel(show, LineUp.Player(man), ClubLineUp.Team(LineUp.Own(), 0))
    -- A high window makes him larger, not wider: he stands back, beside his figures.
    show.rollGO.Position = Vector3(aside, cardTop - tall * show.humanoidInfo.Node.Scale.Y, far * math.max(1, image.Size.Y / 720))
    manager:ShowPlayerCardEffect(show, promise)
    image.Texture, image.Visible = show.image, true
end

-- The same man in another shirt.
function Stage.Wear(image, shirt)
    if models[image] then LuaHelper.GetPlayerModelManager():UpdateShirt(models[image], 0, shirt) end
end

-- Gives the man of a picture back.
function Stage.Clear(image)
    local model = models[image]
    if not model then return end
    models[image] = nil
    local manager = LuaHelper.GetPlayerModelManager()
    manager:Freeze(model)
    -- He stays as long as his panel fades out.
    manager:After(Screen.Fades, function()
        manager:RecylePlayerModel(model)
        -- An empty picture is white. Somebody else may stand there by now.
        if alive(image) and not models[image] then image.Texture, image.Visible = nil, false end
    end)
end

return Stage
