-- How the kinds of matches differ. Fields are values, or functions of the match's number. All but `define` are optional.
--   define        the row of `MatchDefine`: length, number of players, and other rules
--   opponent      the other club; the user's own reserves by default
--   strength      of the opponent, if it is not that of its club
--   isAway        true: the user's team is the away team
--   setup         the situation at the start, for `InitMatchBG`, and `rules` added to those of the row
--   level         how well the opponents play, if it is not the user's setting
--   isLesson      true: a lesson, the same for everybody: in one formation and without the effects of tactics
--   startsAtOnce  true: begins in the middle of play, or with a friend who waits, so no captains are presented
--   title         shown above the two clubs
--   screen        shown after the match, to start another one of the same kind; `Home` by default
local MatchKinds = {}

-- Opponents who are a little weaker than the user's team.
local function BeatableStrength() return math.floor(LineUp.Strength()) - 4 end

-- How well a club plays against the user.
local function Level(club) return MatchLevel.Get(LuaHelper.GetMatchSetting().AILevel, Season.Strength(club)) end

-- In the cup, teams grow from three players to eleven, and each round is harder than a league match.
local cupRounds = {
    { define = 3, harder = 0, title = "CupThree" }, { define = 4, harder = 8, title = "CupFive" },
    { define = 1, harder = 16, title = "CupFinal" },
}
local function CupRound() return cupRounds[math.min(#cupRounds, Club.now.cup.round)] end
-- Rules "Overtime" and "ShootOut": a level score leads into extra time, and then to penalties.
local knockoutRules = 512 + 1024

local kinds = {
    league = {
        -- The first three matches offer help for beginners.
        define = function() return Club.now.season.no == 1 and Season.Played() < 3 and 6 or 1 end,
        opponent = function() return Season.Fixture().other end,
        isAway = function() return not Season.Fixture().home end,
        level = function() return Level(Season.Fixture().other) end,
        title = function()
            local season = Club.now.season
            return Texts.List(Texts.Get("League" .. season.league), Texts.Get("MatchOf", Season.Fixture().round, Season.Matches))
        end,
    },
    cup = {
        define = function() return CupRound().define end,
        opponent = function() return Season.CupOpponent() end,
        level = function() return Level(Season.CupOpponent()) end,
        setup = function()
            local level = Level(Season.CupOpponent()) + CupRound().harder
            return { Difficult = level, TeamStrategy = true }
        end,
        rules = knockoutRules,
        title = function() return Texts.List(Texts.Get("TabCup"), Texts.Get(CupRound().title)) end,
        screen = function() return Season.IsCupOpen() and "Cup" or "Home" end,
    },
    -- A situation with tasks. The last one has players of its own.
    moment = {
        define = function(number) return number == #Stages and 9 or 7 end,
        opponent = function(number) return Moments.Opponent(number) end,
        setup = function(number) return Moments.Setup(number) end, startsAtOnce = true,
        title = function(number) return Texts.Get("Moment" .. number) end, screen = "Cup",
    },
    -- The user's first match, with the first lesson: easy enough for everybody who has followed it. The opponent is not the one
    -- who comes first in the league.
    first = {
        define = 5, opponent = function() return Club.now.season.order[Season.Matches] end, strength = BeatableStrength,
        isLesson = true, level = 60,
    },
    -- Training of one ability. Its number is the row of `MatchDefine`.
    drill = {
        define = function(number) return number end, opponent = function() return Club.now.season.order[1] end,
        strength = BeatableStrength, isLesson = true, startsAtOnce = true,
    },
    -- The match of an episode.
    story = {
        define = 1, opponent = function() return Club.now.season.order[1] end, strength = BeatableStrength,
        setup = function(number) return EpisodeMatches.Setup(number) end, startsAtOnce = true,
    },
    practice = { define = 2, screen = "Squad" },
    -- The user chooses between the first team and the reserves.
    friendly = { define = 8, screen = "Academy" },
    -- A match against a friend. The server chooses the row.
    friend = { define = 1, startsAtOnce = true, screen = "Online" },
}

-- A field of the current match. Nil outside of matches.
function MatchKinds.Get(field)
    local kind = kinds[CurrentMatch.kind]
    local value = kind and kind[field]
    if type(value) == "function" then return value(CurrentMatch.number) end
    return value
end

return MatchKinds
