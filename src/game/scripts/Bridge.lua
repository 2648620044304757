-- Sets up the global environment of scripts. Runs once in each Lua state, before the first script.
local errorMark, findMember, findGlobal, isAlive, describe, log, callDelegate = ...
local error, pairs, rawset, select, setmetatable, tostring, type = error, pairs, rawset, select, setmetatable, tostring, type
local getmetatable = getmetatable
local running, yield, concat = coroutine.running, coroutine.yield, table.concat

-- Native functions never raise errors themselves: they return `errorMark` and a message. The error is raised here, so that it
-- names the line in the calling script.
local function check(first, ...)
    if first == errorMark then error((...), 2) end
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
local function class(id, name, isStruct)
    local methods, constants, getters, setters, staticGetters, staticSetters = {}, {}, {}, {}, {}, {}

    local function lookUp(key, isStatic)
        local kind, first, second = findMember(id, key, isStatic)
        if kind == 1 then methods[key] = guard(first)
        elseif kind == 2 then
            local get, set = getters, setters
            if isStatic then get, set = staticGetters, staticSetters end
            get[key], set[key] = first and guard(first), second and guard(second)
        elseif kind == 3 then constants[key] = first
        else return kind end
    end

    local meta = { __metatable = false, __tostring = guard(describe), __call = guard(callDelegate) }
    function meta.__index(object, key)
        local found = methods[key]
        if found then return found end
        found = getters[key]
        if found then return found(object) end
        local fault = lookUp(key, false)
        if fault then error(fault, 2) end
        if methods[key] then return methods[key] end
        found = getters[key]
        if found then return found(object) end
        error(name .. "." .. key .. " is write-only.", 2)
    end
    function meta.__newindex(object, key, value)
        local found = setters[key]
        if not found then
            local fault = lookUp(key, false)
            if fault then error(fault, 2) end
            found = setters[key]
            if not found then error(name .. "." .. key .. " is read-only.", 2) end
        end
        return found(object, value)
    end
    if isStruct then
        for event, operator in pairs(operators) do
            local kind, native = findMember(id, operator, true)
            if kind == 1 then
                local call = guard(native)
                meta[event] = event == "__unm" and function(one) return call(one) end or call
            end
        end
    end

    local classTable = {}
    local function getStatic(_, key)
        local found = methods[key]
        if found then return found end
        found = constants[key]
        if found ~= nil then return found end
        found = staticGetters[key]
        if found then return found() end
        local fault = lookUp(key, true)
        if fault then error(fault, 2) end
        if methods[key] then return methods[key] end
        if constants[key] ~= nil then return constants[key] end
        found = staticGetters[key]
        return found and found()
    end
    setmetatable(classTable, {
        __metatable = false,
        __index = getStatic,
        __newindex = function(_, key, value)
            if not staticSetters[key] then
                local fault = lookUp(key, true)
                if fault then error(fault, 2) end
            end
            local found = staticSetters[key]
            if not found then error(name .. "." .. tostring(key) .. " cannot be set.", 2) end
            return found(value)
        end,
        __call = function(_, ...) return getStatic(nil, "New")(...) end,
        __tostring = function() return name end,
    })
    return meta, classTable
end

-- An undeclared name refers to a class of the game, else to the script file of that name.
setmetatable(_G, {
    __metatable = false,
    __index = function(_, name)
        local found, fault = findGlobal(name)
        if found == errorMark then error(fault, 2) end
        rawset(_G, name, found)
        return found
    end,
    __newindex = function(_, name) error('"' .. tostring(name) .. '" is not declared as local.', 2) end,
})

local routines = setmetatable({}, { __mode = "k" })

-- Wait(seconds), Wait(tween), Wait(routine), Wait(task): waits until it is over. Wait(function): waits until the function returns
-- true. Wait(): waits for one tick.
local function Wait(...)
    local thread = running()
    if not thread or not routines[thread] then error("Wait works only inside component:Run(..).", 2) end
    local succeeded, result = yield((...))
    if not succeeded then error(result, 2) end
    return result
end

local function print(...)
    local words = {}
    for i = 1, select("#", ...) do words[i] = tostring((select(i, ...))) end
    log(concat(words, " "))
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
rawset(_G, "alive", guard(isAlive))

-- Reloads a changed file: copies its new functions to the existing table, to which others refer, and makes the new table an alias
-- of it.
local function reload(fresh, old)
    for key, value in pairs(fresh) do
        if type(value) == "function" or old[key] == nil then old[key] = value end
    end
    if getmetatable(fresh) then return end
    for key in pairs(fresh) do fresh[key] = nil end
    setmetatable(fresh, { __index = old, __newindex = old })
end

return class, reload, routines
