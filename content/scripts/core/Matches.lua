-- The kinds of matches, and what their results change.
local Matches = {}

-- Yellow cards that cost the next league match.
local yellows = 3

-- What a match leaves behind. `men`: by id goals, yellow and red cards of those who played.
function Matches.Count(kind, own, other, men)
    local now = Club.now
    local draw = Draw.New(now.season.seed, Season.Round(), now.cup.round, 5)
    local news = { won = own > other, learnt = {}, banned = {} }
    if kind ~= "league" and kind ~= "cup" then return news end
    for _, man in ipairs(now.men) do
        local did = men[man.id]
        if kind == "league" and man.out > 0 and not did then man.out = man.out - 1 end
        if did then
            man.played, man.goals = man.played + 1, man.goals + (did.goals or 0)
            man.cards = man.cards + (did.yellow or 0)
            if (did.red or 0) > 0 or man.cards >= yellows then
                man.cards, man.out = man.cards >= yellows and 0 or man.cards, 1
                table.insert(news.banned, man.id)
            end
            local ability = Man.Learn(man, draw)
            if ability then table.insert(news.learnt, { id = man.id, ability = ability }) end
        end
    end
    now.sessions = math.min(Club.Sessions, now.sessions + 1)
    if kind == "league" then
        table.insert(now.season.results, { own, other })
        if news.won then news.scouted = Club.Scout(draw) end
    elseif news.won then
        now.cup.round = now.cup.round + 1
        if now.cup.round > 3 then Club.Honour(201) end
    else now.cup.out = true end
    LineUp.Mend(true)
    return news
end

-- The cup's rounds open after the second, fourth and sixth league match.
function Matches.CupOpen()
    local cup = Club.now.cup
    return not cup.out and cup.round <= 3 and Season.Round() >= 2 * cup.round
end

-- Tasks of the Moments that are done.
function Matches.Tasks()
    local sum = 0
    for _, done in pairs(Club.now.moments) do sum = sum + done end
    return sum
end

-- The moves that may be chosen: their coaches come one after another, and what is known stays.
function Matches.Moves()
    local known = {}
    for move, about in pairs(Moves) do
        if about.tasks <= Matches.Tasks() then table.insert(known, move) end
    end
    table.sort(known)
    return known
end

-- How many of the four roles that a move wants are in the eleven.
function Matches.Fit(move)
    local count, taken = 0, {}
    for _, role in ipairs(Moves[move].roles) do
        for _, man in ipairs(LineUp.Men()) do
            if not taken[man] and Man.Fits(man, role) > 90 then
                count, taken[man] = count + 1, true
                break
            end
        end
    end
    return count
end

return Matches
