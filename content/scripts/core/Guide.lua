-- Shows a new user around the menus, once. Nothing is blocked: any key continues, and so does doing what the guide asks for.
-- Leaving the screen or its page ends the guide.
local Guide = {}

-- Actions that a step waits for instead of a key.
local awaitedActions = { LineUp = { "swap" }, Evenings = { "watch" } }

-- The speaker of each guide. Its first step names him, but users who continue a guide later don't see that step.
local speakers = { Welcome = "Halvard", LineUp = "Orla" }

-- Offset from the usual position of the text, at the top right, to the lower left corner.
local lowerLeft = Vector2(-598, 468)

-- The kinds of steps: a part of the screen, something to drag, an episode of the story, somebody speaks.
local Button, Drag, Plot, Talk = 1, 2, 3, 4

local name, panel, screen, page, buttons, isWaiting, isLast, awaited
-- Number of steps shown so far.
local stepsShown = 0
-- Whether the key that ended the guide is still held.
local isEndKeyHeld = false
-- Ticks that the guide has been open, and how many it takes to count as seen. A user may only be passing through.
local openTicks, seenAfter = 0, 60
-- The current step, the image with the speaker's face, and a function that finds the start and end of a drag.
local currentStep, faceImage, findDragEnd

local function Manager() return LuaHelper.GetGuideManager() end

-- Position of a step on the guide's timeline: one second per step.
local function StepTime(step) return math.max(0, step - 1) end

-- Starts a guide, unless the user has seen it. `points`: the widgets that its steps point at, counted from 0. `drags`: returns
-- the widget where a drag starts ("from") or ends ("to").
function Guide.Begin(which, points, drags)
    local main = LuaHelper.GetMainManager()
    if alive(main) and main.skipGuide then return end
    -- Ends the guide of another screen, which may have led the user here.
    if Screen.Now() ~= screen then Guide.End(true) end
    local progress = Club.now.seen[which]
    if progress and type(progress) ~= "number" or name then return end
    name, buttons, screen, isWaiting, isLast, awaited, openTicks = which, points, Screen.Now(), false, false, nil, 0
    page, findDragEnd, currentStep, stepsShown = screen.page, drags, nil, 0
    -- `leaves`: the speaker's face disappears before he points at anything.
    Guide.who, Guide.leaves = speakers[which], which == "LineUp"
    -- Users who have left in the middle see the rest.
    if not Manager() or not Manager():StartTimeLineByName(which, StepTime(progress or 1)) then name = nil return end
    Manager():SetGuideIndex(tostring(progress or 1))
end

-- Shows the image of a step, or the speaker's face if it has none: on the right if `step.Direction` is 1, otherwise on the left.
local function ShowFace(step)
    local image, says = panel:Find(Image, "words/face"), panel:Find(Widget, "words/says")
    local player = step.Role and Episode.FindCharacter(step.Role)
    image.Visible = player ~= nil or (step.Image or "") ~= ""
    if (step.Image or "") ~= "" then image.Source = step.Image
    elseif player then
        PlayerModels.ShowFace(image, player)
        faceImage = image
    end
    local right = step.Direction == 1
    image.At = Vector2(right and 398 or 8, 10)
    says.At = Vector2(image.Visible and not right and 62 or 0, 0)
end

local function ClearFace()
    if faceImage then PlayerModels.Clear(faceImage) end
    faceImage = nil
end

local function Say(who, key)
    if not alive(panel) then panel = Screen.Make("ui/Guide/Main", Screen.Panel().Node) end
    panel:Find(Text, "words/says/speaker").Value = LTLocalization.Say(who or "")
    panel:Find(Text, "words/says/line").Value = Texts.Get(key)
    panel:Find(Image, "words/says/bar").Color = Club.Colour()
    panel:Find(Widget, "words/says/more").Visible = false
    panel:Play("in")
end

-- The corners of a widget in the coordinates of the guide's panel, and the size of that panel.
local function Corners(widget)
    local all = panel:Find(Widget)
    local corner = all:ToLocal(widget:ToScreen(Vector2(0, 0)))
    return corner, all:ToLocal(widget:ToScreen(widget.Size)), all.Size
end

-- Darkens everything but this part of the screen. `blocks`: the dark area can't be clicked.
local function Darken(widget, blocks)
    local from, to, size = Corners(widget)
    local edge = Vector2(10, 8)
    from, to = from - edge, to + edge
    local parts = {
        top = { Vector2(0, 0), Vector2(size.X, from.Y) }, bottom = { Vector2(0, to.Y), Vector2(size.X, size.Y - to.Y) },
        left = { Vector2(0, from.Y), Vector2(from.X, to.Y - from.Y) },
        right = { Vector2(to.X, from.Y), Vector2(size.X - to.X, to.Y - from.Y) },
    }
    for part, where in pairs(parts) do
        local image = panel:Find(Image, part)
        image.At, image.Size, image.Visible, image.Touchable = where[1], where[2], true, blocks
    end
end

local function ClearDarkening()
    for _, part in ipairs { "top", "bottom", "left", "right", "pointer" } do panel:Find(Widget, part).Visible = false end
end

