-- Screen with three pages: the players of the squad (SquadMen), the line-up (SquadLineUp), and the shirts (SquadShirts).
local Squad = { tab = "Squad", pages = { "Men", "LineUp", "Shirts" } }

local parts = { Men = "men", LineUp = "lineup", Shirts = "shirts" }

function Squad:Show() self:Turn() end

function Squad:Turn()
    local ui = Screen.Panel()
    self:ClearPages()
    for page, part in pairs(parts) do ui:Find(Widget, part).Visible = page == self.page end
    self.view = self.page == "LineUp" and "Pitch" or "Stand"
    MenuStage.ShowView(self.view)
    local page = self:GetPage()
    page:Show(ui:Find(Widget, parts[self.page]), true)
end

function Squad:GetPage()
    return self.page == "Men" and SquadMen or self.page == "LineUp" and SquadLineUp or SquadShirts
end

-- Prepares the player whom the page shows first, because his model takes longest.
function Squad:Prepare(ui)
    local player = ui:Find(Image, "men/man")
    PlayerModels.Show(player, LineUp.Players()[1], "crossed")
    ui:After(0.1, function()
        if Screen.Now() ~= self then PlayerModels.Clear(player) end
    end)
end

-- Ends swaps that have been started, and releases the players of both images.
function Squad:ClearPages()
    SquadMen.picked = nil
    SquadLineUp:Hide()
    for _, picture in ipairs { "men/man", "shirts/man" } do PlayerModels.Clear(Screen.Panel():Find(Image, picture)) end
end

function Squad:Update()
    if Screen.Now() == self and self.page == "LineUp" then SquadLineUp:Update() end
end

function Squad:Hide()
    self:ClearPages()
    SquadMen.makesRoom = false
end

function Squad:Hints() return self:GetPage():Hints() end
function Squad:Back() return self:GetPage().Back and self:GetPage():Back() end

return Squad
