-- Simulates a careful manager, who trains players, considers the scouts' finds and follows their advice about the next opponent.
local Manager = {}

-- Mean strength of the line-up in its positions.
local function ValueInPositions()
    local sum, slots = 0, LineUp.Slots()
    for place, man in ipairs(LineUp.Men()) do sum = sum + Man.Strength(man) * Man.Fits(man, slots[place].role) / 100 end
    return sum / #slots
end

-- Mean strength that may be given up for a formation that counters the opponent's.
local maxLoss = 1

-- Chooses the line-up before a match. `counters`: with the style and formation that counter the opponent's.
function Manager.Prepare(other, counters)
    local eleven, forms = Club.now.eleven, {}
    for _, form in ipairs(LineUp.Forms) do
        LineUp.Strongest(form)
        forms[form] = ValueInPositions()
    end
    local best = LineUp.Forms[1]
    for _, form in ipairs(LineUp.Forms) do
        if forms[form] > forms[best] then best = form end
    end
    if counters and other then
        for i, style in ipairs(Styles) do
            if style.answers == Styles[Season.Style(other)].name then eleven.style = i end
        end
        for form, shape in pairs(Shapes) do
            if shape.answers == Squads[other].form and forms[form] > forms[best] - maxLoss then best = form end
        end
    end
    LineUp.Strongest(best)
end

-- Uses up all training sessions: the youngest players first, always on the weakest of the abilities that count for their role.
-- `by`: points per session.
function Manager.Train(by)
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

-- Signs the scouted player if he is, or will be, better than the weakest player of his line, who is released if the squad is
-- full.
function Manager.Scouted()
    local man, worst = Club.now.scout, nil
    if not man then return end
    for _, other in ipairs(Club.now.men) do
        local worse = not worst or Man.Strength(other) < Man.Strength(worst)
        if worse and Man.Line(other) == Man.Line(man) and Club.CanLetGo(other) then worst = other end
    end
    if not worst or math.max(Man.Strength(man), man.top - 4) <= Man.Strength(worst) then Club.now.scout = nil return end
    if #Club.now.men >= Club.Most then Club.LetGo(worst) end
    Club.TakeScouted()
end

-- Brings two players of our own academy into the line-up, each for the weakest player whose role he can fill.
function Manager.Boys()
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

return Manager
