-- The matches that belong to episodes of the story.
local EpisodeMatches = {}

-- The situation at the start, by episode. 2: 60 minutes played and a goal behind; ends when the boy scores. 3: 70 minutes played
-- and level; played to the end.
local setups = {
    [2] = {
        StartTime = { 60, 0, 1, 0 }, InitScore = { 0, 1 }, NPCGoalScorer = { 10 }, NPCGoalTime = { 23 }, Task_1 = 13,
        FinishCondition = 3, FinishParameter = { 1, 0 }, BackCondition = 1, BackParameter = { 88, 3, 1, 1 },
        SkipCondition = 2, SkipParameter = { 75 }, ReduceDifficulty = true, BecomeEasy = true, TeamStrategy = true,
    },
    [3] = {
        StartTime = { 70, 0, 1, 0 }, InitScore = { 1, 1 },
        PCGoalScorer = { 10 }, PCGoalTime = { 31 }, NPCGoalScorer = { 11 }, NPCGoalTime = { 52 },
        Task_1 = 2, Task_2 = 13, Task_3 = 4, GoldTaskIcon = 1, UseFunctionSkipMatch = true, SkipType = 1,
        ReduceDifficulty = true, TeamStrategy = true,
    },
}

-- Returns the situation at the start. If the boy is not in the eleven, somebody else has to score.
function EpisodeMatches.Setup(number)
    local setup = {}
    for key, value in pairs(setups[number]) do setup[key] = value end
    if LineUp.SlotOf(Club.StoryPlayer) then return setup end
    if number == 3 then setup.Task_2 = 1
    else
        setup.Task_1, setup.FinishCondition, setup.FinishParameter, setup.BackParameter = 1, 1, { 1, -1 }, { 88, 3, 1, 0 }
    end
    return setup
end

return EpisodeMatches
