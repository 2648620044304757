-- A match against a friend. The server calls both machines to it, and both play the same match: whatever they make of it must
-- come from what the server has sent.
local Friendly = {}

-- The own side as a text for the server.
function Friendly.Own() return cjson.encode(LineUp.Own()) end
function Friendly.Team(text, side) return ClubLineUp.Team(cjson.decode(text), side) end

-- What the server said when it called, and how it ended for both.
local call, result

-- "back": it runs already, and this machine catches up.
function Friendly.Called(answer)
    call, result = answer, nil
    -- After a new start the club has not come yet.
    if not Club.now then Network.OnReRequestLoginMsg() end
    MatchModule.Kind = "friend"
    LuaHelper.GetMainManager():LoadSceneBattle(call.side, 100, call.auto, call.seed)
end

function Friendly.Teams()
    MatchModule.Kind = "friend"
    ClubLineUp.Meet(Friendly.Team(call.lineups[1], 0), Friendly.Team(call.lineups[2], 1), call.define)
    return cjson.decode(call.lineups[2 - call.side])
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

-- Who gives up loses, whatever the board says.
function Friendly.Given(own, other)
    local won = result and result.winner == call.side
    if won and own.goals <= other.goals then own.goals, other.goals = 3, 0
    elseif not won and own.goals >= other.goals then own.goals, other.goals = 0, 3 end
end

return Friendly
