-- Screen: the list of episodes.
local Story = { tab = "Story" }

-- The number of league matches that have to be played before each episode.
Story.RequiredMatches = { 0, 5, 14 }

function Story.MatchesPlayed()
    local season = Club.now.season
    return (season.no - 1) * Season.Matches + #season.results
end

-- Returns the episode that is ready to be shown, or 0.
function Story.GetWaitingEpisode()
    local episode = Club.now.story.next
    return Story.RequiredMatches[episode] and Story.MatchesPlayed() >= Story.RequiredMatches[episode] and episode or 0
end

-- The character who leads through each episode.
local hosts = { "Halvard", "Orla", "Halvard" }

function Story:ShowHost(episode)
    local player = Episode.FindCharacter(hosts[episode])
    PlayerModels.Show(self.ui:Find(Image, "man"), player, "crossed", player.shirt)
    self.ui:Find(Text, "answer/name").Value = Texts.Get("Episode" .. episode)
    self.ui:Find(Text, "answer/how").Value = Texts.Get("Episode" .. episode .. "About")
end

-- Whether an episode can be seen, and a text that says when.
local function Availability(episode)
    local nextEpisode, matchesLeft = Club.now.story.next, Story.RequiredMatches[episode] - Story.MatchesPlayed()
    if episode < nextEpisode then return true, Texts.Get("StorySeen") end
    if matchesLeft > 0 then return false, Texts.Get(matchesLeft == 1 and "StoryNext" or "StoryAfter", matchesLeft) end
    return episode == nextEpisode, Texts.Get(episode == nextEpisode and "StoryNow" or "StoryLater")
end

function Story:Show(ui)
    self.ui = ui
    local list = ui:Find(ListView, "list")
    list.Render = function(i, row)
        local open, when = Availability(i + 1)
        row.Title = Texts.Get("Episode" .. i + 1)
        row:Find(Text, "title").Color = open and "#fff" or "#aeb8c8"
        row:Find(Text, "when").Value = when
    end
    list.Chosen = function()
        -- The guide starts the first episode itself when it is told that the user has chosen it.
        if list.Selected == 0 and Guide.IsAwaiting("watch") then
            self.watched = 1
            return Guide.ReportAction("watch")
        end
        local open, when = Availability(list.Selected + 1)
        if open then
            self.watched = list.Selected + 1
            Game.LoadStory(self.watched)
        else LuaHelper.GetPanelManager().UIManager:ShowTips(when) end
    end
    list.Changed = function()
        self:ShowHost(list.Selected + 1)
        MenuBar.ShowHints()
    end
    list.Count = #Story.RequiredMatches
    -- Selects the episode that was just watched; during the guide, the first one; otherwise the next one.
    local guided = Story.GetWaitingEpisode() == 0 and Club.now.seen.Evenings ~= true
    local first = self.watched or guided and 1 or math.min(Club.now.story.next, #Story.RequiredMatches)
    self.watched = nil
    list.Selected = first - 1
    list:RowAt(first - 1).Focused = true
    self:ShowHost(first)
    -- An episode that is ready starts by itself. Otherwise, the guide introduces the first one.
    if Story.GetWaitingEpisode() == 0 then Guide.Begin("Evenings", {}) end
end

function Story:Hide() PlayerModels.Clear(self.ui:Find(Image, "man")) end

function Story:Hints()
    local open = Availability(math.max(0, self.ui:Find(ListView, "list").Selected) + 1)
    return open and { { key = "Enter", pad = "A", text = "HintWatch" } } or {}
end

return Story
