-- A match against a friend. The server starts it on both machines, and both compute the same match: everything that affects it
-- must come from the server's message.
local FriendMatch = {}

-- The user's team, as JSON for the server.
function FriendMatch.OwnLineUp() return cjson.encode(MatchTeams.CreateOwn()) end

-- Average strength to which both elevens are brought, so that a longer career is no advantage. For the same reason, abilities
-- learnt for good do not count.
local evenStrength = 75
-- Maximum by which an ability that a player's position does not require may exceed his strength.
local maxExcess = 10

local function Equalise(side)
    local change = math.floor(evenStrength - Player.MeanStrength(side.men) + 0.5)
    for _, player in ipairs(side.men) do
        Player.SetStrength(player, Player.Strength(player) + change)
        player.done = nil
        local required, limit = {}, Player.Strength(player) + maxExcess
        for _, ability in ipairs(Player.KeyAbilities(player)) do required[ability] = true end
        for i = 1, #player.a do
            if not required[i] then player.a[i] = math.min(player.a[i], limit) end
        end
    end
end

-- Parses both teams and prepares them for the match.
local function ReadTeams(first, second)
    local home, away = cjson.decode(first), cjson.decode(second)
    Equalise(home)
    Equalise(away)
    -- The away team changes its shirts if both would look the same.
    if away.shirts[1] == home.shirts[1] then away.shirts[1], away.shirts[2] = away.shirts[2], away.shirts[1] end
    Tactics.Compare(home, away)
    return MatchTeams.AdaptToRoles(home), MatchTeams.AdaptToRoles(away)
end

-- Creates both teams for a server that replays the match. Also returns the tables from which they were created.
function FriendMatch.CreateTeams(first, second)
    local home, away = ReadTeams(first, second)
    return ClubLineUp.Team(home, 0), ClubLineUp.Team(away, 1), home, away
end

-- `current`: the server's message that started the current match. `result`: the server's message with its result.
local current, result

-- Whether both line-ups are valid. Checked wherever a match is created from them: on both machines, and on a server that replays
-- it.
function FriendMatch.AreValid(lineups)
    for i = 1, 2 do
        local read, side = pcall(cjson.decode, lineups[i])
        if not read or type(side) ~= "table" or not Squads[side.club] or not LineUpCheck.IsValid(side) then return false end
    end
    return true
end

-- Whether the user is playing another match, which messages about this one must neither end nor cover.
local function IsInOtherMatch() return LuaHelper.GetMatchSetting():IsGameing() and not MatchModule.IsOnline() end

-- Starts the match. `back`: it is already running, and this machine catches up.
function FriendMatch.Start(answer)
    -- Since the invitation, the user has started another match, so decline. If the friends' match is already running, it goes on
    -- without the user.
    if IsInOtherMatch() then
        current = nil
        return answer.back or Network.Send(MessageId.Answer, { user = answer.rival.user, yes = false })
    end
    if not FriendMatch.AreValid(answer.lineups) then
        current = nil
        -- This checksum always differs from the other machine's, so the server does not start the match.
        Network.Send(MessageId.Loading, { mark = 100, sum = "refused " .. answer.side })
        return Dialog.ShowTip("OnlineLineUp")
    end
    current, result = answer, nil
    -- After a restart, the club has not been loaded yet.
    if not Club.now then ClubStorage.Load() end
    CurrentMatch.Prepare("friend", nil, answer.define):SetOnlineSync(true)
    CurrentMatch.preview = { cjson.decode(answer.lineups[1]), cjson.decode(answer.lineups[2]) }
    -- A user who reconnects does not see the menus first.
    LuaHelper.SendMessageCommand(NotiConst.Login_Close)
    LuaHelper.GetMainManager():LoadSceneBattle(current.side, 100, current.auto, current.seed)
end

-- Begins the match when both machines have loaded it.
function FriendMatch.KickOff()
    if not current or current.over or not MatchModule.IsOnline() then return end
    current.begun = true
    CurrentMatch.EnterPitch()
end

-- Tells the match that the friend has disconnected, or is back. `wait`: seconds for which the kick-off waits.
function FriendMatch.SetFriendAway(away, wait)
    if current then LuaHelper.GetMainManager():SetDelayMode(1 - current.side, away and 2 or 0, 0, wait) end
end

-- Creates both teams. The home team is the same on both machines. In `CurrentMatch.teams`, the user's own team comes first, as in
-- other matches.
function FriendMatch.InitTeams()
    local home, away = ReadTeams(current.lineups[1], current.lineups[2])
    LuaHelper.GetMatchDataManager():InitMatchTeamData(home, away)
    CurrentMatch.teams = current.side == 0 and { home, away } or { away, home }
