-- Who is there to play?
local Online = { tab = "Online" }

function Online:Show(ui)
    self.ui = ui
    ui:Find(Image, "answer/bar").Color = Club.Colour()
    Stage.Show(ui:Find(Image, "man"), Club.Man(Club.now.eleven.captain), "crossed")
    self:Draw({ friends = {} })
    Network.Ask(1003, {}, function(answer) self:Draw(answer) end)
end

-- Again whenever a friend comes or goes.
function Online:Draw(answer)
    local ui, friends = self.ui, answer.friends or {}
    if not alive(ui) then return end
    self.friends = friends
    ui:Find(Text, "answer/code").Value = answer.code or Words.Of("NoCode")
    ui:Find(Text, "answer/how").Value = Words.Of(answer.code and "CodeHow" or "CodeNone")
    local list = ui:Find(ListView, "list")
    ui:Find(Text, "none").Visible = #friends == 0
    list.Render = function(i, row)
        local friend = friends[i + 1]
        local record = Club.now.friends[tostring(friend.user)] or { 0, 0, 0 }
        row.Title, row.Icon = friend.name, string.format("ui://CrestAtlasAl/crest_%02d", friend.crest or 1)
        row:Find(Text, "record").Value = record[1] .. "–" .. record[2] .. "–" .. record[3]
        local here = row:Find(Text, "here")
        here.Value, here.Color = Words.Of(friend.here and "IsHere" or "IsAway"), friend.here and "#fff" or "#aeb8c8"
    end
    list.Chosen = function()
        local friend = friends[list.Selected + 1]
        if friend.here then Network.Invite(friend) else Screen.Tell("FriendAway", friend.name) end
    end
    list.Count = #friends
    Screen.Hints()
end

function Online:Add()
    local add, text = self.ui:Find(Widget, "add"), self.ui:Find(Text, "add/code")
    add.Visible, text.Value, text.Focused = true, "", true
    text.Clicked = function()
        add.Visible = false
        Network.Ask(1004, { code = text.Value:upper() }, function(answer)
            Screen.Tell(answer.ok and "FriendAdded" or "FriendUnknown")
            if answer.ok then self:Show(self.ui) end
        end)
    end
end

function Online:Hide() Stage.Clear(self.ui:Find(Image, "man")) end

function Online:Back()
    local add = self.ui:Find(Widget, "add")
    if not add.Visible then return false end
    add.Visible = false
    return true
end

function Online:Hints()
    local hints = { { key = "N", pad = "X", text = "HintAddFriend", call = function() self:Add() end } }
    if self.friends and #self.friends > 0 then table.insert(hints, 1, { key = "Enter", pad = "A", text = "Play" }) end
    return hints
end

return Online
