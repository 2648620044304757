-- Opens screens, and finds the way back.
--
-- A screen is a script in `screens` and a panel of the same name, whose layout is in content/ui: Cup.lua and Cup/Main.txt. `Show`
-- fills the panel with what it reads from the user's club, `Club.now`. When the user clicks something, the screen changes the
-- club with a function from the folder `club`, saves it with `ClubStorage.Save`, and fills the panel again.
--
-- Fields of a screen, all optional:
--   tab       the tab that it belongs to; screens without one hide the tabs
--   pages     text keys of its pages; `page` is the current one
--   view      the view of the stadium behind it
--   Show      (ui, ...) called when it opens;  Hide  when another one opens
--   Prepare   (ui) called while the user reads another screen, for slow work; returns true if it has to be called again
--   Turn      called after another page was chosen; the panel's motion "turn" plays
--   Hints     returns { { key, pad, text, call }, .. }; without `call` the key is only named. On a tab, Esc is added unless
--             `stays` is set. `hasButton`: the screen has a button for it, so that users with a mouse don't need the hint
--   Back      returns true if it has handled Esc
--   TakesKeys returns true if this tick's keys are for it alone
--   once      true: its panel is closed, not hidden, when another screen opens
local Screen = {}

local panels, pending, covers, history, prepared = {}, {}, {}, {}, {}
local current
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

function Screen.Name()
    return current and current.name
end

function Screen.Panel()
    return current and current.ui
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
    idleTicks = 0
    current = { name = name, script = script, ui = ui, arguments = script.tab and {} or { ... } }
    ui.Visible, ui.Touchable, ui.Alpha = true, true, 1
    -- Shows the page that the first argument names, or else the page shown last.
    for _, page in ipairs(script.pages or {}) do
        if page == (...) then script.page = page end
    end
    if script.pages and not script.page then script.page = script.pages[1] end
    MenuStage.ShowView(script.view or "Stand")
    if script.Show then script:Show(ui, ...) end
    if ui.Node.Motions then ui.Node:Play("in") end
    PanelManager.SetSorting(MenuBar.panel, menuSorting)
    MenuBar.OnScreenOpened()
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

-- While the user reads, creates the panels of the other tabs and then their content, so that they open without a delay. Called in
-- every tick.
function Screen.PrepareOthers()
    idleTicks = idleTicks + 1
    if not current.script.tab or idleTicks < settleTicks then return end
    idleTicks = settleTicks - prepareInterval
    for _, name in ipairs(MenuBar.Tabs) do
        local script, panel = _G[name], panels[name]
        if not alive(panel) then
            -- The screen's package was loaded together with the menus, so only the panel is missing.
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
    FindPanel("Menu", MenuBar, function(bar)
        MenuBar.panel = bar
        FindPanel(name, script, function(ui)
            -- Shows the tabs only now, because they were still empty before.
            bar.Visible = true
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
    MenuBar.ShowPages()
    if script.Turn then script:Turn() end
    if current.ui.Node.Motions then current.ui.Node:Play("turn") end
    MenuBar.ShowHints()
end

-- Handles Esc. Returns false if there is nothing to go back to.
function Screen.Back()
    if current and current.script.Back and current.script:Back() or Guide.End() then return true end
    local name = table.remove(history)
    if not name then return false end
    SwitchTo(name)
    return true
end

-- Creates a part of a screen or of the scene, which may exist several times: "ui/Squad/Shirt".
function Screen.Make(address, parent)
    return LuaHelper.Instantiate(LuaHelper.ResourcesLoad(address), parent)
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
    current, history, pending, prepared = nil, {}, {}, {}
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

-- Creates all panels again, because their files have changed.
function Screen.Recreate()
    if not current or current.script.once then return end
    local previous, all = current, {}
    for name in pairs(panels) do table.insert(all, name) end
    Screen.Close()
    for _, name in ipairs(all) do LuaHelper.GetPanelManager():RemovePackage(name) end
    Screen.Open(previous.name, unpack(previous.arguments))
end

return Screen
