-- The line to the server: signing in, the club, friends. Each message is a number and one JSON text.
-- Without a server the copy of the club on this computer serves.
local Network = {}

local here, returning, calling = AppConst.TestIP, "OnReconnect", "OnSendConnect"

-- "login" while the ticket is fetched, "game" after that; nothing before.
-- `back`: the line was lost and comes again while the player stays where he is.
local line, account, alone, signing, back
-- `inside`: he is past the login panel. `told`: the panel that stands knows the servers.
local inside, told
-- He has signed in on another screen, and may have played there.
local elsewhere
-- `try`: he wants to get in since then, and it has failed so often; nothing once he is in or knows why not.
-- `waits`: the flag of the wait that he sees meanwhile.
local try, waits
local asked = {}
-- So many want to be his friends.
local asking = 0
-- So many questions for a match have stood before him since he last said yes, the newest one at that time.
local invited, invitedAt = 0, 0
-- Whose question he has not answered yet.
local standing = {}
-- A server could ask without end: after so many, nobody is heard for so many seconds.
local mostInvited, rest = 3, 600

-- A line that does not come, or breaks before he is let in, is tried again after so many seconds each time. Whoever has waited
-- for `patience` hears it at once.
local pauses, patience = { 0.5, 1, 2 }, 4

local function Main() return LuaHelper.GetMainManager() end
local function Net() return LuaHelper.GetNetManager() end

function Network.Start() end
function Network.Unload()
    line, account, asked, asking, invited = nil, nil, {}, 0, 0
    alone, signing, back, inside, told, elsewhere, try, waits = nil, nil, nil, nil, nil, nil, nil, nil
    -- Else he would be signed in again at once.
    Network.listed, AppConst.UserId, Club.now = nil, "", nil
end

function Network.Send(id, content)
    local buffer = ByteBuffer()
    buffer:WriteShort(id)
    buffer:WriteString(next(content) and cjson.encode(content) or "{}")
    Net():SendMessage(buffer)
end

-- Sends it, and hands the answer over when it comes. Nothing happens without a server. `holds`: he can do nothing else until
-- then, and sees on a slow line why.
function Network.Ask(id, content, answer, holds)
    if not Network.IsOnline() then return end
    asked[id] = answer
    if holds then LuaHelper.GetPanelManager():ShowWait(id, 0) end
    Network.Send(id, content)
end

function Network.IsOnline() return line == "game" and not alone and not try end
function Network.Code() return account and account.code end
-- Somebody waits for an answer on the screen of friends.
function Network.IsAsked() return asking > 0 end
-- Another window has his place on the server.
function Network.IsElsewhere() return elsewhere end
-- He plays on the server of this computer.
function Network.IsHere() return Main().IP == here end

-- Signing in

-- Tells of the club that it was founded, entered or has gone up: "OnCreateRole", "OnEnterGame", "OnRoleLevelUp".
function Network.Report(what)
    local manager = LuaHelper.GetGameSDKManager()
    if not alive(manager) then return end
    manager[what](manager, {
        userID = account and account.user or "", nickname = Club.now.name, level = Club.now.season.no,
    })
end

-- How it went with the servers of others, by their names: nothing yet, 1 it is there, 3 it is off.
local reached = {}

-- This computer, that of the friend whom he named last, and those of before.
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

-- What his club was like when he last played on each server, by the server's name.
local kept = "servers"

local function Clubs()
    local read, clubs = pcall(function() return cjson.decode(table.concat(TeamdataFileMgr.ReadFromFile(kept))) end)
    return read and type(clubs) == "table" and clubs or {}
end

local function KeepClub(club)
    -- A tool that shows one screen knows no server.
    if not alive(Main()) then return end
    local clubs, _, row = Clubs(), Season.Place()
    clubs[Main().IP] = { userName = club.name, userLevel = row.points, userIcon = club.crest }
    pcall(TeamdataFileMgr.WriteOnFile, kept, { cjson.encode(clubs) })
end

-- Those of the list on which he has a club.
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

-- Each step on the way has the whole patience of a wait.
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
        -- About a friend's computer the overlay has a question when it takes too long.
        wait = Main().IP == here and returning or calling
    end
    Wait(wait)
    Call()
end

-- At the end of the start the panel wants the servers; when the player goes on it wants a line.
function Network.OnSendConnectLogin()
    if AppConst.NeedLoadServerList and not Network.listed then return Network.OnCSServerInfo() end
    -- Whoever presses Enter again has to wait: a new line would throw the answer away.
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
    -- The one that did not let him in may still be on the line.
    if Main().IP ~= Chosen() then return Dial(false) end
    -- Whoever presses Enter again has to wait for the answer, too.
    if signing then return end
    signing = true
    Network.Send(MessageId.SignIn, {
        secret = secret, version = version, content = Util.md5file(GameManager.Files .. "/files.txt"),
    })
end

-- An account is made when it first signs in.
function Network.Register(name, password)
    LuaHelper.SendMessageCommand(NotiConst.Register_Call_Back, { name, password })
end

local function GoIn()
    Stop()
    reached[Main().IP] = 1
    inside, told, elsewhere = true, false, false
    Main():ConnectGameServerSuccess(true)
