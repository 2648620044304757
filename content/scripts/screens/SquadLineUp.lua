-- The line-up: shirts on the own pitch, the bench beside it.
local SquadLineUp = {}

-- From a place in a formation to metres on the pitch, and from there to the size of a shirt. The keeper stands on his line.
local function Spot(slot) return Vector3(slot.role == 1 and -50 or -43 + (slot.x + 1) * 38, 0, slot.y * 37) end
local function Wide(spot) return (30 + MenuStage.Scale(spot) * 4.2) / 60 end
local bench = { x = 1180, y = 160, step = 76, most = 7 }
local lifted, larger = 26, 1.22

-- A man of any club in his place on the pitch.
function SquadLineUp.Dress(shirt, man, slot, colour, larger)
    local at = Spot(slot)
    local size = Wide(at) * (larger or 1)
    local cloth = shirt:Find(Image, "cloth")
    cloth.Texture = LuaHelper.GetPlayerModelManager():GetShirtPicture(colour, man.role == 1, tostring(man.no), man.name)
    cloth.Size = Vector2(60, 60) * size
    cloth.At = Vector2(42, 72 - cloth.Size.Y / 2)
    shirt.At, shirt:Find(Text, "name").Value = MenuStage.At(at), man.name
end

function SquadLineUp:Show(ui)
    self.ui = ui
    local now, forms = Club.now, ui:Find(ListView, "forms")
    forms.Render = function(i, row)
        local form = LineUp.Forms[i + 1]
        local title, mark = row:Find(Text, "title"), row:Find(Image, "mark")
        title.Value, title.Bold, title.Color = form, form == now.eleven.form, form == now.eleven.form and "#fff" or "#dfe5ee"
        mark.Visible, mark.Color = form == now.eleven.form, Club.Colour()
    end
    forms.Chosen = function()
        LineUp.Reform(LineUp.Forms[forms.Selected + 1])
        self:Changed()
    end
    forms.Count = #LineUp.Forms
    self:Choice(ui:Find(Widget, "style"), function(way)
        now.eleven.style = (now.eleven.style - 1 + way) % 4 + 1
    end)
    self:Choice(ui:Find(Widget, "move"), function(way)
        local known = Matches.Moves()
        local at = 1
        for i, move in ipairs(known) do
            if move == now.eleven.moves[1] then at = i end
        end
        local move = known[(at - 1 + way) % #known + 1]
        now.eleven.moves, now.eleven.coach = { move }, Moves[move].coach
    end)
    self:Draw()
    Guide.Begin("LineUp", { false, forms:RowAt(0), ui:Find(Widget, "move") })
end

-- Left and right change it, Enter takes the next.
function SquadLineUp:Choice(widget, change)
    widget.Turned = function(way)
        change(way)
        self:Changed()
    end
    widget.Clicked = function() widget.Turned(1) end
end

function SquadLineUp:Changed()
    Club.Save()
    self:Show(self.ui)
    Screen.Hints()
end

-- The shirts stay and wear what is to be seen: the eleven, then the bench.
function SquadLineUp:Draw()
    local ui, now = self.ui, Club.now
    local holder = ui:Find(Widget, "shirts")
    local men, slots = LineUp.Men(), LineUp.Slots()
    local waiting = LineUp.Bench()
    self.shirts = alive(self.holder) and self.holder == holder and self.shirts or {}
    self.holder = holder
    local count = #men + math.min(#waiting, bench.most * 2)
    for i = 1, math.max(count, #self.shirts) do
        local shirt = self.shirts[i]
        if not shirt then
            shirt = Screen.Make("ui/Squad/Shirt", holder.Node):Find(Widget)
            self.shirts[i] = shirt
        end
        shirt.Visible = i <= count
        if i <= count then
            local man, at, size = men[i], nil, 1
            if man then
                at, size = MenuStage.At(Spot(slots[i])), Wide(Spot(slots[i]))
            else
                man = waiting[i - #men]
                local column, row = math.floor((i - #men - 1) / bench.most), (i - #men - 1) % bench.most
                at, size = Vector2(bench.x - column * 84, bench.y + row * bench.step), 0.87
            end
            self:Wear(shirt, man, at, size)
        end
    end
    ui:Find(Widget, "style").Title = Words.Of("Style" .. now.eleven.style)
    local move = now.eleven.moves[1]
    ui:Find(Widget, "move").Title = Words.Of("Move" .. move)
    ui:Find(Text, "coachis").Value = Words.Of("CoachMove", Words.Of("Trainer" .. Moves[move].coach))
    ui:Find(Text, "fits").Value = Words.Of("FitIt", Matches.Fit(move))
end

function SquadLineUp:Wear(shirt, man, at, size)
    local picked, keeper = self.picked == man.id, man.role == 1
    local cloth, name = shirt:Find(Image, "cloth"), shirt:Find(Text, "name")
    cloth.Texture = LuaHelper.GetPlayerModelManager():GetShirtPicture(Club.now.shirts[1], keeper, tostring(man.no), man.name)
    cloth.Size = Vector2(60, 60) * size * (picked and larger or 1)
    cloth.At = Vector2(42, 72 - cloth.Size.Y / 2 - (picked and lifted or 0))
    cloth.Gray = man.out > 0
    shirt.At, name.Value = at, man.name
    shirt.Plated = false
    shirt.Entered = function() self:Point(shirt, man) end
    shirt.Clicked = function() self:Choose(man) end
    self:Mark(shirt, shirt.Focused)
    if picked then shirt.Node.Index = 100 end
end

-- The name of the man in focus stands on the plate.
function SquadLineUp:Mark(shirt, on)
    local plate, name = shirt:Find(Image, "plate"), shirt:Find(Text, "name")
    plate.Visible = on
    plate.Size = Vector2(name.Extent.X + 16, 22)
    name.Color, name.Outline = on and "#0b111c" or "#fff", on and "#0b111c00" or "#0b111c"
end

function SquadLineUp:Point(shirt, man)
    if alive(self.at) and self.at ~= shirt then self:Mark(self.at, false) end
    self.at, self.man = shirt, man
    self:Mark(shirt, true)
end

function SquadLineUp:Choose(man)
    if not self.picked then self.picked = man.id
    else
        local done, why = true, nil
        if self.picked ~= man.id then done, why = LineUp.Swap(self.picked, man.id) end
        self.picked = nil
        if done then Club.Save() else Screen.Tell(why) end
    end
    self:Draw()
    Screen.Hints()
end

function SquadLineUp:Back()
    if not self.picked then return false end
    self.picked = nil
    self:Draw()
    Screen.Hints()
    return true
end

function SquadLineUp:Hints()
    return {
        { key = "Enter", pad = "A", text = self.picked and "HintPutDown" or "HintPickUp" },
        { key = "F", pad = "X", text = "HintStrongest", call = function()
            LineUp.Strongest()
            self:Changed()
        end },
        { key = "P", pad = "Y", text = "HintTryIt", call = function() Matches.Begin("practice") end },
    }
end

return SquadLineUp
