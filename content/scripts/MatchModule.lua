-- Answers questions of the C# code about the kind of the current match. The match itself is in CurrentMatch.lua.
local MatchModule = {}

local function Is(...)
    for _, kind in ipairs { ... } do
        if CurrentMatch.kind == kind then return true end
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
function MatchModule.IsPractice() return Is("practice", "friendly") end
function MatchModule.IsOnline() return Is("friend") end
function MatchModule.IsFriendMatch() return Is("friend") end
function MatchModule.IfSendGoalEventToServer() return Is("friend") end
function MatchModule.IsGamble() return false end
function MatchModule.IsSkipShowFinish() return false end

-- Returns the title that the HUD shows above the two clubs, or nil for a match without a name.
function MatchModule.GetMatchName() return MatchKinds.Get("title") end

-- Returns the coach of a move by the key of the move's name, for example "Coach Orla's move".
function MatchModule.GetMoveCoach(name)
    for move, about in pairs(Moves) do
        if name == "Move" .. move then return Texts.Get("CoachMove", Texts.Get("Trainer" .. about.coach)) end
    end
end

-- Clears the kind of the match. Called when the user is back in the menus.
function MatchModule.InitMatch() CurrentMatch.kind = nil end
-- Simulates the rest of a match that has ended at this minute, if the story needs the final score.
function MatchModule.SimGameDataEx(minute, skipType)
    if skipType == 1 and CurrentMatch.teams then MatchResult.SimulateRest(minute) end
end

return MatchModule
