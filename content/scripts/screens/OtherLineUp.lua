-- Screen: the line-up of another club.
local OtherLineUp = { view = "Pitch" }

function OtherLineUp:Show(ui, id)
    local squad, other, place, row = Squads[id], MatchTeams.CreateOpponent(id), Season.Place(id)
    ui:Find(Image, "crest").Source = Club.Crest(id)
    ui:Find(Text, "name").Value = Club.DisplayName(id)
    ui:Find(Text, "form").Value = squad.form
    ui:Find(Text, "style").Value = Texts.Get(Styles[other.style].name)
    local points = place and Texts.Get(row.points == 1 and "PointOne" or "PointMany")
    -- Before the first match, the order of the table is random.
    local played = place and row.played > 0
    ui:Find(Text, "place").Value = played and Texts.Get("TheirPlace", Texts.Ordinal(place), row.points, points) or ""
    ui:Find(Widget, "back").Clicked = function() Screen.Back() end
    local players, slots = {}, Formations[squad.form]
    for i, player in ipairs(squad.men) do
        players[i] = { id = i, no = player.no, name = player.name, role = player.role, a = player.a }
    end
    ui:Find(Text, "strength").Value = math.floor(Player.MeanStrength(other.men))
    ui:Find(Text, "ours").Value = Texts.Get("OurStrength", math.floor(LineUp.Strength()))
    local best
    for i, player in ipairs(LineUp.Choose(players, slots)) do
        local shirt = self:Shirt(ui, i)
        SquadLineUp.ShowPlayer(shirt, player, slots[i], squad.shirts[1])
        if not best or Player.Strength(player) > Player.Strength(best) then best = player end
    end
    ui:Find(Text, "man").Value = best.name
    ui:Find(Widget, "back").Focused = true
end

function OtherLineUp:Shirt(ui, i)
    if self.holder ~= ui then self.holder, self.shirts = ui, {} end
    self.shirts[i] = self.shirts[i] or Screen.Make("ui/Squad/Shirt", ui:Find(Node, "shirts")):Find(Widget)
    return self.shirts[i]
end

return OtherLineUp
