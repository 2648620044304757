-- Messages to and from the server, and other functions that the C# code calls. Each message consists of an ID and a JSON text.
local Network = {}

-- Functions that await the response to a request, by ID.
local callbacks = {}

function Network.Start() end
function Network.Unload()
    callbacks, Club.now = {}, nil
    Connection.Reset()
    Friends.Reset()
end

function Network.Send(id, content)
    local buffer = ByteBuffer()
    buffer:WriteShort(id)
    buffer:WriteString(next(content) and cjson.encode(content) or "{}")
    LuaHelper.GetNetManager():SendMessage(buffer)
end

-- Sends a request, and passes the response to `answer`. Does nothing without a server. `holds`: blocks all other input until
-- then, and shows a waiting overlay if the connection is slow.
function Network.Ask(id, content, answer, holds)
    if not Connection.IsOnline() then return end
    callbacks[id] = answer
    if holds then LuaHelper.GetPanelManager():ShowWait(id, 0) end
    Network.Send(id, content)
end

local handlers = {
    [MessageId.Ticket] = function(answer) Connection.OnTicket(answer) end,
    [MessageId.Entered] = function(answer) Connection.OnEntered(answer) end,
    [MessageId.Time] = function(answer) LuaHelper.GetMainManager():SyncTimeFunc(answer.s, answer.c, answer.zone) end,
    [MessageId.Friends] = function(answer) Friends.Update(answer) end,
    [MessageId.Invite] = function(answer) Friends.OnInvited(answer) end,
    [MessageId.Answer] = function(answer) Friends.OnAnswered(answer) end,
    [MessageId.Match] = function(answer) FriendMatch.Start(answer) end,
    [MessageId.KickOff] = function() FriendMatch.KickOff() end,
    [MessageId.Rival] = function(answer) FriendMatch.SetFriendAway(answer.state ~= 0, answer.wait) end,
    [MessageId.Result] = function(answer) FriendMatch.HandleResult(answer) end,
}

function Network.OnSocket(id, buffer)
    if Connection.Events[id] then return Connection.Events[id]() end
    local callback = callbacks[id]
    local handler = callback or handlers[id]
    -- Reads the text after the ID, which has been read already. Messages that are not for scripts may contain none.
    local answer = handler and ServerMessage.Parse(id, buffer:ReadString())
    if not answer then return end
    callbacks[id] = nil
    if callback then LuaHelper.GetPanelManager():CloseWait(id) end
    handler(answer)
end

-- The connection

-- Shows the list of servers at the first click in the login panel, and connects to the chosen one at the next.
function Network.OnSendConnectLogin()
    if AppConst.NeedLoadServerList and not ServerList.isKnown then ServerList.Show() else Connection.Open() end
end

function Network.OnCSServerInfo() ServerList.Show() end
function Network.Login(_, _, secret, version) Connection.SignIn(secret, version) end
function Network.Register(name, password)
    LuaHelper.SendMessageCommand(NotiConst.Register_Call_Back, { name, password })
end

-- Restores a lost connection to the game server, while the user waits or in the background.
function Network.OnReconnectBlock() Connection.Restore(true) end
function Network.OnReconnectBG() Connection.Restore(false) end

function Network.OnCSSyncTime()
    if not Connection.IsOnline() then return end
    Network.Send(MessageId.Time, { c = string.format("%.0f", LuaHelper.GetMainManager():GetClientTimeStampms()) })
end

function Network.OnCSLogout()
    LuaHelper.GetNetManager():Disconnect()
    LuaHelper.GetGameSDKManager():OnServerLogOutCallBack()
end

-- The club

function Network.OnReRequestLoginMsg() ClubStorage.Load() end
function Network.OnCSGetTeamData() LuaHelper.GetMainManager():DispatchTeamData({}, false) end

-- Matches

-- Receives the loading progress in percent. At 100, the match begins; against a friend, the server first waits for both.
function Network.CSMatchLoading(_, mark, _, _, sends)
    MatchLoading.mark = mark
    if mark == 100 and not sends then CurrentMatch.EnterPitch() end
end

-- Called during a match. There is nothing to do, because MatchResult.lua reads everything at full time.
function Network.MatchEventNotify() end
function Network.MatchGoalNotify() end
function Network.MatchPauseRequest() end
function Network.SwitchTeamPlayerRequest() end
function Network.OnCSGameResult(given, reason, home, away) MatchResult.Finish(given, reason, home, away) end

return Network
