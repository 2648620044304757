-- A user whose online match ended while they were disconnected.
local Away = {}

-- Returns the messages that are shown afterwards, and the wins, draws and losses against the opponent, a friend.
function Away.Returns()
    local told = {}
    Texts.Get = function(key, ...) return table.concat({ key, ... }, " ") end
    Dialog.ShowMessage = function(_, ended) table.insert(told, table.concat(ended, "; ")) end
    local ann = { user = 7, name = "Ann" }
    local lost = { goals = { 3, 1 }, winner = 0, counts = true, kind = 1, why = "", seed = 5, side = 1, rival = ann }
    local given = { goals = { 0, 0 }, winner = 1, counts = true, kind = 3, why = "", seed = 6, side = 1, rival = ann }
    Club.now = nil
    FriendMatch.HandleResult(lost)
    Club.Create { slot = 9, name = "Testers", short = "TST", crest = 12, shirts = { 6, 3, 1 }, captain = 9, seed = 1 }
    FriendMatch.ReportMissedMatches()
    FriendMatch.HandleResult(given)
    -- The server sends a result again if it does not know whether the user has received it.
    FriendMatch.HandleResult(given)
    return table.concat(told, "; "), table.concat(Club.now.friends["7"], "-")
end

return Away
