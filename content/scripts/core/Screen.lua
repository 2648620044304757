-- Opens screens, and manages what they share: the tabs, the pages of a tab, the keys, and the way back.
--
-- A screen is a table with a panel of the same name. All of these fields are optional:
--   tab       the tab that it belongs to; screens without one hide the tabs
--   pages     text keys of its pages; `page` is the current one
--   view      the view of the stadium behind it
--   Show      (ui, ...) called when it opens;  Hide  when another one opens
--   Prepare   (ui) called while the user reads another screen, for slow work; returns true if it has to be called again
--   Turn      called after another page was chosen; the panel's motion "turn" plays
--   Hints     returns { { key, pad, text, call }, .. }; without `call` the key is only named. On a tab, Esc is added unless
--             `stays` is set
--   Back      returns true if it has handled Esc
--   Hears     returns true if this tick's keys are for it alone
--   once      true: its panel is closed, not hidden, when another screen opens
local Screen = {}

Screen.Tabs = { "Home", "Squad", "League", "Cup", "Academy", "Online", "Story", "Settings" }

local panels, pending, covers, history, prepared = {}, {}, {}, {}, {}
local menu, current, hints, device, clickedRow
-- Ticks since a screen opened, ticks after which it has settled, and ticks between two steps of preparation.
local idleTicks, settleTicks, prepareInterval = 0, 20, 5
-- Seconds that a screen takes to fade out.
Screen.Fades = 0.12
-- Sorting orders: the tabs above the screens, and a panel that covers everything while something is loaded.
local menuSorting, coverSorting = 5, 700

-- The table of the current screen.
function Screen.Now()
    return current and current.script
end

local function Colour()
    return Club.now and Club.Colour() or "#f07a26"
end

-- Only the texts of tabs and pages show which one is selected.
local function MarkSelected(row, isSelected)
    local title = row:Find(Text, "title")
    title.Bold, title.Color = isSelected, isSelected and "#fff" or "#aeb8c8"
    return title
end

function Screen.Name()
    return current and current.name
end

function Screen.Panel()
    return current and current.ui
end

-- The input device used last: "pad", "mouse" or "key".
local function Device() return Input.UsesPad and "pad" or Input.UsesMouse and "mouse" or "key" end

-- The label of a key, or of the button for users with a gamepad.
local function KeyLabel(key, pad) return Input.UsesPad and pad or key end

