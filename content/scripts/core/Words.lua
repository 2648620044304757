-- Texts by their keys, with what belongs into them.
local Words = {}

-- "{0}" is the first thing handed over, "{1}" the second.
function Words.Of(key, ...)
    local text = LTLocalization.GetText(key)
    local things = { ... }
    return (text:gsub("{(%d)}", function(number) return tostring(things[number + 1] or "") end))
end

function Words.List(...)
    return table.concat({ ... }, Words.Of("Comma"))
end

-- One sentence after the other; a Chinese full stop brings its own room.
function Words.Then(first, second)
    return (first:find("。$") and first or first .. " ") .. second
end

-- 1st, 2nd: the texts Place1, Place2 and so on.
function Words.Place(place)
    return Words.Of("Place" .. place)
end

-- Numbers up to seven in words, as people say them.
function Words.Number(number)
    return number >= 0 and number <= 7 and Words.Of("Number" .. number) or tostring(number)
end

function Words.Role(role)
    return Words.Of("Role" .. Roles[role].name)
end

-- "+5" and "−4", with a real minus.
function Words.Signed(number)
    return number > 0 and "+" .. number or number < 0 and "−" .. -number or "0"
end

return Words
