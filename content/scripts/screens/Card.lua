-- Do we take him?
local Card = {}

-- From which ceiling on a newcomer gets a better show.
local steps = { 75, 80, 85, 90 }
-- Who can still grow by so much may be worth waiting for.
local much = 6
-- The show of a great talent.
local alone = 3

local function Best(man)
    local all = { unpack(Man.Can(man)) }
    table.sort(all, function(a, b) return man.a[a] > man.a[b] or man.a[a] == man.a[b] and a < b end)
    return all
end

-- Who would have to make way: where he gains us most. Then, how much, and what that one is worth there.
local function Rival(man)
    local best, most, worth
    for place, one in ipairs(LineUp.Men()) do
        local role = LineUp.Slots()[place].role
        local now = Man.Strength(one) * Man.Fits(one, role)
        local gain = Man.Strength(man) * Man.Fits(man, role) - now
        if not best or gain > most then best, most, worth = one, gain, math.floor(now / 100) end
    end
    return best, most, worth
end

function Card:Show(ui)
    local man = Club.now.scout
    self.ui = ui
    -- An empty picture is white, and this one fills the window.
    ui:Find(Image, "man").Visible = false
    ui:Find(Image, "report/bar").Color = Club.Colour()
    ui:Find(Text, "report/what").Value = Words.Of(man.cup and "CupTalent" or "ScoutReport")
    ui:Find(Text, "name").Value = man.name
    -- Long names must fit, too.
    ui:Find(Text, "name").FontSize = math.min(296, 2000 / #man.name)
    ui:Find(Text, "report/about").Value = Words.List(Words.Role(man.role), Words.Of("Age", man.age)) .. "\n"
        .. Words.Of("ComesFrom", Club.Town(man.from))
    local rival, _, worth = Rival(man)
    local grows = man.top >= Man.Strength(man) + much
    ui:Find(Text, "report/ours").Value = Words.Of(grows and "AgainstOursGrows" or "AgainstOurs", Man.Strength(man), rival.name,
        worth, man.top)
    for i, ability in ipairs({ unpack(Best(man), 1, 3) }) do
        ui:Find(Text, "figures/value" .. i).Value = man.a[ability]
        ui:Find(Text, "figures/what" .. i).Value = Words.Of("Ability" .. Man.Abilities[ability])
    end
    local show = 0
    for i, step in ipairs(steps) do
        if man.top >= step then show = i end
    end
    -- Whoever wants to play for the winner of the cup stands there alone.
    if man.cup then show = math.max(show, alone) end
    local take, leave = ui:Find(Widget, "take"), ui:Find(Widget, "leave")
    take.Clicked, leave.Clicked = function() self:Take() end, function() self:Leave() end
    -- The film comes once for each man. The key that ends it decides nothing.
    local known = self.known == man.name
    self.known, take.Touchable, leave.Touchable = man.name, known, known
    local function Meet()
        Stage.Meet(ui:Find(Image, "man"), man, show)
        take.Focused = true
    end
    if known then return Meet() end
    self.film = Screen.Make("Video/Film", ui.Node):Find(DrawCardVideo)
    self.film.finishCallback = function()
        if Screen.Now() ~= self then return end
        Meet()
        LuaHelper.GetSoundManager():PlaySoundEffect("Audio/UI/key_player_show", true)
        ui.Node:Play("in")
        ui:After(0.3, function() take.Touchable, leave.Touchable = true, true end)
    end
    self.film:Play("Scout", false)
end

-- Nobody has to watch it to the end.
function Card:Update()
    if not alive(self.film) then return end
    for _, key in ipairs { "key:Enter", "key:Escape", "pad:A", "mouse:Left" } do
        if Input.Pressed(key) then return self.film:NextItem() end
    end
end

function Card:Take()
    -- Clicked twice he comes once.
    if not Club.now.scout then return end
    local man = Club.now.scout
    local rival, gain = Rival(man)
    local taken, why = Club.TakeScouted()
    if not taken then
        -- Once somebody has gone he is asked again.
        Screen.Tell(why)
        SquadMen.makesRoom = true
        return Screen.Open("Squad", "Men")
    end
    -- Nobody takes a better man to see him on the bench.
    if gain > 0 and LineUp.Swap(man.id, rival.id) then Screen.Tell("PlaysFor", man.name, rival.name) end
    Club.Save()
    Screen.Open("Home")
end

function Card:Leave()
    Club.now.scout = nil
    Club.Save()
    Screen.Open("Home")
end

-- Who has not decided finds him at the league again. The key that ends the film does not end this, too.
function Card:Back()
    if self.ui:Find(Widget, "take").Touchable then Screen.Open("League") end
    return true
end

function Card:Hide()
    if alive(self.film) then self.film:Close() end
    local picture = self.ui:Find(Image, "man")
    picture.Texture, picture.Visible = nil, false
    LuaHelper.GetPlayerModelManager():ResetOpenCardPlayerModel()
end

return Card
