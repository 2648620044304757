-- What kind of match is played now. The game's own code asks.
local MatchModule = {}

-- "league", "cup", "moment", "first", "drill", "story", "practice" or "friend"; nothing outside of matches.
MatchModule.Kind = nil

local function Is(...)
    for _, kind in ipairs { ... } do
        if MatchModule.Kind == kind then return true end
    end
    return false
end

function MatchModule.IsFirstMatch() return Is("first") end
function MatchModule.IsChampionShip() return Is("league") end
function MatchModule.IsChallenge() return Is("cup") end
function MatchModule.IsQualify() return Is("moment") end
function MatchModule.IfHaveMatchTask() return Is("moment", "story") end
function MatchModule.IsTraining() return Is("drill") end
function MatchModule.IsRolePlay() return Is("story") end
function MatchModule.IsShowFinishOnRolePlayEnd() return Is("story") end
function MatchModule.IsPractice() return Is("practice") end
function MatchModule.IsOnline() return Is("friend") end
function MatchModule.IsFriendMatch() return Is("friend") end
function MatchModule.IfSendGoalEventToServer() return Is("friend") end
function MatchModule.IsGamble() return false end
function MatchModule.IsSkipShowFinish() return false end

-- What the panel over the pitch writes above the two clubs; nothing for a match without a name.
function MatchModule.GetMatchName()
    local now = Club.now
    if Is("league") then
        return Words.List(Words.Of("League" .. now.season.league), Words.Of("MatchOf", Season.Fixture().round, Season.Matches))
    end
    if Is("cup") then return Words.List(Words.Of("TabCup"), Words.Of(({ "CupThree", "CupFive", "CupFinal" })[now.cup.round])) end
    if Is("moment") then return Words.Of("Moment" .. Matches.number) end
end

-- "Coach Orla's move", by the key of its name.
function MatchModule.GetMoveCoach(name)
    for move, about in pairs(Moves) do
        if name == "Move" .. move then return Words.Of("CoachMove", Words.Of("Trainer" .. about.coach)) end
    end
end

-- Back in the menus: the next match is another one.
function MatchModule.InitMatch() MatchModule.Kind = nil end
-- A match has ended at this minute. Where the story wants to know how it went on, the others play the rest.
function MatchModule.SimGameDataEx(minute, skipType)
    if skipType == 1 and Matches.sides then Matches.PlayRest(minute) end
end

return MatchModule
