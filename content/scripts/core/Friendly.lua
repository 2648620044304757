-- A match against a friend. The server calls both machines to it, and both play the same match: whatever they make of it must
-- come from what the server has sent.
local Friendly = {}

-- The own side as a text for the server.
function Friendly.Own() return cjson.encode(LineUp.Own()) end

-- Both sides out of their texts, ready to play; then the same as tables.
function Friendly.Sides(first, second)
    local home, away = cjson.decode(first), cjson.decode(second)
    -- The guests change when nobody could tell the sides apart.
    if away.shirts[1] == home.shirts[1] then away.shirts[1], away.shirts[2] = away.shirts[2], away.shirts[1] end
    return ClubLineUp.Team(home, 0), ClubLineUp.Team(away, 1), home, away
end

-- What the server said when it called, and how it ended for both.
local call, result

-- Both machines look at both sides before they make a match of them.
local function Sound(lineups)
    for i = 1, 2 do
        local read, side = pcall(cjson.decode, lineups[i])
        if not read or type(side) ~= "table" or not Squads[side.club] or not ClubLineUp.IsSound(side) then return false end
    end
    return true
end

-- "back": it runs already, and this machine catches up.
function Friendly.Called(answer)
    if not Sound(answer.lineups) then
        call = nil
        -- No two machines say the same here, so nobody kicks off.
        Network.Send(404, { mark = 100, sum = "refused " .. answer.side })
        return Screen.Tell("OnlineLineUp")
    end
    call, result = answer, nil
    -- After a new start the club has not come yet.
    if not Club.now then Network.OnReRequestLoginMsg() end
    MatchModule.Kind = "friend"
    -- What the last match was told must not stay.
    LuaHelper.GetMatchSetting():SetMatchDefine(0)
    -- Who comes back does not see the menus first.
    LuaHelper.SendMessageCommand(NotiConst.Login_Close)
    LuaHelper.GetMainManager():LoadSceneBattle(call.side, 100, call.auto, call.seed)
end

function Friendly.Teams()
    MatchModule.Kind = "friend"
    local first, second, home, away = Friendly.Sides(call.lineups[1], call.lineups[2])
    ClubLineUp.Meet(first, second, call.define)
    return call.side == 0 and away or home
end

function Friendly.Side() return call.side end

-- Why there is no match, in a sentence.
local reasons = { version = "OnlineVersion", late = "OnlineLate", gone = "OnlineGone", differs = "OnlineAlone" }

-- The server has it in its books, or says why it has not.
function Friendly.Booked(answer)
    if not call then return end
    result = answer
    if answer.why ~= "" then Screen.Tell(reasons[answer.why] or "OnlineGone") end
    -- It never began.
    if answer.kind == 0 then return Matches.Leave("Online") end
    if not answer.counts or not Club.now then return end
    local rival = tostring(call.rival.user)
    local record = Club.now.friends[rival] or { 0, 0, 0 }
    local place = answer.winner < 0 and 2 or answer.winner == call.side and 1 or 3
    record[place] = record[place] + 1
    Club.now.friends[rival] = record
    Club.Save()
end

-- What the server has in its books counts, whatever the board says. Who gives up loses.
function Friendly.Given(own, other)
    if not result or result.kind == 0 then return end
    if result.kind == 1 then
        own.goals, other.goals = result.goals[call.side + 1], result.goals[2 - call.side]
        return
    end
    local loser, winner = own, other
    if result.winner == call.side then loser, winner = other, own end
    loser.goals, winner.goals = Matches.Conceded(loser.goals, winner.goals)
end

return Friendly
