-- Events for scripts: `On` adds a handler for a name, and `Brocast` calls all handlers of a name.
local Event = {}

local handlers = {}

function Event.On(name, handler)
    handlers[name] = handlers[name] or {}
    table.insert(handlers[name], handler)
end

function Event.Off(name, handler)
    for i, other in ipairs(handlers[name] or {}) do
        if other == handler then return table.remove(handlers[name], i) end
    end
end

function Event.Brocast(name, ...)
    -- Iterates over a copy, because a handler may remove itself.
    for _, handler in ipairs({ unpack(handlers[name] or {}) }) do handler(...) end
end

return Event
