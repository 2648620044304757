-- The servers offered by the login panel, with a summary of the user's club on each.
local ServerList = {}

-- `isKnown`: the user has seen the list, so the next click connects. `isShown`: the login panel is open and shows it.
ServerList.isKnown, ServerList.isShown = false, false

-- The state of other people's servers, by host: nil is unknown, 1 online, 3 offline.
local states = {}
local online, offline = 1, 3

-- Returns the servers to choose from: this computer, then the others on which the user has played, the last one first.
local function Servers()
    local tag = AppConst.LoginServerIP == Connection.LocalHost and 2 or 1
    local list = { { id = "1", name = Texts.Get("ThisComputer"), state = online, tag = tag } }
    for id = 2, 4 do
        local host = AppConst.ServerOf(id)
        if host ~= Connection.LocalHost then
            table.insert(list, { id = tostring(id), name = host, state = states[host] or 0, tag = id == 2 and 2 or 1 })
        end
    end
    return list
end

-- The file with a summary of the user's club on each server, by host.
local clubsFile = "servers"

local function Clubs()
    local isReadable, clubs = pcall(function() return cjson.decode(table.concat(TeamdataFileMgr.ReadFromFile(clubsFile))) end)
    return isReadable and type(clubs) == "table" and clubs or {}
end

-- Saves the summary of the club on the current server.
function ServerList.SaveClub(club)
    local main = LuaHelper.GetMainManager()
    -- Tools that show a single screen have no server.
    if not alive(main) then return end
    local clubs, _, row = Clubs(), Season.Place()
    clubs[main.IP] = { userName = club.name, userLevel = row.points, userIcon = club.crest }
    pcall(TeamdataFileMgr.WriteOnFile, clubsFile, { cjson.encode(clubs) })
end

-- Returns the servers of the list on which the user has a club, with its summary.
local function ServersWithClub(servers)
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

function ServerList.Show()
    ServerList.isKnown, ServerList.isShown = true, true
    local servers = Servers()
    LuaHelper.SendMessageCommand(NotiConst.Login_Show_Login_Info, {
        userServerInfo = ServersWithClub(servers), serverAreaInfo = { { areaName = Texts.Get("Servers"), serverInfo = servers } },
    })
end

-- Marks a server as online, when the user has entered it and the login panel closes.
function ServerList.Enter(host) states[host], ServerList.isShown = online, false end

-- Marks a server as offline, when it could not be reached. Without a network, its state is unknown.
function ServerList.SetUnreachable(host, hasNetwork) states[host] = hasNetwork and offline or nil end

return ServerList
