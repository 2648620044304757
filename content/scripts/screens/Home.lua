-- The first screen: the next match, or the end of the season.
local Home = { tab = "Home", view = "Home" }

-- Another reward that is only one match away, or else the three points of every win.
local function NextReward()
    local cup, coming = Club.now.cup, Season.Round() + 1
    if not cup.out and cup.round <= 3 and coming == 2 * cup.round then return Words.Of("NearCup" .. cup.round) end
    if Story.After[Club.now.story.next] == Story.Played() + 1 then return Words.Of("NearEvening") end
    return Words.Of("WinPoints")
end

-- Two sentences: how the opponents are doing, and what a win would bring.
local function Sentences(fixture)
    local id, place, own = fixture.other, Season.Place()
    local other, row = Season.Place(fixture.other)
    local how
    if row.played == 0 then how = Words.Of("HowFirst", Squads[id].form)
    elseif row.won == row.played and row.played > 1 then how = Words.Of("HowAll", Squads[id].form, Words.Number(row.played))
    elseif row.lost == row.played and row.played > 1 then how = Words.Of("HowNone", Squads[id].form)
    elseif row.form[#row.form] == "won" then how = Words.Of("HowWon", Squads[id].form)
    else how = Words.Of("HowPlace", Squads[id].form, Words.Place(other)) end

    local ownPlace, theirPlace = Season.After(1, 0)
    local gain, decides = nil, Season.Decides()
    if decides then gain = Words.Of("Last" .. decides)
    elseif ownPlace == 1 and (place > 1 or own.played == 0) then gain = Words.Of("WinTop", Club.now.name)
    elseif own.played == 0 then gain = Words.Of("WinPoints")
    elseif ownPlace < theirPlace and place > other then gain = Words.Of("WinAbove", Club.now.name)
    elseif ownPlace <= 2 and place > 2 and Club.now.season.league == 2 then gain = Words.Of("WinRise", Club.now.name)
    elseif ownPlace < place then gain = Words.Of("WinPlace", Words.Place(ownPlace))
    else gain = ownPlace == 1 and Words.Of("WinStay", Club.now.name) or NextReward() end
    return how .. "\n" .. gain
end

-- `about`: returns the text in brackets after a name.
local function Names(men, about)
    local all = {}
    for _, man in ipairs(men) do table.insert(all, man.name .. (about and " (" .. about(man) .. ")" or "")) end
    return Words.List(unpack(all))
end

-- The players who retire at the end of the season.
local function RetirementText()
    local old = {}
    for _, man in ipairs(Club.now.men) do
        if man.age + 1 >= Man.Stops then table.insert(old, man) end
    end
    return #old > 0 and "\n" .. Words.Of("Goodbye", Names(old)) or ""
end

local formLetters = { won = "FormWon", drawn = "FormDrawn", lost = "FormLost" }

local function RecentForm(row)
    local all = {}
    for i = math.max(1, #row.form - 2), #row.form do table.insert(all, Words.Of(formLetters[row.form[i]])) end
    return #all == 0 and "–" or table.concat(all, " ")
end

-- Three players: in front the best one of the last match, or the top scorer if there was none yet; then the captain, and the
-- newest.
function Home:Men()
    local now, eleven = Club.now, LineUp.Men()
    table.sort(eleven, function(a, b)
        if a.goals ~= b.goals then return a.goals > b.goals end
        return Man.Strength(a) > Man.Strength(b) or Man.Strength(a) == Man.Strength(b) and a.id < b.id
    end)
    local best, men = Club.Man(self.best or 0) or eleven[1], {}
    local wanted = { best, Club.Man(now.eleven.captain), now.men[#now.men], unpack(eleven) }
    for _, man in ipairs(wanted) do
        if man ~= men[1] and man ~= men[2] and #men < 3 then table.insert(men, man) end
    end
    return unpack(men)
end

-- Offers other opponents to users who keep losing or winning. Those who decline are not asked again, unless they accept the
-- opposite offer one day.
local function OfferOtherLevel(offer)
    if not offer then return end
    Club.now.seen[offer.name] = "no"
    Club.Save()
    -- If the opponents would become stronger, no is the default.
    local Ask = offer.step > 0 and Screen.AskTwice or Screen.Ask
    Ask(Words.Of(offer.text), Words.Of(offer.text .. "Ask"), function()
        Matches.Accept(offer)
        Club.Save()
    end)
end

-- Academy players for whom there is no room could join if others left. `offer`: the question that follows.
function Home:OfferBoys(news, offer)
    local others = { unpack(news.spare, 1, #news.ready) }
    Screen.AskTwice(Words.Of("BoysReady"), Words.Of("BoysReadyHow", Names(news.ready, Man.Reach),
        Names(others, Man.Reach)), function()
        Club.BringUp(news.ready, others)
        Club.Save()
        news.boys = news.ready
        self:Coming(Season.Fixture())
        OfferOtherLevel(offer)
    end, "BoysReadyYes", "BoysReadyNo", function() OfferOtherLevel(offer) end)
end

-- The headline at the end of a season. A club that stays in its league sees its place instead.
local endings = { Champion = "Champions", Up = "Promoted", Down = "Relegated" }

function Home:Show(ui)
    self.fresh, self.ui = false, ui
    local now, fixture = Club.now, Season.Fixture()
    ui:Find(Image, "answer/bar").Color = Club.Colour()
    if fixture then self:Coming(fixture) else self:Ended() end
    ui:Find(Widget, "answer/play").Title = Words.Of(fixture and "Play" or "NextSeason")
    ui:Find(Widget, "answer/play").Clicked = function() self:Play() end
    -- The button sounds like the referee calling the teams out.
    LuaHelper.GetSoundManager():SetClickSound(ui:Find(Widget, "answer/play"), fixture and "begin" or "click")
    ui:Find(Widget, "answer/lineup").Title = Words.Of("LineUp")
    ui:Find(Widget, "answer/lineup").Clicked = function()
        if not Guide.GoesOn() then Screen.Open("Squad", "LineUp") end
    end
    local cup = ui:Find(Widget, "answer/cup")
    cup.Visible, cup.Title = Matches.CupOpen(), Words.Of("CupWaitsPlay")
    cup.Clicked = function()
        if not Guide.GoesOn() then Screen.Open("Cup", "Cup") end
    end
    ui:Find(Widget, "answer/play").Focused = true
    self:Figures()
    self:Line(Season.Ending())
    -- News is only shown after the introduction to the menus.
    if now.seen.Welcome and Network.IsOnline() and LuaHelper.GetMatchSetting():ChampionShipDayFinishShowed() then
        LuaHelper.GetPanelManager():OpenUnreadNews(function()
            return Screen.Now() == self and not LuaHelper.GetPanelManager().IsCovered
        end)
    end
    Guide.Begin("Welcome", { ui:Find(Widget, "answer/play"), ui:Find(Widget, "answer/lineup") })
    -- The end of a season is for celebrating. The question is asked on the way into the next one.
    if fixture then OfferOtherLevel(self.offer or Matches.Offer()) end
    self.offer = nil
end

function Home:Answer(what, name, how, crest)
    self.ui:Find(Text, "answer/what").Value, self.ui:Find(Text, "answer/name").Value = what, name
    self.ui:Find(Text, "answer/how").Value, self.ui:Find(Image, "answer/crest").Source = how, Club.Crest(crest)
end

function Home:Coming(fixture)
    local what = Words.List(Words.Of("League" .. Club.now.season.league), Words.Of("MatchOf", fixture.round, Season.Matches),
        Words.Of(fixture.home and "AtHome" or "Away"))
    local boys = Season.Round() == 0 and self.news and #self.news.boys > 0 and self.news.boys
    local how = boys and Words.Of("HowFirst", Squads[fixture.other].form) .. "\n" .. Words.Of("BoysUp", Names(boys))
        or Sentences(fixture)
    self:Answer(what, Club.Town(fixture.other), how, fixture.other)
    self:Scout(LineUp.Report(fixture.other))
end

-- The scout's report about the opponents. Nil hides it.
function Home:Scout(style, form)
    self.ui:Find(Widget, "scout").Visible = style ~= nil
    if style then self.ui:Find(Text, "scout/says").Value = style .. "\n" .. form end
end

function Home:Ended()
    local season, place, name = Club.now.season, Season.Place(), endings[Season.Ending()]
    local how = place == 1 and "Champion" or place == 2 and "Second" or place > 6 and "Last" or "Rest"
    local feats = Club.Feats()
    -- Something rarer than the title was achieved.
    if #feats > 1 then name = "Honour" .. feats[1] end
    local text = #feats > 1 and Words.Of("HonourHow" .. feats[1]) or Words.Of("End" .. season.league .. how)
    if #feats > 2 then text = Words.Then(text, Words.Of("HonourHow" .. feats[2])) end
    self:Answer(Words.List(Words.Of("League" .. season.league), Words.Of("SeasonOver", season.no)),
        name and Words.Of(name) or Words.Place(place), text .. RetirementText(), Club.now.slot)
    self:Scout()
end

function Home:Figures()
    local now, place, row = Club.now, Season.Place()
    local function Set(name, value) self.ui:Find(Text, "figures/" .. name).Value = value end
    -- Before the first match, the order of the table is random.
    Set("place", row.played > 0 and Words.Place(place) or "–")
    Set("league", Words.Of("InLeague" .. now.season.league))
    Set("last", RecentForm(row))
    if Season.Over() then
        Set("form", row.points)
        return Set("fit", Words.Of(row.points == 1 and "PointOne" or "PointMany"))
    end
    Set("form", now.eleven.form)
    local banned = {}
    for _, man in ipairs(now.men) do
        if man.out > 0 then table.insert(banned, man) end
    end
    Set("fit", #banned == 0 and Words.Of("AllFit")
        or Words.Of("Banned", #banned == 1 and banned[1].name or Words.Number(#banned)))
end

-- Shows three players. After a title or a promotion, the stands are filled; after a title, the captain holds the trophy.
function Home:Line(ending)
    local title, captain = ending == "Champion", Club.Man(Club.now.eleven.captain)
    local isCelebrating = title or ending == "Up"
    local front, left, right = self:Men()
    if title and front ~= captain then front, left = captain, front end
    MenuStage.Fill(isCelebrating)
    Stage.Show(self.ui:Find(Image, "men/left"), left, isCelebrating and "right_fist" or "crossed")
    Stage.Show(self.ui:Find(Image, "men/right"), right, isCelebrating and "left_fist" or nil)
    Stage.Show(self.ui:Find(Image, "men/front"), front, title and "trophy" or isCelebrating and "yes" or "ball")
end

function Home:Hide()
    for _, place in ipairs { "left", "right", "front" } do Stage.Clear(Screen.Panel():Find(Image, "men/" .. place)) end
end

function Home:Play(sure)
    if self.fresh or Guide.GoesOn() then return end
    -- The next season has a cup of its own, and the current one would be lost without a word.
    if Season.Over() and Matches.CupOpen() and sure ~= true then
        return Screen.AskTwice(Words.Of("CupWaits"), Words.Of("CupWaitsHow"), function() self:Play(true) end,
            "NextSeason", "CupWaitsPlay", function() Screen.Open("Cup") end)
    end
    if Season.Over() then
        local offer = Matches.Offer()
        self.news = Club.NextSeason()
        local ready = #self.news.ready > 0
        self.offer = not ready and offer or nil
        Club.Save()
        if self.news.season.league < self.news.season.from then Network.Report("OnRoleLevelUp") end
        Screen.Refresh()
        self:Show(Screen.Panel())
        if ready then self:OfferBoys(self.news, offer) end
        -- A double click begins the season, but must not start its first match, too.
        self.fresh = true
        Screen.Panel():After(0.3, function() self.fresh = false end)
    else Screen.Open("League", "Play") end
end

return Home
