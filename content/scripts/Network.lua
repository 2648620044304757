-- The connection to the server: signing in, the club, and friends. Each message consists of an ID and a JSON text. Without a
-- server, the game uses the copy of the club on this computer.
local Network = {}

local localHost, reconnectFlag, connectFlag = AppConst.TestIP, "OnReconnect", "OnSendConnect"

-- `stage`: "login" while the ticket is requested, "game" after that, and nil before. `isReconnecting`: the connection was lost
-- and is being restored, while the user stays on the current screen.
local stage, account, isOffline, isSigningIn, isReconnecting
-- `hasEntered`: the user is past the login panel. `hasServerList`: the open login panel has the list of servers.
local hasEntered, hasServerList
-- The user has signed in elsewhere, and may have played there.
local isElsewhere
-- `attempt`: the start time of the attempt to connect, and its number of failures. Nil once it has succeeded, or the user has
-- been told why not. `waitFlag`: the flag of the waiting overlay shown meanwhile.
local attempt, waitFlag
local callbacks = {}
-- Number of friend requests that await an answer.
local requestCount = 0
-- Invitations to a match shown since the user last accepted one, and the time of the newest.
local invitationCount, lastInvitation = 0, 0
-- Friends whose invitation is still open.
local openInvitations = {}
-- Protection against endless invitations: after this many, all others are declined for this many seconds.
local maxInvitations, invitationPause = 3, 600

-- Seconds to wait after each failure to connect. Once the attempt has lasted `retryTime` seconds, a failure is final.
local retryDelays, retryTime = { 0.5, 1, 2 }, 4

local function Main() return LuaHelper.GetMainManager() end
local function Net() return LuaHelper.GetNetManager() end

function Network.Start() end
function Network.Unload()
    stage, account, callbacks, requestCount, invitationCount = nil, nil, {}, 0, 0
    isOffline, isSigningIn, isReconnecting, hasEntered, hasServerList, isElsewhere = nil, nil, nil, nil, nil, nil
    attempt, waitFlag = nil, nil
    -- Otherwise the user would be signed in again at once.
    Network.listed, AppConst.UserId, Club.now = nil, "", nil
end

function Network.Send(id, content)
    local buffer = ByteBuffer()
    buffer:WriteShort(id)
    buffer:WriteString(next(content) and cjson.encode(content) or "{}")
    Net():SendMessage(buffer)
end

-- Sends a request, and passes the response to `answer`. Does nothing without a server. `holds`: the user can't do anything else
-- until then, so a slow connection shows him a waiting overlay.
function Network.Ask(id, content, answer, holds)
    if not Network.IsOnline() then return end
    callbacks[id] = answer
    if holds then LuaHelper.GetPanelManager():ShowWait(id, 0) end
    Network.Send(id, content)
end

function Network.IsOnline() return stage == "game" and not isOffline and not attempt end
function Network.Code() return account and account.code end
-- Whether friend requests await an answer.
function Network.IsAsked() return requestCount > 0 end
-- Whether the user is signed in on the server from another window.
function Network.IsElsewhere() return isElsewhere end
-- Whether the user plays on the server of this computer.
function Network.IsHere() return Main().IP == localHost end

-- Signing in

-- Reports that the club has been founded, entered or promoted: "OnCreateRole", "OnEnterGame" or "OnRoleLevelUp".
function Network.Report(what)
    local manager = LuaHelper.GetGameSDKManager()
    if not alive(manager) then return end
    manager[what](manager, {
        userID = account and account.user or "", nickname = Club.now.name, level = Club.now.season.no,
    })
end

-- The state of other people's servers, by host: nil is unknown, 1 online, 3 offline.
local serverStates = {}

-- This computer, then the other servers on which the user has played, the last one first.
local function Servers()
    local tag = AppConst.LoginServerIP == localHost and 2 or 1
    local list = { { id = "1", name = Texts.Get("ThisComputer"), state = 1, tag = tag } }
    for id = 2, 4 do
        local host = AppConst.ServerOf(id)
        if host ~= localHost then
            table.insert(list, { id = tostring(id), name = host, state = serverStates[host] or 0, tag = id == 2 and 2 or 1 })
        end
    end
    return list
