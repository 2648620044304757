-- Screen: the league's table, all honours, and the way to the next match on the map.
local League = { tab = "League" }

-- Returns a sentence about the nearest club in the table, and whether it is the next opponent.
local function GapText()
    local place, own = Season.Place()
    local list, fixture = Season.Table(), Season.Fixture()
    local near = list[place == 1 and 2 or place - 1]
    local gap = math.abs(near.points - own.points)
    local where = Season.Played() == 0 and "StandStart" or gap == 0 and "StandLevel"
        or place == 1 and "StandAhead" or "StandBehind"
    local text = Texts.Get(where, Texts.Number(gap), Texts.Get(gap == 1 and "PointOne" or "PointMany"), Club.DisplayName(near.id))
    if fixture and fixture.other == near.id and Season.Played() > 0 then text = Texts.List(text, Texts.Get("WhoNext")) end
    return text:sub(1, 1):upper() .. text:sub(2)
end

function League:Show(ui, order)
    self.ui, self.honours = ui, order == "Honours"
    local place = Season.Played() > 0 and Texts.Ordinal(Season.Place())
    ui:Find(Text, "answer/place").Value = place or Texts.Get("League" .. Club.now.season.league)
    ui:Find(Text, "answer/how").Value = GapText()
    self:ShowRows()
    IslandMap:Show(ui, order == "Play")
    IslandMap.visited = function(id) self:OpenTown(id) end
    ui:Find(Image, "map").Node.Touched = function(pointer)
        if pointer.Step == "Up" and not self:Back() then IslandMap:HandleClick(pointer) end
    end
    if order == "Play" then self:Play() end
end

function League:Prepare() return IslandMap:Prepare() end

function League:ShowRows()
    local ui, clubs = self.ui, Season.Table()
    ui:Find(Widget, "table").Visible, ui:Find(Widget, "honours").Visible = not self.honours, self.honours
    if self.honours then return self:ShowHonours() end
    local list = ui:Find(ListView, "table/list")
    list.Render = function(i, row)
        local club = clubs[i + 1]
        local own = club.id == Club.now.slot
        row.Title, row.Icon = Club.DisplayName(club.id), Club.Crest(club.id)
        row:Find(Text, "title").Bold = own
        row:Find(Text, "place").Value = club.place
        row:Find(Text, "goals").Value = Texts.Signed(club.difference)
        row:Find(Text, "points").Value = club.points
        -- Lines for promotion and relegation.
        row:Find(Image, "line").Visible = i == 1 and Club.now.season.league == 2 or i == 5 and Club.now.season.league == 1
        local mark = row:Find(Image, "mark")
        mark.Visible, mark.Color = own, Club.Colour()
    end
    list.Changed = MenuBar.ShowHints
    list.Chosen = function() self:OpenLineUp(clubs[list.Selected + 1].id) end
    list.Count = #clubs
    -- A club whose line-up the user has just seen stays selected.
    list:RowAt((Season.Place(self.lastClub) or Season.Place()) - 1).Focused = true
    self.lastClub = nil
end

-- Opens the line-up of a club. While the marker moves to the next match, only skips that animation instead.
function League:OpenLineUp(id)
    if self:Back() then return end
    if id == Club.now.slot then return Screen.Open("Squad", "LineUp") end
    self.lastClub = id
    Screen.Open("OtherLineUp", id)
end

-- Lists all honours that can be won. Those that have been won are bright, with the season.
function League:ShowHonours()
    local list, seasons = self.ui:Find(ListView, "honours/list"), {}
    for _, honour in ipairs(Club.now.honours) do
        seasons[honour[1]] = seasons[honour[1]] or {}
        table.insert(seasons[honour[1]], honour[2])
    end
    list.Render = function(i, row)
        local honour = Honours[i + 1]
        local won = seasons[honour.id]
        row.Title = Texts.Get(honour.name)
        row:Find(Text, "title").Color, row:Find(Text, "title").Bold = won and "#fff" or "#aeb8c8", won ~= nil
        row:Find(Image, "mark").Visible, row:Find(Image, "mark").Color = won ~= nil, Club.Colour()
        row:Find(Text, "how").Value = Texts.Get(honour.how)
        row:Find(Text, "season").Value = not won and "" or #won == 1 and Texts.Get("SeasonNo", won[1]) or Texts.Get("Times", #won)
    end
    list.Count = #Honours
end

function League:Hints()
    if self.skip then
        return { { key = "Enter", pad = "A", text = "HintGoOn", call = function() self:Back() end }, stays = true }
    end
    local hints = {}
    if not self.honours then
        local club = Season.Table()[self.ui:Find(ListView, "table/list").Selected + 1]
        local own = club and club.id == Club.now.slot
        table.insert(hints, { key = "Enter", pad = "A", text = own and "LineUp" or "HintEleven" })
    end
    if Club.now.scout then
        table.insert(hints, { key = "S", pad = "Y", text = "ScoutReport", call = function() Screen.Open("Card") end })
    end
    table.insert(hints, { key = "H", pad = "X", text = self.honours and "HintTable" or "HintHonours", call = function()
        self.honours = not self.honours
        self:ShowRows()
        MenuBar.ShowHints()
    end })
    return hints
end

-- Opens the line-up of the clicked town's club, or the player whom the scout has found there.
function League:OpenTown(id)
    if Club.now.scout and Club.now.scout.from == id then return Screen.Open("Card") end
    self:OpenLineUp(id)
end

-- Moves the marker to the next town, where the match begins. Any key skips the animation.
function League:Play()
    local Begin
    function Begin()
        -- Begins the match only once, and not if the user has opened something else in the meantime.
        if self.skip ~= Begin then return end
        self.skip = nil
        CurrentMatch.Begin("league")
    end
    self.skip = Begin
    IslandMap:MoveMarker(Season.Fixture(), Begin)
end

function League:Back()
    if not self.skip then return false end
    self.skip()
    return true
end

function League:Hide()
    IslandMap:Hide(self.skip ~= nil)
    self.skip = nil
end

return League
