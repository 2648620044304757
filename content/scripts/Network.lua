-- The connection to the server: signing in, the club, and friends. Each message consists of an ID and a JSON text. Without a
-- server, the game uses the copy of the club on this computer.
local Network = {}

local here, returning, calling = AppConst.TestIP, "OnReconnect", "OnSendConnect"

-- `line`: "login" while the ticket is requested, "game" after that, and nil before. `back`: the connection was lost and is being
-- restored, while the user stays where he is.
local line, account, alone, signing, back
-- `inside`: the user is past the login panel. `told`: the login panel that is open has the list of servers.
local inside, told
-- The user has signed in elsewhere, and may have played there.
local elsewhere
-- `try`: the attempt to connect, with its start time and the number of failures; nil once the user is in, or knows why not.
-- `waits`: the flag of the waiting overlay shown meanwhile.
local try, waits
local asked = {}
-- Number of friend requests that await an answer.
local asking = 0
-- Invitations to a match shown since the user last accepted one, and the time of the newest.
local invited, invitedAt = 0, 0
-- Friends whose invitation is still open.
local standing = {}
-- Protection against endless invitations: after this many, all others are declined for this many seconds.
local mostInvited, rest = 3, 600

-- Seconds before each new attempt to connect. Once the user has waited for `patience` seconds, he is told at once.
local pauses, patience = { 0.5, 1, 2 }, 4

local function Main() return LuaHelper.GetMainManager() end
local function Net() return LuaHelper.GetNetManager() end

function Network.Start() end
function Network.Unload()
    line, account, asked, asking, invited = nil, nil, {}, 0, 0
    alone, signing, back, inside, told, elsewhere, try, waits = nil, nil, nil, nil, nil, nil, nil, nil
    -- Otherwise he would be signed in again at once.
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
    asked[id] = answer
    if holds then LuaHelper.GetPanelManager():ShowWait(id, 0) end
    Network.Send(id, content)
end

function Network.IsOnline() return line == "game" and not alone and not try end
function Network.Code() return account and account.code end
-- Whether friend requests await an answer.
function Network.IsAsked() return asking > 0 end
-- Whether the user is signed in on the server from another window.
function Network.IsElsewhere() return elsewhere end
-- Whether the user plays on the server of this computer.
function Network.IsHere() return Main().IP == here end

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
local reached = {}

-- This computer, the friend's computer that he has entered last, and earlier ones.
local function Servers()
    local list = { { id = "1", name = Words.Of("ThisComputer"), state = 1, tag = AppConst.LoginServerIP == here and 2 or 1 } }
    for id = 2, 4 do
        local host = AppConst.ServerOf(id)
        if host ~= here then
            table.insert(list, { id = tostring(id), name = host, state = reached[host] or 0, tag = id == 2 and 2 or 1 })
        end
    end
    return list
end

-- The file that stores a summary of his club on each server, by host.
local kept = "servers"

local function Clubs()
    local read, clubs = pcall(function() return cjson.decode(table.concat(TeamdataFileMgr.ReadFromFile(kept))) end)
    return read and type(clubs) == "table" and clubs or {}
end

local function KeepClub(club)
    -- Tools that show a single screen have no server.
    if not alive(Main()) then return end
    local clubs, _, row = Clubs(), Season.Place()
    clubs[Main().IP] = { userName = club.name, userLevel = row.points, userIcon = club.crest }
    pcall(TeamdataFileMgr.WriteOnFile, kept, { cjson.encode(clubs) })
end

-- The servers of the list on which he has a club.
local function Own(servers)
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

local function Chosen() return AppConst.ServerOf(Main().ServerID) end

-- Restarts the waiting overlay, so that each step has the full time before a timeout.
local function Wait(flag)
    if waits then LuaHelper.GetPanelManager():CloseWait(waits) end
    waits = flag
    if waits then LuaHelper.GetPanelManager():ShowWait(waits) end
end

local function Stop()
    Wait(nil)
    try = nil
end

local function Call()
    line, account, signing = "login", nil, false
    Wait(waits)
    Net():SendConnectLoginServer(Main().IP, Main().port)
end

