-- Shows a new owner around the menus, once. Nothing is blocked: any key goes on, or doing what was said. Leaving the screen or
-- its page ends it.
local Guide = {}

-- What a step waits for in place of a key.
local deeds = { LineUp = { "swap" }, Evenings = { "watch" } }

-- Who speaks: whoever comes back to the middle of it has missed the name. Orla's face goes before she points at anything.
local speakers = { Welcome = "Halvard", LineUp = "Orla" }

-- From where words usually stand, at the top on the right, to the corner below on the left.
local below = Vector2(-598, 468)

-- The kinds of steps: a part of the screen, something to drag, an evening of the story, somebody speaks.
local Button, Drag, Plot, Talk = 1, 2, 3, 4

local name, panel, screen, page, buttons, waits, last, deed
-- So many of its steps have been told.
local told = 0
-- The key that ended it is still down.
local used = false
-- Ticks that it has stood; who only passes by has not seen it.
local stood, seen = 0, 60
-- The step that shows, the face that belongs to it, and where a drag begins and ends.
local shown, face, find

local function Manager() return LuaHelper.GetGuideManager() end

-- One step a second.
local function Starts(step) return math.max(0, step - 1) end

-- `points`: the parts of the screen that the guide's steps point at, counted from 0. `drags`: gives the widget that
-- something is dragged "from", and the one that it is dragged "to".
function Guide.Begin(which, points, drags)
    local main = LuaHelper.GetMainManager()
    if alive(main) and main.skipGuide then return end
    -- The one before may have led here.
    if Screen.Now() ~= screen then Guide.End(true) end
    local known = Club.now.seen[which]
    if known and type(known) ~= "number" or name then return end
    name, buttons, screen, waits, last, deed, stood = which, points, Screen.Now(), false, false, nil, 0
    page, find, shown, told = screen.page, drags, nil, 0
    Guide.who, Guide.leaves = speakers[which], which == "LineUp"
    -- Who left in the middle hears the rest.
    if not Manager() or not Manager():StartTimeLineByName(which, Starts(known or 1)) then name = nil return end
    Manager():SetGuideIndex(tostring(known or 1))
end

-- His face, on the side that he looks from; or a picture in its place.
local function Face(step)
    local image, says = panel:Find(Image, "words/face"), panel:Find(Widget, "words/says")
    local man = step.Role and Evening.Person(step.Role)
    image.Visible = man ~= nil or (step.Image or "") ~= ""
    if (step.Image or "") ~= "" then image.Source = step.Image
    elseif man then
        Stage.Face(image, man)
        face = image
    end
    local right = step.Direction == 1
    image.At = Vector2(right and 398 or 8, 10)
    says.At = Vector2(image.Visible and not right and 62 or 0, 0)
end

local function Faceless()
    if face and alive(face) then Stage.Clear(face) end
    face = nil
end

local function Say(who, key)
    if not alive(panel) then panel = Screen.Make("ui/Guide/Main", Screen.Panel().Node) end
    panel:Find(Text, "words/says/speaker").Value = LTLocalization.Say(who or "")
    panel:Find(Text, "words/says/line").Value = Words.Of(key)
    panel:Find(Image, "words/says/bar").Color = Club.Colour()
    panel:Find(Widget, "words/says/more").Visible = false
    panel:Play("in")
end

-- Where a widget of the screen lies on the guide's panel.
local function Place(widget)
    local all = panel:Find(Widget)
    local corner = all:ToLocal(widget:ToScreen(Vector2(0, 0)))
    return corner, all:ToLocal(widget:ToScreen(widget.Size)), all.Size
end

-- All but this part of the screen lies in the shade. `blocks`: nothing there can be clicked.
local function Shade(widget, blocks)
    local from, to, size = Place(widget)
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

local function Unshade()
    for _, part in ipairs { "top", "bottom", "left", "right", "pointer" } do panel:Find(Widget, part).Visible = false end
end

