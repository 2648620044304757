-- The evenings of the story.
local Story = { tab = "Story" }

-- The number of league matches that have to be played before each evening.
Story.After = { 0, 5, 14 }

function Story.Played()
    local season = Club.now.season
    return (season.no - 1) * Season.Matches + #season.results
end

-- The evening that is ready to be shown, or 0.
function Story.Waiting()
    local evening = Club.now.story.next
    return Story.After[evening] and Story.Played() >= Story.After[evening] and evening or 0
end

-- The character who leads through each evening.
local hosts = { "Halvard", "Orla", "Halvard" }

function Story:Meet(evening)
    local player = Evening.Person(hosts[evening])
    PlayerModels.Show(self.ui:Find(Image, "man"), player, "crossed", player.shirt)
    self.ui:Find(Text, "answer/name").Value = Texts.Get("Evening" .. evening)
    self.ui:Find(Text, "answer/how").Value = Texts.Get("Evening" .. evening .. "About")
end

-- Whether an evening can be seen, and a text that says when.
local function Availability(evening)
    local nextEvening, matchesLeft = Club.now.story.next, Story.After[evening] - Story.Played()
    if evening < nextEvening then return true, Texts.Get("StorySeen") end
    if matchesLeft > 0 then return false, Texts.Get(matchesLeft == 1 and "StoryNext" or "StoryAfter", matchesLeft) end
    return evening == nextEvening, Texts.Get(evening == nextEvening and "StoryNow" or "StoryLater")
end

function Story:Show(ui)
    self.ui = ui
    local list = ui:Find(ListView, "list")
    list.Render = function(i, row)
        local open, when = Availability(i + 1)
        row.Title = Texts.Get("Evening" .. i + 1)
        row:Find(Text, "title").Color = open and "#fff" or "#aeb8c8"
        row:Find(Text, "when").Value = when
    end
    list.Chosen = function()
        -- During the guide, the first evening is started by the guide.
        if list.Selected == 0 and Guide.Awaits("watch") then return Guide.Did("watch") end
        local open, when = Availability(list.Selected + 1)
        if open then
            self.watched = list.Selected + 1
            Game.LoadStory(self.watched)
        else LuaHelper.GetPanelManager().UIManager:ShowTips(when) end
    end
    list.Changed = function()
        self:Meet(list.Selected + 1)
        MenuBar.ShowHints()
    end
    list.Count = #Story.After
    -- After an evening, it stays selected. In the guide, the user is asked to choose the first one.
    local guided = Story.Waiting() == 0 and Club.now.seen.Evenings ~= true
    local first = self.watched or guided and 1 or math.min(Club.now.story.next, #Story.After)
    self.watched = nil
    list.Selected = first - 1
    list:RowAt(first - 1).Focused = true
    self:Meet(first)
    -- An evening that is ready starts by itself. Otherwise, the guide introduces the first one.
    if Story.Waiting() == 0 then Guide.Begin("Evenings", {}) end
end

function Story:Hide() PlayerModels.Clear(self.ui:Find(Image, "man")) end

function Story:Hints()
    local open = Availability(math.max(0, self.ui:Find(ListView, "list").Selected) + 1)
    return open and { { key = "Enter", pad = "A", text = "HintWatch" } } or {}
end

return Story