local function Dial(again, wait)
    Net().Logout = false
    alone, back, try = false, again and inside, { failed = 0, since = Main():GetClientTimeStampms() }
    if not back then
        inside = false
        Main().IP = Chosen()
        -- For a friend's computer, the overlay offers a choice if it takes too long.
        wait = Main().IP == here and returning or calling
    end
    Wait(wait)
    Call()
end

-- At the end of start-up, the login panel asks for the servers; when the user continues, it asks for a connection.
function Network.OnSendConnectLogin()
    if AppConst.NeedLoadServerList and not Network.listed then return Network.OnCSServerInfo() end
    -- Pressing Enter again must not start a new connection, which would discard the response.
    if not try or back or Main().IP ~= Chosen() then Dial(false) end
end

function Network.OnCSServerInfo()
    Network.listed, told = true, true
    local servers = Servers()
    LuaHelper.SendMessageCommand(NotiConst.Login_Show_Login_Info, {
        userServerInfo = Own(servers), serverAreaInfo = { { areaName = Words.Of("Servers"), serverInfo = servers } },
    })
end

function Network.Login(_, _, secret, version)
    -- The connection may still be to the server that has refused him.
    if Main().IP ~= Chosen() then return Dial(false) end
    -- Pressing Enter again must not send a second request, either.
    if signing then return end
    signing = true
    Network.Send(MessageId.SignIn, {
        secret = secret, version = version, content = Util.md5file(GameManager.Files .. "/files.txt"),
    })
end

-- An account is created when it first signs in.
function Network.Register(name, password)
    LuaHelper.SendMessageCommand(NotiConst.Register_Call_Back, { name, password })
end

local function GoIn()
    Stop()
    reached[Main().IP] = 1
    inside, told, elsewhere = true, false, false
    Main():ConnectGameServerSuccess(true)
end

-- Plays with the club on this computer. Friends are not available.
function Network.Alone()
    alone, line = true, "game"
    Main():LoginSuccess(true, "", "")
    GoIn()
end

-- The club has been played elsewhere in the meantime.
local function TakeNewer(club)
    Club.KeepBefore(Club.now)
    Club.now = club
    Screen.Tell("ClubNewer")
    Screen.Renew()
end

-- The user has returned to this window, and may have played in another one.
function Network.LookForNewer()
    if not Club.now or not Screen.Now() or not Screen.Now().tab or LuaHelper.GetMatchSetting():IsGameing() then return end
    local copy = Club.Copy()
    if copy and copy.rev > Club.now.rev then TakeNewer(copy) end
end

-- The connection is restored. What has been saved meanwhile is sent to the server.
local function Return()
    Stop()
    back, line = false, "game"
    if not alone then
        Main():ReconnectGameServerSuccess(true)
        Net():ResetConnCount()
    end
    if Screen.Now() == Online then Online:Ask() end
    if alone or not Club.now then return end
    if not elsewhere then return Club.Send() end
    elsewhere = false
    Network.Ask(MessageId.LoadClub, {}, function(answer)
        if answer.club and answer.club.rev >= Club.now.rev then TakeNewer(answer.club) else Club.Send() end
    end)
end

-- The server of this computer does not work for this window, but its copy of the club is on this computer, too.
local function PlayAlone()
    if not back then return Network.Alone() end
    alone = true
    Return()
end

-- Tells the user why the chosen server has refused him. He may choose another one.
local function Refused(title, why)
    Stop()
    -- No panel must open over his match.
    if LuaHelper.GetMatchSetting():IsGameing() then return Screen.Tell(why) end
    if not inside and not told then Network.OnCSServerInfo() end
    LuaHelper.SendMessageCommand(NotiConst.Login_Show_Tips, { Words.Of(title), Words.Of(why) })
end

-- A friend's computer is off, or there is no network. Offers this computer instead, which is always available with the same club,
-- and stays selected.
local function IsOff()
    Stop()
    local asked = Util.NetAvailable
    reached[Main().IP] = asked and 3 or nil
    LuaHelper.GetGameSDKManager():OnRecordServerState(asked and "3" or "0")
    if not inside then Network.OnCSServerInfo() end
    local what = asked and "FriendsOff" or "NoNetwork"
    LuaHelper.GetPanelManager().UIManager:OpenWindow(Words.Of(what, Main().IP), Words.Of(what .. "How"),
        Words.Of("PlayHere"), function()
            LuaHelper.GetMatchSetting():SetDefaultServerID("1")
            Network.OnCSServerInfo()
            Dial(false)
        end, Words.Of("Later"), nil)
