-- Shows a new owner around the menus, once. Nothing is blocked: any key goes on, or doing what was said. Leaving the screen or
-- its page ends it.
local Guide = {}

-- Where the words stand when their usual corner is taken.
local places = { LineUp = Vector2(52, 548) }

-- What a step waits for in place of a key.
local deeds = { LineUp = { "swap" } }

local name, panel, screen, page, buttons, waits, last, deed
-- So many of its steps have been told.
local told = 0
-- The key that ended it is still down.
local used = false
-- Ticks that it has stood; who only passes by has not seen it.
local stood, seen = 0, 60

local function Manager() return LuaHelper.GetGuideManager() end

-- `points`: the parts of the screen that the guide's steps point at, counted from 0.
function Guide.Begin(which, points)
    local main = LuaHelper.GetMainManager()
    if alive(main) and main.skipGuide then return end
    -- The one before may have led here.
    if Screen.Now() ~= screen then Guide.End() end
    if Club.now.seen[which] or name then return end
    name, buttons, screen, waits, last, deed, stood, told = which, points, Screen.Now(), false, false, nil, 0, 0
    page = screen.page
    if not Manager() or not Manager():StartTimeLineByName(which, 0) then name = nil end
end

local function Say(who, key)
    if not alive(panel) then
        panel = Screen.Make("ui/Guide/Main", Screen.Panel().Node)
        if places[name] then panel:Find(Widget, "words").At = places[name] end
    end
    panel:Find(Text, "words/speaker").Value = LTLocalization.Say(who or "")
    panel:Find(Text, "words/line").Value = Words.Of(key)
    panel:Find(Image, "words/bar").Color = Club.Colour()
    panel:Play("in")
end

-- What the guide's clips tell. 4: somebody speaks; 1: it is about a part of the screen.
function Guide.Step(step)
    -- He may be on his way into a match.
    if Screen.Now() ~= screen then return end
    told = told + 1
    local main = LuaHelper.GetMainManager()
    if alive(main) then main:SendGuideLog(name, tostring(told)) end
    if step.GuideType == 4 then
        Guide.who = step.RoleName
        Say(step.RoleName, step.TalkText)
    elseif step.GuideType == 1 then
        Say(Guide.who, step.Desc)
        local point = buttons[step.BtnIndex + 1]
        if point and alive(point) then point.Focused = true end
    elseif step.GuideType == 3 then Game.TellStory(step.StoryId) end
end

function Guide.Waits(step) waits, deed = true, name and deeds[name] and deeds[name][step] end
function Guide.Last() last = true end

-- He has done something on the screen: what the guide waits for, or something else, and then it is over.
function Guide.Did(what)
    if not name or not deed then return end
    if what ~= deed then return Guide.End() end
    waits, deed = false, nil
    Manager():GuideContinue()
end

-- Somebody's words stand there.
function Guide.Talks() return alive(panel) end

-- Enter goes on, too, and opens nothing meanwhile. A click is meant for what it hits.
function Guide.GoesOn()
    return (name ~= nil and not deed or used) and Screen.ByKey()
end

-- True when somebody was still talking.
function Guide.End()
    if not name then return false end
    if stood > seen and Club.now and not Club.now.seen[name] then
        Club.now.seen[name] = true
        Club.Save()
    end
    name = nil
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
    if Screen.Now() ~= screen or screen.page ~= page then return Guide.End() end
    stood = stood + 1
    if not pressed or not waits or deed then return end
    waits = false
    if not last then return Manager():GuideContinue() end
    used = true
    Guide.End()
    -- What it began with comes next.
    if buttons[1] then buttons[1].Focused = true end
end

return Guide
