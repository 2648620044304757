-- Opens screens and keeps what they share: the tabs, the pages of a tab, which key does what, and the way back.
--
-- A screen is a table with a panel of the same name. All of these may be missing:
--   tab       the tab that it belongs to; screens without one hide the tabs
--   pages     keys of the texts of its pages; `page` is the one that shows
--   view      what stands behind it
--   Show      (ui, ...) each time it comes;  Hide  when another one comes
--   Prepare   (ui) while somebody reads another screen: what takes long the first time; true: the rest in a later picture
--   Turn      after another page was chosen; the panel's motion "turn" plays
--   Hints     gives back { { key, pad, text, call }, .. }; without a call the key is only named. On a tab Esc is added, unless
--             `stays` is in it
--   Back      true: Esc has done something here
--   Hears     true: this tick's keys are meant for it alone
--   once      true: nothing of its panel stays when another one comes
local Screen = {}

Screen.Tabs = { "Home", "Squad", "League", "Cup", "Academy", "Online", "Story", "Settings" }

local panels, making, covers, behind, prepared = {}, {}, {}, {}, {}
local menu, now, hints, keys, clicked
-- Ticks since a screen came, how many are enough for it to stand, and how many lie between two things that are prepared.
local calm, pause, between = 0, 20, 5
-- Seconds in which a screen goes.
Screen.Fades = 0.12
-- What is drawn over what: screens, the tabs over them, a panel that covers all while something is loaded.
local above, covering = 5, 700

-- The screen that shows, as a table.
function Screen.Now()
    return now and now.script
end

local function Colour()
    return Club.now and Club.Colour() or "#f07a26"
end

-- Only the texts of tabs and pages tell which one is chosen.
local function Mark(row, chosen)
    local title = row:Find(Text, "title")
    title.Bold, title.Color = chosen, chosen and "#fff" or "#aeb8c8"
    return title
end

function Screen.Name()
    return now and now.name
end

function Screen.Panel()
    return now and now.ui
end

-- What was used last: "pad", "mouse" or "key".
local function Device() return Input.UsesPad and "pad" or Input.UsesMouse and "mouse" or "key" end

-- What a cap says: the key, or the button of whoever plays with a pad.
local function Cap(key, pad) return Input.UsesPad and pad or key end