end

-- The file with a summary of the user's club on each server, by host.
local clubsFile = "servers"

local function Clubs()
    local isReadable, clubs = pcall(function() return cjson.decode(table.concat(TeamdataFileMgr.ReadFromFile(clubsFile))) end)
    return isReadable and type(clubs) == "table" and clubs or {}
end

local function KeepClub(club)
    -- Tools that show a single screen have no server.
    if not alive(Main()) then return end
    local clubs, _, row = Clubs(), Season.Place()
    clubs[Main().IP] = { userName = club.name, userLevel = row.points, userIcon = club.crest }
    pcall(TeamdataFileMgr.WriteOnFile, clubsFile, { cjson.encode(clubs) })
end

-- The servers of the list on which the user has a club, with its summary.
local function ServersWithClub(servers)
    local clubs, own = Clubs(), {}
    for _, server in ipairs(servers) do
        local club = clubs[AppConst.ServerOf(tonumber(server.id))]
        if type(club) == "table" then
            club.serverID = server.id
            table.insert(own, club)
        end
    end
    return own
end

local function ChosenHost() return AppConst.ServerOf(Main().ServerID) end

-- Restarts the waiting overlay, so that each step has the full time before a timeout.
local function ShowWait(flag)
    if waitFlag then LuaHelper.GetPanelManager():CloseWait(waitFlag) end
    waitFlag = flag
    if waitFlag then LuaHelper.GetPanelManager():ShowWait(waitFlag) end
end

local function EndAttempt()
    ShowWait(nil)
    attempt = nil
end

local function TryToConnect()
    stage, account, isSigningIn = "login", nil, false
    ShowWait(waitFlag)
    Net():SendConnectLoginServer(Main().IP, Main().port)
end

local function Connect(isReconnect, flag)
    Net().Logout = false
    isOffline, isReconnecting, attempt = false, isReconnect and hasEntered, { failed = 0, since = Main():GetClientTimeStampms() }
    if not isReconnecting then
        hasEntered = false
        Main().IP = ChosenHost()
        -- For a friend's computer, the overlay offers a choice if it takes too long.
        flag = Main().IP == localHost and reconnectFlag or connectFlag
    end
    ShowWait(flag)
    TryToConnect()
end

-- At the end of start-up, the login panel asks for the servers; when the user continues, it asks for a connection.
function Network.OnSendConnectLogin()
    if AppConst.NeedLoadServerList and not Network.listed then return Network.OnCSServerInfo() end
    -- Pressing Enter again must not start a new connection, which would discard the response.
    if not attempt or isReconnecting or Main().IP ~= ChosenHost() then Connect(false) end
end

function Network.OnCSServerInfo()
    Network.listed, hasServerList = true, true
    local servers = Servers()
    LuaHelper.SendMessageCommand(NotiConst.Login_Show_Login_Info, {
        userServerInfo = ServersWithClub(servers), serverAreaInfo = { { areaName = Texts.Get("Servers"), serverInfo = servers } },
    })
end

function Network.Login(_, _, secret, version)
    -- The connection may still be to the server that has refused the user.
    if Main().IP ~= ChosenHost() then return Connect(false) end
    -- Pressing Enter again must not send a second request, either.
    if isSigningIn then return end
    isSigningIn = true
    Network.Send(MessageId.SignIn, {
        secret = secret, version = version, content = Util.md5file(GameManager.Files .. "/files.txt"),
    })
end

-- An account is created when it first signs in.
function Network.Register(name, password)
    LuaHelper.SendMessageCommand(NotiConst.Register_Call_Back, { name, password })
end

local function Enter()
    EndAttempt()
    serverStates[Main().IP] = 1
    hasEntered, hasServerList, isElsewhere = true, false, false
    Main():ConnectGameServerSuccess(true)
end

-- Plays with the club on this computer. Friends are not available.
function Network.Alone()
    isOffline, stage = true, "game"
    Main():LoginSuccess(true, "", "")
    Enter()
end

-- The club has been played elsewhere in the meantime.
local function UseNewerClub(club)
    Club.BackUp(Club.now)
    Club.now = club
    Screen.Tell("ClubNewer")
    Screen.Renew()
