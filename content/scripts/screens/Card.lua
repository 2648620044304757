-- Screen: a player whom the scout has found, and the question whether he should join.
local Card = {}

-- The ceilings from which a new player gets a better presentation: levels 1 to 4.
local ceilings = { 75, 80, 85, 90 }
-- Points by which a player must be able to improve for the report to mention it.
local worthWaiting = 6
-- Films in which the scout tells how he found the player.
local films = { "Scout", "ScoutAlone", "ScoutByChance" }
-- The level at which a great talent is presented.
local talentLevel = 3

local function BestAbilities(player)
    local abilities = { unpack(Player.AvailableAbilities(player)) }
    table.sort(abilities, function(a, b) return player.a[a] > player.a[b] or player.a[a] == player.a[b] and a < b end)
    return abilities
end

function Card:Show(ui)
    local player = Club.now.scout
    self.ui = ui
    -- An image without a texture is white, and this one fills the window.
    ui:Find(Image, "man").Visible = false
    ui:Find(Image, "report/bar").Color = Club.Colour()
    ui:Find(Text, "report/what").Value = Texts.Get(player.cup and "CupTalent" or "ScoutReport")
    ui:Find(Text, "name").Value = player.name
    -- Long names need a smaller font.
    ui:Find(Text, "name").FontSize = math.min(296, 2000 / #player.name)
    ui:Find(Text, "report/about").Value = Texts.List(Texts.Role(player.role), Texts.Get("Age", player.age)) .. "\n"
        .. Texts.Get("ComesFrom", Club.DisplayName(player.from))
    local rival, _, worth = LineUp.ReplacedBy(player)
    local grows = Player.Potential(player) >= Player.Strength(player) + worthWaiting
    ui:Find(Text, "report/ours").Value = Texts.Get(grows and "HisStrengthGrows" or "HisStrength", Player.Strength(player),
        Player.Potential(player)) .. "\n" .. Texts.Get("AgainstOurs", rival.name, worth)
    for i, ability in ipairs({ unpack(BestAbilities(player), 1, 3) }) do
        ui:Find(Text, "figures/value" .. i).Value = player.a[ability]
        ui:Find(Text, "figures/what" .. i).Value = Texts.Get("Ability" .. Player.Abilities[ability])
    end
    local level = 0
    for i, ceiling in ipairs(ceilings) do
        if player.top >= ceiling then level = i end
    end
    -- A player who joins the winner of the cup is always presented as a great talent.
    if player.cup then level = math.max(level, talentLevel) end
    local take, leave = ui:Find(Widget, "take"), ui:Find(Widget, "leave")
    take.Clicked, leave.Clicked = function() self:SignPlayer() end, function() self:RejectPlayer() end
    -- The film is shown once for each player. The key that ends it must not press a button, too.
    local hasSeenFilm = self.known == player.name
    self.known, take.Touchable, leave.Touchable = player.name, hasSeenFilm, hasSeenFilm
    local function Present()
        PlayerModels.Introduce(ui:Find(Image, "man"), player, level)
        take.Focused = true
    end
    if hasSeenFilm then return Present() end
    self.film = Screen.Make("Video/Film", ui.Node):Find(DrawCardVideo)
    self.film.finishCallback = function()
        if Screen.Now() ~= self then return end
        Present()
        LuaHelper.GetSoundManager():PlaySoundEffect("Audio/UI/key_player_show", true)
        ui.Node:Play("in")
        ui:After(0.3, function() take.Touchable, leave.Touchable = true, true end)
    end
    self.film:Play(films[(#player.name + player.age) % #films + 1], false)
end

-- Ends the film when the user presses a key.
function Card:Update()
    if not alive(self.film) then return end
    for _, key in ipairs { "key:Enter", "key:Escape", "pad:A", "mouse:Left" } do
        if Input.Pressed(key) then return self.film:NextItem() end
    end
end

function Card:SignPlayer()
    -- A double click must not add the player twice.
    if not Club.now.scout then return end
    local player = Club.now.scout
    if #Club.now.men >= Club.MaxPlayers then return self:MakeRoom(player, (Club.ReleaseCandidates())) end
    local rival, gain = LineUp.ReplacedBy(player)
    Club.SignScouted()
    -- If the new player is better than the one in his position, he takes that place at once.
    if gain > 0 and LineUp.Swap(player.id, rival.id) then Dialog.ShowTip("PlaysFor", player.name, rival.name)
    else Dialog.ShowTip("Benched", player.name) end
    ClubStorage.Save()
    Screen.Open("Home")
end

-- Asks who has to leave for `player`. By default, that is `spare`, the player who would be missed least, so that Enter alone
-- strengthens the squad. To release somebody else, the user goes to the squad, and then this screen opens again.
function Card:MakeRoom(player, spare)
    local function Choose()
        Dialog.ShowTip("SquadFullChoose", player.name)
        SquadMen.makesRoom = true
        Screen.Open("Squad", "Men")
    end
    Dialog.Ask(Texts.Get("SquadFull"), Texts.Get("SquadFullHow", spare.name, Player.Strength(spare), player.name), function()
        Club.Release(spare)
        self:SignPlayer()
    end, Choose, "SquadFullGo", "SquadFullOther")
end

function Card:RejectPlayer()
    Club.now.scout = nil
    ClubStorage.Save()
    Screen.Open("Home")
end

-- Returns to the league, where the user can still decide later. The key that ends the film must not close this screen, too.
function Card:Back()
    if self.ui:Find(Widget, "take").Touchable then Screen.Open("League") end
    return true
end

function Card:Hide()
    if alive(self.film) then self.film:Close() end
    local image = self.ui:Find(Image, "man")
    image.Texture, image.Visible = nil, false
    LuaHelper.GetPlayerModelManager():ResetOpenCardPlayerModel()
end

return Card
