-- The line-up of another club.
local Eleven = { view = "Pitch" }

function Eleven:Show(ui, id)
    local squad, other, place, row = Squads[id], LineUp.Other(id), Season.Place(id)
    ui:Find(Image, "crest").Source = Club.Crest(id)
    ui:Find(Text, "name").Value = Club.Town(id)
    ui:Find(Text, "form").Value = squad.form
    ui:Find(Text, "style").Value = Words.Of(Styles[other.style].name)
    local points = place and Words.Of(row.points == 1 and "PointOne" or "PointMany")
    -- Before the first match, the order of the table is random.
    local played = place and row.played > 0
    ui:Find(Text, "place").Value = played and Words.Of("TheirPlace", Words.Place(place), row.points, points) or ""
    ui:Find(Widget, "back").Clicked = function() Screen.Back() end
    local men, slots = {}, Formations[squad.form]
    for i, man in ipairs(squad.men) do
        men[i] = { id = i, no = man.no, name = man.name, role = man.role, a = man.a }
    end
    local strength = 0
    for _, man in ipairs(other.men) do strength = strength + Man.Strength(man) end
    ui:Find(Text, "strength").Value = math.floor(strength / #other.men)
    ui:Find(Text, "ours").Value = Words.Of("OurStrength", math.floor(LineUp.Strength()))
    local best
    for i, man in ipairs(LineUp.Choose(men, slots)) do
        local shirt = self:Shirt(ui, i)
        SquadLineUp.Dress(shirt, man, slots[i], squad.shirts[1])
        if not best or Man.Strength(man) > Man.Strength(best) then best = man end
    end
    ui:Find(Text, "man").Value = best.name
    ui:Find(Widget, "back").Focused = true
end

function Eleven:Shirt(ui, i)
    if self.holder ~= ui then self.holder, self.shirts = ui, {} end
    self.shirts[i] = self.shirts[i] or Screen.Make("ui/Squad/Shirt", ui:Find(Node, "shirts")):Find(Widget)
    return self.shirts[i]
end

return Eleven
