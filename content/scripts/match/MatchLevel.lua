-- How well the opponents play in league and cup, and when the user is offered another level.
local MatchLevel = {}

-- The level follows the difference in strength, by at most `maxHarder` against stronger clubs and `maxEasier` against weaker
-- ones. In a club's first match, it is lower by `beginnerHelp`, and with every match played this help shrinks by `helpPerMatch`.
local maxHarder, maxEasier, beginnerHelp, helpPerMatch = 6, 12, 12, 3

-- In League 1, the level is higher by `leagueOneLevel`, and by `levelPerTitle` for every title of the user's club, up to
-- `maxTitles`.
local leagueOneLevel, levelPerTitle, maxTitles = 10, 5, 5

-- The level of a club with this strength. `level`: the user's setting for opponents of equal strength.
function MatchLevel.Get(level, strength)
    local difference, season = math.max(-maxEasier, math.min(maxHarder, strength - LineUp.Strength())), Club.now.season
    if season.league == 1 then level = level + leagueOneLevel + levelPerTitle * math.min(maxTitles, season.titles) end
    return level + math.floor(difference + 0.5) - math.max(0, beginnerHelp - helpPerMatch * Story.MatchesPlayed())
end

-- Offers of another level, for users who have lost the last two matches or won the last four. After accepting one, they get the
-- next one after `again` more matches.
local offers = {
    { name = "Gentler", text = "LostTwice", matches = 2, again = 2, step = -1, other = "Harder" },
    { name = "Harder", text = "WonFour", matches = 4, again = 2, step = 1, other = "Gentler" },
}
-- The highest level that is offered. The one above it has to be chosen in the settings.
local highestOffered = 3

local function IsDue(offer)
    local settings, answer, results = LuaHelper.GetMatchSetting(), Club.now.seen[offer.name], Club.now.season.results
    for i = #results - offer.matches + 1, #results do
        if not results[i] or (results[i][2] - results[i][1]) * offer.step >= 0 then return false end
    end
    local level = settings.MatchDifficulty + offer.step
    local mayAsk = answer ~= "no" and not (answer and Story.MatchesPlayed() < answer + offer.again)
    return level >= 0 and level <= highestOffered and mayAsk
end

-- The change of level that would suit the user now, or nil.
function MatchLevel.Offer()
    for _, offer in ipairs(offers) do
        if IsDue(offer) then return offer end
    end
end

function MatchLevel.Accept(offer)
    local settings, seen = LuaHelper.GetMatchSetting(), Club.now.seen
    settings:SetMatchDifficulty(settings.MatchDifficulty + offer.step)
    -- If the change was too much, the user may be offered the opposite one.
    seen[offer.name], seen[offer.other] = Story.MatchesPlayed(), nil
end

return MatchLevel
