-- The panel around the screens: the tabs, the pages of a tab, and the keys with what they do. It also handles these keys.
local MenuBar = {}

MenuBar.Tabs = { "Home", "Squad", "League", "Cup", "Academy", "Online", "Story", "Settings" }

-- The widget of the panel; nil until it has been created.
MenuBar.panel = nil
local hints, device, clickedRow = {}, nil, nil

local function Find(kind, path) return MenuBar.panel:Find(kind, path) end

local function Colour()
    return Club.now and Club.Colour() or "#f07a26"
end

-- Makes the text of a tab or page bold and white if it is selected.
local function MarkSelected(row, isSelected)
    local title = row:Find(Text, "title")
    title.Bold, title.Color = isSelected, isSelected and "#fff" or "#aeb8c8"
    return title
end

-- The input device used last: "pad", "mouse" or "key".
local function Device() return Input.UsesPad and "pad" or Input.UsesMouse and "mouse" or "key" end

-- The label of a key, or of the button for users with a gamepad.
local function KeyLabel(key, pad) return Input.UsesPad and pad or KeyChoice.GetLabel("key:" .. key) end

local function ShowTabs()
    local script, list = Screen.Now(), Find(ListView, "tabs")
    local shown = script.tab ~= nil
    for _, part in ipairs { "crest", "tabs", "line" } do Find(Widget, part).Visible = shown end
    for _, part in ipairs { "previous", "next" } do Find(Widget, part).Visible = shown and Device() ~= "mouse" end
    if not shown then return end
    Find(Text, "previous/title").Value, Find(Text, "next/title").Value = KeyLabel("Q", "LB"), KeyLabel("E", "RB")
    Find(Image, "crest").Source = Club.Crest(Club.now.slot)
    local line, selected = Find(Image, "line"), nil
    list.Render = function(i, row)
        local name = MenuBar.Tabs[i + 1]
        local title = MarkSelected(row, name == script.tab)
        title.Value = Texts.Get("Tab" .. name)
        row.Size = Vector2(title.Extent.X, 44)
        row:Find(Image, "dot").Visible = Club.HasNews(name)
        row:Find(Image, "dot").Color = Colour()
        row:Find(Image, "dot").At = Vector2(title.Extent.X + 5, 7)
        row.Clicked = function() Screen.Open(name) end
        if name == script.tab then selected = row end
    end
    list.Count = #MenuBar.Tabs
    line.Color = Colour()
    local from, to = line.At, list.At + Vector2(selected.At.X, 36)
    local oldWidth, newWidth = line.Size.X, selected.Size.X
    if line.Alpha == 0 then line.At, line.Size, line.Alpha = to, Vector2(newWidth, 3), 1
    else
        Tween.Run(line, 0.2, function(part)
            line.At, line.Size = from + (to - from) * part, Vector2(oldWidth + (newWidth - oldWidth) * part, 3)
        end, Ease.OutCubic)
    end
    local last = list:RowAt(#MenuBar.Tabs - 1)
    Find(Widget, "next").At = Vector2(list.At.X + last.At.X + last.Size.X + 18, 41)
end

function MenuBar.ShowPages()
    local script, list = Screen.Now(), Find(ListView, "pages")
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
        end
        -- The last row only names the key, but may have been a page of the previous screen.
        row.Clicked = page and function() Screen.Turn(page) end or nil
    end
    list.Count = #pages + 1
end

-- Clicks the widget that has the focus, for Enter and for a click on the hint for Enter.
local function ClickFocused()
    if Focus.Now then Focus.Now:Click() end
end

-- Shows the current keys and what they do. Clicking on a key has the same effect as pressing it. Users with a mouse see buttons
-- of equal width instead, so that nothing moves under the pointer. The action for a row that was just clicked is highlighted.
-- Fingers need larger buttons than a pointer.
function MenuBar.ShowHints()
    local script, list, mouse = Screen.Now(), Find(ListView, "hints"), Device() == "mouse"
    local height = mouse and AppConst.IsScreenTouchBottom and 44 or 28
    hints, list.Size = script.Hints and script:Hints() or {}, Vector2(list.Size.X, height + 4)
    -- Esc leads to Home, so Home itself does not need it.
    if script.tab and Screen.Name() ~= "Home" and not hints.stays and hints[#hints] ~= MenuBar.HintBack then
        table.insert(hints, MenuBar.HintBack)
    end
    for i = #hints, 1, -1 do
        if mouse and hints[i].hasButton then table.remove(hints, i) end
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

-- Updates tabs, pages and hints. To be called after a change that they depend on.
function MenuBar.Refresh()
    ShowTabs()
    MenuBar.ShowPages()
    MenuBar.ShowHints()
end

function MenuBar.OnScreenOpened()
    clickedRow = nil
    MenuBar.Refresh()
end

-- Whether a key that chooses is held. If not, the current click comes from the mouse.
function MenuBar.IsKeyHeld()
    return Input.Held("key:Enter") or Input.Held("key:KpEnter") or Input.Held("key:Space") or Input.Held("pad:A")
end

-- Whether choosing this row has an effect: with a key at once, with the mouse on the second click. The first click only selects
-- it.
function MenuBar.IsChosen(row)
    local isSecondClick = clickedRow == row
    clickedRow = row
    local hasEffect = isSecondClick or MenuBar.IsKeyHeld()
    Focus.Hold(not hasEffect and row or nil)
    MenuBar.ShowHints()
    return hasEffect
end

-- The hint for Esc on most screens.
MenuBar.HintBack = { key = "Esc", pad = "B", text = "HintBack", call = function() Screen.Back() end }

-- Whether one of these keys or buttons was pressed.
function MenuBar.IsPressed(...)
    local pressed = false
    -- Queries all of them, because only keys that are queried are tracked in the next tick.
    for _, name in ipairs { ... } do pressed = Input.Pressed(name) or pressed end
    return pressed
end

-- Shows changed scripts at once, during development.
function MenuBar:ScriptsChanged()
    if AppConst.IsEditModel then Screen.Renew(true) end
end

-- Creates all panels again, because their files have changed.
function MenuBar:ContentChanged() Screen.Recreate() end

function MenuBar:Update()
    Guide.Update()
    local toPrevious, toNext = MenuBar.IsPressed("key:Q", "pad:LB"), MenuBar.IsPressed("key:E", "pad:RB")
    local toNextPage, goesBack = MenuBar.IsPressed("key:Tab", "pad:RT"), MenuBar.IsPressed("key:Escape", "pad:B", "mouse:Right")
    local script = Screen.Now()
    if device ~= Device() and script then
        device = Device()
        MenuBar.Refresh()
    end
    -- Keys pressed while an episode is loading are ignored.
    if not script or Game.coming then return end
    if script.TakesKeys and script:TakesKeys() then return end
    Screen.PrepareOthers()
    -- Esc closes the topmost panel, whatever it belongs to.
    if goesBack then
        local player = LuaHelper.GetGameSDKManager()
        -- There is no account manager in `./play screen`.
        if alive(player) then player:OnExit() else Screen.Back() end
    elseif LuaHelper.GetPanelManager().IsCovered then return
    elseif script.tab and toPrevious ~= toNext then Screen.Open(Screen.Step(MenuBar.Tabs, script.tab, toPrevious and -1 or 1))
    elseif toNextPage and script.pages then Screen.Turn(Screen.Step(script.pages, script.page, 1))
    else
        for _, hint in ipairs(hints) do
            local isLetter = hint.call and #hint.key == 1
            if isLetter and MenuBar.IsPressed("key:" .. hint.key, "pad:" .. hint.pad) then return hint.call() end
        end
    end
end

return MenuBar
