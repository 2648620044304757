-- Screen: the academy, where training sessions improve the abilities of players.
local Academy = { tab = "Academy" }

function Academy:Show(ui, id)
    self.ui = ui
    if AppConst.PracticeOn then Club.now.sessions = Club.MaxSessions end
    self.man = Club.Player(id or 0) or self.man and Club.Player(self.man.id) or self:ChooseTrainee()
    self:Draw(true)
    self.drill = nil
    -- A key still meant for a shot at the end of the drill must not start another session.
    self.fresh = self.grown ~= nil
    ui:After(0.5, function() self.fresh = false end)
    if self.grown then self:ShowGrowth(self.grown, self.learnt) end
    self.grown = nil
end

-- The youngest of the eleven, who can still improve the most.
function Academy:ChooseTrainee()
    local best
    for _, player in ipairs(LineUp.Players()) do
        if player.role ~= 1 and (not best or player.age < best.age) then best = player end
    end
    return best
end

-- The ability whose training makes the player stronger at once: the lowest of those that determine his strength.
function Academy:FindWeakestAbility(abilities, strong)
    local best = 1
    for i, ability in ipairs(abilities) do
        local before = abilities[best]
        if strong[ability] and (not strong[before] or self.man.a[ability] < self.man.a[before]) then best = i end
    end
    return best
end

