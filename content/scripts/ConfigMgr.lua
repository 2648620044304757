-- Rows of tables that only scripts have, for the game's own code.
local ConfigMgr = {}

-- A row by its ID, or nothing.
function ConfigMgr.GetLineForCS(id, name)
    return ConfigMgr.Table(name)[tonumber(id)]
end

function ConfigMgr.GetValueForCS(id, field, name)
    local row = ConfigMgr.GetLineForCS(id, name)
    return row and row[field]
end

-- Those of the story who play.
local function Players()
    local players = {}
    for _, person in ipairs(RPNPC) do
        local man = person.man
        if person.PlayerID ~= 0 then players[person.PlayerID] = { BaseStat = Man.Strength(man), Role = { man.role } } end
    end
    return players
end

-- Everybody comes from here.
function ConfigMgr.Table(name)
    if name == "RPNPC" then return RPNPC end
    if name == "PlayerDiy" then return Players() end
    return name == "Nation" and { { NationName = (Words.Of("OurOwn"):gsub("^%l", string.upper)) } } or {}
end

return ConfigMgr
