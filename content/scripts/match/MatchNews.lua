-- The texts below the score after a match.
local MatchNews = {}

local function Headline(kind, news)
    if kind == "league" then
        local place, ending = Season.Place(), Season.Ending()
        if ending == "Champion" then return Texts.Get("Honour" .. Club.SeasonHonours()[1]) end
        if ending == "Up" or ending == "Down" then return Texts.Get("Ends" .. ending) end
        return place == 1 and Texts.Get("TopOf", Texts.Get("League" .. Club.now.season.league))
            or Texts.Get("PlaceIn", Texts.Ordinal(place), Texts.Get("League" .. Club.now.season.league))
    end
    if kind == "cup" then
        local best = Club.SeasonHonours()[1]
        if news.won and best == Club.Honours.Double then return Texts.Get("Honour" .. best) end
        return Texts.Get(not news.won and "CupOut" or Season.IsCupWon() and "CupWon" or "CupThrough")
    end
    if kind == "moment" then return Texts.Get("TasksOfThree", news.tasks) end
    return Texts.Get((news.given or news.lead < 0) and "AnotherTime" or "JustPlayed")
end

-- Other news, beginning with what matters for the next match.
local function Details(kind, news)
    if kind == "first" then return Texts.Get("WasFriendly") end
    -- New players come first, because the button below leads to them.
    if news.scouted then return Texts.Get(kind == "cup" and "TalentFound" or "ScoutFound") end
    local feats = Club.SeasonHonours()
    -- Other achievements of the champions.
    if #feats > 1 and (kind == "league" or news.won) then return Texts.Get("HonourHow" .. feats[1]) end
    if #news.banned > 0 then
        local names = {}
        for i, id in ipairs(news.banned) do names[i] = Club.Player(id).name end
        return Texts.Get("NowBanned", Texts.List(unpack(names)))
    end
    if news.left then return Texts.Get("LeftEarly") end
    if news.debut then return Texts.Get("Debut", Club.Player(news.debut).name) end
    local count = #news.learnt
    local function Name(i) return Club.Player(news.learnt[i].id).name end
    if count == 0 then return "" end
    if count == 1 then return Texts.Get("HasLearnt", Name(1)) end
    if count == 3 then return Texts.Get("ThreeHaveLearnt", Name(1), Name(2), Name(3)) end
    return Texts.Get(count == 2 and "TwoHaveLearnt" or "HaveLearnt", Name(1), Name(2), count - 2)
end

-- The texts below the score. `lead`: the margin in goals, or else in penalties. `trophy`: the match has decided a title or the
-- cup. `up`: the club is promoted.
function MatchNews.Get(kind, news)
    local title = kind == "league" and Season.Ending() == "Champion"
    local cup = kind == "cup" and news.won and Season.IsCupWon()
    return { lead = news.lead, title = Headline(kind, news), what = Details(kind, news), trophy = title or cup,
        up = kind == "league" and Season.Ending() == "Up" }
end

return MatchNews