end

-- The user has returned to this window, and may have played in another one.
function Network.LookForNewer()
    if not Club.now or not Screen.Now() or not Screen.Now().tab or LuaHelper.GetMatchSetting():IsGameing() then return end
    local copy = Club.Load()
    if copy and copy.rev > Club.now.rev then UseNewerClub(copy) end
end

-- The connection is restored. What has been saved meanwhile is sent to the server.
local function FinishReconnecting()
    EndAttempt()
    isReconnecting, stage = false, "game"
    if not isOffline then
        Main():ReconnectGameServerSuccess(true)
        Net():ResetConnCount()
    end
    if Screen.Now() == Online then Online:Ask() end
    if isOffline or not Club.now then return end
    if not isElsewhere then return Club.Send() end
    isElsewhere = false
    Network.Ask(MessageId.LoadClub, {}, function(answer)
        if answer.club and answer.club.rev >= Club.now.rev then UseNewerClub(answer.club) else Club.Send() end
    end)
end

-- The server of this computer does not accept this window, but the club is also saved beside the settings.
local function PlayOffline()
    if not isReconnecting then return Network.Alone() end
    isOffline = true
    FinishReconnecting()
end

-- Tells the user why the server has refused him, and lets him choose another one.
local function ShowRefusal(title, why)
    EndAttempt()
    -- No panel may open on top of a match.
    if LuaHelper.GetMatchSetting():IsGameing() then return Screen.Tell(why) end
    if not hasEntered and not hasServerList then Network.OnCSServerInfo() end
    LuaHelper.SendMessageCommand(NotiConst.Login_Show_Tips, { Texts.Get(title), Texts.Get(why) })
end

-- A friend's computer is off, or there is no network. Offers this computer instead, which is always available with the same club,
-- and stays selected.
local function ShowUnreachable()
    EndAttempt()
    local hasNetwork = Util.NetAvailable
    serverStates[Main().IP] = hasNetwork and 3 or nil
    LuaHelper.GetGameSDKManager():OnRecordServerState(hasNetwork and "3" or "0")
    if not hasEntered then Network.OnCSServerInfo() end
    local key = hasNetwork and "FriendsOff" or "NoNetwork"
    LuaHelper.GetPanelManager().UIManager:OpenWindow(Texts.Get(key, Main().IP), Texts.Get(key .. "How"),
        Texts.Get("PlayHere"), function()
            LuaHelper.GetMatchSetting():SetDefaultServerID("1")
            Network.OnCSServerInfo()
            Connect(false)
        end, Texts.Get("Later"), nil)
end

-- The connection can't be restored. A match against the computer goes on, with further attempts in the background. In the menus,
-- the user may sign in elsewhere or play on without friends.
local function GiveUpReconnecting(changed)
    EndAttempt()
    local isInMatch = LuaHelper.GetMatchSetting():IsGameing()
    -- The user is asked when he signs in again, not in the middle of play.
    if isInMatch and changed then
        isOffline = true
        return Screen.Tell("ServerChanged")
    end
    LuaHelper.SendMessageCommand(isInMatch and NotiConst.ReConnectMessage or NotiConst.ReLoginMessage)
    if changed then Screen.Tell("ServerChanged") end
end

-- The connection could not be established, or was lost before the user was signed in.
local function OnConnectionLost()
    local current = attempt
    -- The server also disconnects after it has refused him.
    if not current then return end
    current.failed = current.failed + 1
    -- If the server's key has changed, only the user can know whether that was to be expected.
    local changed = Net():ServerHasChanged()
    local delay = retryDelays[current.failed]
    if delay and not changed and Main():GetClientTimeStampms() < current.since + 1000 * retryTime then
        Net():After(delay, function()
            if attempt == current then TryToConnect() end
        end)
    elseif Main().IP == localHost then PlayOffline()
    elseif isReconnecting then GiveUpReconnecting(changed)
    elseif changed then
        EndAttempt()
        if not hasEntered and not hasServerList then Network.OnCSServerInfo() end
        Net():AskAboutServer(function() Connect(false) end)
    else ShowUnreachable() end
end