end

-- The club on this computer is as good as any; friends have to wait.
function Network.Alone()
    alone, line = true, "game"
    Main():LoginSuccess(true, "", "")
    GoIn()
end

-- The club has been played on with elsewhere.
local function TakeNewer(club)
    Club.KeepBefore(Club.now)
    Club.now = club
    Screen.Tell("ClubNewer")
    Screen.Renew()
end

-- He comes back to this window, and may have played on in another one.
function Network.LookForNewer()
    if not Club.now or not Screen.Now() or not Screen.Now().tab or LuaHelper.GetMatchSetting():IsGameing() then return end
    local copy = Club.Copy()
    if copy and copy.rev > Club.now.rev then TakeNewer(copy) end
end

-- What he has saved meanwhile goes to the server now.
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

-- The server of this computer does not serve this game: its copy of the club is here, too.
local function PlayAlone()
    if not back then return Network.Alone() end
    alone = true
    Return()
end

-- What the player reads when the server that he has chosen does not let him in. He may choose another one.
local function Refused(title, why)
    Stop()
    -- Not over his match.
    if LuaHelper.GetMatchSetting():IsGameing() then return Screen.Tell(why) end
    if not inside and not told then Network.OnCSServerInfo() end
    LuaHelper.SendMessageCommand(NotiConst.Login_Show_Tips, { Words.Of(title), Words.Of(why) })
end

-- A friend's computer is off, or cannot be asked. The own one is always there, with the same club, and stays chosen.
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

-- A match against the computer goes on, and it is tried again behind it. In the menus he may sign in elsewhere, or play on
-- without friends.
local function StaysAway(changed)
    Stop()
    local plays = LuaHelper.GetMatchSetting():IsGameing()
    -- He is asked when he signs in again: not now, with his hands on the ball.
    if plays and changed then
        alone = true
        return Screen.Tell("ServerChanged")
    end
    LuaHelper.SendMessageCommand(plays and NotiConst.ReConnectMessage or NotiConst.ReLoginMessage)
    if changed then Screen.Tell("ServerChanged") end
end

-- The line did not come, or broke before he was let in.
local function Lost()
    local now = try
    -- The server ends it after a refusal, too.
    if not now then return end
    now.failed = now.failed + 1
    -- If the server is not the one from last time, only the player can say whether he means it.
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

-- Were this screen to come back by itself, the two would throw each other out for ever.
local function PlaysElsewhere()
    Net().Logout, alone, elsewhere = true, true, true
    Screen.Tell("PlaysElsewhere")
    if Screen.Now() == Online then Online:Ask() end
end

local function OnTicket(answer)
    if answer.error == "elsewhere" then return PlaysElsewhere() end
    -- He is in already, and would be taken out of his match.
    if line ~= "login" or not signing then return end
    Wait(waits)
    if answer.error then
        -- Another copy of the game serves on this computer, or its disk is full: then this one plays by itself.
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

-- Asked for again when no answer came. The copy with the higher number of saves is the newer one.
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
        -- He has had one, and is about to be asked which town is his.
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

-- What comes in

local handlers = {
    [MessageId.Ticket] = OnTicket, [MessageId.Entered] = OnEntered,
    [MessageId.Time] = function(answer) Main():SyncTimeFunc(answer.s, answer.c, answer.zone) end,
    [MessageId.Friends] = function(answer)
        local before, screen = asking, Screen.Now()
        asking = #(answer.asks or {})
        if screen == Online then Online:Draw(answer) end
        -- The dot at their tab.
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
    -- Not all that comes is for scripts, or a text. The number has been read already.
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

-- He waits for it.
function Network.OnReconnectBlock() Dial(true, returning) end

-- The line to the game's server is gone: back the same way.
function Network.OnReconnectBG() Dial(true) end

-- Friends

-- Whoever asks, and whoever agrees.
local function WithLineUp(content)
    content.lineup, content.auto = Friendly.Own(), LuaHelper.GetMatchSetting().AutoMode
    return content
end

function Network.Invite(friend)
    -- He wants to play now: whoever asks him next, for a second match perhaps, is heard again.
    invited = 0
    Network.Send(MessageId.Invite, WithLineUp { user = friend.user })
    Screen.Tell("Invited", friend.name)
end

function Network.OnInvited(from)
    local function No() Network.Send(MessageId.Answer, { user = from.user, yes = false }) end
    -- Others may have taken its place.
    if not LuaHelper.GetPanelManager().IsCovered then standing = {} end
    -- A friend who asks again while nobody sits here finds the same question before him.
    local who = from.user .. " " .. from.name
    if standing[who] then return end
    -- The clock may have been ahead then.
    if math.abs(os.time() - invitedAt) > rest then invited = 0 end
    if invited == mostInvited then return No() end
    LuaHelper.GetSoundManager():PlaySoundEffect("Audio/UI/invited")
    -- In a match he would say yes with the key for a pass, and his match would be gone. He only hears who it was.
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

-- At the last mark everything stands: off we go. A friend, whose server hears of it, has to be waited for.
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
