-- Localised texts, by key, with placeholders.
local Words = {}

-- "{0}" stands for the first argument, "{1}" for the second.
function Words.Of(key, ...)
    local text = LTLocalization.GetText(key)
    local arguments = { ... }
    return (text:gsub("{(%d)}", function(number) return tostring(arguments[number + 1] or "") end))
end

function Words.List(...)
    return table.concat({ ... }, Words.Of("Comma"))
end

-- Joins two sentences. A Chinese full stop needs no space after it.
function Words.Then(first, second)
    return (first:find("。$") and first or first .. " ") .. second
end

-- Ordinal numbers such as 1st and 2nd, from the texts Place1, Place2 and so on.
function Words.Place(place)
    return Words.Of("Place" .. place)
end

-- Numbers up to seven are written as words.
function Words.Number(number)
    return number >= 0 and number <= 7 and Words.Of("Number" .. number) or tostring(number)
end

function Words.Role(role)
    return Words.Of("Role" .. Roles[role].name)
end

-- "+5" and "−4", with a real minus sign.
function Words.Signed(number)
    return number > 0 and "+" .. number or number < 0 and "−" .. -number or "0"
end

return Words