-- Does not reconnect by itself: two windows would disconnect each other for ever.
local function OnSignedInElsewhere()
    Net().Logout, isOffline, isElsewhere = true, true, true
    Screen.Tell("PlaysElsewhere")
    if Screen.Now() == Online then Online:Ask() end
end

local function OnTicket(answer)
    if answer.error == "elsewhere" then return OnSignedInElsewhere() end
    -- Ignore a ticket that comes too late: it would take the user out of the current match.
    if stage ~= "login" or not isSigningIn then return end
    ShowWait(waitFlag)
    if answer.error then
        -- Another copy of the game runs the server on this computer, or its disk is full. This one then plays without a server.
        if Main().IP == localHost then return PlayOffline() end
        stage, isReconnecting = nil, false
        Main():CheckHotFix()
        return ShowRefusal("Tips", answer.error == "version" and "WrongVersion" or "SignInFailed")
    end
    account = answer
    Main():LoginSuccess(true, "", "")
    stage = "game"
    Net():SendConnectTo(Net().Host, answer.port)
end

local function OnEntered(answer)
    if stage ~= "game" or not attempt then return end
    account.user = answer.user
    AppConst.UserId = tostring(answer.user)
    Net():SendPing()
    Main():StarHeartBeat()
    FriendMatch.HandleSignIn(answer.match)
    Network.Send(MessageId.Friends, {})
    if isReconnecting then return FinishReconnecting() end
    Enter()
end

-- The club

-- Loads the club. Called again until `SetWaitLoginMsg` ends the wait. Of the copies on this computer and on the server, the one
-- saved more often (`rev`) is the newer one.
function Network.OnReRequestLoginMsg()
    local copy, damaged = Club.now, false
    if not copy then copy, damaged = Club.Load() end
    local function Use(club)
        if copy and (not club or copy.rev > club.rev) then club = copy end
        if copy and club.rev > copy.rev then Club.BackUp(copy) end
        Club.now = club
        if club then
            KeepClub(club)
            Main():UpdateLogUserInfo({ userName = club.name, userLevel = club.season.no })
            Network.Report("OnEnterGame")
        end
        -- Explains why a user who had a club is about to choose a new one.
        if damaged and not club then Screen.Letter(Texts.Get("ClubLost"), { Texts.Get("ClubLostWhy") }) end
        FriendMatch.TellMissed()
        Main():SetWaitLoginMsg(false)
        if club and Network.IsOnline() and club == copy then Club.Send() end
    end
    if not Network.IsOnline() then return Use(nil) end
    Network.Ask(MessageId.LoadClub, {}, function(answer) Use(answer.club) end)
end

function Network.SaveClub(club)
    KeepClub(club)
    if not Network.IsOnline() then return end
    Network.Ask(MessageId.SaveClub, { rev = club.rev, club = ServerMessage.SealClub(club) }, function(answer)
        if answer.club and answer.club.rev > Club.now.rev then UseNewerClub(answer.club) end
    end)
end

function Network.OnCSGetTeamData()
    Main():DispatchTeamData({}, false)
end

-- Incoming messages

local handlers = {
    [MessageId.Ticket] = OnTicket, [MessageId.Entered] = OnEntered,
    [MessageId.Time] = function(answer) Main():SyncTimeFunc(answer.s, answer.c, answer.zone) end,
    [MessageId.Friends] = function(answer)
        local previousCount, screen = requestCount, Screen.Now()
        requestCount = #(answer.asks or {})
        if screen == Online then Online:Draw(answer) end
        -- Updates the dot on the tab of friends.
        if requestCount ~= previousCount and screen and screen.tab then Screen.Refresh() end
    end,
    [MessageId.Invite] = function(answer) Network.OnInvited(answer) end,
    [MessageId.Answer] = function(answer)
        if not answer.yes then Screen.Tell("InviteNo") end
    end,
    [MessageId.Match] = function(answer) FriendMatch.Start(answer) end,
    [MessageId.KickOff] = function() FriendMatch.KickOff() end,
    [MessageId.Rival] = function(answer) FriendMatch.SetRivalAway(answer.state ~= 0, answer.wait) end,
    [MessageId.Result] = function(answer) FriendMatch.HandleResult(answer) end,
}