local function ShowTabs()
    local script, list = current.script, menu:Find(ListView, "tabs")
    local shown = script.tab ~= nil
    for _, part in ipairs { "crest", "tabs", "line" } do menu:Find(Widget, part).Visible = shown end
    for _, part in ipairs { "previous", "next" } do menu:Find(Widget, part).Visible = shown and Device() ~= "mouse" end
    if not shown then return end
    menu:Find(Text, "previous/title").Value, menu:Find(Text, "next/title").Value = KeyLabel("Q", "LB"), KeyLabel("E", "RB")
    menu:Find(Image, "crest").Source = Club.Crest(Club.now.slot)
    local line, selected = menu:Find(Image, "line"), nil
    list.Render = function(i, row)
        local name = Screen.Tabs[i + 1]
        local title = MarkSelected(row, name == script.tab)
        title.Value = Texts.Get("Tab" .. name)
        row.Size = Vector2(title.Extent.X, 44)
        row:Find(Image, "dot").Visible = Club.HasNews(name)
        row:Find(Image, "dot").Color = Colour()
        row:Find(Image, "dot").At = Vector2(title.Extent.X + 5, 7)
        row.Clicked = function() Screen.Open(name) end
        if name == script.tab then selected = row end
    end
    list.Count = #Screen.Tabs
    line.Color = Colour()
    local from, to = line.At, list.At + Vector2(selected.At.X, 36)
    local oldWidth, newWidth = line.Size.X, selected.Size.X
    if line.Alpha == 0 then line.At, line.Size, line.Alpha = to, Vector2(newWidth, 3), 1
    else
        Tween.Run(line, 0.2, function(part)
            line.At, line.Size = from + (to - from) * part, Vector2(oldWidth + (newWidth - oldWidth) * part, 3)
        end, Ease.OutCubic)
    end
    local last = list:RowAt(#Screen.Tabs - 1)
    menu:Find(Widget, "next").At = Vector2(list.At.X + last.At.X + last.Size.X + 18, 41)
end

local function ShowPages()
    local script, list = current.script, menu:Find(ListView, "pages")
    local pages = script.pages or {}
    list.Visible = #pages > 0
    if #pages == 0 then return end
    list.Render = function(i, row)
        local page, title, key = pages[i + 1], row:Find(Text, "title"), row:Find(Image, "key")
        title.Visible, key.Visible = page ~= nil, page == nil and Device() ~= "mouse"
        row:Find(Text, "key/title").Value = KeyLabel("Tab", "RT")
        if page then
            MarkSelected(row, page == script.page).Value = Texts.Get("Page" .. page)
            row.Size = Vector2(title.Extent.X, 32)
            row.Clicked = function() Screen.Turn(page) end
        end
    end
    list.Count = #pages + 1
end

-- Enter clicks the widget that has the focus; so does a click on the hint for Enter.
local function ClickFocused()
    if Focus.Now then Focus.Now:Click() end
end

-- Shows the current keys with what they do; a click on one does the same. Users with a mouse see buttons of the same width
-- instead, so that nothing moves under the pointer. The action for a row that was just clicked is highlighted. Fingers need
-- larger buttons than a pointer.
function Screen.Hints()
    local list, mouse = menu:Find(ListView, "hints"), Device() == "mouse"
    local height = mouse and AppConst.IsScreenTouchBottom and 44 or 28
    hints, list.Size = current.script.Hints and current.script:Hints() or {}, Vector2(list.Size.X, height + 4)
    -- Esc leads to Home, so Home itself does not need it.
    if current.script.tab and current.name ~= "Home" and not hints.stays and hints[#hints] ~= Screen.HintBack then
        table.insert(hints, Screen.HintBack)
    end
    list.Render = function(i, row)
        local hint, cap, title = hints[i + 1], row:Find(Image, "key"), row:Find(Text, "title")
        local name = row:Find(Text, "key/title")
        name.Value, title.Value = KeyLabel(hint.key, hint.pad), Texts.Get(hint.text)
        local keyWidth = math.max(28, name.Extent.X + 18)
        local width = keyWidth + 8 + title.Extent.X
        local isHighlighted = mouse and clickedRow ~= nil and hint.key == "Enter"
        cap.Size, name.Size, name.Visible = Vector2(mouse and width or keyWidth, height), Vector2(keyWidth, 28), not mouse
        cap.Color = (isHighlighted or not mouse) and "#f4f6f9" or "#f4f6f929"
        title.At = Vector2(mouse and (width - title.Extent.X) / 2 or keyWidth + 8, 0)
        title.Color = isHighlighted and "#0b111c" or "#fff"
        title.Size, title.Outline = Vector2(300, height + 4), isHighlighted and "#0b111c00" or "#0b111c"
        row.Size = Vector2(width, height + 4)
        row.Clicked = hint.call or hint.key == "Enter" and ClickFocused or nil
    end
    list.Count = #hints
end

-- To be called after a change that tabs, pages or hints depend on.
function Screen.Refresh()
    ShowTabs()
    ShowPages()
    Screen.Hints()
end

local function HideCurrent()
    if not current then return end
    local name, script, ui = current.name, current.script, current.ui
    if script.Hide then script:Hide() end
    ui.Touchable = false
    Tween.Run(ui, Screen.Fades, function(part) ui.Alpha = 1 - part end).Ended = function()
        if script.once then Screen.Uncover(name) else ui.Visible = false end
    end
end

local function ShowScreen(name, script, ui, ...)
    Tween.StopAll(ui)
    idleTicks, clickedRow = 0, nil
    current = { name = name, script = script, ui = ui, arguments = script.tab and {} or { ... } }
    ui.Visible, ui.Touchable, ui.Alpha = true, true, 1
    -- A page can be requested. By default, the last one is shown again.
    for _, page in ipairs(script.pages or {}) do
        if page == (...) then script.page = page end
    end
    if script.pages and not script.page then script.page = script.pages[1] end
    MenuStage.ShowView(script.view or "Stand")
    if script.Show then script:Show(ui, ...) end
    if ui.Node.Motions then ui.Node:Play("in") end
    PanelManager.SetSorting(menu, menuSorting)
    Screen.Refresh()
end

-- Passes a screen's panel to `callback`. An existing panel is passed on at once, because the loader would not call back. While
-- one is being created, the last caller gets it.
local function FindPanel(name, script, callback)
    if alive(panels[name]) then return callback(panels[name]) end
    local isPending = pending[name]
    pending[name] = callback
    if isPending then return end
    LuaHelper.GetPanelManager():CreatePanelAsyncEntry(name, "main", script, false, function(ui)
        local latest = pending[name]
        panels[name], pending[name] = ui, nil
        if latest then latest(ui) end
    end, 0)
end

-- While the user reads, creates the panels of the other tabs and then their content, so that he does not have to wait for them.
local function Prepare()
    if idleTicks < settleTicks then return end
    idleTicks = settleTicks - prepareInterval
    for _, name in ipairs(Screen.Tabs) do
        local script, panel = _G[name], panels[name]
        if not alive(panel) then
            -- The screen's package was loaded together with the menus.
            if not pending[name] then
                return LuaHelper.GetPanelManager():CreatePanel(name, name, "Main", script, false, function(_, ui)
                    panels[name] = ui
                end)
            end
        elseif script.Prepare and not prepared[name] then
            prepared[name] = script == current.script or not script:Prepare(panel)
            return
        end
    end
end

local function SwitchTo(name, ...)
    local script, arguments = _G[name], { ... }
    FindPanel("Menu", Screen.Menu, function(made)
        menu = made
        FindPanel(name, script, function(ui)
            -- Not earlier, because nothing in it has been filled yet.
            menu.Visible = true
            HideCurrent()
            ShowScreen(name, script, ui, unpack(arguments))
        end)
    end)
end

-- Updates the current screen after the club was replaced. `all`: also a screen without a tab, which was opened with arguments.
function Screen.Renew(all)
    if not current or not current.script.tab and (not all or current.script.once) then return end
    SwitchTo(current.name, unpack(current.arguments))
end

-- Opens a screen. Esc returns to the previous one, or from a tab to Home.
function Screen.Open(name, ...)
    if current and current.name == name then return end
    if _G[name].tab == name then history = name ~= "Home" and { "Home" } or {}
    elseif current then table.insert(history, current.name) end
    SwitchTo(name, ...)
end

function Screen.Turn(page)
    local script = current.script
    if script.page == page then return end
    script.page = page
    ShowPages()
    if script.Turn then script:Turn() end
    if current.ui.Node.Motions then current.ui.Node:Play("turn") end
    Screen.Hints()
end

-- Handles Esc. Returns false if there is nothing to go back to.
function Screen.Back()
    if current and current.script.Back and current.script:Back() or Guide.End() then return true end
    local name = table.remove(history)
    if not name then return false end
    SwitchTo(name)
    return true
end

-- Shows a short message over the screen.
function Screen.Tell(key, ...)
    LuaHelper.GetPanelManager().UIManager:ShowTips(Texts.Get(key, ...))
end

-- Shows a message that must not be missed: it stays until the user has read it.
function Screen.Letter(title, lines)
    LuaHelper.GetPanelManager().UIManager:Creat(MessageBox, "MessageBox")
    LuaHelper.SendMessageCommand(NotiConst.Message_Box, { title, table.concat(lines, "\n") })
end

-- Asks a question, and calls `yes` or `no` with the answer. The buttons may have texts of their own.
function Screen.Ask(title, text, yes, no, yesKey, noKey)
    LuaHelper.GetPanelManager().UIManager:OpenWindow(title, text, Texts.Get(yesKey or "Yes"), yes, Texts.Get(noKey or "No"), no)
end

-- The same for something that cannot be undone: no is the default.
function Screen.AskTwice(title, text, yes, yesKey, noKey, no)
    LuaHelper.GetPanelManager().UIManager:OpenDoubtful(title, text, yes, yesKey or "Yes", noKey or "No", no)
end

-- Creates a part of a screen or of the scene, which may exist several times: "ui/Squad/Shirt".
function Screen.Make(address, parent)
    local made = LuaHelper.Instantiate(LuaHelper.ResourcesLoad(address))
    if parent then made:Move(parent) end
    return made
end

-- The next element of a list, or with -1 the previous one. After the last one comes the first.
function Screen.Step(list, at, way)
    for i, item in ipairs(list) do
        if item == at then return list[(i - 1 + way) % #list + 1] end
    end
end

-- Closes all panels before a match or a restart, except those that cover everything.
function Screen.Close()
    if current and current.script.Hide then current.script:Hide() end
    current, menu, history, pending, prepared = nil, nil, {}, {}, {}
    for name, ui in pairs(panels) do
        if not covers[name] then
            if alive(ui) then LuaHelper.GetPanelManager():ClosePanel(name, name) end
            panels[name] = nil
        end
    end
end

-- Opens a panel that covers everything while something is loaded. It stays open when the screens are closed.
function Screen.Cover(name)
    covers[name] = true
    FindPanel(name, _G[name], function(ui)
        ui.Visible = true
        PanelManager.SetSorting(ui, coverSorting)
        _G[name]:Show(ui)
    end)
end

function Screen.Uncover(name)
    if alive(panels[name]) then LuaHelper.GetPanelManager():ClosePanel(name, name) end
    panels[name] = nil
end

-- Whether the last choice was made with a key, and not with the mouse.
function Screen.ByKey()
    return Input.Held("key:Enter") or Input.Held("key:KpEnter") or Input.Held("key:Space") or Input.Held("pad:A")
end

-- Whether choosing this row has an effect: with a key at once, with the mouse on the second click. The first click only selects
-- it.
function Screen.Means(row)
    local isSecondClick = clickedRow == row
    clickedRow = row
    local hasEffect = isSecondClick or Screen.ByKey()
    Focus.Hold(not hasEffect and row or nil)
    Screen.Hints()
    return hasEffect
end

-- The hint for Esc on most screens.
Screen.HintBack = { key = "Esc", pad = "B", text = "HintBack", call = function() Screen.Back() end }

-- Whether one of these keys or buttons was pressed.
function Screen.Pressed(...)
    local pressed = false
    -- Queries all of them, because only keys that are queried are tracked in the next tick.
    for _, name in ipairs { ... } do pressed = Input.Pressed(name) or pressed end
    return pressed
end

Screen.Menu = {}

-- During development, changes are visible at once.
function Screen.Menu:ScriptsChanged()
    if AppConst.IsEditModel then Screen.Renew(true) end
end

-- The files of the panels have changed.
function Screen.Menu:ContentChanged()
    if not current or current.script.once then return end
    local previous, all = current, {}
    for name in pairs(panels) do table.insert(all, name) end
    Screen.Close()
    for _, name in ipairs(all) do LuaHelper.GetPanelManager():RemovePackage(name) end
    Screen.Open(previous.name, unpack(previous.arguments))
end

function Screen.Menu:Update()
    Guide.Update()
    local toPrevious, toNext = Screen.Pressed("key:Q", "pad:LB"), Screen.Pressed("key:E", "pad:RB")
    local toNextPage, goesBack = Screen.Pressed("key:Tab", "pad:RT"), Screen.Pressed("key:Escape", "pad:B", "mouse:Right")
    if device ~= Device() and current then
        device = Device()
        Screen.Refresh()
    end
    -- Keys pressed while an evening is loading are ignored.
    if not current or Game.coming then return end
    if current.script.Hears and current.script:Hears() then return end
    idleTicks = idleTicks + 1
    if current.script.tab then Prepare() end
    local script = current.script
    -- Esc closes the topmost panel, whatever it belongs to.
    if goesBack then
        local player = LuaHelper.GetGameSDKManager()
        -- There is no account manager in `./play screen`.
        if alive(player) then player:OnExit() else Screen.Back() end
    elseif LuaHelper.GetPanelManager().IsCovered then return
    elseif script.tab and toPrevious ~= toNext then Screen.Open(Screen.Step(Screen.Tabs, script.tab, toPrevious and -1 or 1))
    elseif toNextPage and script.pages then Screen.Turn(Screen.Step(script.pages, script.page, 1))
    else
        for _, hint in ipairs(hints) do
            if hint.call and #hint.key == 1 and Screen.Pressed("key:" .. hint.key, "pad:" .. hint.pad) then return hint.call() end
        end
    end
end

return Screen