end

-- The connection can't be restored. A match against the computer goes on, with further attempts in the background. In the menus,
-- the user may sign in elsewhere or play on without friends.
local function StaysAway(changed)
    Stop()
    local plays = LuaHelper.GetMatchSetting():IsGameing()
    -- The user is asked when he signs in again, not in the middle of play.
    if plays and changed then
        alone = true
        return Screen.Tell("ServerChanged")
    end
    LuaHelper.SendMessageCommand(plays and NotiConst.ReConnectMessage or NotiConst.ReLoginMessage)
    if changed then Screen.Tell("ServerChanged") end
end

-- The connection has failed, or was lost before he was signed in.
local function Lost()
    local now = try
    -- The server also disconnects after it has refused him.
    if not now then return end
    now.failed = now.failed + 1
    -- If the server is not the same as last time, only the user can say whether he expects that.
    local changed = Net():ServerHasChanged()
    local pause = pauses[now.failed]
    if pause and not changed and Main():GetClientTimeStampms() < now.since + 1000 * patience then
        Net():After(pause, function()
            if try == now then Call() end
        end)
    elseif Main().IP == here then PlayAlone()
    elseif back then StaysAway(changed)
    elseif changed then
        Stop()
        if not inside and not told then Network.OnCSServerInfo() end
        Net():AskAboutServer(function() Dial(false) end)
    else IsOff() end
end

-- Does not reconnect by itself: two windows would disconnect each other for ever.
local function PlaysElsewhere()
    Net().Logout, alone, elsewhere = true, true, true
    Screen.Tell("PlaysElsewhere")
    if Screen.Now() == Online then Online:Ask() end
end

local function OnTicket(answer)
    if answer.error == "elsewhere" then return PlaysElsewhere() end
    -- The user is signed in already, and would be taken out of his match.
    if line ~= "login" or not signing then return end
    Wait(waits)
    if answer.error then
        -- Another copy of the game runs the server on this computer, or its disk is full. This one then plays without a server.
        if Main().IP == here then return PlayAlone() end
        line, back = nil, false
        Main():CheckHotFix()
        return Refused("Tips", answer.error == "version" and "WrongVersion" or "SignInFailed")
    end
    account = answer
    Main():LoginSuccess(true, "", "")
    line = "game"
    Net():SendConnectTo(Net().Host, answer.port)
end

local function OnEntered(answer)
    if line ~= "game" or not try then return end
    account.user = answer.user
    AppConst.UserId = tostring(answer.user)
    Net():SendPing()
    Main():StarHeartBeat()
    Friendly.Back(answer.match)
    Network.Send(MessageId.Friends, {})
    if back then return Return() end
    GoIn()
end

-- The club

-- Called again when no response came. The copy with the higher number of saves is the newer one.
function Network.OnReRequestLoginMsg()
    local copy, damaged = Club.now, false
    if not copy then copy, damaged = Club.Copy() end
    local function Take(club)
        if copy and (not club or copy.rev > club.rev) then club = copy end
        if copy and club.rev > copy.rev then Club.KeepBefore(copy) end
        Club.now = club
        if club then
            KeepClub(club)
            Main():UpdateLogUserInfo({ userName = club.name, userLevel = club.season.no })
            Network.Report("OnEnterGame")
        end
        -- The user had a club, and is about to be asked which town he wants.
        if damaged and not club then Screen.Letter(Words.Of("ClubLost"), { Words.Of("ClubLostWhy") }) end
        Friendly.TellMissed()
        Main():SetWaitLoginMsg(false)
        if club and Network.IsOnline() and club == copy then Club.Send() end
    end
    if not Network.IsOnline() then return Take(nil) end
    Network.Ask(MessageId.LoadClub, {}, function(answer) Take(answer.club) end)
end