function Network.OnSocket(id, buffer)
    if id == NetworkManager.Connected or id == NetworkManager.ConnectedAgain then
        ShowWait(waitFlag)
        if stage == "login" then
            if isReconnecting then Network.Login(nil, nil, LuaHelper.GetGameSDKManager():GetToken(), AppConst.GetVersion())
            else LuaHelper.SendMessageCommand(NotiConst.Login, 0) end
        elseif account then
            Network.Send(MessageId.Enter, { ticket = account.ticket, host = Net().Host })
            Net():BeginEncrypt(account.key)
        end
        return
    elseif id == NetworkManager.Failed or id == NetworkManager.Ended then return OnConnectionLost()
    end
    local callback = callbacks[id]
    local handler = callback or handlers[id]
    -- Some messages are not for scripts, or contain no text. The ID has been read already.
    local answer = handler and ServerMessage.Parse(id, buffer:ReadString())
    if not answer then return end
    callbacks[id] = nil
    if callback then LuaHelper.GetPanelManager():CloseWait(id) end
    handler(answer)
end

function Network.OnCSSyncTime()
    if Network.IsOnline() then Network.Send(MessageId.Time, { c = string.format("%.0f", Main():GetClientTimeStampms()) }) end
end

function Network.OnCSLogout()
    Net():Disconnect()
    LuaHelper.GetGameSDKManager():OnServerLogOutCallBack()
end

-- The user waits for the connection.
function Network.OnReconnectBlock() Connect(true, reconnectFlag) end

-- The connection to the game server was lost. Restores it in the background.
function Network.OnReconnectBG() Connect(true) end

-- Friends

-- Both the user who invites and the one who accepts send their line-up.
local function WithLineUp(content)
    content.lineup, content.auto = FriendMatch.OwnLineUp(), LuaHelper.GetMatchSetting().AutoMode
    return content
end

function Network.Invite(friend)
    -- The user wants to play now, so new invitations are shown again, perhaps to a second match.
    invitationCount = 0
    Network.Send(MessageId.Invite, WithLineUp { user = friend.user })
    Screen.Tell("Invited", friend.name)
end

function Network.OnInvited(from)
    local function No() Network.Send(MessageId.Answer, { user = from.user, yes = false }) end
    -- No dialog is open, so earlier invitations have been closed by other dialogs.
    if not LuaHelper.GetPanelManager().IsCovered then openInvitations = {} end
    -- If a friend repeats an invitation, no second dialog opens.
    local sender = from.user .. " " .. from.name
    if openInvitations[sender] then return end
    -- The absolute value, because the clock may have been set back since.
    if math.abs(os.time() - lastInvitation) > invitationPause then invitationCount = 0 end
    if invitationCount == maxInvitations then return No() end
    LuaHelper.GetSoundManager():PlaySoundEffect("Audio/UI/invited")
    -- During a match, the key for a pass could accept by accident and abandon that match. So the user is only told who has
    -- invited him.
    if LuaHelper.GetMatchSetting():IsGameing() then
        Screen.Tell("InvitedBy", from.name)
        return No()
    end
    invitationCount, lastInvitation, openInvitations[sender] = invitationCount + 1, os.time(), true
    local isLast = invitationCount == maxInvitations
    Screen.Ask(Texts.Get("InvitedBy", from.name), Texts.Get("InvitedPlay"), function()
        invitationCount, openInvitations[sender] = 0, nil
        Network.Send(MessageId.Answer, WithLineUp { user = from.user, yes = true })
    end, function()
        openInvitations[sender] = nil
        No()
        if isLast then Screen.Tell("InvitesRest") end
    end)
end

-- Matches

-- At 100 everything is loaded, and the match begins. Against a friend, the server first waits for both.
function Network.CSMatchLoading(_, mark, _, _, sends)
    MatchLoading.mark = mark
    if mark == 100 and not sends then Matches.Ready() end
end

function Network.MatchEventNotify() end
function Network.MatchGoalNotify() end
function Network.MatchPauseRequest() end
function Network.SwitchTeamPlayerRequest() end
function Network.OnCSGameResult(given, reason, home, away) MatchResult.Finish(given, reason, home, away) end

return Network
