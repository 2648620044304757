-- Moves that a side practises, by their rows of TeamTacticRoutineGroup: whose they are, the roles that should play in them, the
-- skill that makes them perfect, and how many tasks of the Moments have to be done before their coach comes.
return {
    [1001] = { coach = 1, roles = { 8, 9, 12, 5 }, skill = 1002, tasks = 0 },
    [1002] = { coach = 2, roles = { 10, 11, 3, 4 }, skill = 1001, tasks = 12 },
    [1003] = { coach = 3, roles = { 13, 12, 11, 10 }, skill = 1003, tasks = 24 },
}
