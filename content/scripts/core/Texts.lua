-- Localised texts, by key, with placeholders.
local Texts = {}

-- Returns a text. "{0}" in it stands for the first argument, "{1}" for the second.
function Texts.Get(key, ...)
    local text = LTLocalization.GetText(key)
    local arguments = { ... }
    return (text:gsub("{(%d)}", function(number) return tostring(arguments[number + 1] or "") end))
end

function Texts.List(...)
    return table.concat({ ... }, Texts.Get("Comma"))
end

-- Joins two sentences. A Chinese full stop needs no space after it.
function Texts.Join(first, second)
    return (first:find("。$") and first or first .. " ") .. second
end

-- Ordinal numbers such as 1st and 2nd, from the texts Place1, Place2 and so on.
function Texts.Ordinal(place)
    return Texts.Get("Place" .. place)
end

-- Writes a number as a word if it is not above seven.
function Texts.Number(number)
    return number >= 0 and number <= 7 and Texts.Get("Number" .. number) or tostring(number)
end

function Texts.Role(role)
    return Texts.Get("Role" .. Roles[role].name)
end

-- Writes a number with its sign: "+5", or "−4" with a real minus sign.
function Texts.Signed(number)
    return number > 0 and "+" .. number or number < 0 and "−" .. -number or "0"
end

return Texts
