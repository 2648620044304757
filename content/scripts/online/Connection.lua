-- The connection to the server: signs in, and restores a connection that was lost. Without a server, the user plays with the copy
-- of the club on this computer.
local Connection = {}

Connection.LocalHost = AppConst.TestIP
-- Flags of the waiting overlay. With `connectFlag`, the overlay offers a choice if connecting takes too long.
local reconnectFlag, connectFlag = "OnReconnect", "OnSendConnect"
-- Seconds to wait after each failure to connect. Once the attempt has lasted `retryTime` seconds, a failure is final.
local retryDelays, retryTime = { 0.5, 1, 2 }, 4

-- The current attempt to connect. Nil once it has succeeded, or the user has been told why not.
--   step            "connect", then "signIn" while the ticket is requested, then "enter" with the ticket
--   isReconnecting  the connection was lost and is being restored, while the user stays on the current screen
--   since, failed   start time, and number of failures
--   waitFlag        flag of the waiting overlay shown meanwhile
local attempt
-- The server's response to signing in, with the ticket and the user's `code` for friends.
local account
-- `hasEntered`: the user is past the login panel, perhaps without a server. `isElsewhere`: the user has signed in elsewhere, and
-- may have played there.
local isOnline, hasEntered, isElsewhere = false, false, false

local function Main() return LuaHelper.GetMainManager() end
local function Net() return LuaHelper.GetNetManager() end
local function ChosenHost() return AppConst.ServerOf(Main().ServerID) end
local function IsInMatch() return LuaHelper.GetMatchSetting():IsGameing() end

function Connection.Reset()
    attempt, account, isOnline, hasEntered, isElsewhere = nil, nil, false, false, false
    -- Otherwise the user would be signed in again at once.
    ServerList.isKnown, ServerList.isShown, AppConst.UserId = false, false, ""
end

function Connection.IsOnline() return isOnline end
-- Whether the user is signed in on the server from another window.
function Connection.IsElsewhere() return isElsewhere end
-- Whether the user plays on the server of this computer.
function Connection.IsLocal() return Main().IP == Connection.LocalHost end
function Connection.Code() return account and account.code end
function Connection.User() return account and account.user end

local function EndAttempt()
    if attempt and attempt.waitFlag then LuaHelper.GetPanelManager():CloseWait(attempt.waitFlag) end
    attempt = nil
end

-- Goes on to the next step. Restarts the waiting overlay, so that each step has the full time before a timeout.
local function Proceed(step)
    attempt.step = step
    if not attempt.waitFlag then return end
    LuaHelper.GetPanelManager():CloseWait(attempt.waitFlag)
    LuaHelper.GetPanelManager():ShowWait(attempt.waitFlag)
end

local function TryToConnect()
    account = nil
    Proceed("connect")
    Net():SendConnectLoginServer(Main().IP, Main().port)
end

local function Begin(isReconnecting, waitFlag)
    EndAttempt()
    Net().Logout, isOnline = false, false
    if not isReconnecting then
        hasEntered = false
        Main().IP = ChosenHost()
        waitFlag = Connection.IsLocal() and reconnectFlag or connectFlag
    end
    attempt = { isReconnecting = isReconnecting, since = Main():GetClientTimeStampms(), failed = 0, waitFlag = waitFlag }
    TryToConnect()
end

-- Connects to the chosen server. Pressing Enter again does not start a new connection, which would discard the response.
function Connection.Open()
    if not attempt or attempt.isReconnecting or Main().IP ~= ChosenHost() then Begin(false) end
end

-- Restores a lost connection. `waits`: the user can't do anything else meanwhile.
function Connection.Restore(waits) Begin(hasEntered, waits and reconnectFlag or nil) end

-- Requests a ticket. An account is created when it first signs in.
function Connection.SignIn(secret, version)
    -- Connects again, as the current connection may still be to a server that has refused the user.
    if not attempt or Main().IP ~= ChosenHost() then return Begin(false) end
    -- Pressing Enter again must not send a second request, either.
    if attempt.step ~= "connect" then return end
    attempt.step = "signIn"
    Network.Send(MessageId.SignIn, {
        secret = secret, version = version, content = Util.md5file(GameManager.Files .. "/files.txt"),
    })
end

-- Continues on the screen where the connection was lost, and sends the server what has been saved meanwhile.
local function Resume()
    if isOnline then
        Main():ReconnectGameServerSuccess(true)
        Net():ResetConnCount()
    end
    if Screen.Now() == Online then Online:RequestFriends() end
    if not isOnline or not Club.now then return end
    local mayBeOlder = isElsewhere
    isElsewhere = false
    if mayBeOlder then ClubStorage.Synchronise() else ClubStorage.Upload() end
end

-- Ends the attempt and lets the user play: on the server or, with the club on this computer, without one.
local function Finish(online)
    local isReconnecting = attempt.isReconnecting
    EndAttempt()
    isOnline = online
    if isReconnecting then return Resume() end
    if not online then Main():LoginSuccess(true, "", "") end
    ServerList.Enter(Main().IP)
    hasEntered, isElsewhere = true, false
    Main():ConnectGameServerSuccess(true)
end

local function OfferServers()
    if not hasEntered and not ServerList.isShown then ServerList.Show() end
end