local function ShowTabs()
    local script, list = now.script, menu:Find(ListView, "tabs")
    local shown = script.tab ~= nil
    for _, part in ipairs { "crest", "tabs", "line" } do menu:Find(Widget, part).Visible = shown end
    for _, part in ipairs { "previous", "next" } do menu:Find(Widget, part).Visible = shown and Device() ~= "mouse" end
    if not shown then return end
    menu:Find(Text, "previous/title").Value, menu:Find(Text, "next/title").Value = Cap("Q", "LB"), Cap("E", "RB")
    menu:Find(Image, "crest").Source = Club.Crest(Club.now.slot)
    local line, chosen = menu:Find(Image, "line"), nil
    list.Render = function(i, row)
        local name = Screen.Tabs[i + 1]
        local title = Mark(row, name == script.tab)
        title.Value = Words.Of("Tab" .. name)
        row.Size = Vector2(title.Extent.X, 44)
        row:Find(Image, "dot").Visible = Club.Waits(name)
        row:Find(Image, "dot").Color = Colour()
        row:Find(Image, "dot").At = Vector2(title.Extent.X + 5, 7)
        row.Clicked = function() Screen.Open(name) end
        if name == script.tab then chosen = row end
    end
    list.Count = #Screen.Tabs
    line.Color = Colour()
    local from, to = line.At, list.At + Vector2(chosen.At.X, 36)
    local wide, full = line.Size.X, chosen.Size.X
    if line.Alpha == 0 then line.At, line.Size, line.Alpha = to, Vector2(full, 3), 1
    else
        Tween.Run(line, 0.2, function(part)
            line.At, line.Size = from + (to - from) * part, Vector2(wide + (full - wide) * part, 3)
        end, Ease.OutCubic)
    end
    local last = list:RowAt(#Screen.Tabs - 1)
    menu:Find(Widget, "next").At = Vector2(list.At.X + last.At.X + last.Size.X + 18, 41)
end

local function ShowPages()
    local script, list = now.script, menu:Find(ListView, "pages")
    local pages = script.pages or {}
    list.Visible = #pages > 0
    if #pages == 0 then return end
    list.Render = function(i, row)
        local page, title, key = pages[i + 1], row:Find(Text, "title"), row:Find(Image, "key")
        title.Visible, key.Visible = page ~= nil, page == nil and Device() ~= "mouse"
        row:Find(Text, "key/title").Value = Cap("Tab", "RT")
        if page then
            Mark(row, page == script.page).Value = Words.Of("Page" .. page)
            row.Size = Vector2(title.Extent.X, 32)
            row.Clicked = function() Screen.Turn(page) end
        end
    end
    list.Count = #pages + 1
end

-- Enter clicks whatever is in focus; so does a click on its cap.
local function Choose()
    if Focus.Now then Focus.Now:Click() end
end

-- Caps of the keys with what they do; a click on one does it, too. Who uses the mouse sees buttons instead, just as wide: nothing
-- moves away under his hand. What he can do with the row that he has clicked is lit. Fingers need more room than a pointer.
function Screen.Hints()
    local list, mouse = menu:Find(ListView, "hints"), Device() == "mouse"
    local high = mouse and AppConst.IsScreenTouchBottom and 44 or 28
    hints, list.Size = now.script.Hints and now.script:Hints() or {}, Vector2(list.Size.X, high + 4)
    -- Home is where it leads.
    if now.script.tab and now.name ~= "Home" and not hints.stays and hints[#hints] ~= Screen.HintBack then
        table.insert(hints, Screen.HintBack)
    end
    list.Render = function(i, row)
        local hint, cap, title = hints[i + 1], row:Find(Image, "key"), row:Find(Text, "title")
        local name = row:Find(Text, "key/title")
        name.Value, title.Value = Cap(hint.key, hint.pad), Words.Of(hint.text)
        local wide = math.max(28, name.Extent.X + 18)
        local all = wide + 8 + title.Extent.X
        local lit = mouse and clicked ~= nil and hint.key == "Enter"
        cap.Size, name.Size, name.Visible = Vector2(mouse and all or wide, high), Vector2(wide, 28), not mouse
        cap.Color = (lit or not mouse) and "#f4f6f9" or "#f4f6f929"
        title.At, title.Color = Vector2(mouse and (all - title.Extent.X) / 2 or wide + 8, 0), lit and "#0b111c" or "#fff"
        title.Size, title.Outline = Vector2(300, high + 4), lit and "#0b111c00" or "#0b111c"
        row.Size = Vector2(all, high + 4)
        row.Clicked = hint.call or hint.key == "Enter" and Choose or nil
    end
    list.Count = #hints
end

-- After something has changed that tabs, pages or hints tell of.
function Screen.Refresh()
    ShowTabs()
    ShowPages()
    Screen.Hints()
end

local function Leave()
    if not now then return end
    local name, script, ui = now.name, now.script, now.ui
    if script.Hide then script:Hide() end
    ui.Touchable = false
    Tween.Run(ui, Screen.Fades, function(part) ui.Alpha = 1 - part end).Ended = function()
        if script.once then Screen.Uncover(name) else ui.Visible = false end
    end
end

local function Enter(name, script, ui, ...)
    Tween.StopAll(ui)
    calm, clicked = 0, nil
    now = { name = name, script = script, ui = ui, things = script.tab and {} or { ... } }
    ui.Visible, ui.Touchable, ui.Alpha = true, true, 1
    -- A page may be asked for; else the one that showed last comes again.
    for _, page in ipairs(script.pages or {}) do
        if page == (...) then script.page = page end
    end
    if script.pages and not script.page then script.page = script.pages[1] end
    MenuStage.Look(script.view or "Stand")
    if script.Show then script:Show(ui, ...) end
    if ui.Node.Motions then ui.Node:Play("in") end
    PanelManager.SetSorting(menu, above)
    Screen.Refresh()
end

-- A panel that still stands is only shown: the loader would not call back.
-- While one is made, whoever asked last gets it.
local function Find(name, script, ready)
    if alive(panels[name]) then return ready(panels[name]) end
    local waits = making[name]
    making[name] = ready
    if waits then return end
    LuaHelper.GetPanelManager():CreatePanelAsyncEntry(name, "main", script, false, function(ui)
        local found = making[name]
        panels[name], making[name] = ui, nil
        if found then found(ui) end
    end, 0)
end

-- While somebody reads, the panels of the other tabs are made, then what they show, so that he need not wait for them.
local function Prepare()
    if calm < pause then return end
    calm = pause - between
    for _, name in ipairs(Screen.Tabs) do
        local script, panel = _G[name], panels[name]
        if not alive(panel) then
            -- What it is made of came with the menus.
            if not making[name] then
                return LuaHelper.GetPanelManager():CreatePanel(name, name, "Main", script, false, function(_, ui)
                    panels[name] = ui
                end)
            end
        elseif script.Prepare and not prepared[name] then
            prepared[name] = script == now.script or not script:Prepare(panel)
            return
        end
    end
end

local function Open(name, ...)
    local script, things = _G[name], { ... }
    Find("Menu", Screen.Menu, function(made)
        menu = made
        Find(name, script, function(ui)
            -- Not earlier: nothing in it is filled yet.
            menu.Visible = true
            Leave()
            Enter(name, script, ui, unpack(things))
        end)
    end)
end

-- Fills the screen that shows anew: its club is another one. `all`: also those without a tab, which came with something to show.
function Screen.Renew(all)
    if now and (now.script.tab or all and not now.script.once) then Open(now.name, unpack(now.things)) end
end

-- Opens a screen; Esc leads back to the one before, or to Home from a tab.
function Screen.Open(name, ...)
    if now and now.name == name then return end
    if _G[name].tab == name then behind = name ~= "Home" and { "Home" } or {}
    elseif now then table.insert(behind, now.name) end
    Open(name, ...)
end

function Screen.Turn(page)
    local script = now.script
    if script.page == page then return end
    script.page = page
    ShowPages()
    if script.Turn then script:Turn() end
    if now.ui.Node.Motions then now.ui.Node:Play("turn") end
    Screen.Hints()
end

-- Esc. False when there is nothing to go back to.
function Screen.Back()
    if now and now.script.Back and now.script:Back() or Guide.End() then return true end
    local name = table.remove(behind)
    if not name then return false end
    Open(name)
    return true
end

-- A short sentence over the screen.
function Screen.Tell(key, ...)
    LuaHelper.GetPanelManager().UIManager:ShowTips(Words.Of(key, ...))
end

-- Something that he should not miss: it stays until he has read it.
function Screen.Letter(title, lines)
    LuaHelper.GetPanelManager().UIManager:Creat(MessageBox, "MessageBox")
    LuaHelper.SendMessageCommand(NotiConst.Message_Box, { title, table.concat(lines, "\n") })
end

-- A question; `yes` or `no` is called when it is answered so. The answers may have words of their own.
function Screen.Ask(title, text, yes, no, yesKey, noKey)
    LuaHelper.GetPanelManager().UIManager:OpenWindow(title, text, Words.Of(yesKey or "Yes"), yes, Words.Of(noKey or "No"), no)
end

-- The same about something that cannot be undone: who only presses on says no.
function Screen.AskTwice(title, text, yes, yesKey, noKey, no)
    LuaHelper.GetPanelManager().UIManager:OpenDoubtful(title, text, yes, yesKey or "Yes", noKey or "No", no)
end

-- A part of a screen, or of the scene, that is made as often as it is needed: "ui/Squad/Shirt".
function Screen.Make(address, parent)
    local made = LuaHelper.Instantiate(LuaHelper.ResourcesLoad(address))
    if parent then made:Move(parent) end
    return made
end

-- The next one of a list, or with -1 the one before; behind the last one comes the first.
function Screen.Step(list, at, way)
    for i, one in ipairs(list) do
        if one == at then return list[(i - 1 + way) % #list + 1] end
    end
end

-- Closes all panels, before a match or a new start. What covers them stays.
function Screen.Close()
    if now and now.script.Hide then now.script:Hide() end
    now, menu, behind, making, prepared = nil, nil, {}, {}, {}
    for name, ui in pairs(panels) do
        if not covers[name] then
            if alive(ui) then LuaHelper.GetPanelManager():ClosePanel(name, name) end
            panels[name] = nil
        end
    end
end

-- A panel that lies over everything while something is loaded. It outlives the screens.
function Screen.Cover(name)
    covers[name] = true
    Find(name, _G[name], function(ui)
        ui.Visible = true
        PanelManager.SetSorting(ui, covering)
        _G[name]:Show(ui)
    end)
end

function Screen.Uncover(name)
    if alive(panels[name]) then LuaHelper.GetPanelManager():ClosePanel(name, name) end
    panels[name] = nil
end

-- Whether a key has just chosen something, and not the mouse.
function Screen.ByKey()
    return Input.Held("key:Enter") or Input.Held("key:KpEnter") or Input.Held("key:Space") or Input.Held("pad:A")
end

-- Whether who has just chosen this row means it: by key at once, with the mouse at the second click. The first one only looks.
function Screen.Means(row)
    local again = clicked == row
    clicked = row
    local means = again or Screen.ByKey()
    Focus.Hold(not means and row or nil)
    Screen.Hints()
    return means
end

-- What most screens say about Esc.
Screen.HintBack = { key = "Esc", pad = "B", text = "HintBack", call = function() Screen.Back() end }

-- One of these keys and buttons.
function Screen.Pressed(...)
    local pressed = false
    -- All are asked: only what is asked for is known in the next tick.
    for _, name in ipairs { ... } do pressed = Input.Pressed(name) or pressed end
    return pressed
end

Screen.Menu = {}

-- Whoever works on a screen sees at once what he has changed.
function Screen.Menu:ScriptsChanged()
    if AppConst.IsEditModel then Screen.Renew(true) end
end

-- Its panels are made of other files now.
function Screen.Menu:ContentChanged()
    if not now or now.script.once then return end
    local shown, all = now, {}
    for name in pairs(panels) do table.insert(all, name) end
    Screen.Close()
    for _, name in ipairs(all) do LuaHelper.GetPanelManager():RemovePackage(name) end
    Screen.Open(shown.name, unpack(shown.things))
end

function Screen.Menu:Update()
    Guide.Update()
    local previous, following = Screen.Pressed("key:Q", "pad:LB"), Screen.Pressed("key:E", "pad:RB")
    local page, back = Screen.Pressed("key:Tab", "pad:RT"), Screen.Pressed("key:Escape", "pad:B", "mouse:Right")
    if keys ~= Device() and now then
        keys = Device()
        Screen.Refresh()
    end
    -- What is pressed while an evening is loaded is meant for nobody.
    if not now or Game.coming then return end
    if now.script.Hears and now.script:Hears() then return end
    calm = calm + 1
    if now.script.tab then Prepare() end
    local script = now.script
    -- The topmost thing closes, whoever it belongs to.
    if back then
        local player = LuaHelper.GetGameSDKManager()
        -- `./play screen` has none.
        if alive(player) then player:OnExit() else Screen.Back() end
    elseif LuaHelper.GetPanelManager().IsCovered then return
    elseif script.tab and previous ~= following then Screen.Open(Screen.Step(Screen.Tabs, script.tab, previous and -1 or 1))
    elseif page and script.pages then Screen.Turn(Screen.Step(script.pages, script.page, 1))
    else
        for _, hint in ipairs(hints) do
            if hint.call and #hint.key == 1 and Screen.Pressed("key:" .. hint.key, "pad:" .. hint.pad) then return hint.call() end
        end
    end
end

return Screen
