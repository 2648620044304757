-- Page of the squad: the line-up, as shirts on the pitch with the bench beside it. Enter picks up a shirt and puts it down again.
-- It can also be dragged.
local SquadLineUp = {}

-- The position on the pitch of a slot in a formation, in metres. The goalkeeper is on his line, and forwards are so far ahead
-- that nobody behind them covers their names.
local function PitchPosition(slot)
    local x = slot.role == 1 and -50 or math.max(-34, -43 + (slot.x + 1) * 38)
    return Vector3(x + (slot.x > 0.69 and 6 or slot.x > 0.5 and -8 or 0), 0, slot.y * 37)
end
local function ShirtScale(position) return (30 + MenuStage.Scale(position) * 4.2) / 60 end
local bench = { right = 100, y = 160, step = 76, column = 84, size = 0.87 }
-- The minimum of `Player.Fit`, in percent, with which a position counts as a player's own.
local fullFit = 97
-- Position of a player's feet in the image of his shirt.
local feet, feetOffset = Vector2(0.5, 0.74), Vector2(42, 72)
-- A shirt that was picked up is larger and higher, beside the player whose position it might take.
local pickedScale, pickedHeight, pickedOffset = 1.22, 26, Vector2(46, -30)
-- Pixels before a press becomes a drag, the maximum distance from a player where it may end, and seconds in which shirts swap
-- places.
local dragDistance, dropDistance, glideTime = 8, 95, 0.25

local function DrawShirt(shirt, colour, player, size, up)
    local cloth = shirt:Find(Image, "cloth")
    cloth.Texture = LuaHelper.GetPlayerModelManager():GetShirtPicture(colour, player.role == 1, tostring(player.no), player.name)
    cloth.Size = Vector2(60, 60) * size
    cloth.At = feetOffset - Vector2(0, cloth.Size.Y / 2 + (up or 0))
end

-- Shows a player of any club in his position on the pitch.
function SquadLineUp.ShowPlayer(shirt, player, slot, colour)
    local at = PitchPosition(slot)
    DrawShirt(shirt, colour, player, ShirtScale(at))
    shirt.At, shirt:Find(Text, "name").Value = MenuStage.At(at), player.name
end

-- The next opponent in the league, with the names of its style and formation. Empty after the last match.
local function NextOpponent()
    local fixture = Season.Fixture()
    local id = fixture and fixture.other
    return id and { club = id, style = Styles[Season.Style(id)].name, form = Squads[id].form } or {}
end

-- Whether a choice counters the opponents' choice with the name `theirs`.
local function Counters(choice, theirs) return theirs ~= nil and choice.answers == theirs end

-- The player on the bench who may become the best one, and whose position he could take.
local function BestProspect()
    local best
    for _, player in ipairs(LineUp.Bench()) do
        if player.role > 1 and (not best or Player.Potential(player) > Player.Potential(best)) then best = player end
    end
    return best, best and (LineUp.ReplacedBy(best))
end

