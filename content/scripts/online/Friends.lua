-- Friend requests, and invitations to a match.
local Friends = {}

-- Number of friend requests that await an answer.
local requestCount = 0
-- Invitations shown since the user last accepted one, and the time of the newest.
local invitationCount, lastInvitation = 0, 0
-- Friends whose invitation is still open.
local openInvitations = {}
-- The friend whose invitation the user has accepted last.
local acceptedFrom
-- Protection against endless invitations: after `maxInvitations`, all others are declined for `invitationPause` seconds.
local maxInvitations, invitationPause = 3, 600
-- During a match, the user is told about one invitation in `noticePause` seconds.
local lastNotice, noticePause = 0, 30

-- Uses the absolute value, because the clock may have been set back since.
local function HasPassed(seconds, since) return math.abs(os.time() - since) > seconds end

function Friends.Reset() requestCount, invitationCount, acceptedFrom = 0, 0, nil end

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

-- Tells the user what has become of an invitation. If the user has accepted one too late, invites that friend in return.
function Friends.OnAnswered(answer)
    if answer.expired then
        local friend = acceptedFrom
        acceptedFrom = nil
        if friend and friend.user == answer.user then Friends.Invite(friend) end
    elseif not answer.yes then Dialog.ShowTip(answer.busy and "InviteBusy" or "InviteNo") end
end

-- Declines an invitation during a match, and tells the user about it. Does not ask: the key for a pass could accept by accident
-- and abandon that match.
local function DeclineInMatch(from)
    Network.Send(MessageId.Answer, { user = from.user, yes = false, busy = true })
    if not HasPassed(noticePause, lastNotice) then return end
    lastNotice = os.time()
    LuaHelper.GetSoundManager():PlaySoundEffect("Audio/UI/invited")
    Dialog.ShowTip("InvitedInMatch", from.name)
end

function Friends.OnInvited(from)
    if LuaHelper.GetMatchSetting():IsGameing() then return DeclineInMatch(from) end
    local function No() Network.Send(MessageId.Answer, { user = from.user, yes = false }) end
    -- No dialog is open, so earlier invitations have been closed by other dialogs.
    if not LuaHelper.GetPanelManager().IsCovered then openInvitations = {} end
    -- If a friend repeats an invitation, no second dialog opens.
    local sender = from.user .. " " .. from.name
    if openInvitations[sender] then return end
    if HasPassed(invitationPause, lastInvitation) then invitationCount = 0 end
    if invitationCount == maxInvitations then return No() end
    LuaHelper.GetSoundManager():PlaySoundEffect("Audio/UI/invited")
    invitationCount, lastInvitation, openInvitations[sender] = invitationCount + 1, os.time(), true
    local isLast = invitationCount == maxInvitations
    Dialog.Ask(Texts.Get("InvitedBy", from.name), Texts.Get("InvitedPlay"), function()
        invitationCount, openInvitations[sender], acceptedFrom = 0, nil, from
        Network.Send(MessageId.Answer, WithLineUp { user = from.user, yes = true })
    end, function()
        openInvitations[sender] = nil
        No()
        if isLast then Dialog.ShowTip("InvitesRest") end
    end)
end

return Friends