-- Shows a step of the guide. Called by its timeline.
function Guide.Step(step)
    -- The user may have left the screen, for example into a match.
    if Screen.Now() ~= screen then return end
    stepsShown = stepsShown + 1
    local account = LuaHelper.GetGameSDKManager()
    if alive(account) then account:OnUserGuide(name or "", tostring(stepsShown)) end
    if step.GuideType == Plot then
        isLast = true
        return Game.ShowEpisode(step.StoryId)
    end
    if step.GuideType == Talk then
        Guide.who, Guide.leaves = step.RoleName, step.HideOnEnd
        Say(step.RoleName, step.TalkText)
        ClearDarkening()
        ShowFace(step)
    elseif step.GuideType == Button then
        if Guide.leaves then ClearFace() end
        Say(Guide.who, step.Desc)
        ClearDarkening()
        if Guide.leaves then ShowFace({}) elseif not faceImage then ShowFace({ Role = Guide.who }) end
        local point = buttons[step.BtnIndex + 1]
        if point and alive(point) then point.Focused = true end
    end
    currentStep = step
    -- Moves the text away from its usual position if it would cover what it is about.
    local usual, offset = Vector2(650, 80), step.Direction == 1 and lowerLeft or step.Skew
    local wider = offset.X < -300 and 0 or panel:Find(Widget).Size.X - 1280
    -- Leaves room for a message at the top, which may say what the user's last choice has led to.
    local lower = offset.Y == 0 and LuaHelper.GetPanelManager().UIManager.IsTelling and 68 or 0
    panel:Find(Widget, "words").At = usual + offset + Vector2(wider, lower)
end

-- Shows a drag between two widgets that the screen chooses, because no timeline can know which players it is about.
local function ShowDrag()
    local step = GuideDataInfo.New()
    step.GuideType, step.DragId, step.EndId, step.NeedFinger = Drag, "from", "to", 1
    step.TransparentMask = true
    currentStep = step
end

-- Moves the pointer beside the button, or along the drag. Widgets may still be sliding in.
local clock = 0
local function MovePointer()
    if not currentStep or not alive(panel) then return end
    clock = clock + 1 / 60
    local pointer = panel:Find(Text, "pointer")
    local target = currentStep.GuideType == Button and buttons[currentStep.BtnIndex + 1]
    if target and alive(target) then
        if not currentStep.TransparentMask then Darken(target, currentStep.Block) end
        pointer.Visible = currentStep.NeedFinger > 0
        local from, to = Corners(target)
        pointer.At = Vector2(from.X - 26 + 5 * math.sin(clock * 6), (from.Y + to.Y) / 2)
    elseif currentStep.GuideType == Drag and findDragEnd then
        local first, second = findDragEnd(currentStep.DragId), findDragEnd(currentStep.EndId)
        pointer.Visible = first ~= nil and second ~= nil and alive(first) and alive(second)
        if not pointer.Visible then return end
        local from, from2 = Corners(first)
        local to, to2 = Corners(second)
        local part = math.min(1, clock % 2 / 1.4)
        pointer.At = (from + from2) * 0.5 + ((to + to2) - (from + from2)) * (0.5 * part * part * (3 - 2 * part))
        pointer.Alpha = math.min(1, (2 - clock % 2) * 3)
    end
end

function Guide.HandlePause(step)
    isWaiting, awaited = true, name and awaitedActions[name] and awaitedActions[name][step]
    if not name then return end
    Manager():SetGuideIndex(tostring(step))
    if awaited and findDragEnd then ShowDrag() end
    -- Says that any key continues, unless the guide waits for an action.
    if alive(panel) then panel:Find(Widget, "words/says/more").Visible = not awaited end
end
function Guide.MarkLastStep() isLast = true end

-- Continues the guide if it has waited for this action of the user, and ends it if it has waited for another one.
function Guide.ReportAction(what)
    if not name or not awaited then return end
    if what ~= awaited then return Guide.End() end
    isWaiting, awaited = false, nil
    Manager():GuideContinue()
end

-- Whether the guide waits for this action.
function Guide.IsAwaiting(what) return name ~= nil and awaited == what end

-- Whether a text of the guide is shown.
function Guide.IsTalking() return alive(panel) end

-- Whether Enter only continues the guide and must not open anything. A click always opens what it hits, and so does Enter if the
-- step asks for it.
function Guide.TakesEnter()
    local opens = currentStep and currentStep.GuideType == Button and not currentStep.NoClick
    return (name ~= nil and not awaited and not opens or isEndKeyHeld) and MenuBar.IsKeyHeld()
end

-- Ends the guide. Returns whether there was one. `leaves`: the user has only gone to another screen, and sees the rest after
-- coming back.
function Guide.End(leaves)
    if not name then return false end
    if Club.now and Club.now.seen[name] ~= true and (openTicks > seenAfter or not leaves) then
        -- Users who leave twice at the same step do not want to see it.
        local step = tonumber(Manager().GuideIndex) or 1
        Club.now.seen[name] = leaves and not isLast and step ~= Club.now.seen[name] and step or true
        ClubStorage.Save()
    end
    name, currentStep = nil, nil
    ClearFace()
    if alive(panel) then panel:Destroy() end
    panel = nil
    Manager():DestroyGuide()
    return true
end

local wasKeyHeld = true

-- Moves the guide's pointer, and continues or ends the guide when a key is pressed. Called in every tick of the menus.
function Guide.Update()
    if not name and not isEndKeyHeld then return end
    local isKeyHeld = Input.AnyHeld
    local pressed = isKeyHeld and not wasKeyHeld
    wasKeyHeld, isEndKeyHeld = isKeyHeld, isEndKeyHeld and isKeyHeld
    if not name then return end
    if Screen.Now() ~= screen or screen.page ~= page then return Guide.End(true) end
    openTicks = openTicks + 1
    MovePointer()
    if not pressed or not isWaiting or awaited then return end
    isWaiting = false
    if not isLast then return Manager():GuideContinue() end
    isEndKeyHeld = true
    Guide.End()
    -- Then gives the focus to the first widget that the guide pointed at.
    if buttons[1] then buttons[1].Focused = true end
end

return Guide