function SquadLineUp:Show(ui, fresh)
    self.ui = ui
    local now, forms, formRow = Club.now, ui:Find(ListView, "forms"), nil
    forms.Render = function(i, row)
        local form = LineUp.FormationNames[i + 1]
        local title, mark = row:Find(Text, "title"), row:Find(Image, "mark")
        title.Value, title.Bold, title.Color = form, form == now.eleven.form, form == now.eleven.form and "#fff" or "#dfe5ee"
        mark.Visible, mark.Color = form == now.eleven.form, Club.Colour()
        if mark.Visible then formRow = row end
        row.Entered = function()
            local shape, worth = Shapes[form], Texts.Get("FormWorth", math.floor(LineUp.FormationValue(form)))
            local why = shape and Counters(shape, NextOpponent().form) and "Answered" .. shape.row or "FormWhy"
            self:ShowNote(Texts.Join(worth, Texts.Get(why)))
        end
    end
    forms.Chosen = function()
        if Guide.TakesEnter() then return end
        LineUp.ChangeFormation(LineUp.FormationNames[forms.Selected + 1])
        self:SaveChange()
    end
    forms.Count = #LineUp.FormationNames
    self:PrepareChoice(ui:Find(Widget, "style"), function(way)
        now.eleven.style = (now.eleven.style - 1 + way) % #Styles + 1
    end, function()
        local style, coming = Styles[now.eleven.style], NextOpponent()
        -- The opponents' style may counter the user's instead.
        if coming.club and Counters(Styles[Season.Style(coming.club)], style.name) then
            return Texts.Get("AnsweredBy", Club.DisplayName(coming.club))
        end
        if Counters(style, coming.style) then return Texts.Get("Answered" .. style.row) end
        return Texts.Join(Texts.Get(style.how), Texts.Get(style.gives))
    end)
    local canChoose = #Moments.KnownMoves() > 1
    self:PrepareChoice(ui:Find(Widget, "move"), canChoose and function(way) self:ChooseMove(1, way) end, function()
        local routine, move = Tactics.Practised(now.eleven.moves[1]), Moves[now.eleven.moves[1]]
        if Counters(move, NextOpponent().style) then return Texts.Get("Answered" .. move.row) end
        return Texts.Get(not routine.isActived and "MoveWhy" or routine.IsPerfectActived and "MovePerfect" or "MoveStrong",
            Texts.Get("Skill" .. move.skill))
    end)
    self:PrepareChoice(ui:Find(Widget, "also"), function(way) self:ChooseMove(2, way) end,
        function() return Texts.Get("AlsoWhy") end)
    self:Draw()
    if fresh then self.shirts[now.eleven.captain].shirt.Focused = true end
    local from, to = BestProspect()
    Guide.Begin("LineUp", { self.shirts[now.eleven.captain].shirt, formRow, ui:Find(Widget, "move") }, function(place)
        local player = place == "from" and from or to
        local known = player and self.shirts[player.id]
        return known and known.shirt
    end)
end

-- Prepares a row with a choice. Left and right change it, Enter takes the next one. `change`: false if there is only one.
-- `about`: returns a sentence about the current one.
function SquadLineUp:PrepareChoice(widget, change, about)
    widget.Turned = change and function(way)
        change(way)
        self:SaveChange()
        self:ShowNote(about())
    end or nil
    widget.Clicked = function()
        if not Guide.TakesEnter() and change then widget.Turned(1) end
    end
    widget:Find(Image, "less").Clicked = function() widget.Turned(-1) end
    widget.Entered = function() self:ShowNote(about()) end
end

function SquadLineUp:ShowNote(text) self.ui:Find(Text, "why").Value = text end

