-- Screen: the next match, or the end of the season. The first one that the user sees.
local Home = { tab = "Home", view = "Home" }

-- Returns a text about a reward that is only one match away, or else about the three points of every win.
local function NextReward()
    local cup, coming = Club.now.cup, Season.Played() + 1
    if not cup.out and not Season.IsCupWon() and coming == 2 * cup.round then return Texts.Get("NearCup" .. cup.round) end
    if Story.RequiredMatches[Club.now.story.next] == Story.MatchesPlayed() + 1 then return Texts.Get("NearEpisode") end
    return Texts.Get("WinPoints")
end

-- Returns two sentences: how the opponents are doing, and what a win would bring.
local function Sentences(fixture)
    local id, place, own = fixture.other, Season.Place()
    local other, row = Season.Place(fixture.other)
    local how
    if row.played == 0 then how = Texts.Get("HowFirst", Squads[id].form)
    elseif row.won == row.played and row.played == 2 then how = Texts.Get("HowBoth", Squads[id].form)
    elseif row.won == row.played and row.played > 1 then how = Texts.Get("HowAll", Squads[id].form, Texts.Number(row.played))
    elseif row.lost == row.played and row.played > 1 then how = Texts.Get("HowNone", Squads[id].form)
    elseif row.form[#row.form] == "won" then how = Texts.Get("HowWon", Squads[id].form)
    elseif other == 1 then how = Texts.Get("HowTop", Squads[id].form)
    else how = Texts.Get("HowPlace", Squads[id].form, Texts.Ordinal(other)) end

    local ownPlace, theirPlace = Season.PlacesAfter(1, 0)
    local gain, decides = nil, Season.AtStake()
    if decides then gain = Texts.Get("Last" .. decides)
    elseif Season.IsTitleSafe() then gain = Texts.Get("TitleSafe")
    elseif ownPlace == 1 and (place > 1 or own.played == 0) then gain = Texts.Get("WinTop", Club.now.name)
    elseif own.played == 0 then gain = Texts.Get("WinPoints")
    elseif ownPlace < theirPlace and place > other then gain = Texts.Get("WinAbove", Club.now.name)
    elseif ownPlace <= 2 and place > 2 and Club.now.season.league == 2 then gain = Texts.Get("WinRise", Club.now.name)
    elseif ownPlace < place then gain = Texts.Get("WinPlace", Texts.Ordinal(ownPlace))
    else gain = ownPlace == 1 and Texts.Get("WinStay", Club.now.name) or NextReward() end
    return how .. "\n" .. gain
end

-- Lists the names of players. `about`: returns the text in brackets after a name.
local function Names(players, about)
    local all = {}
    for _, player in ipairs(players) do table.insert(all, player.name .. (about and " (" .. about(player) .. ")" or "")) end
    return Texts.List(unpack(all))
end

-- A text about the players who retire at the end of the season.
local function RetirementText()
    local old = {}
    for _, player in ipairs(Club.now.men) do
        if player.age + 1 >= Player.RetirementAge then table.insert(old, player) end
    end
    return #old > 0 and "\n" .. Texts.Get("Goodbye", Names(old)) or ""
end

local formLetters = { won = "FormWon", drawn = "FormDrawn", lost = "FormLost" }

local function RecentForm(row)
    local all = {}
    for i = math.max(1, #row.form - 2), #row.form do table.insert(all, Texts.Get(formLetters[row.form[i]])) end
    return #all == 0 and "–" or table.concat(all, " ")
end

-- Returns three players to show: in front the best one of the last match, or the top scorer if there was none yet; then the
-- captain, and the newest.
function Home:ChoosePlayers()
    local now, eleven = Club.now, LineUp.Players()
    table.sort(eleven, function(a, b)
        if a.goals ~= b.goals then return a.goals > b.goals end
        return Player.Strength(a) > Player.Strength(b) or Player.Strength(a) == Player.Strength(b) and a.id < b.id
    end)
    local best, players = Club.Player(self.best or 0) or eleven[1], {}
    local wanted = { best, Club.Player(now.eleven.captain), now.men[#now.men], unpack(eleven) }
    for _, player in ipairs(wanted) do
        if player ~= players[1] and player ~= players[2] and #players < 3 then table.insert(players, player) end
    end
    return unpack(players)
end

-- Offers other opponents to users who keep losing or winning. Those who decline are not asked again, unless they accept the
-- opposite offer one day.
local function OfferOtherLevel(offer)
    if not offer then return end
    Club.now.seen[offer.name] = "no"
    ClubStorage.Save()
    -- If the opponents would become stronger, no is the default.
    local Ask = offer.step > 0 and Dialog.Confirm or Dialog.Ask
    Ask(Texts.Get(offer.text), Texts.Get(offer.text .. "Ask"), function()
        MatchLevel.Accept(offer)
        ClubStorage.Save()
    end)
end

-- Offers to release players, so that academy players for whom there is no room can join. `offer`: the question that follows.
function Home:OfferAcademyPlayers(news, offer)
    local others = { unpack(news.spare, 1, #news.ready) }
    Dialog.Confirm(Texts.Get("BoysReady"), Texts.Get("BoysReadyHow", Names(news.ready, Player.Potential),
        Names(others, Player.Potential)), function()
        Club.PromoteBoys(news.ready, others)
        ClubStorage.Save()
        news.boys = news.ready
        self:ShowNextMatch(Season.Fixture())
        OfferOtherLevel(offer)
    end, "BoysReadyYes", "BoysReadyNo", function() OfferOtherLevel(offer) end)
end

-- The headline at the end of a season. A club that stays in its league sees its place instead.
local endings = { Champion = "Champions", Up = "Promoted", Down = "Relegated" }

function Home:Show(ui)
    self.fresh, self.ui = false, ui
    local now, fixture = Club.now, Season.Fixture()
    ui:Find(Image, "answer/bar").Color = Club.Colour()
    if fixture then self:ShowNextMatch(fixture) else self:ShowSeasonEnd() end
    ui:Find(Widget, "answer/play").Title = Texts.Get(fixture and "Play" or "NextSeason")
    ui:Find(Widget, "answer/play").Clicked = function() self:Play() end
    -- The button sounds like the referee calling the teams out.
    LuaHelper.GetSoundManager():SetClickSound(ui:Find(Widget, "answer/play"), fixture and "begin" or "click")
    ui:Find(Widget, "answer/lineup").Title = Texts.Get("LineUp")
    ui:Find(Widget, "answer/lineup").Clicked = function()
        if not Guide.TakesEnter() then Screen.Open("Squad", "LineUp") end
    end
    local cup = ui:Find(Widget, "answer/cup")
    cup.Visible, cup.Title = Season.IsCupOpen(), Texts.Get("CupWaitsPlay")
    cup.Clicked = function()
        if not Guide.TakesEnter() then Screen.Open("Cup", "Cup") end
    end
    ui:Find(Widget, "answer/play").Focused = true
    self:ShowFigures()
    self:ShowPlayers(Season.Ending())
    -- News is only shown after the introduction to the menus.
    if now.seen.Welcome and Connection.IsOnline() and LuaHelper.GetMatchSetting():ChampionShipDayFinishShowed() then
        LuaHelper.GetPanelManager():OpenUnreadNews(function()
            return Screen.Now() == self and not LuaHelper.GetPanelManager().IsCovered
        end)
    end
    Guide.Begin("Welcome", { ui:Find(Widget, "answer/play"), ui:Find(Widget, "answer/lineup") })
    -- Not at the end of a season, which is for celebrating. The question is asked at the beginning of the next one.
    if fixture then OfferOtherLevel(self.offer or MatchLevel.Offer()) end
    self.offer = nil
end

function Home:ShowHeadline(what, name, how, crest)
    self.ui:Find(Text, "answer/what").Value, self.ui:Find(Text, "answer/name").Value = what, name
    self.ui:Find(Text, "answer/how").Value, self.ui:Find(Image, "answer/crest").Source = how, Club.Crest(crest)
end

function Home:ShowNextMatch(fixture)
    local what = Texts.List(Texts.Get("League" .. Club.now.season.league), Texts.Get("MatchOf", fixture.round, Season.Matches),
        Texts.Get(fixture.home and "AtHome" or "Away"))
    local boys = Season.Played() == 0 and self.news and #self.news.boys > 0 and self.news.boys
    local how = boys and Texts.Get("HowFirst", Squads[fixture.other].form) .. "\n" .. Texts.Get("BoysUp", Names(boys))
        or Sentences(fixture)
    self:ShowHeadline(what, Club.DisplayName(fixture.other), how, fixture.other)
    self:ShowScoutReport(Tactics.ScoutReport(fixture.other))
end

-- Shows the scout's report about the opponents. Nil hides it.
function Home:ShowScoutReport(style, form)
    self.ui:Find(Widget, "scout").Visible = style ~= nil
    if style then self.ui:Find(Text, "scout/says").Value = style .. "\n" .. form end
end

function Home:ShowSeasonEnd()
    local season, place, name = Club.now.season, Season.Place(), endings[Season.Ending()]
    local how = place == 1 and "Champion" or place == 2 and "Second" or place > 6 and "Last" or "Rest"
    local feats = Club.SeasonHonours()
    -- An honour that is rarer than the title replaces it in the headline.
    if #feats > 1 then name = "Honour" .. feats[1] end
    local text = #feats > 1 and Texts.Get("HonourHow" .. feats[1]) or Texts.Get("End" .. season.league .. how)
    local goodbye = RetirementText()
    -- There is no room for a second honour above the names of those who retire.
    if #feats > 2 and goodbye == "" then text = Texts.Join(text, Texts.Get("HonourHow" .. feats[2])) end
    self:ShowHeadline(Texts.List(Texts.Get("League" .. season.league), Texts.Get("SeasonOver", season.no)),
        name and Texts.Get(name) or Texts.Ordinal(place), text .. goodbye, Club.now.slot)
    self:ShowScoutReport()
end

function Home:ShowFigures()
    local now, place, row = Club.now, Season.Place()
    local function Set(name, value) self.ui:Find(Text, "figures/" .. name).Value = value end
    -- Before the first match, the order of the table is random.
    Set("place", row.played > 0 and Texts.Ordinal(place) or "–")
    Set("league", Texts.Get("InLeague" .. now.season.league))
    Set("last", RecentForm(row))
    if Season.IsOver() then
        Set("form", row.points)
        return Set("fit", Texts.Get(row.points == 1 and "PointOne" or "PointMany"))
    end
    Set("form", now.eleven.form)
    local banned = {}
    for _, player in ipairs(now.men) do
        if player.out > 0 then table.insert(banned, player) end
    end
    Set("fit", #banned == 0 and Texts.Get("Formation") or #banned == 1 and Texts.Get("BannedOne", banned[1].name)
        or Texts.Get("BannedMany", Texts.Number(#banned)))
end

-- Shows three players. After a title or a promotion, the stands are filled; after a title, the captain holds the trophy.
function Home:ShowPlayers(ending)
    local title, captain = ending == "Champion", Club.Player(Club.now.eleven.captain)
    local isCelebrating = title or ending == "Up"
    local front, left, right = self:ChoosePlayers()
    if title and front ~= captain then front, left = captain, front end
    MenuStage.ShowCrowd(isCelebrating)
    PlayerModels.Show(self.ui:Find(Image, "men/left"), left, isCelebrating and "right_fist" or "crossed")
    PlayerModels.Show(self.ui:Find(Image, "men/right"), right, isCelebrating and "left_fist" or nil)
    PlayerModels.Show(self.ui:Find(Image, "men/front"), front, title and "trophy" or isCelebrating and "yes" or "ball")
end

function Home:Hide()
    for _, place in ipairs { "left", "right", "front" } do PlayerModels.Clear(Screen.Panel():Find(Image, "men/" .. place)) end
end

function Home:Play(sure)
    if self.fresh or Guide.TakesEnter() then return end
    -- The next season has a cup of its own, and the current one would be lost without a word.
    if Season.IsOver() and Season.IsCupOpen() and sure ~= true then
        return Dialog.Confirm(Texts.Get("CupWaits"), Texts.Get("CupWaitsHow"), function() self:Play(true) end,
            "NextSeason", "CupWaitsPlay", function() Screen.Open("Cup") end)
    end
    if Season.IsOver() then
        local offer = MatchLevel.Offer()
        self.news = Club.NextSeason()
        local ready = #self.news.ready > 0
        self.offer = not ready and offer or nil
        ClubStorage.Save()
        if self.news.season.league < self.news.season.from then Club.ReportEvent("OnRoleLevelUp") end
        MenuBar.Refresh()
        self:Show(Screen.Panel())
        if ready then self:OfferAcademyPlayers(self.news, offer) end
        -- A double click begins the season, but must not start its first match, too.
        self.fresh = true
        Screen.Panel():After(0.3, function() self.fresh = false end)
    else Screen.Open("League", "Play") end
end

return Home