-- What the guide's clips tell.
function Guide.Step(step)
    -- He may be on his way into a match.
    if Screen.Now() ~= screen then return end
    told = told + 1
    local players = LuaHelper.GetGameSDKManager()
    if alive(players) then players:OnUserGuide(name or "", tostring(told)) end
    if step.GuideType == Plot then
        last = true
        return Game.TellStory(step.StoryId)
    end
    if step.GuideType == Talk then
        Guide.who, Guide.leaves = step.RoleName, step.HideOnEnd
        Say(step.RoleName, step.TalkText)
        Unshade()
        Face(step)
    elseif step.GuideType == Button then
        if Guide.leaves then Faceless() end
        Say(Guide.who, step.Desc)
        Unshade()
        if Guide.leaves then Face({}) elseif not face then Face({ Role = Guide.who }) end
        local point = buttons[step.BtnIndex + 1]
        if point and alive(point) then point.Focused = true end
    end
    shown = step
    -- The words may have to make way for what they are about.
    local usual, skew = Vector2(650, 80), step.Direction == 1 and below or step.Skew
    local wider = skew.X < -300 and 0 or panel:Find(Widget).Size.X - 1280
    -- At the top he may just be reading what has come of his choice.
    local lower = skew.Y == 0 and LuaHelper.GetPanelManager().UIManager.IsTelling and 68 or 0
    panel:Find(Widget, "words").At = usual + skew + Vector2(wider, lower)
end

-- Something is to be taken somewhere: no clip can say whom, the screen knows.
local function ShowDrag()
    local step = GuideDataInfo.New()
    step.GuideType, step.DragId, step.EndId, step.NeedFinger = Drag, "from", "to", 1
    step.TransparentMask = true
    shown = step
end

-- The pointer nods beside the button, or goes the way of the drag. Everything may still be gliding in.
local clock = 0
local function Point()
    if not shown or not alive(panel) then return end
    clock = clock + 1 / 60
    local pointer = panel:Find(Text, "pointer")
    local target = shown.GuideType == Button and buttons[shown.BtnIndex + 1]
    if target and alive(target) then
        if not shown.TransparentMask then Shade(target, shown.Block) end
        pointer.Visible = shown.NeedFinger > 0
        local from, to = Place(target)
        pointer.At = Vector2(from.X - 26 + 5 * math.sin(clock * 6), (from.Y + to.Y) / 2)
    elseif shown.GuideType == Drag and find then
        local first, second = find(shown.DragId), find(shown.EndId)
        pointer.Visible = first ~= nil and second ~= nil and alive(first) and alive(second)
        if not pointer.Visible then return end
        local from, from2 = Place(first)
        local to, to2 = Place(second)
        local part = math.min(1, clock % 2 / 1.4)
        pointer.At = (from + from2) * 0.5 + ((to + to2) - (from + from2)) * (0.5 * part * part * (3 - 2 * part))
        pointer.Alpha = math.min(1, (2 - clock % 2) * 3)
    end
end

function Guide.Waits(step)
    waits, deed = true, name and deeds[name] and deeds[name][step]
    if not name then return end
    Manager():SetGuideIndex(tostring(step))
    if deed and find then ShowDrag() end
    -- Any key goes on.
    if alive(panel) then panel:Find(Widget, "words/says/more").Visible = not deed end
end
function Guide.Last() last = true end

-- He has done something on the screen: what the guide waits for, or something else, and then it is over.
function Guide.Did(what)
    if not name or not deed then return end
    if what ~= deed then return Guide.End() end
    waits, deed = false, nil
    Manager():GuideContinue()
end

-- It waits for this.
function Guide.Awaits(what) return name ~= nil and deed == what end

-- Somebody's words stand there.
function Guide.Talks() return alive(panel) end

-- Enter goes on, too, and opens nothing meanwhile, unless that is what was said. A click is meant for what it hits.
function Guide.GoesOn()
    local opens = shown and shown.GuideType == Button and not shown.NoClick
    return (name ~= nil and not deed and not opens or used) and Screen.ByKey()
end

-- True when somebody was still talking. `leaves`: he has only gone somewhere else, and hears the rest when he comes back.
function Guide.End(leaves)
    if not name then return false end
    if Club.now and Club.now.seen[name] ~= true and (stood > seen or not leaves) then
        -- Who leaves twice at the same step does not want to hear it.
        local step = tonumber(Manager().GuideIndex) or 1
        Club.now.seen[name] = leaves and not last and step ~= Club.now.seen[name] and step or true
        Club.Save()
    end
    name, shown = nil, nil
    Faceless()
    if alive(panel) then panel:Destroy() end
    panel = nil
    Manager():DestroyGuide()
    return true
end

local held = true

-- Each tick of the menus.
function Guide.Update()
    if not name and not used then return end
    local now = Input.AnyHeld
    local pressed = now and not held
    held, used = now, used and now
    if not name then return end
    if Screen.Now() ~= screen or screen.page ~= page then return Guide.End(true) end
    stood = stood + 1
    Point()
    if not pressed or not waits or deed then return end
    waits = false
    if not last then return Manager():GuideContinue() end
    used = true
    Guide.End()
    -- What it began with comes next.
    if buttons[1] then buttons[1].Focused = true end
end

return Guide
