-- The moments of the cup screen: late stages of matches that the user takes over, each with three tasks. For completed tasks,
-- coaches join the club and bring their moves.
local Moments = {}

-- The opponent in a moment, the same all through a season.
function Moments.Opponent(number)
    return Club.now.season.order[(number - 1) % 7 + 1]
end

-- Returns the situation at the start, with the earlier goals and their minutes, so that the scoreboard tells a story.
function Moments.Setup(number)
    local stage = Stages[number]
    -- With `BecomeHard`, opponents get stronger while the user leads by two goals.
    local setup = { StartTime = stage.start, InitScore = stage.score, TeamStrategy = true, BecomeHard = true,
        Task_1 = stage.tasks[1], Task_2 = stage.tasks[2], Task_3 = stage.tasks[3] }
    for rule, value in pairs(stage.rules) do setup[rule] = value end
    for side, name in ipairs { "PC", "NPC" } do
        local scorers, times, goals = {}, {}, stage.score[side]
        for i = 1, goals do scorers[i], times[i] = 12 - i, math.floor(stage.start[1] * (i - 0.4) / (goals + 0.3)) end
        setup[name .. "GoalScorer"], setup[name .. "GoalTime"] = scorers, times
    end
    return setup
end

-- Counts the tasks done after a match: do not lose; win; concede no more goals. The best attempt is kept. `tracked`: 1 for each
-- task that is done, if the match has tracked them itself.
function Moments.CountTasks(number, own, other, tracked)
    local key, done = tostring(number), 0
    local tasks = { own >= other, own > other, other <= Stages[number].score[2] }
    for i, task in ipairs(tracked or {}) do tasks[i] = task == 1 end
    for _, task in ipairs(tasks) do done = done + (task and 1 or 0) end
    local now, before = Club.now, Moments.TasksDone()
    now.tasks = now.tasks or {}
    local account = LuaHelper.GetGameSDKManager()
    if alive(account) then account:OnAwardButtonClick(key, tostring(done)) end
    if done > (now.moments[key] or 0) then now.moments[key], now.tasks[key] = done, tasks end
    if Moments.TasksDone() == 3 * #Stages and before < 3 * #Stages then Club.AddHonour(Club.Honours.AllTasks) end
    return done
end

-- Whether a task of a moment is done. Older saved clubs only know how many are.
function Moments.IsTaskDone(number, task)
    local now = Club.now
    local tasks = now.tasks and now.tasks[tostring(number)]
    if tasks then return tasks[task] end
    return task <= (now.moments[tostring(number)] or 0)
end

-- Number of tasks done in all moments.
function Moments.TasksDone()
    local sum = 0
    for _, done in pairs(Club.now.moments) do sum = sum + done end
    return sum
end

-- The next coach to join, and the number of tasks that it takes. Nil when all have joined.
function Moments.NextCoach()
    local coach, tasks
    for _, move in pairs(Moves) do
        if move.tasks > Moments.TasksDone() and (not tasks or move.tasks < tasks) then coach, tasks = move.coach, move.tasks end
    end
    return coach, tasks
end

-- The moves that can be chosen. Their coaches join one after another, and moves stay available once known.
function Moments.KnownMoves()
    local known = {}
    for move, about in pairs(Moves) do
        if about.tasks <= Moments.TasksDone() then table.insert(known, move) end
    end
    table.sort(known)
    return known
end

return Moments
