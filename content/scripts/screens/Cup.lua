-- Screen with two pages: the cup, and the moments (see Moments.lua).
local Cup = { tab = "Cup", pages = { "Cup", "Moments" } }

local rounds = { "CupThree", "CupFive", "CupFinal" }

function Cup:Show(ui)
    self.ui = ui
    self:Turn()
end

function Cup:Turn()
    self.ui:Find(Widget, "cup").Visible, self.ui:Find(Widget, "moments").Visible = self.page == "Cup", self.page == "Moments"
    PlayerModels.Clear(self.ui:Find(Image, "man"))
    self.ui:Find(Image, "man").Visible = false
    if self.page == "Cup" then self:ShowRounds() else self:ShowMoments() end
end

local function Status(cup, open)
    if Season.IsCupWon() then return "CupWon", "CupWonHow" end
    if cup.out then return "CupOut", "CupOutHow" end
    return rounds[cup.round], not open and "CupLater" or cup.round == #rounds and "CupLast" or "CupOpen"
end

function Cup:ShowRounds()
    local ui, cup, open = self.ui, Club.now.cup, Season.IsCupOpen()
    local answer, how = Status(cup, open)
    ui:Find(Text, "cup/answer").Value = Texts.Get(answer)
    ui:Find(Text, "cup/how").Value = Texts.Get(how, Club.DisplayName(Season.CupOpponent()), 2 * math.min(3, cup.round))
    local list = ui:Find(ListView, "cup/rounds")
    list.Render = function(i, row)
        local round = i + 1
        local title = row:Find(Text, "title")
        title.Value = Texts.Get(rounds[round])
        title.Bold = round == cup.round
        title.Color = round == cup.round and not cup.out and "#fff" or "#aeb8c8"
        row:Find(Image, "mark").Visible, row:Find(Image, "mark").Color = round == cup.round, Club.Colour()
        local canPlay = open and round == cup.round
        local when = round < cup.round and "CupDone" or cup.out and (round == cup.round and "CupLost" or "CupNo")
            or canPlay and "CupNow" or Season.Played() >= 2 * round and "CupThen" or "CupAfter"
        row:Find(Text, "what").Value = Texts.Get(when, 2 * round)
    end
    list.Count = #rounds
    local play = ui:Find(Widget, "cup/play")
    play.Visible = open
    play.Clicked = function() CurrentMatch.Begin("cup") end
    if open then play.Focused = true end
    PlayerModels.Show(ui:Find(Image, "man"), Club.Player(Club.now.eleven.captain), Season.IsCupWon() and "trophy" or "ball")
end

function Cup:ShowMoments()
    local list = self.ui:Find(ListView, "moments/list")
    list.Render = function(i, row)
        local done = Club.now.moments[tostring(i + 1)] or 0
        row.Title = Texts.Get("Moment" .. i + 1)
        row:Find(Text, "dots").Value = ("●"):rep(done) .. ("○"):rep(3 - done)
    end
    list.Changed = function() self:ShowMoment(list.Selected + 1) end
    list.Chosen = function(row)
        if MenuBar.IsChosen(row) then self:PlayMoment() end
    end
    list.Count = #Stages
    -- The last moment stays selected, as the user may want to try it again.
    if list.Selected < 0 then list.Selected = self.last or 0 end
    list:RowAt(list.Selected).Focused = true
    self:ShowMoment(list.Selected + 1)
end

-- Starts the moment that is selected in the list.
function Cup:PlayMoment()
    self.last, self.tries = self.ui:Find(ListView, "moments/list").Selected, true
    CurrentMatch.Begin("moment", self.last + 1)
end

function Cup:ShowMoment(number)
    local ui, stage = self.ui:Find(Widget, "moments"), Stages[number]
    ui:Find(Text, "name").Value = Texts.Get("Moment" .. number)
    ui:Find(Text, "when").Value = Texts.Get("MomentWhen", stage.start[1], Club.DisplayName(Moments.Opponent(number)))
    local score, other = ui:Find(Text, "score"), ui:Find(Image, "other")
    score.Value = stage.score[1] .. "–" .. stage.score[2]
    ui:Find(Image, "own").Source = Club.Crest(Club.now.slot)
    other.Source = Club.Crest(Moments.Opponent(number))
    other.At = Vector2(score.At.X + score.Extent.X + 14, other.At.Y)
    for i = 1, 3 do
        local done = Moments.IsTaskDone(number, i)
        ui:Find(Text, "task" .. i).Value = Texts.Get("Task" .. i)
        ui:Find(Text, "task" .. i).Color = done and "#fff" or "#dfe5ee"
        ui:Find(Image, "done" .. i).Color = done and Club.Colour() or "#ffffff30"
    end
    local coach, tasks = Moments.NextCoach()
    local joins = coach and Texts.Get("Trainer" .. coach)
    ui:Find(Text, "tasks").Value = Texts.Get(coach and "CoachNext" or "TasksDone", Moments.TasksDone(), #Stages * 3, tasks, joins)
end

function Cup:Hide()
    -- The dot on the tab is for the cup, so its page opens first. Only those who return from a moment see the moments again.
    if not self.tries then self.page = "Cup" end
    self.tries = false
    PlayerModels.Clear(self.ui:Find(Image, "man"))
end

function Cup:Hints()
    if self.page == "Moments" then
        return { { key = "Enter", pad = "A", text = "Play", call = function() self:PlayMoment() end } }
    end
    return Season.IsCupOpen() and { { key = "Enter", pad = "A", text = "Play", hasButton = true } } or {}
end

return Cup
