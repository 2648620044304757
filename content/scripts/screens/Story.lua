-- What happens beside the pitch?
local Story = { tab = "Story" }

-- How many league matches have to be played before each evening.
Story.After = { 0, 5, 14 }

function Story.Played()
    local season = Club.now.season
    return (season.no - 1) * Season.Matches + #season.results
end

-- The evening that waits to be told, or 0.
function Story.Waiting()
    local evening = Club.now.story.next
    return Story.After[evening] and Story.Played() >= Story.After[evening] and evening or 0
end

-- Who leads through each evening.
local tellers = { "Halvard", "Orla", "Halvard" }

function Story:Meet(evening)
    local man = Evening.Person(tellers[evening])
    Stage.Show(self.ui:Find(Image, "man"), man, "crossed", man.shirt)
end

function Story:Show(ui)
    self.ui = ui
    local following = Club.now.story.next
    local left = Story.After[following] and math.max(0, Story.After[following] - Story.Played())
    ui:Find(Text, "answer/name").Value = Words.Of(Story.After[following] and "Evening" .. following or "StoryTold")
    ui:Find(Text, "answer/how").Value = not left and Words.Of("StoryTold2") or left == 0 and Words.Of("StoryNow") or Words.Of("StoryAfter", left)
    local list = ui:Find(ListView, "list")
    list.Render = function(i, row)
        local evening = i + 1
        local open = evening < following or evening == following and left == 0
        row.Title = Words.Of("Evening" .. evening)
        row:Find(Text, "title").Color = open and "#fff" or "#aeb8c8"
        row:Find(Text, "when").Value = Words.Of(evening < following and "StorySeen" or open and "StoryNow" or "StoryLater")
    end
    list.Chosen = function()
        local evening = list.Selected + 1
        if evening < following or evening == following and left == 0 then Game.TellStory(evening) else Screen.Tell("StoryAfter", left) end
    end
    list.Changed = function() self:Meet(list.Selected + 1) end
    list.Count = #Story.After
    local first = math.min(following, #Story.After)
    list.Selected = first - 1
    list:RowAt(first - 1).Focused = true
    self:Meet(first)
end

function Story:Hide() Stage.Clear(self.ui:Find(Image, "man")) end

function Story:Hints()
    return { { key = "Enter", pad = "A", text = "HintWatch" } }
end

return Story
