-- Tables that only exist in scripts, for the C# code.
local ConfigMgr = {}

-- Returns the row with this ID, or nil.
function ConfigMgr.GetLineForCS(id, name)
    return ConfigMgr.Table(name)[tonumber(id)]
end

function ConfigMgr.GetValueForCS(id, field, name)
    local row = ConfigMgr.GetLineForCS(id, name)
    return row and row[field]
end

-- Returns the characters of the story who are also players, by player ID.
local function Players()
    local players = {}
    for _, person in ipairs(RPNPC) do
        local player = person.man
        if person.PlayerID ~= 0 then players[person.PlayerID] = { BaseStat = Player.Strength(player), Role = { player.role } } end
    end
    return players
end

-- Returns a table by its name. "Nation" has a single row, which all players share.
function ConfigMgr.Table(name)
    if name == "RPNPC" then return RPNPC end
    if name == "PlayerDiy" then return Players() end
    return name == "Nation" and { { NationName = (Texts.Get("OurOwn"):gsub("^%l", string.upper)) } } or {}
end

return ConfigMgr