function Academy:Draw(fresh)
    local ui, player, left = self.ui, self.man, Club.now.sessions
    ui:Find(Text, "answer/name").Value = player.name
    local strength = Texts.Get("StrengthOf", Player.Strength(player))
    ui:Find(Text, "answer/about").Value = Texts.List(Texts.Role(player.role), Texts.Get("Age", player.age), strength)
    local sessions = left == 0 and "SessionsNone" or left == 1 and "SessionsOne" or "SessionsMany"
    ui:Find(Text, "answer/left").Value = Texts.Get(sessions, left)
    local list, abilities = ui:Find(ListView, "list"), Player.AvailableAbilities(player)
    local strong = {}
    for _, ability in ipairs(Player.KeyAbilities(player)) do strong[ability] = true end
    list.Render = function(i, row)
        local ability = abilities[i + 1]
        row.Title = Texts.Get("Ability" .. Player.Abilities[ability])
        row:Find(Text, "title").Bold = strong[ability] or false
        row:Find(Text, "value").Value = player.a[ability]
        local bar = row:Find(Image, "bar")
        local colour = strong[ability] and Club.ListColour(Club.now.shirts[1], "#f07a26")
        bar.Fill, bar.Color = player.a[ability] / 100, colour or "#aeb8c8"
    end
    list.Changed = function() self:DescribeAbility(self:GetSelectedAbility()) end
    list.Chosen = function(row)
        if MenuBar.IsChosen(row) then self:StartDrill(self:GetSelectedAbility()) end
    end
    list.Count = #abilities
    -- Below the last ability: goalkeepers have one more than others.
    ui:Find(Text, "learns").At = Vector2(64, list.At.Y + #abilities * list:RowAt(0).Size.Y + 2)
    self:ShowTrainingGround()
    self:DescribeAbility(self:GetSelectedAbility())
    if fresh then
        -- After a drill, its ability stays selected, as the user may want to continue.
        list:RowAt((self.drill or self:FindWeakestAbility(abilities, strong)) - 1).Focused = true
        self.model = PlayerModels.Show(ui:Find(Image, "man"), player, "crossed")
    end
end

-- Shows what the player gains once he has learnt an ability for good.
function Academy:DescribeAbility(ability)
    local certificate, missing = Certificates[ability], Player.SessionsLeft(self.man, ability)
    local does = Texts.Get(self.man.role == 1 and certificate.keeper or certificate.does)
    local text = missing == 0 and "LearntForGood" or missing == 1 and "LearntAfterOne" or "LearntAfter"
    self.ui:Find(Text, "learns").Value = Texts.Get(text, Texts.Number(missing), does)
end

-- The ability that is selected in the list.
function Academy:GetSelectedAbility()
    return Player.AvailableAbilities(self.man)[math.max(0, self.ui:Find(ListView, "list").Selected) + 1]
end

-- Shows the training ground. It grows with the strength of the eleven, and helps everybody a little.
function Academy:ShowTrainingGround()
    local strength, phase = LineUp.Strength(), 1
    for i, level in ipairs(Grounds) do
        if strength >= level * 2 then phase = i end
    end
    local following = Grounds[phase + 1]
    self.ui:Find(Text, "ground/name").Value = Texts.Get("Ground" .. phase)
    self.ui:Find(Text, "ground/next").Value = following and Texts.Get("GroundNext", following * 2, math.floor(strength))
        or Texts.Get("GroundLast")
end

-- The drills for each ability, as rows of `MatchDefine`. Goalkeepers train without a drill.
local drills = { 13, 14, 15, 15, 13, 16, 16 }

-- Starts the drill for an ability, or trains it at once if there is none. With a drill, a session brings more.
function Academy:StartDrill(ability)
    if self.fresh then return end
    if Club.now.sessions == 0 then return Dialog.ShowTip("SessionsLater") end
    if self.man.role == 1 or not drills[ability] then return self:Train(ability) end
    if not Player.CanTrain(self.man, ability) then return Dialog.ShowTip("LearntAll") end
    self.drill = ability
    CurrentMatch.Begin("drill", drills[ability])
end

-- Puts the trainee in the position that the drill needs.
function Academy.PlaceTrainee(players, place)
    for i, player in ipairs(players) do
        if player.id == Academy.man.id then players[i], players[place] = players[place], player return end
    end
    players[place] = Academy.man
end

-- Trains the player after a drill, unless the user has left it early.
function Academy.FinishDrill(given)
    if not given then
        local goals = LuaHelper.GetMatchSetting().DrillGoals
        Academy.grown, Academy.learnt = Club.Train(Academy.man, Academy.drill, goals > 0 and 5 or 4)
        ClubStorage.Save()
    end
    CurrentMatch.Leave("Academy")
end

function Academy:Train(ability)
    if self.fresh then return end
    if Club.now.sessions == 0 then return Dialog.ShowTip("SessionsLater") end
    local grown, learnt = Club.Train(self.man, ability, 2)
    if not grown then return Dialog.ShowTip("LearntAll") end
    ClubStorage.Save()
    self:Draw()
    self:ShowGrowth(grown, learnt)
end

function Academy:ShowGrowth(grown, learnt)
    LuaHelper.GetPlayerModelManager():ShowLevelUpEffect(self.model)
    -- Shows the gain beside the player for a moment.
    local more = self.ui:Find(Text, "more")
    more.Value, more.Color = grown > 0 and "+" .. grown or "", Club.Colour()
    if learnt then Dialog.ShowTip("HasLearntForGood", self.man.name) end
    Tween.StopAll(more)
    Tween.Run(more, 1.2, function(part) more.Alpha = part < 0.1 and part * 10 or math.min(1, (1 - part) * 3) end, Ease.Linear)
    MenuBar.Refresh()
end

-- Shows the next player of the squad, or the previous one.
function Academy:ShowOtherPlayer(way)
    self.man = Screen.Step(Club.now.men, self.man, way)
    self:Draw(true)
end

function Academy:Hide()
    PlayerModels.Clear(self.ui:Find(Image, "man"))
end

function Academy:Hints()
    return {
        { key = "Enter", pad = "A", text = "HintTrain", call = function() self:StartDrill(self:GetSelectedAbility()) end },
        { key = "D", pad = "RT", text = "HintWithout", call = function() self:Train(self:GetSelectedAbility()) end },
        { key = "N", pad = "X", text = "HintNextMan", call = function() self:ShowOtherPlayer(1) end },
        { key = "B", pad = "Y", text = "HintManBefore", call = function() self:ShowOtherPlayer(-1) end },
        { key = "F", pad = "Back", text = "HintFriendly", call = function() CurrentMatch.Begin("friendly") end },
        { key = "G", pad = "LT", text = "HintGuides", call = function()
            -- Repeats all guides, but not the questions that the user has already answered.
            local seen = Club.now.seen
            Club.now.seen = { Gentler = seen.Gentler, Harder = seen.Harder, Version = seen.Version }
            Screen.Open("Home")
        end },
    }
end

return Academy
