-- Screen: the result of a match. The home team comes first.
local Result = {}

-- Texts of the statistics, in the order of the report: the home team's value first.
local statistics = { "Possession", "ShotsAtGoal", "FoulsAndOffsides", "Corners", "FreeKicks", "PassPercent" }

-- The leading number of figures such as "12(5)" and "54%".
local function Number(text) return tonumber(tostring(text):match("^%d+")) or 0 end

function Result:Show(ui, report)
    self.ui, self.report = ui, report
    ui:Find(Image, "score/bar").Color = Club.Colour()
    ui:Find(Text, "score/what").Value = report.given and Texts.Get(report.given) or report.ending or Texts.Get("FullTime")
    local lead = report.news.lead
    self.sides = report.isAway and { report.other, report.own } or { report.own, report.other }
    for i, side in ipairs(self.sides) do
        ui:Find(Image, "score/crest" .. i).Source = side.crest
        ui:Find(Text, "score/name" .. i).Value = side.name
        ui:Find(Text, "score/goals" .. i).Value = side.scorers
        local won = (side == report.own and lead or -lead) >= 0
        ui:Find(Text, "score/name" .. i).Color = won and "#fff" or "#aeb8c8"
        ui:Find(Text, "score/score" .. i).Color = won and "#fff" or "#aeb8c8"
        self:CountUp(ui:Find(Text, "score/score" .. i), side.goals, 0)
    end
    ui:Find(Widget, "figures").Visible = report.figures ~= nil
    for i, figure in ipairs(report.figures and statistics or {}) do
        self:ShowStatistic(i, Texts.Get(figure), report.figures[i * 2 - 1], report.figures[i * 2])
    end
    ui:Find(Text, "next/title").Value, ui:Find(Text, "next/what").Value = report.news.title, report.news.what

    local best = report.best
    ui:Find(Text, "best/name").Value = best and best.man.name or ""
    ui:Find(Text, "best/what").Value = best and self:GetPraise(best) or ""
    ui:Find(Image, "side/man").Visible = best ~= nil
    local pose = report.news.trophy and "trophy" or lead > 0 and "cheer" or "crossed"
    local up = report.news.trophy or report.news.up
    -- The music becomes quieter for this sound. A draw has none.
    local sound = up and "title" or lead > 0 and "won" or lead < 0 and "lost"
    if sound then LuaHelper.GetSoundManager():PlaySoundEffect("Audio/UI/" .. sound, true) end
    -- The shirt that the best player has just worn, which was not the first one if the opponents had the same colour.
    local worn = best and best.man.role == 1 and report.own.keeper or report.own.shirt
    if best then PlayerModels.Show(ui:Find(Image, "side/man"), best.man, pose, worn) end

    local go, later = ui:Find(Widget, "go"), ui:Find(Widget, "later")
    go.Title, later.Title = Texts.Get(report.scouted and "MeetHim" or "GoOn"), Texts.Get("Later")
    later.Visible = report.scouted
    self.fresh = true
    ui:After(0.5, function() self.fresh = false end)
    go.Clicked = function() self:Leave(report.scouted and "Card" or report.back) end
    later.Clicked = function() self:Leave("Home") end
    go.Focused = true
end

-- Returns a text with the best player's rating, and in what he surpassed everybody else.
function Result:GetPraise(best)
    local words = { Texts.Get(best.ofAll and "ManOfTheMatch" or "OurBestMan", string.format("%.1f", best.rating)) }
    for _, deed in ipairs(best.praise) do table.insert(words, Texts.Get(deed)) end
    return Texts.List(unpack(words))
end

-- Counts a figure up from 0. `place`: its index; the figures start one after the other.
function Result:CountUp(text, to, place)
    local tween = TweenUtils.TweenFloat(0, to, 0.6, function(value)
        -- The user may have left the screen already.
        if alive(text) then text.Value = math.floor(value + 0.5) end
    end)
    TweenUtils.SetDelay(tween, place * 0.1)
    TweenUtils.SetTarget(tween, text)
    text.Value = 0
end

function Result:ShowStatistic(i, title, home, away)
    local row, a, b = self.ui:Find(Widget, "figures/row" .. i), Number(home), Number(away)
    row.Title = title
    row:Find(Text, "left").Value, row:Find(Text, "right").Value = home:gsub("%(", " ("), away:gsub("%(", " (")
    local maximum = tostring(home):find("%%") and 100 or math.max(a, b, 1) * 1.25
    for side, value in ipairs { a, b } do
        local bar = row:Find(Image, "bar" .. side)
        -- The colours that both teams have just worn, so that nobody confuses them.
        bar.Color = TeamLook.ColorOf(self.sides[side].shirt)
        bar.Fill = 0
        Tween.Run(bar, 0.6, function(part) bar.Fill = value / maximum * part end, Ease.OutCubic):Delay(i * 0.1)
    end
end

function Result:Hide()
    PlayerModels.Clear(self.ui:Find(Image, "side/man"))
end

-- Leaves the screen, unless it has just opened: keys pressed just after the final whistle were still meant for a pass or a shot.
function Result:Leave(screen)
    if not self.fresh then CurrentMatch.Leave(screen) end
end

function Result:Back()
    self:Leave(self.report.back)
    return true
end

return Result
