-- Events for scripts: `On` adds a handler for a name, and `Brocast` calls all handlers of a name.
local Event = {}

local heard = {}

function Event.On(name, call)
    heard[name] = heard[name] or {}
    table.insert(heard[name], call)
end

function Event.Off(name, call)
    for i, one in ipairs(heard[name] or {}) do
        if one == call then return table.remove(heard[name], i) end
    end
end

function Event.Brocast(name, ...)
    -- Iterates over a copy, because a handler may remove itself.
    for _, call in ipairs({ unpack(heard[name] or {}) }) do call(...) end
end

return Event
