-- Simulates a careful manager, who trains players, considers the scouts' finds and follows their advice about the next opponent.
local Manager = {}

-- Mean strength of the line-up in its positions.
local function ValueInPositions()
    local sum, slots = 0, LineUp.Slots()
    for place, player in ipairs(LineUp.Players()) do
        sum = sum + Player.Strength(player) * Player.Fit(player, slots[place].role) / 100
    end
    return sum / #slots
end

-- Mean strength that may be given up for a formation that counters the opponent's.
local maxLoss = 1

-- Chooses the line-up before a match. `counters`: with the style and formation that counter the opponent's.
function Manager.Prepare(other, counters)
    local eleven, forms = Club.now.eleven, {}
    for _, form in ipairs(LineUp.FormationNames) do
        LineUp.PickStrongest(form)
        forms[form] = ValueInPositions()
    end
    local best = LineUp.FormationNames[1]
    for _, form in ipairs(LineUp.FormationNames) do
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
    LineUp.PickStrongest(best)
end

-- Uses up all training sessions: the youngest players first, always on the weakest of the abilities that count for their role.
-- `by`: points per session.
function Manager.Train(by)
    local players = LineUp.Players()
    table.sort(players, function(a, b) return a.age < b.age or a.age == b.age and a.id < b.id end)
    for _, player in ipairs(players) do
        while Club.now.sessions > 0 do
            local weakest
            for _, ability in ipairs(Player.KeyAbilities(player)) do
                local value = player.a[ability]
                if value < Player.MaxAbility and (not weakest or value < player.a[weakest]) then weakest = ability end
            end
            if not weakest or Club.Train(player, weakest, by) == nil then break end
        end
    end
end

-- Signs the scouted player if he is, or will be, better than the weakest player of his line, who is released if the squad is
-- full.
function Manager.Scouted()
    local player, worst = Club.now.scout, nil
    if not player then return end
    for _, other in ipairs(Club.now.men) do
        local worse = not worst or Player.Strength(other) < Player.Strength(worst)
        if worse and Player.Line(other) == Player.Line(player) and Club.CanRelease(other) then worst = other end
    end
    if not worst or math.max(Player.Strength(player), player.top - 4) <= Player.Strength(worst) then
        Club.now.scout = nil
        return
    end
    if #Club.now.men >= Club.MaxPlayers then Club.Release(worst) end
    Club.SignScouted()
end

-- Brings two players of our own academy into the line-up, each for the weakest player whose role he can fill.
function Manager.Boys()
    local playing = 0
    for _, boy in ipairs(LineUp.Bench()) do
        local weakest
        for place, player in ipairs(LineUp.Players()) do
            local fits = Player.Fit(boy, LineUp.Slots()[place].role) > 90 and not Player.IsBoy(player)
            if fits and (not weakest or Player.Strength(player) < Player.Strength(weakest)) then weakest = player end
        end
        if playing < 2 and weakest and boy.role ~= 1 and boy.from == Club.now.slot and Player.IsBoy(boy) and boy.out == 0
            and LineUp.Swap(boy.id, weakest.id) then playing = playing + 1 end
    end
end

return Manager