-- Chooses another first or second move. The coach of the first one is in charge; a second one is optional.
function SquadLineUp:ChooseMove(place, way)
    local eleven, options = Club.now.eleven, place == 2 and { 0 } or {}
    for _, move in ipairs(Moments.KnownMoves()) do
        if place == 1 or move ~= eleven.moves[1] then table.insert(options, move) end
    end
    local index = 1
    for i, move in ipairs(options) do
        if move == (eleven.moves[place] or 0) then index = i end
    end
    local chosen, first, second = options[(index - 1 + way) % #options + 1], eleven.moves[1], eleven.moves[2]
    -- If the new first move was the second one, the two swap.
    if place == 1 then first, second = chosen, second ~= chosen and second or second and first
    else second = chosen > 0 and chosen or nil end
    eleven.moves, eleven.coach = { first, second }, Moves[first].coach
end

function SquadLineUp:SaveChange()
    ClubStorage.Save()
    Guide.ReportAction("change")
    self:Show(self.ui)
    MenuBar.ShowHints()
end

-- The positions of all shirts on the screen: the eleven, then the bench.
function SquadLineUp:GetPlaces()
    local places, slots = {}, LineUp.Slots()
    for i, player in ipairs(LineUp.Players()) do
        local position = PitchPosition(slots[i])
        table.insert(places, { man = player, slot = slots[i], at = MenuStage.At(position), size = ShirtScale(position) })
    end
    local rows = math.floor((self.size.Y - bench.y) / bench.step)
    for i, player in ipairs(LineUp.Bench()) do
        local column, row = math.floor((i - 1) / rows), (i - 1) % rows
        local at = Vector2(self.size.X - bench.right - column * bench.column, bench.y + row * bench.step)
        table.insert(places, { man = player, at = at, size = bench.size })
    end
    -- Players in front are drawn over those behind them.
    table.sort(places, function(a, b) return a.at.Y < b.at.Y or a.at.Y == b.at.Y and a.man.id < b.man.id end)
    return places
end

-- Draws all shirts. Every player keeps his own, so that it can move smoothly to another position.
function SquadLineUp:Draw()
    local ui, holder = self.ui, self.ui:Find(Widget, "shirts")
    if self.holder ~= holder then self.holder, self.shirts = holder, {} end
    self.size = ui.Size
    holder.Hit = function() return self.dragged ~= nil end
    holder.Node.Touched = function() end
    holder.Dropped = function(id) self:Drop(id) end
    local seen = {}
    for i, place in ipairs(self:GetPlaces()) do
        local id = place.man.id
        seen[id] = true
        local known = self.shirts[id]
        if not known then
            known = { shirt = Screen.Make("ui/Squad/Shirt", holder.Node):Find(Widget) }
            self.shirts[id] = known
        end
        known.man, known.slot, known.home, known.size = place.man, place.slot, place.at, place.size
        known.shirt.Node.Index = i
        self:PrepareShirt(known)
        self:MoveShirt(known, place.at, place.size)
    end
    for id, known in pairs(self.shirts) do
        if not seen[id] then
            known.shirt.Node:Destroy()
            self.shirts[id] = nil
        end
    end
    self:ShowRing()
    self:ShowMoveZone()
    self:ShowMoves()
end

function SquadLineUp:PrepareShirt(known)
    local shirt, player = known.shirt, known.man
    shirt.Pivot, shirt.Plated, shirt.Touchable = feet, false, self.picked ~= player.id
    local name = shirt:Find(Text, "name")
    -- The name of a dragged player is hidden, so that the name below him can be read.
    name.Value, name.Visible = player.name, self.dragged ~= player.id
    shirt:Find(Image, "cloth").Gray = player.out > 0
    shirt.Entered = function() self:DescribePlayer(known) end
    shirt.Clicked = function() self:Choose(player) end
    shirt.Node.Touched = function(pointer) self:HandlePointer(known, pointer) end
    self:MarkName(known, shirt.Focused)
end

-- Moves a shirt smoothly to another position and size. A new shirt appears there at once.
function SquadLineUp:MoveShirt(known, at, size)
    local shirt, from, before, up = known.shirt, known.now, known.wide, 0
    if self.picked == known.man.id then size, up = size * pickedScale, pickedHeight end
    Tween.StopAll(shirt)
    local function Step(part)
        known.now, known.wide = from and from + (at - from) * part or at, before and before + (size - before) * part or size
        shirt.At = known.now
        DrawShirt(shirt, Club.now.shirts[1], known.man, known.wide, up)
    end
    if from and (from ~= at or before ~= size) then Tween.Run(shirt, glideTime, Step, Ease.OutCubic) else Step(1) end
end

-- Marks the original position of the player who was picked up. Choosing it puts him back.
function SquadLineUp:ShowRing()
    local ring, known = self.ui:Find(Image, "ring"), self.shirts[self.picked or self.dragged or 0]
    ring.Visible = known ~= nil
    if not known then return end
    ring.At, ring.Plated = known.home, false
    ring.Clicked = function() self:Back() end
    ring.Entered = function() self:HoldAt(known.home) end
end

-- Shows where the chosen move begins, while a player is being moved.
function SquadLineUp:ShowMoveZone()
    local zone, on = self.ui:Find(Widget, "zone"), (self.picked or self.dragged) ~= nil
    local colour, corner = Club.Colour(), 0
    for i = 1, 4 do zone:Find(Image, "n" .. i).Visible = false end
    for _, part in ipairs(Zones[Club.now.eleven.moves[1]]) do
        local function At(x, y) return MenuStage.At(Vector3(part[x], 0, part[y])) end
        local faint, strong = colour * Color(1, 1, 1, 0.12), colour * Color(1, 1, 1, 0.5)
        LuaHelper.DrawTriangle(zone, At(1, 2), At(1, 4), At(3, 4), faint, faint, strong, corner + 1)
        LuaHelper.DrawTriangle(zone, At(1, 2), At(3, 4), At(3, 2), faint, strong, strong, corner + 2)
        for i = 1, 2 do zone:Find(Image, "n" .. corner + i).Visible = true end
        corner = corner + 2
    end
    local from, to = zone.Alpha, on and 1 or 0
    if from == to then return end
    Tween.StopAll(zone)
    Tween.Run(zone, 0.2, function(part) zone.Alpha = from + (to - from) * part end)
end

function SquadLineUp:ShowMoves()
    local ui, eleven = self.ui, Club.now.eleven
    local first, second = eleven.moves[1], eleven.moves[2]
    ui:Find(Widget, "style").Title = Texts.Get(Styles[eleven.style].name)
    ui:Find(Widget, "move").Title = Texts.Get("Move" .. first)
    ui:Find(Text, "coachis").Value = Texts.Get("CoachMove", Texts.Get("Trainer" .. Moves[first].coach))
    local routine = Tactics.Practised(first)
    local players, count = routine.PlayerIDs, 0
    for i, role in ipairs(Moves[first].roles) do
        local filled = players[i] > 0
        count = count + (filled and 1 or 0)
        ui:Find(Image, "wants/dot" .. i).Color = filled and Club.Colour() or "#ffffff30"
        local name = ui:Find(Text, "wants/role" .. i)
        name.Value, name.Color = Texts.Get("Short" .. Roles[role].name), filled and "#fff" or "#aeb8c8"
    end
    -- Only shows the bonus above the usual hundred percent.
    local bonus = routine:GetTotalAddPerkValue() + routine:GetTotalSkillAddPerkValue() - 100
    ui:Find(Text, "fits").Value = routine.isActived and Texts.Get("FitAll", bonus) or Texts.Get("FitIt", count)
    local more = #Moments.KnownMoves() > 1
    ui:Find(Widget, "also").Visible, ui:Find(Text, "alsois").Visible = more, more
    ui:Find(Widget, "also").Title = Texts.Get(second and "Move" .. second or "AlsoNone")
    ui:Find(Text, "why").At = Vector2(64, more and 611 or 552)
end

-- Shows the name of a player, on a plate if he has the focus. Players out of position have their name in another colour.
function SquadLineUp:MarkName(known, on)
    local plate, name = known.shirt:Find(Image, "plate"), known.shirt:Find(Text, "name")
    local isMisplaced = known.slot and Player.Fit(known.man, known.slot.role) < fullFit
    plate.Visible = on
    plate.Size = Vector2(name.Extent.X + 16, 22)
    name.Color, name.Outline = on and "#0b111c" or isMisplaced and "#ffc14d" or "#fff", on and "#0b111c00" or "#0b111c"
end

function SquadLineUp:DescribePlayer(known)
    if self.pointed and self.pointed ~= known and alive(self.pointed.shirt) then self:MarkName(self.pointed, false) end
    self.pointed = known
    self:MarkName(known, true)
    local player = known.man
    local about = Texts.List(Texts.Role(player.role), Texts.Get("StrengthOf", Player.Strength(player)))
    local fits = known.slot and Player.Fit(player, known.slot.role) or 100
    local note = player.out > 0 and Texts.Get("BannedNext") or fits < fullFit and Texts.Get("OffPlace", fits)
    self:ShowNote(note and about .. "\n" .. note or about)
    if not self.picked then return end
    -- How well the player who was picked up would fit there.
    local picked = self.shirts[self.picked].man
    local role = known.slot and known.slot.role
    if role then self:ShowNote(Texts.Get("WouldBe", picked.name, Texts.Role(role), Player.Fit(picked, role))) end
    self:HoldAt(known.home + pickedOffset)
end

-- Moves the player who was picked up to this position.
function SquadLineUp:HoldAt(at)
    local known = self.shirts[self.picked or 0]
    if not known then return end
    known.shirt.Node.Index = 100
    self:MoveShirt(known, at, known.size)
end

function SquadLineUp:Choose(player)
    if not self.picked then
        self.picked = player.id
        self:Draw()
        self.ui:Find(Image, "ring").Focused = true
        return MenuBar.ShowHints()
    end
    self:Swap(self.picked, player.id)
end

function SquadLineUp:Swap(first, second)
    local done, why = LineUp.Swap(first, second)
    self.picked, self.dragged = nil, nil
    if done then ClubStorage.Save() else Dialog.ShowTip(why) end
    self:Draw()
    -- The focus stays on the player whom the user has moved.
    self.shirts[first].shirt.Focused = true
    MenuBar.ShowHints()
    if done then Guide.ReportAction("swap") end
end

-- With the mouse

function SquadLineUp:HandlePointer(known, pointer)
    if pointer.Step == "Down" then self.from = pointer.Screen return end
    if pointer.Step ~= "Drag" or not self.from or self.dragged then return end
    local way = pointer.Screen - self.from
    if way.X * way.X + way.Y * way.Y < dragDistance * dragDistance then return end
    self.from, self.picked, self.dragged = nil, nil, known.man.id
    self:Draw()
    Tween.StopAll(known.shirt)
    DrawShirt(known.shirt, Club.now.shirts[1], known.man, known.size * pickedScale)
    LuaHelper.GetCardDragDropManagerInst():StartDrag(known.shirt, known.man.id, pointer.Id)
end

-- The player whose position is nearest to a shirt that is being dragged.
function SquadLineUp:FindNearest(id)
    local shirt, nearest, leastSquared = self.shirts[id].shirt, nil, dropDistance * dropDistance
    local middle = shirt.At + Vector2(0, 24)
    for other, known in pairs(self.shirts) do
        local way = known.home - middle
        local squared = way.X * way.X + way.Y * way.Y
        if other ~= id and squared < leastSquared then nearest, leastSquared = known, squared end
    end
    return nearest
end

function SquadLineUp:Drop(id)
    local other = self:FindNearest(id)
    if not other then return self:PutBack(id) end
    self:StartFromPointer(id)
    LuaHelper.GetSoundManager():PlaySoundEffect("Audio/UI/click")
    self:Swap(id, other.man.id)
end

-- Makes a dragged shirt move smoothly from where it is now.
function SquadLineUp:StartFromPointer(id)
    local known = self.shirts[id]
    known.shirt.Pivot, known.now = feet, known.shirt.At + Vector2(0, 24)
end

-- Moves a dragged shirt back to its position.
function SquadLineUp:PutBack(id)
    self:StartFromPointer(id)
    self.dragged = nil
    self:Draw()
end

-- Updates names, arrows and hints, and handles a shirt that is being dragged. Called in every tick while this page is open.
function SquadLineUp:Update()
    if not alive(self.holder) then return end
    -- The name loses its plate when the focus has moved on.
    local pointed = self.pointed
    if pointed and not self.picked and alive(pointed.shirt) and not pointed.shirt.Focused then
        self:MarkName(pointed, false)
        self.pointed = nil
    end
    -- Hidden while the guide shows a text in the same place.
    self.ui:Find(Text, "why").Visible = not Guide.IsTalking()
    -- Arrows mark the row that left and right would change.
    local isOnChoice = false
    for _, name in ipairs { "style", "move", "also" } do
        local row = self.ui:Find(Widget, name)
        local canTurn = row.Focused and (name == "style" or #Moments.KnownMoves() > 1)
        row:Find(Image, "less").Visible, row:Find(Image, "more").Visible = canTurn, canTurn
        isOnChoice = isOnChoice or row.Focused
    end
    -- The current formation stays selected, wherever the focus was last.
    local forms, chosen, inside = self.ui:Find(ListView, "forms"), 0, false
    for i, form in ipairs(LineUp.FormationNames) do
        if form == Club.now.eleven.form then chosen = i - 1 end
        inside = inside or forms:RowAt(i - 1).Focused
    end
    if not inside and forms.Selected ~= chosen then forms.Selected = chosen end
    -- Updates the hints, because Enter has another meaning on these rows.
    isOnChoice = isOnChoice or inside
    if self.beside ~= isOnChoice then
        self.beside = isOnChoice
        MenuBar.ShowHints()
    end
    if self.dragged then
        if not LuaHelper.GetCardDragDropManagerInst().dragging then return self:Drop(self.dragged) end
        local other = self:FindNearest(self.dragged)
        if other and not other.shirt.Focused then other.shirt.Focused = true end
    elseif self.size ~= self.ui.Size then self:Draw() end
end

function SquadLineUp:Hide()
    if self.dragged then LuaHelper.GetCardDragDropManagerInst():Cancel() end
    self.picked, self.dragged = nil, nil
end

function SquadLineUp:Back()
    if self.dragged then
        LuaHelper.GetCardDragDropManagerInst():Cancel()
        self:PutBack(self.dragged)
        return true
    end
    local known = self.shirts[self.picked or 0]
    if not known then return false end
    self.picked = nil
    self:Draw()
    known.shirt.Focused = true
    MenuBar.ShowHints()
    return true
end

function SquadLineUp:Hints()
    local hints = { { key = "Enter", pad = "A", text = self.picked and "HintPutDown"
        or self.beside and "HintChange" or "HintPickUp" } }
    if self.picked then return hints end
    table.insert(hints, { key = "F", pad = "X", text = "HintStrongest", call = function()
        LineUp.PickStrongest()
        self:SaveChange()
    end })
    table.insert(hints, { key = "P", pad = "Y", text = "HintTryIt", call = function() CurrentMatch.Begin("practice") end })
    return hints
end

return SquadLineUp
