-- A match against a friend. The server calls both machines to it, and both play the same match: whatever they make of it must
-- come from what the server has sent.
local Friendly = {}

-- The own side as a text for the server.
function Friendly.Own() return cjson.encode(LineUp.Own()) end

-- Friends meet as equals, however long each of them has led his club: so strong both elevens are on average, and nobody has
-- learnt more for good than the others.
local even = 75
-- So far above that a man may be in what his place does not ask for.
local beside = 10

local function Even(side)
    local sum = 0
    for _, man in ipairs(side.men) do sum = sum + Man.Strength(man) end
    local by = math.floor(even - sum / #side.men + 0.5)
    for _, man in ipairs(side.men) do
        Man.Bring(man, Man.Strength(man) + by)
        man.done = nil
        local asked, most = {}, Man.Strength(man) + beside
        for _, ability in ipairs(Man.Strong(man)) do asked[ability] = true end
        for i = 1, #man.a do
            if not asked[i] then man.a[i] = math.min(man.a[i], most) end
        end
    end
end

-- Both sides out of their texts, ready to play.
local function Read(first, second)
    local home, away = cjson.decode(first), cjson.decode(second)
    Even(home)
    Even(away)
    -- The guests change when nobody could tell the sides apart.
    if away.shirts[1] == home.shirts[1] then away.shirts[1], away.shirts[2] = away.shirts[2], away.shirts[1] end
    LineUp.Meet(home, away)
    return LineUp.Playing(home), LineUp.Playing(away)
end

-- The same for whoever makes a match of them himself.
function Friendly.Sides(first, second)
    local home, away = Read(first, second)
    return ClubLineUp.Team(home, 0), ClubLineUp.Team(away, 1), home, away
end

-- What the server said when it called, and how it ended for both.
local call, result

-- Whoever makes a match of two sides looks at both before: the two machines, and a server that plays it again.
function Friendly.AreSound(lineups)
    for i = 1, 2 do
        local read, side = pcall(cjson.decode, lineups[i])
        if not read or type(side) ~= "table" or not Squads[side.club] or not ClubLineUp.IsSound(side) then return false end
    end
    return true
end

-- He plays a match that is none of the server's: nothing that it says ends that one, or lies over it.
local function PlaysOwn() return LuaHelper.GetMatchSetting():IsGameing() and not MatchModule.IsOnline() end

-- "back": it runs already, and this machine catches up.
function Friendly.Called(answer)
    -- He had asked a friend, and then begun something else. One that runs already goes on without him.
    if PlaysOwn() then
        call = nil
        return answer.back or Network.Send(MessageId.Answer, { user = answer.rival.user, yes = false })
    end
    if not Friendly.AreSound(answer.lineups) then
        call = nil
        -- No two machines say the same here, so nobody kicks off.
        Network.Send(MessageId.Loading, { mark = 100, sum = "refused " .. answer.side })
        return Screen.Tell("OnlineLineUp")
    end
    call, result = answer, nil
    -- After a new start the club has not come yet.
    if not Club.now then Network.OnReRequestLoginMsg() end
    MatchModule.Kind = "friend"
    Matches.coming = { cjson.decode(answer.lineups[answer.side + 1]), cjson.decode(answer.lineups[2 - answer.side]) }
    -- What the last match was told must not stay.
    LuaHelper.GetMatchSetting():SetMatchDefine(0)
    LuaHelper.GetMatchSetting():SetMatchDefine(call.define)
    LuaHelper.GetMatchSetting():SetOnlineSync(true)
    -- Who comes back does not see the menus first.
    LuaHelper.SendMessageCommand(NotiConst.Login_Close)
    LuaHelper.GetMainManager():LoadSceneBattle(call.side, 100, call.auto, call.seed)
end

-- Both have loaded it.
function Friendly.KickOff()
    if not call or call.over or not MatchModule.IsOnline() then return end
    call.begun = true
    Matches.Ready()
end

-- The friend's line is gone, or there again. `wait`: so many seconds the kick-off waits for him.
function Friendly.Away(away, wait)
    if call then LuaHelper.GetMainManager():SetDelayMode(1 - call.side, away and 2 or 0, 0, wait) end
end

-- Both machines have the same side at home. Of `sides` the own one is the first, as in other matches.
function Friendly.Teams()
    local home, away = Read(call.lineups[1], call.lineups[2])
    LuaHelper.GetMatchDataManager():InitMatchTeamData(home, away)
    Matches.sides = call.side == 0 and { home, away } or { away, home }
end

function Friendly.Side() return call.side end

-- Why there is no match, in a sentence.
local reasons = {
    version = "OnlineVersion", late = "OnlineLate", gone = "OnlineGone", differs = "OnlineAlone", busy = "InviteNo",
    left = "OnlineLeft",
}

-- The goals of both sides as the server has them, the own ones first. Who gives up loses.
local function Goals(answer, side, own, other)
    if answer.kind == 1 then return answer.goals[side + 1], answer.goals[2 - side] end
    if answer.winner ~= side then return Matches.Conceded(own, other) end
    local lost, won = Matches.Conceded(other, own)
    return won, lost
end

-- Nobody has more friends on one server.
local mostRivals = 100

-- Makes room for another one: whom he has met least is forgotten. Else a server could tell of thousands, until no other one would
-- keep so large a club.
local function Forget(records)
    local count, least, fewest = 0, nil, math.huge
    for rival, record in pairs(records) do
        local matches = record[1] + record[2] + record[3]
        count = count + 1
        if matches < fewest then least, fewest = rival, matches end
    end
    if count >= mostRivals then records[least] = nil end
end

-- Wins, draws and defeats against a friend. A match counts once, even if the server tells of it again.
local function Count(answer, side, rival, seed)
    if Club.now.counted == seed then return false end
    local record = Club.now.friends[tostring(rival)]
    if not record then
        Forget(Club.now.friends)
        record = { 0, 0, 0 }
    end
    local place = answer.winner < 0 and 2 or answer.winner == side and 1 or 3
    record[place] = record[place] + 1
    Club.now.friends[tostring(rival)], Club.now.counted = record, seed
    Club.Save()
    return true
end

-- Matches that were played to their end without him, as the computer played for him; and one of which the server knows nothing.
local missed, forgotten = {}, nil

-- He is let in again. `match`: the one that still runs. A server that was started anew meanwhile has none.
function Friendly.Back(match)
    if call and not match and not result and not call.over then forgotten, call = call.seed, nil end
end

-- He hears of them as soon as his club is there, and no match that he plays.
function Friendly.TellMissed()
    if not Club.now or LuaHelper.GetMatchSetting():IsGameing() then return end
    local ended = {}
    for _, answer in ipairs(missed) do
        if answer.seed == forgotten then forgotten = nil end
        if not answer.counts then table.insert(ended, Words.Of("MatchOpen", answer.rival.name))
        elseif Count(answer, answer.side, answer.rival.user, answer.seed) then
            table.insert(ended, Words.Of("MatchMissed", answer.rival.name, Goals(answer, answer.side, 0, 0)))
        end
    end
    if #ended > 0 then Screen.Letter(Words.Of("WhileAway"), ended) end
    if forgotten then Screen.Tell("OnlineForgotten") end
    missed, forgotten = {}, nil
end

-- The server has it in its books, or says why it has not.
function Friendly.Booked(answer)
    if answer.rival then
        if #missed < mostRivals then table.insert(missed, answer) end
        return Friendly.TellMissed()
    end
    if not call then return end
    result = answer
    local busy = PlaysOwn()
    -- It has ended while he was on his way back into it: nobody kicks off any more.
    if answer.kind ~= 0 and not call.begun then
        answer.rival, answer.side, answer.seed = call.rival, call.side, call.seed
        table.insert(missed, answer)
        return busy or Matches.Leave("Online")
    end
    if answer.why ~= "" and not busy then Screen.Tell(reasons[answer.why] or "OnlineGone") end
    -- It never began.
    if answer.kind == 0 then return busy or Matches.Leave("Online") end
    if answer.counts and Club.now then Count(answer, call.side, call.rival.user, call.seed) end
end

-- What the server has in its books counts, whatever the board says.
function Friendly.Given(own, other)
    call.over = true
    if not result or result.kind == 0 then return end
    local goals, others = Goals(result, call.side, own.goals, other.goals)
    -- Nobody has scored what the tables say.
    if goals ~= own.goals or others ~= other.goals then own.scorers, other.scorers = "", "" end
    own.goals, other.goals = goals, others
end

return Friendly
