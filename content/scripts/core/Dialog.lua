-- Messages and questions to the user.
local Dialog = {}

-- Shows a short message over the screen.
function Dialog.ShowTip(key, ...)
    LuaHelper.GetPanelManager().UIManager:ShowTips(Texts.Get(key, ...))
end

-- Shows a message that must not be missed: it stays until the user has read it.
function Dialog.ShowMessage(title, lines)
    LuaHelper.GetPanelManager().UIManager:Creat(MessageBox, "MessageBox")
    LuaHelper.SendMessageCommand(NotiConst.Message_Box, { title, table.concat(lines, "\n") })
end

-- Asks a question, and calls `yes` or `no` with the answer. The buttons may have texts of their own.
function Dialog.Ask(title, text, yes, no, yesKey, noKey)
    LuaHelper.GetPanelManager().UIManager:OpenWindow(title, text, Texts.Get(yesKey or "Yes"), yes, Texts.Get(noKey or "No"), no)
end

-- Asks about something that cannot be undone: no is the default answer.
function Dialog.Confirm(title, text, yes, yesKey, noKey, no)
    LuaHelper.GetPanelManager().UIManager:OpenDoubtful(title, text, yes, yesKey or "Yes", noKey or "No", no)
end

return Dialog
