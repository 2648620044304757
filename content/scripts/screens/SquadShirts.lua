-- Page of the squad: its three shirts, out of six. The first is worn unless it clashes with the opponents'.
local SquadShirts = {}

local shirts = { 1, 2, 3, 4, 5, 6 }

function SquadShirts:Show(ui)
    self.ui = ui
    local worn, list = Club.now.shirts, ui:Find(ListView, "list")
    ui:Find(Text, "answer").Value = Texts.Get("ShirtsAnswer", Texts.Get("Shirt" .. worn[1]):lower())
    ui:Find(Text, "why").Value = Texts.Get("ShirtsWhy")
    list.Render = function(i, row)
        local shirt, place = shirts[i + 1], nil
        for k, other in ipairs(worn) do
            if other == shirt then place = k end
        end
        row.Title = Texts.Get("Shirt" .. shirt)
        row:Find(Image, "colour").Color = Club.ListColour(shirt)
        row:Find(Text, "worn").Value = place and Texts.Get("Worn" .. place) or ""
    end
    list.Chosen = function() self:Choose(shirts[list.Selected + 1]) end
    list.Changed = function() self:ShowPreview(shirts[list.Selected + 1]) end
    list.Count = #shirts
    list.Selected = worn[1] - 1
    list:RowAt(list.Selected).Focused = true
    PlayerModels.Show(ui:Find(Image, "man"), Club.Player(Club.now.eleven.captain), "crossed")
end

-- Shows the captain in the shirt that has the focus.
function SquadShirts:ShowPreview(shirt)
    PlayerModels.SetShirt(self.ui:Find(Image, "man"), shirt)
end

-- Makes this shirt the first one. The last of the three is dropped.
function SquadShirts:Choose(shirt)
    local worn = { shirt }
    for _, other in ipairs(Club.now.shirts) do
        if other ~= shirt and #worn < 3 then table.insert(worn, other) end
    end
    Club.now.shirts = worn
    ClubStorage.Save()
    MenuStage.SetClubColor(Club.Colour())
    self:Show(self.ui)
    MenuBar.Refresh()
end

function SquadShirts:Hints()
    return { { key = "Enter", pad = "A", text = "HintWear" } }
end

return SquadShirts
