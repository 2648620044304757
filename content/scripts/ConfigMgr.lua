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

-- The files of the story have these names.
function ConfigMgr.Table(name)
    return name == "RPNPC" and RPNPC or name == "PlayerDiy" and PlayerDiy or name == "PlayerBasic" and PlayerBasic or name == "Nation" and Nation or {}
end

return ConfigMgr
