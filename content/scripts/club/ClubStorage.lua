-- Saves the club on this computer and on the server, and finds the newer copy: `rev` counts how often it has been saved.
local ClubStorage = {}

local clubFile = "club"
-- Content of the club file when this window of the game last read or saved it. If the file differs, another window has saved it.
local lastContent = ""

-- Returns the club saved on this computer, or nil, and whether there is a damaged one.
local function ReadFile()
    local lines, text
    local isReadable, club = pcall(function()
        lines = TeamdataFileMgr.ReadFromFile(clubFile)
        text = table.concat(lines or {})
        return cjson.decode(text)
    end)
    local isValid = isReadable and ClubStorage.IsValid(club)
    -- An older club than this window's own is not loaded, so `Save` has to back it up.
    if not isValid or not Club.now or club.rev > Club.now.rev then lastContent = text or "" end
    if isValid then return club end
    -- Keeps the damaged file, which a new club would overwrite.
    if lines then pcall(TeamdataFileMgr.WriteOnFile, clubFile .. "-damaged", lines) end
    return nil, lines ~= nil
end

-- Whether the data is a club: it must have a league table and a line-up, without which no match can begin. Checks a copy, because
-- creating the team may change the line-up.
function ClubStorage.IsValid(club)
    if type(club) ~= "table" or club.v ~= 1 or type(club.rev) ~= "number" then return false end
    local current = Club.now
    Club.now = cjson.decode(cjson.encode(club))
    local isValid = pcall(function() return Season.Place(), LineUp.Strength(), MatchTeams.CreateOwn() end)
    Club.now = current
    return isValid
end

-- Keeps the text of a club that is about to be replaced.
local function BackUp(text) pcall(TeamdataFileMgr.WriteOnFile, clubFile .. "-before", { text }) end

-- Saves the club. A full disk must not stop the game between a match and its result.
function ClubStorage.Save()
    Club.now.rev = Club.now.rev + 1
    local isSaved, fault = pcall(function()
        -- Another window of the game may have saved a newer club. That one is kept as a backup.
        local content = table.concat(TeamdataFileMgr.ReadFromFile(clubFile) or {})
        if content ~= "" and content ~= lastContent then TeamdataFileMgr.WriteOnFile(clubFile .. "-before", { content }) end
        local text = cjson.encode(Club.now)
        TeamdataFileMgr.WriteOnFile(clubFile, { text })
        lastContent = text
    end)
    if not isSaved then
        print(fault)
        Dialog.ShowTip("ClubNotKept")
    end
    ClubStorage.Upload()
end

-- Replaces the club by a newer copy, after a backup, and tells the user.
local function UseNewer(club)
    BackUp(cjson.encode(Club.now))
    Club.now = club
    Dialog.ShowTip("ClubNewer")
    Screen.Renew()
end

-- Sends the club to the server, which returns its own copy if that is newer.
function ClubStorage.Upload()
    local club = Club.now
    ServerList.SaveClub(club)
    if not Connection.IsOnline() then return end
    Network.Ask(MessageId.SaveClub, { rev = club.rev, club = ServerMessage.SealClub(club) }, function(answer)
        if answer.club and answer.club.rev > Club.now.rev then UseNewer(answer.club) end
    end)
end

-- Compares the club with the server's copy, which may have been saved from another computer, and replaces the older one.
function ClubStorage.Synchronise()
    Network.Ask(MessageId.LoadClub, {}, function(answer)
        if answer.club and answer.club.rev >= Club.now.rev then UseNewer(answer.club) else ClubStorage.Upload() end
    end)
end

-- Loads the club again if another window has saved a newer one. Called when the user returns to this window.
function ClubStorage.LookForNewer()
    if not Club.now or not Screen.Now() or not Screen.Now().tab or LuaHelper.GetMatchSetting():IsGameing() then return end
    local copy = ReadFile()
    if copy and copy.rev > Club.now.rev then UseNewer(copy) end
end

-- Loads the newer of the copies on this computer and on the server. Called again until `SetWaitLoginMsg` ends the wait.
function ClubStorage.Load()
    local copy, isDamaged = Club.now, false
    if not copy then copy, isDamaged = ReadFile() end
    local function Use(club)
        if copy and (not club or copy.rev > club.rev) then club = copy end
        if copy and club.rev > copy.rev then BackUp(cjson.encode(copy)) end
        Club.now = club
        if club then
            ServerList.SaveClub(club)
            LuaHelper.GetMainManager():UpdateLogUserInfo({ userName = club.name, userLevel = club.season.no })
            Club.ReportEvent("OnEnterGame")
        end
        -- Explains why a user who had a club is about to choose a new one.
        if isDamaged and not club then Dialog.ShowMessage(Texts.Get("ClubLost"), { Texts.Get("ClubLostWhy") }) end
        FriendMatch.ReportMissedMatches()
        LuaHelper.GetMainManager():SetWaitLoginMsg(false)
        if club and club == copy and Connection.IsOnline() then ClubStorage.Upload() end
    end
    if not Connection.IsOnline() then return Use(nil) end
    Network.Ask(MessageId.LoadClub, {}, function(answer) Use(answer.club) end)
end

return ClubStorage
