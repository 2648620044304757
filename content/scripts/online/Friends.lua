-- Friend requests, and invitations to a match.
local Friends = {}

-- Number of friend requests that await an answer.
local requestCount = 0
-- Invitations shown since the user last accepted one, and the time of the newest.
local invitationCount, lastInvitation = 0, 0
-- Friends whose invitation is still open.
local openInvitations = {}
-- Protection against endless invitations: after `maxInvitations`, all others are declined for `invitationPause` seconds.
local maxInvitations, invitationPause = 3, 600

function Friends.Reset() requestCount, invitationCount = 0, 0 end

function Friends.HasRequests() return requestCount > 0 end

-- Receives the list of friends, and of those who ask to become one.
function Friends.Update(answer)
    local previousCount, screen = requestCount, Screen.Now()
    requestCount = #(answer.asks or {})
    if screen == Online then Online:Draw(answer) end
    -- Updates the dot on the tab of friends.
    if requestCount ~= previousCount and screen and screen.tab then MenuBar.Refresh() end
end

-- Adds the user's line-up to an invitation or to its acceptance: both users send theirs.
local function WithLineUp(content)
    content.lineup, content.auto = FriendMatch.OwnLineUp(), LuaHelper.GetMatchSetting().AutoMode
    return content
end

function Friends.Invite(friend)
    -- The user wants to play now, so new invitations are shown again, perhaps to a second match.
    invitationCount = 0
    Network.Send(MessageId.Invite, WithLineUp { user = friend.user })
    Dialog.ShowTip("Invited", friend.name)
end

function Friends.OnInvited(from)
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
        Dialog.ShowTip("InvitedBy", from.name)
        return No()
    end
    invitationCount, lastInvitation, openInvitations[sender] = invitationCount + 1, os.time(), true
    local isLast = invitationCount == maxInvitations
    Dialog.Ask(Texts.Get("InvitedBy", from.name), Texts.Get("InvitedPlay"), function()
        invitationCount, openInvitations[sender] = 0, nil
        Network.Send(MessageId.Answer, WithLineUp { user = from.user, yes = true })
    end, function()
        openInvitations[sender] = nil
        No()
        if isLast then Dialog.ShowTip("InvitesRest") end
    end)
end

return Friends
