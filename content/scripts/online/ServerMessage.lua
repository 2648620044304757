-- Checks messages from the server. Anybody can run a server, so each message is checked once, here. All other code can then rely
-- on the fields and types listed below.
local ServerMessage = {}

local function Whole(min, max)
    return function(value) return type(value) == "number" and value % 1 == 0 and value >= min and value <= max end
end
local function Text(max)
    return function(value) return type(value) == "string" and #value <= max end
end
local function Boolean(value) return type(value) == "boolean" end
local function Optional(check)
    return function(value) return value == nil or check(value) end
end
local function List(check, minCount, maxCount)
    return function(value)
        if type(value) ~= "table" or #value < minCount or #value > maxCount then return false end
        for _, item in ipairs(value) do
            if not check(item) then return false end
        end
        return true
    end
end
local function Fields(checks)
    return function(value)
        if type(value) ~= "table" then return false end
        for name, check in pairs(checks) do
            if not check(value[name]) then return false end
        end
        return true
    end
end

-- Returns a check for a table with a name. It also cleans the name, so that no user or server can colour or break a dialog with
-- it.
local function Named(checks)
    local IsValid = Fields(checks)
    return function(value)
        if not IsValid(value) then return false end
        value.name = LineUpCheck.Plain(Club.StripMarkup(value.name))
        return true
    end
end

local user, side, seed, name = Whole(1, 2 ^ 31), Whole(0, 1), Whole(1, 2 ^ 32), Text(160)
local crest = Whole(0, 99)
local person = Named { user = user, name = name, crest = crest }
local friend = Named { user = user, name = name, crest = crest, code = Text(6), here = Boolean }
local ticket = Fields { code = Text(6), ticket = Text(64), key = Text(8), port = Whole(1, 65535) }
local result = Fields {
    goals = List(Whole(0, 99), 2, 2), winner = Whole(-1, 1), counts = Boolean, kind = Whole(0, 3), why = Text(40),
}
-- A match that was played to its end without the user.
local missed = Fields { rival = person, side = side, seed = seed }

-- Signs a club with a key that only this user's game has. So a club from a server is only accepted if this user has saved it.
function ServerMessage.SealClub(club)
    local text = cjson.encode(club)
    return { name = club.name, crest = club.crest, text = text, seal = LuaHelper.GetNetManager():Seal(text) }
end

local function Open(answer)
    local kept = answer.club
    answer.club = nil
    if type(kept) == "table" and type(kept.text) == "string" and kept.seal == LuaHelper.GetNetManager():Seal(kept.text) then
        local club = cjson.decode(kept.text)
        answer.club = ClubStorage.IsValid(club) and club or nil
    end
    return true
end

local messages = {
    [MessageId.Ticket] = function(answer) return type(answer.error) == "string" or ticket(answer) end,
    [MessageId.Entered] = Fields { user = user, match = Optional(user) },
    [MessageId.Time] = Fields { s = Text(40), c = Text(40), zone = Optional(Whole(-14, 14)) },
    [MessageId.LoadClub] = Open, [MessageId.SaveClub] = Open,
    [MessageId.Friends] = Fields { code = Text(6), friends = List(friend, 0, 100), asks = List(friend, 0, 100) },
    [MessageId.AddFriend] = Fields { ok = Boolean, asks = Boolean, refused = Boolean, full = Boolean },
    [MessageId.Invite] = person,
    [MessageId.Answer] = Fields { user = user, yes = Boolean, busy = Boolean, expired = Boolean },
    [MessageId.Match] = Fields {
        match = user, side = side, seed = seed, define = Whole(1, 2 ^ 31), lineups = List(Text(2 ^ 15), 2, 2), auto = Boolean,
        own = Boolean, rival = person, back = Boolean,
    },
    [MessageId.Rival] = Fields { state = Whole(0, 2), wait = Whole(0, 600) },
    [MessageId.Result] = function(answer) return result(answer) and (not answer.rival or missed(answer)) end,
}

-- Parses and checks a message. Returns nil if it is invalid.
function ServerMessage.Parse(id, text)
    local isReadable, answer = pcall(cjson.decode, text)
    local check = messages[id]
    if isReadable and type(answer) == "table" and (not check or check(answer)) then return answer end
    print("Ignored invalid message " .. id .. " from the server.")
end

return ServerMessage
