-- Do we take him?
local Card = {}

-- From which ceiling on a newcomer gets a better show.
local steps = { 75, 80, 85, 90 }
local order = { 6, 5, 2, 1, 3, 4, 7, 8 }

local function Best(man)
    local all = {}
    for _, ability in ipairs(order) do
        if ability ~= 8 or man.role == 1 then table.insert(all, ability) end
    end
    table.sort(all, function(a, b) return man.a[a] > man.a[b] or man.a[a] == man.a[b] and a < b end)
    return all
end

function Card:Show(ui)
    local man = Club.now.scout
    self.ui = ui
    ui:Find(Image, "report/bar").Color = Club.Colour()
    ui:Find(Text, "name").Value = man.name
    -- Long names must fit, too.
    ui:Find(Text, "name").FontSize = math.min(296, 2000 / #man.name)
    ui:Find(Text, "report/about").Value = Words.List(Words.Role(man.role), man.age) .. "\n" .. Words.Of("ComesFrom", Club.Town(man.from))
    for i, ability in ipairs({ unpack(Best(man), 1, 3) }) do
        ui:Find(Text, "figures/value" .. i).Value = man.a[ability]
        ui:Find(Text, "figures/what" .. i).Value = Words.Of("Ability" .. Man.Abilities[ability])
    end
    local show = 0
    for i, step in ipairs(steps) do
        if man.top >= step then show = i end
    end
    Stage.Meet(ui:Find(Image, "man"), man, show)
    ui:Find(Widget, "take").Clicked = function() self:Take() end
    ui:Find(Widget, "leave").Clicked = function() self:Leave() end
    ui:Find(Widget, "take").Focused = true
end

function Card:Take()
    local taken, why = Club.TakeScouted()
    if not taken then
        Screen.Tell(why)
        return Screen.Open("Squad", "Men")
    end
    Club.Save()
    Screen.Open("Home")
end

function Card:Leave()
    Club.now.scout = nil
    Club.Save()
    Screen.Open("Home")
end

function Card:Hide()
    self.ui:Find(Image, "man").Texture = nil
    LuaHelper.GetPlayerModelManager():ResetOpenCardPlayerModel()
end

return Card