function Network.SaveClub(club)
    KeepClub(club)
    if not Network.IsOnline() then return end
    Network.Ask(MessageId.SaveClub, { rev = club.rev, club = Said.Sealed(club) }, function(answer)
        if answer.club and answer.club.rev > Club.now.rev then TakeNewer(answer.club) end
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
        local before, screen = asking, Screen.Now()
        asking = #(answer.asks or {})
        if screen == Online then Online:Draw(answer) end
        -- Updates the dot on the tab of friends.
        if asking ~= before and screen and screen.tab then Screen.Refresh() end
    end,
    [MessageId.Invite] = function(answer) Network.OnInvited(answer) end,
    [MessageId.Answer] = function(answer)
        if not answer.yes then Screen.Tell("InviteNo") end
    end,
    [MessageId.Match] = function(answer) Friendly.Called(answer) end,
    [MessageId.KickOff] = function() Friendly.KickOff() end,
    [MessageId.Rival] = function(answer) Friendly.Away(answer.state ~= 0, answer.wait) end,
    [MessageId.Result] = function(answer) Friendly.Booked(answer) end,
}

function Network.OnSocket(id, buffer)
    if id == NetworkManager.Connected or id == NetworkManager.ConnectedAgain then
        Wait(waits)
        if line == "login" then
            if back then Network.Login(nil, nil, LuaHelper.GetGameSDKManager():GetToken(), AppConst.GetVersion())
            else LuaHelper.SendMessageCommand(NotiConst.Login, 0) end
        elseif account then
            Network.Send(MessageId.Enter, { ticket = account.ticket, host = Net().Host })
            Net():BeginEncrypt(account.key)
        end
        return
    elseif id == NetworkManager.Failed or id == NetworkManager.Ended then return Lost()
    end
    local wanted = asked[id]
    local call = wanted or handlers[id]
    -- Some messages are not for scripts, or contain no text. The ID has been read already.
    local answer = call and Said.Of(id, buffer:ReadString())
    if not answer then return end
    asked[id] = nil
    if wanted then LuaHelper.GetPanelManager():CloseWait(id) end
    call(answer)
end

function Network.OnCSSyncTime()
    if Network.IsOnline() then Network.Send(MessageId.Time, { c = string.format("%.0f", Main():GetClientTimeStampms()) }) end
end

function Network.OnCSLogout()
    Net():Disconnect()
    LuaHelper.GetGameSDKManager():OnServerLogOutCallBack()
end

-- The user waits for the connection.
function Network.OnReconnectBlock() Dial(true, returning) end

-- The connection to the game server was lost. Restores it in the background.
function Network.OnReconnectBG() Dial(true) end

-- Friends

-- Both the user who invites and the one who accepts send their line-up.
local function WithLineUp(content)
    content.lineup, content.auto = Friendly.Own(), LuaHelper.GetMatchSetting().AutoMode
    return content
end

function Network.Invite(friend)
    -- The user wants to play now, so new invitations are shown again, perhaps to a second match.
    invited = 0
    Network.Send(MessageId.Invite, WithLineUp { user = friend.user })
    Screen.Tell("Invited", friend.name)
end

function Network.OnInvited(from)
    local function No() Network.Send(MessageId.Answer, { user = from.user, yes = false }) end
    -- No dialog is open, so earlier invitations have been closed by other dialogs.
    if not LuaHelper.GetPanelManager().IsCovered then standing = {} end
    -- A friend who invites him again while he is away does not open a second dialog.
    local who = from.user .. " " .. from.name
    if standing[who] then return end
    -- The clock may have been ahead at that time.
    if math.abs(os.time() - invitedAt) > rest then invited = 0 end
    if invited == mostInvited then return No() end
    LuaHelper.GetSoundManager():PlaySoundEffect("Audio/UI/invited")
    -- During a match, he might accept with the key for a pass, and his match would be lost. He is only told who has invited him.
    if LuaHelper.GetMatchSetting():IsGameing() then
        Screen.Tell("InvitedBy", from.name)
        return No()
    end
    invited, invitedAt, standing[who] = invited + 1, os.time(), true
    local isLast = invited == mostInvited
    Screen.Ask(Words.Of("InvitedBy", from.name), Words.Of("InvitedPlay"), function()
        invited, standing[who] = 0, nil
        Network.Send(MessageId.Answer, WithLineUp { user = from.user, yes = true })
    end, function()
        standing[who] = nil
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
function Network.OnCSGameResult(given, reason, home, away) Matches.Ended(given, reason, home, away) end

return Network
