-- Screen: friends, who can be invited to a match.
local Online = { tab = "Online" }

function Online:Show(ui)
    self.ui, self.adds = ui, false
    ui:Find(Image, "answer/bar").Color = Club.Colour()
    PlayerModels.Show(ui:Find(Image, "man"), Club.Player(Club.now.eleven.captain), "crossed")
    local timers = LuaHelper.GetPanelManager().TimerManager
    if timers then
        self.timer = TimerInfo("Online", ui.Node:Find(LuaBehaviour))
        timers:AddTimerEvent(self.timer)
    end
    self:TimerUpdate()
    self:RequestFriends()
end

-- Shows whose server the user is on, and the time there if it is another computer.
function Online:TimerUpdate()
    if not alive(self.ui) or Screen.Now() ~= self then return end
    local main = LuaHelper.GetMainManager()
    if not alive(main) then return end
    local where, time = main:GetServerInfo(main.ServerID).FullName, main:GetServerClock()
    self.ui:Find(Text, "answer/what").Value = Connection.IsLocal() and Texts.Get("YourCode")
        or time == "" and Texts.Get("YourCodeOn", where) or Texts.Get("YourCodeAt", where, time)
end

-- Requests the list of friends. The server may become available while the screen is open.
function Online:RequestFriends()
    self:Draw({ code = Connection.IsOnline() and Connection.Code() or nil })
    if Connection.IsOnline() then Network.Send(MessageId.Friends, {}) end
end

-- Fills the screen. Called again whenever a friend comes or goes.
function Online:Draw(answer)
    local ui, friends = self.ui, {}
    if not alive(ui) then return end
    self.answer, self.friends = answer, friends
    -- Friend requests that await an answer come first.
    for _, request in ipairs(answer.asks or {}) do
        request.asks = true
        table.insert(friends, request)
    end
    for _, friend in ipairs(answer.friends or {}) do table.insert(friends, friend) end
    local nameCounts = {}
    for _, friend in ipairs(friends) do nameCounts[friend.name] = (nameCounts[friend.name] or 0) + 1 end
    ui:Find(Image, "answer/bar").Visible, ui:Find(Text, "answer/what").Visible = answer.code ~= nil, answer.code ~= nil
    local none, why = "NoCode", "CodeNone"
    if Connection.IsElsewhere() then none, why = "Elsewhere", "CodeElsewhere" end
    ui:Find(Text, "answer/code").Value = answer.code and FriendCode.Show(answer.code) or Texts.Get(none)
    ui:Find(Text, "answer/how").Value = Texts.Get(not answer.code and why or Connection.IsLocal() and "CodeHere" or "CodeHow")
    local list = ui:Find(ListView, "list")
    -- The code of a new friend is entered in place of the list.
    ui:Find(Widget, "add").Visible, list.Visible = self.adds, not self.adds
    ui:Find(Text, "none").Visible = answer.friends ~= nil and #friends == 0 and not self.adds
    list.Render = function(i, row)
        local friend = friends[i + 1]
        local record = Club.now.friends[tostring(friend.user)]
        -- Users who keep the suggested name share it with others, so the code is shown, too.
        local code = nameCounts[friend.name] > 1 and friend.code and " " .. FriendCode.Show(friend.code) or ""
        row.Title, row.Icon = friend.name .. code, Club.CrestImage(friend.crest or 1)
        row:Find(Text, "record").Value = record and not friend.asks and string.format("%d%s %d%s %d%s", record[1],
            Texts.Get("FormWon"), record[2], Texts.Get("FormDrawn"), record[3], Texts.Get("FormLost")) or ""
        local here, isHighlighted = row:Find(Text, "here"), friend.asks or friend.here
        here.Value = Texts.Get(friend.asks and "AsksYou" or friend.here and "IsHere" or "IsAway")
        here.Color = isHighlighted and "#fff" or "#aeb8c8"
    end
    list.Chosen = function()
        local friend = friends[list.Selected + 1]
        if friend.asks then self:AskAboutRequest(friend)
        elseif friend.here then Friends.Invite(friend) else Dialog.ShowTip("FriendAway", friend.name) end
    end
    list.Count = #friends
    MenuBar.ShowHints()
end

function Online:ShowCodeField(on)
    self.adds = on
    self:Draw(self.answer)
    local text = self.ui:Find(Text, "add/code")
    if not on then return end
    text.Value, text.Focused = "", true
    text.Clicked = function()
        if text.Value == "" then return self:ShowCodeField(false) end
        local code = FriendCode.Read(text.Value)
        if not code then return Dialog.ShowTip("CodeSlip") end
        if code == Connection.Code() then return Dialog.ShowTip("FriendSelf") end
        self:ShowCodeField(false)
        Network.Ask(MessageId.AddFriend, { code = code }, function(answer)
            Dialog.ShowTip(answer.refused and "FriendRefused" or answer.full and "FriendFull" or not answer.ok and "FriendUnknown"
                or answer.asks and "FriendAsked" or "FriendAdded")
            if Screen.Now() ~= self then return end
            if answer.ok then return self:Show(self.ui) end
            -- A wrong code stays, so that it can be corrected.
            local typed = text.Value
            self:ShowCodeField(true)
            text.Value = typed
        end, true)
    end
end

-- Asks whether to accept a friend request. Only friends can send invitations.
function Online:AskAboutRequest(friend)
    Dialog.Ask(Texts.Get("FriendAsks", friend.name), Texts.Get("FriendMay"), function()
        Network.Ask(MessageId.AddFriend, { user = friend.user }, function(answer)
            Dialog.ShowTip(answer.ok and "FriendAdded" or "FriendUnknown")
        end, true)
    end, function() Network.Send(MessageId.RemoveFriend, { user = friend.user }) end)
end

function Online:RemoveFriend()
    local friend = self.friends[self.ui:Find(ListView, "list").Selected + 1]
    if not friend then return end
    Dialog.Confirm(Texts.Get("FriendGo", friend.name), Texts.Get("FriendGoSure"), function()
        Network.Send(MessageId.RemoveFriend, { user = friend.user })
    end)
end

function Online:Hide()
    PlayerModels.Clear(self.ui:Find(Image, "man"))
    if self.timer then LuaHelper.GetPanelManager().TimerManager:RemoveTimerEvent(self.timer) end
    self.timer = nil
end

function Online:Back()
    if not self.adds then return false end
    self:ShowCodeField(false)
    return true
end

function Online:Hints()
    if self.adds then return { { key = "Enter", pad = "A", text = "HintAddFriend" } } end
    -- Without a server, the user can only reconnect.
    if not self.answer.code then return { { key = "R", pad = "X", text = "ReConnect", call = Network.OnReconnectBlock } } end
    local hints = { { key = "N", pad = "X", text = "HintAddFriend", call = function() self:ShowCodeField(true) end } }
    if #self.friends > 0 then
        -- Friend requests have to be answered first.
        table.insert(hints, 1, { key = "Enter", pad = "A", text = self.friends[1].asks and "HintChoose" or "Play" })
        table.insert(hints, { key = "X", pad = "Y", text = "HintRemoveFriend", call = function() self:RemoveFriend() end })
    end
    return hints
end

return Online
