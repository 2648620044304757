-- Sets up the global environment of scripts. Runs once in each Lua state, before the first script.
local mark, member, global, alive_, text, write, call = ...
local error, pairs, rawset, select, setmetatable, tostring, type = error, pairs, rawset, select, setmetatable, tostring, type
local getmetatable = getmetatable
local running, yield, concat = coroutine.running, coroutine.yield, table.concat

-- Native functions never raise errors themselves: they return `mark` and a message. The error is raised here, so that it names
-- the line in the calling script.
local function check(first, ...)
    if first == mark then error((...), 2) end
    return first, ...
end

local function guard(native)
    return function(...) return check(native(...)) end
end

local operators = {
    __add = "op_Addition", __sub = "op_Subtraction", __mul = "op_Multiply", __div = "op_Division",
    __lt = "op_LessThan", __le = "op_LessThanOrEqual", __eq = "op_Equality", __unm = "op_UnaryNegation",
}

-- Creates the metatable and the class table for a class of the game. Members are looked up when a script first uses them.
local function class(id, name, values)
    local operations, constants, getters, setters, readers, writers = {}, {}, {}, {}, {}, {}

    local function learn(key, ofClass)
        local kind, first, second = member(id, key, ofClass)
        if kind == 1 then operations[key] = guard(first)
        elseif kind == 2 then
            local get, set = getters, setters
            if ofClass then get, set = readers, writers end
            get[key], set[key] = first and guard(first), second and guard(second)
        elseif kind == 3 then constants[key] = first
        else return kind end
    end

    local meta = { __metatable = false, __tostring = guard(text), __call = guard(call) }
    function meta.__index(object, key)
        local found = operations[key]
        if found then return found end
        found = getters[key]
        if found then return found(object) end
        local fault = learn(key, false)
        if fault then error(fault, 2) end
        if operations[key] then return operations[key] end
        found = getters[key]
        if found then return found(object) end
        error(name .. "." .. key .. " is write-only.", 2)
    end
    function meta.__newindex(object, key, value)
        local found = setters[key]
        if not found then
            local fault = learn(key, false)
            if fault then error(fault, 2) end
            found = setters[key]
            if not found then error(name .. "." .. key .. " is read-only.", 2) end
        end
        return found(object, value)
    end
    if values then
        for event, operator in pairs(operators) do
            local kind, native = member(id, operator, true)
            if kind == 1 then
                local call = guard(native)
                meta[event] = event == "__unm" and function(one) return call(one) end or call
            end
        end
    end

    local face = {}
    local function of(_, key)
        local found = operations[key]
        if found then return found end
        found = constants[key]
        if found ~= nil then return found end
        found = readers[key]
        if found then return found() end
        local fault = learn(key, true)
        if fault then error(fault, 2) end
        if operations[key] then return operations[key] end
        if constants[key] ~= nil then return constants[key] end
        found = readers[key]
        return found and found()
    end
    setmetatable(face, {
        __metatable = false,
        __index = of,
        __newindex = function(_, key, value)
            if not writers[key] then
                local fault = learn(key, true)
                if fault then error(fault, 2) end
            end
            local found = writers[key]
            if not found then error(name .. "." .. tostring(key) .. " cannot be set.", 2) end
            return found(value)
        end,
        __call = function(_, ...) return of(nil, "New")(...) end,
        __tostring = function() return name end,
    })
    return meta, face
end

-- An undeclared name refers to a class of the game, else to the script file of that name.
setmetatable(_G, {
    __metatable = false,
    __index = function(_, name)
        local found, fault = global(name)
        if found == mark then error(fault, 2) end
        rawset(_G, name, found)
        return found
    end,
    __newindex = function(_, name) error('"' .. tostring(name) .. '" is not declared as local.', 2) end,
})

local routines = setmetatable({}, { __mode = "k" })

-- Wait(seconds), Wait(tween), Wait(routine), Wait(task), Wait(function): until it has finished or returns true. Wait(): one tick.
local function Wait(...)
    local one = running()
    if not one or not routines[one] then error("Wait works only inside component:Run(..).", 2) end
    local fine, result = yield((...))
    if not fine then error(result, 2) end
    return result
end

local function print(...)
    local words = {}
    for i = 1, select("#", ...) do words[i] = tostring((select(i, ...))) end
    write(concat(words, " "))
end

local time = { time = os.time, date = os.date, clock = os.clock, difftime = os.difftime }
local trace = { traceback = debug.traceback }
math.randomseed(os.time())
string.dump = nil
for _, name in pairs { "io", "ffi", "jit", "package", "load", "loadstring", "loadfile", "dofile", "require", "module", "newproxy",
    "getfenv", "setfenv", "collectgarbage", "gcinfo" } do rawset(_G, name, nil) end
rawset(_G, "os", time)
rawset(_G, "debug", trace)
rawset(_G, "Wait", Wait)
rawset(_G, "print", print)
rawset(_G, "alive", guard(alive_))

-- Reloads a changed file: copies its new functions to the existing table, to which others refer, and makes the new table an alias
-- of it.
local function renew(fresh, old)
    for key, value in pairs(fresh) do
        if type(value) == "function" or old[key] == nil then old[key] = value end
    end
    if getmetatable(fresh) then return end
    for key in pairs(fresh) do fresh[key] = nil end
    setmetatable(fresh, { __index = old, __newindex = old })
end

return class, renew, routines
