-- Careers whose matches are actually played. All careers advance together: their next matches are prepared one after another, and
-- then played in parallel.
local Played = {}

local clubs = {}

function Played.Found(count)
    for i = 1, count do
        local slot = 8 + (i - 1) % 8 + 1
        local leader = Captains[slot][i % 3 + 1].no
        Club.Create {
            slot = slot, name = "Testers", short = "TST", crest = 12, shirts = { 6, 3, 1 }, captain = leader, seed = i,
        }
        clubs[i] = { now = Club.now, difficulty = 0, course = {}, won = 0, cups = 0 }
    end
end

-- Creates the teams of a club's next match. Returns its row of "MatchDefine", the level, the kind, and what may explain the
-- result: the difference in strength and in the number of counters to the other team's tactics.
function Played.Next(i)
    local club, settings = clubs[i], LuaHelper.GetMatchSetting()
    Club.now = club.now
    settings:SetMatchDifficulty(club.difficulty)
    local kind = Season.IsCupOpen() and "cup" or "league"
    local other = kind == "cup" and Season.CupOpponent() or Season.Fixture().other
    -- Every second user follows the scout's advice.
    Manager.Prepare(other, i % 2 == 0)
    CurrentMatch.kind = kind
    CurrentMatch.CreateTeams()
    local ours, theirs = LineUp.Strength(), Season.Strength(other)
    return MatchKinds.Get("define"), MatchLevel.Get(settings.AILevel, theirs), kind, ours - theirs,
        #CurrentMatch.teams[1].answers - #CurrentMatch.teams[2].answers
end

-- Returns the home team, the away team, and which of them is the user's.
function Played.Teams()
    local data = LuaHelper.GetMatchDataManager()
    return data:GetTeamData(0), data:GetTeamData(1), data:GetMySideID()
end

-- Applies the result of a match. Returns a summary at the end of a season, otherwise nil.
function Played.Ended(i, own, other, players, penalties)
    local club, settings = clubs[i], LuaHelper.GetMatchSetting()
    Club.now = club.now
    settings:SetMatchDifficulty(club.difficulty)
    Careers.career = i
    local kind = Season.IsCupOpen() and "cup" or "league"
    local news = MatchResult.Apply(kind, own, other, players, false, penalties)
    if kind == "league" and news.won then club.won = club.won + 1 end
    Manager.Train(4)
    Manager.Scouted()
    local offer = kind == "league" and MatchLevel.Offer()
    if offer then MatchLevel.Accept(offer) end
    club.difficulty = settings.MatchDifficulty
    Careers.Check()
    if not Season.IsOver() or Season.IsCupOpen() then return nil end
    local season, place, row = Club.now.season, Season.Place()
    local line = string.format("season %d  league %d  %d. with %2d points, %d won  line-up %.1f, league %d  cup %s  level %d",
        season.no, season.league, place, row.points, club.won, LineUp.Strength(), Season.MeanStrength(),
        Season.IsCupWon() and "won" or "round " .. Club.now.cup.round, settings.AILevel)
    club.won = 0
    Club.NextSeason()
    Careers.Check()
    return line
end

return Played
