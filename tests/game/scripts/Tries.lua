-- Somebody who tries a moment again and again.
local Tries = {}

-- The tasks of the first moment, which begins at 0–0, that count as done after each of these results.
function Tries.After(...)
    Club.Found { slot = 9, name = "Testers", short = "TST", crest = 12, shirts = { 6, 3, 1 }, captain = 9, seed = 1 }
    Matches.number = 1
    local after = {}
    for _, result in ipairs { ... } do
        Matches.CountTasks(tonumber(result:sub(1, 1)), tonumber(result:sub(3, 3)))
        local done = {}
        for task = 1, 3 do table.insert(done, Matches.TaskDone(1, task) and task or "-") end
        table.insert(after, table.concat(done))
    end
    return table.concat(after, " ")
end

-- A league match that was lost: how many have learnt something, the sessions it brings, and whether it counts.
function Tries.Lost(left)
    Club.Found { slot = 9, name = "Testers", short = "TST", crest = 12, shirts = { 6, 3, 1 }, captain = 9, seed = 1 }
    local men = {}
    for _, id in ipairs(Club.now.eleven.men) do men[id] = {} end
    local news = Matches.Count("league", 0, 3, men, left)
    return #news.learnt > 0, Club.now.sessions, Season.Round()
end

return Tries
