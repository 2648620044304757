-- Somebody who runs a club with care: he trains, looks at whom the scouts bring, and reads what they say about the next opponent.
local Person = {}

-- What the eleven bring into their places, on average.
local function Worth()
    local sum, slots = 0, LineUp.Slots()
    for place, man in ipairs(LineUp.Men()) do sum = sum + Man.Strength(man) * Man.Fits(man, slots[place].role) / 100 end
    return sum / #slots
end

-- So much strength an answering formation may cost.
local price = 1

-- Before a match. `answers`: he follows the scout.
function Person.Prepare(other, answers)
    local eleven, forms = Club.now.eleven, {}
    for _, form in ipairs(LineUp.Forms) do
        LineUp.Strongest(form)
        forms[form] = Worth()
    end
    local best = LineUp.Forms[1]
    for _, form in ipairs(LineUp.Forms) do
        if forms[form] > forms[best] then best = form end
    end
    if answers and other then
        for i, style in ipairs(Styles) do
            if style.answers == Styles[Season.Style(other)].name then eleven.style = i end
        end
        for form, shape in pairs(Shapes) do
            if shape.answers == Squads[other].form and forms[form] > forms[best] - price then best = form end
        end
    end
    LineUp.Strongest(best)
end

-- The youngest of the eleven first, always where it makes him stronger. A drill that he plays brings `by`.
function Person.Train(by)
    local men = LineUp.Men()
    table.sort(men, function(a, b) return a.age < b.age or a.age == b.age and a.id < b.id end)
    for _, man in ipairs(men) do
        while Club.now.sessions > 0 do
            local weakest
            for _, ability in ipairs(Man.Strong(man)) do
                if man.a[ability] < Man.Best and (not weakest or man.a[ability] < man.a[weakest]) then weakest = ability end
            end
            if not weakest or Club.Train(man, weakest, by) == nil then break end
        end
    end
end

-- Takes a man who is better than somebody of his line, or will be; for him the weakest of them goes when there is no place left.
function Person.Scouted()
    local man, worst = Club.now.scout, nil
    if not man then return end
    for _, one in ipairs(Club.now.men) do
        local worse = not worst or Man.Strength(one) < Man.Strength(worst)
        if worse and Man.Line(one) == Man.Line(man) and Club.CanLetGo(one) then worst = one end
    end
    if not worst or math.max(Man.Strength(man), man.top - 4) <= Man.Strength(worst) then Club.now.scout = nil return end
    if #Club.now.men >= Club.Most then Club.LetGo(worst) end
    Club.TakeScouted()
end

-- Two boys of the own academy play, each for whom one would miss least.
function Person.Boys()
    local playing = 0
    for _, boy in ipairs(LineUp.Bench()) do
        local weakest
        for place, man in ipairs(LineUp.Men()) do
            local fits = Man.Fits(boy, LineUp.Slots()[place].role) > 90 and not Man.IsBoy(man)
            if fits and (not weakest or Man.Strength(man) < Man.Strength(weakest)) then weakest = man end
        end
        if playing < 2 and weakest and boy.role ~= 1 and boy.from == Club.now.slot and Man.IsBoy(boy) and boy.out == 0
            and LineUp.Swap(boy.id, weakest.id) then playing = playing + 1 end
    end
end

return Person