-- Offers to play on this computer, which is always available with the same club, and stays selected.
local function OfferThisComputer(title, text)
    LuaHelper.GetPanelManager().UIManager:OpenWindow(title, text, Texts.Get("PlayHere"), function()
        LuaHelper.GetMatchSetting():SetDefaultServerID("1")
        ServerList.Show()
        Begin(false)
    end, Texts.Get("Later"), nil)
end

-- The server's reasons to refuse a user, as keys of texts.
local refusals = { version = "WrongVersion", out = "SignInBanned", busy = "SignInBusy", disk = "SignInDisk" }

-- Tells the user why the server has refused the sign-in. On the login panel, also offers to play elsewhere.
local function ShowRefusal(why)
    EndAttempt()
    -- No panel may open on top of a match.
    if IsInMatch() then return Dialog.ShowTip(why) end
    if not hasEntered then
        OfferServers()
        return OfferThisComputer(Texts.Get("Tips"), Texts.Get(why))
    end
    LuaHelper.SendMessageCommand(NotiConst.Login_Show_Tips, { Texts.Get("Tips"), Texts.Get(why) })
end

-- Tells the user that the server can't be reached: a friend's computer is off, or there is no network.
local function ShowUnreachable()
    EndAttempt()
    local hasNetwork = Util.NetAvailable
    ServerList.SetUnreachable(Main().IP, hasNetwork)
    LuaHelper.GetGameSDKManager():OnRecordServerState(hasNetwork and "3" or "0")
    ServerList.Show()
    local key = hasNetwork and "FriendsOff" or "NoNetwork"
    OfferThisComputer(Texts.Get(key, Main().IP), Texts.Get(key .. "How"))
end

-- Asks whether to trust a server whose key has changed. Only the user can know whether that was to be expected.
local function AskAboutServer()
    EndAttempt()
    OfferServers()
    Net():AskAboutServer(function() Begin(false) end)
end

-- Gives up restoring a connection. A match against the computer goes on, with further attempts in the background. In the menus,
-- the user may sign in elsewhere or play on without friends.
local function GiveUpReconnecting(hasChanged)
    EndAttempt()
    if not IsInMatch() then LuaHelper.SendMessageCommand(NotiConst.ReLoginMessage)
    -- Ask about a changed server at the next sign-in, not in the middle of play.
    elseif not hasChanged then LuaHelper.SendMessageCommand(NotiConst.ReConnectMessage) end
    if hasChanged then Dialog.ShowTip("ServerChanged") end
end

-- Tries again or gives up after a connection could not be established, or was lost before the user was signed in.
local function OnFailed()
    local current = attempt
    -- After a refusal, the attempt has already ended when the server disconnects.
    if not current then return end
    current.failed = current.failed + 1
    local hasChanged, delay = Net():ServerHasChanged(), retryDelays[current.failed]
    if delay and not hasChanged and Main():GetClientTimeStampms() < current.since + 1000 * retryTime then
        Net():After(delay, function()
            if attempt == current then TryToConnect() end
        end)
    -- Without the server on this computer, the user plays with the club saved beside the settings.
    elseif Connection.IsLocal() then Finish(false)
    elseif current.isReconnecting then GiveUpReconnecting(hasChanged)
    elseif hasChanged then AskAboutServer()
    else ShowUnreachable() end
end

local function OnConnected()
    if not attempt then return end
    Proceed(attempt.step)
    if attempt.step == "enter" then
        Network.Send(MessageId.Enter, { ticket = account.ticket, host = Net().Host })
        Net():BeginEncrypt(account.key)
    elseif attempt.isReconnecting then Connection.SignIn(LuaHelper.GetGameSDKManager():GetToken(), AppConst.GetVersion())
    -- Lets the login panel sign in.
    else LuaHelper.SendMessageCommand(NotiConst.Login, 0) end
end

-- Handlers of the events of `NetworkManager`.
Connection.Events = {
    [NetworkManager.Connected] = OnConnected, [NetworkManager.ConnectedAgain] = OnConnected,
    [NetworkManager.Failed] = OnFailed, [NetworkManager.Ended] = OnFailed,
}

-- Tells the user about a sign-in elsewhere. Does not reconnect by itself: two windows would disconnect each other for ever.
local function OnSignedInElsewhere()
    Net().Logout, isOnline, isElsewhere = true, false, true
    Dialog.ShowTip("PlaysElsewhere")
    if Screen.Now() == Online then Online:RequestFriends() end
end

function Connection.OnTicket(answer)
    if answer.error == "elsewhere" then return OnSignedInElsewhere() end
    -- Ignore a ticket that comes too late: it would take the user out of the current match.
    if not attempt or attempt.step ~= "signIn" then return end
    if answer.error then
        -- Another copy of the game runs the server on this computer, or its disk is full. This one then plays without a server.
        if Connection.IsLocal() then return Finish(false) end
        Main():CheckHotFix()
        return ShowRefusal(refusals[answer.error] or "SignInFailed")
    end
    account = answer
    Main():LoginSuccess(true, "", "")
    Proceed("enter")
    Net():SendConnectTo(Net().Host, answer.port)
end

function Connection.OnEntered(answer)
    if not attempt or attempt.step ~= "enter" then return end
    account.user = answer.user
    AppConst.UserId = tostring(answer.user)
    Net():SendPing()
    Main():StarHeartBeat()
    FriendMatch.HandleSignIn(answer.match)
    Network.Send(MessageId.Friends, {})
    Finish(true)
end

return Connection
