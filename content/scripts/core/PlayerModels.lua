-- Renders footballers, with the stadium behind them, for the images of panels.
local PlayerModels = {}

-- A view from the hips up: field of view in degrees, distance, and height of the top of the head above the image's centre.
local fieldOfView, distance, headHeight = 24, 3.96, 0.5
local modelHeight = 1.8
-- For the scene that presents a new player and fills the window: height of the head as above, how far he moves aside for the
-- buttons, and the `promise` (see `Introduce`) from which he is presented alone.
local cardHeadHeight, cardOffset, soloPromise = 0.26, 0.16, 3
-- Distance and height of the head for a thumbnail that only shows the face.
local faceDistance, faceHeadHeight = 0.88, 0.235
local models = {}

-- Shows a player in an image of a panel. `pose`: crossed, ball, cheer or nil. `distanceFactor`: 1 by default. Reuses the image's
-- model if it has one. `club`: his club, if it is not the current one.
function PlayerModels.Show(image, player, pose, shirt, distanceFactor, club)
    local manager, now = LuaHelper.GetPlayerModelManager(), club or Club.now
    local model = models[image]
    if not model then
        model = manager:GetPlayerModel()
        models[image] = model
    end
    manager:ShowPlayerModel(model, ClubLineUp.Player(player), shirt or now.shirts[1], now.crest, now.eleven.captain == player.id)
    model.renderCamera.Fov = fieldOfView
    -- Places all heads at the same height, however tall the players are.
    distanceFactor = distanceFactor or 1
    local top = modelHeight * model.humanoidInfo.Node.Scale.Y
    model.rollGO.Position = Vector3(0, headHeight * distanceFactor - top, distance * distanceFactor)
    if pose then manager:PlayAnimatorSetTrigger(model, pose) end
    model:ShowIn(image)
    image.Visible = true
    return model
end

-- Shows only the player's face.
function PlayerModels.ShowFace(image, player)
    local model = PlayerModels.Show(image, player, nil, player.shirt)
    model.rollGO.Position = Vector3(0, faceHeadHeight - modelHeight * model.humanoidInfo.Node.Scale.Y, faceDistance)
    -- Not cropped: his shoulders reach from one edge to the other.
    image.Spare = 0
end

-- Presents a new player. `promise`: how promising he is, from 0 to 4.
function PlayerModels.Introduce(image, player, promise)
    local manager = LuaHelper.GetPlayerModelManager()
    manager:LoadPlayerShow(promise >= soloPromise and 2 or 1)
    local show = manager:GetOpenCardShowInfo()
    manager:ShowOpenCardPlayerModel(show, ClubLineUp.Player(player), ClubLineUp.Team(MatchTeams.CreateOwn(), 0))
    -- A taller window would make the player larger without leaving more width, so he moves back, to stay beside the list of his
    -- abilities.
    local top = modelHeight * show.humanoidInfo.Node.Scale.Y
    show.rollGO.Position = Vector3(cardOffset, cardHeadHeight - top, distance * math.max(1, image.Size.Y / 720))
    manager:ShowPlayerCardEffect(show, promise)
    image.Texture, image.Visible = show.image, true
end

-- Shows the player in another shirt.
function PlayerModels.SetShirt(image, shirt)
    if models[image] then LuaHelper.GetPlayerModelManager():UpdateShirt(models[image], 0, shirt) end
end

-- Stops showing a player in this image. His model can be reused once the panel has faded out.
function PlayerModels.Clear(image)
    local model = models[image]
    if not model then return end
    models[image] = nil
    local manager = LuaHelper.GetPlayerModelManager()
    manager:Freeze(model)
    -- Don't recycle the model earlier: the player would disappear while his panel is still fading out.
    manager:After(Screen.Fades, function()
        manager:RecylePlayerModel(model)
        -- An image without a texture is white. Somebody else may be shown in it by now.
        if alive(image) and not models[image] then image.Texture, image.Visible = nil, false end
    end)
end

return PlayerModels