end

-- Why there is no match, as keys of texts.
local reasons = {
    version = "OnlineVersion", late = "OnlineLate", gone = "OnlineGone", differs = "OnlineAlone", busy = "InviteBusy",
    left = "OnlineLeft",
}

-- The final score according to the server, the user's own goals first. The team that gives up loses.
local function FinalScore(answer, side, own, other)
    if answer.kind == 1 then return answer.goals[side + 1], answer.goals[2 - side] end
    if answer.winner ~= side then return MatchResult.GetForfeitScore(own, other) end
    local lost, won = MatchResult.GetForfeitScore(other, own)
    return won, lost
end

-- The maximum number of friends on one server.
local maxRivals = 100

-- Makes room for another friend by removing the one with the fewest matches. Otherwise a server could invent thousands of them,
-- until no other server accepts such a large club.
local function RemoveLeastPlayed(records)
    local count, rarest, fewest = 0, nil, math.huge
    for rival, record in pairs(records) do
        local matches = record[1] + record[2] + record[3]
        count = count + 1
        if matches < fewest then rarest, fewest = rival, matches end
    end
    if count >= maxRivals then records[rarest] = nil end
end

-- Counts wins, draws and defeats against a friend. A match counts once, even if the server reports it again.
local function CountResult(answer, side, rival, seed)
    if Club.now.counted == seed then return false end
    local record = Club.now.friends[tostring(rival)]
    if not record then
        RemoveLeastPlayed(Club.now.friends)
        record = { 0, 0, 0 }
    end
    local outcome = answer.winner < 0 and 2 or answer.winner == side and 1 or 3
    record[outcome] = record[outcome] + 1
    Club.now.friends[tostring(rival)], Club.now.counted = record, seed
    ClubStorage.Save()
    return true
end

-- `missed`: matches that ended while the user was away and the computer played instead. `lostSeed`: seed of a match that the
-- server has lost.
local missed, lostSeed = {}, nil

-- Drops the current match if the server no longer knows it, because it was restarted. Called when the user has signed in again.
-- `match`: the match that is still running.
function FriendMatch.HandleSignIn(match)
    if current and not match and not result and not current.over then lostSeed, current = current.seed, nil end
end

-- Tells the user about missed matches, once the club is loaded and no match is running.
function FriendMatch.ReportMissedMatches()
    if not Club.now or LuaHelper.GetMatchSetting():IsGameing() then return end
    local lines = {}
    for _, answer in ipairs(missed) do
        if answer.seed == lostSeed then lostSeed = nil end
        if not answer.counts then table.insert(lines, Texts.Get("MatchOpen", answer.rival.name))
        elseif CountResult(answer, answer.side, answer.rival.user, answer.seed) then
            table.insert(lines, Texts.Get("MatchMissed", answer.rival.name, FinalScore(answer, answer.side, 0, 0)))
        end
    end
    if lostSeed then table.insert(lines, Texts.Get("OnlineForgotten")) end
    if #lines > 0 then Dialog.ShowMessage(Texts.Get("WhileAway"), lines) end
    missed, lostSeed = {}, nil
end

-- Handles the server's record of a match, or its reason for not recording it.
function FriendMatch.HandleResult(answer)
    if answer.rival then
        if #missed < maxRivals then table.insert(missed, answer) end
        return FriendMatch.ReportMissedMatches()
    end
    if not current then return end
    result = answer
    local isBusy = IsInOtherMatch()
    -- The match ended before the user was back in it, so there is no kick-off any more. It is reported like other missed matches.
    if answer.kind ~= 0 and not current.begun then
        answer.rival, answer.side, answer.seed = current.rival, current.side, current.seed
        table.insert(missed, answer)
        return isBusy or CurrentMatch.Leave("Online")
    end
    if answer.why ~= "" and not isBusy then Dialog.ShowTip(reasons[answer.why] or "OnlineGone") end
    -- The match never began.
    if answer.kind == 0 then return isBusy or CurrentMatch.Leave("Online") end
    if answer.counts and Club.now then CountResult(answer, current.side, current.rival.user, current.seed) end
end

-- Corrects the result to the server's record, whatever the scoreboard says.
function FriendMatch.ApplyResult(own, other)
    current.over = true
    if not result or result.kind == 0 then return end
    MatchResult.CorrectScore(own, other, FinalScore(result, current.side, own.goals, other.goals))
end

return FriendMatch
