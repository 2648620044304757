-- Screen: an episode of the story, with its characters and their conversation. Its match follows.
local Episode = { view = "Episode", once = true }

-- `people`: in front, on the left, and on the right; "Boy" is the one chosen in the first episode. `led`: a film advances the
-- conversation. `shine`: floodlight on skin and clothes. `hurry`: seconds until a choice is made automatically.
local episodes = {
    { story = "TheKey", people = { "Halvard", "Mika", "Juno" }, dark = true },
    { story = "SixtyMinutes", people = { "Boy", "Orla" }, after = { won = "Heard", lost = "NotYet" }, led = true, shine = 0.12,
        hurry = 60 },
    { story = "FullHouse", people = { "Halvard", "Boy" }, after = { won = "Lights", lost = "Lights" }, shine = 0.12 },
}
local places = { "front", "left", "right" }
-- Seconds of the first episode until the camera stops.
local arrivalTime = 5
-- Seconds that the title of an episode is shown.
local titleTime = 3.4
-- The talent that each of the two boys is known for, as rows of `PlayerTalentList`.
local talents = { Mika = 1, Juno = 2 }

function Episode.FindCharacter(name)
    for _, row in ipairs(RPNPC) do
        if row.ShowName == name then return row.man end
    end
end

-- Returns the functions that conversations can call.
local function DialogueFunctions(episode)
    local script = {}
    for _, name in ipairs { "UpdateStoryByID", "Chosen", "Captain", "Place", "Bind", "SkipToNextNode", "CheckClose" } do
        script[name] = function(_, ...) return episode[name](episode, ...) end
    end
    return script
end

-- Name under which an episode's texts and films are stored.
function Episode.GetStoryName(number) return episodes[math.max(1, number)].story end

function Episode.GetBoyName() return Club.now.story.chosen.name or "Mika" end

-- Restores the line-up that the user had before the episode.
function Episode.RestoreLineUp()
    local story = Club.now.story
    if Club.Player(Club.StoryPlayer) and Club.Player(story.instead) then LineUp.Swap(Club.StoryPlayer, story.instead) end
    if LineUp.SlotOf(story.captain) then Club.now.eleven.captain = story.captain end
    story.instead, story.captain = nil, nil
end

-- Shows an episode. `talk`: the conversation after its match, in place of the first one.
function Episode:Show(ui, number, talk)
    self.ui, self.number, self.talk = ui, number or 1, talk
    -- The episode's match may have been abandoned last time.
    if not talk then Episode.RestoreLineUp() end
    local episode = episodes[self.number]
    -- In the first episode, the stands are empty.
    MenuStage.ShowCrowd(self.number > 1)
    local stage = DialogueHelper.On(ui)
    self.stage, self.over = stage, false
    stage:Init(DialogueFunctions(self))
    stage:InitVariable(Club.now.name)
    stage:SetVariable("Boy", self.GetBoyName())
    -- The conversation after the match mentions the goal difference.
    stage:SetVariable("Goals", tostring(math.max(1, self.goals or 1)))
    stage:SetVariable("Talent", tostring(talents[self.GetBoyName()] or 1))
    ui:Find(Image, "talk/bar").Color = Club.Colour()
    self.actors = {}
    for i, place in ipairs(places) do
        local image, name = ui:Find(Image, "ActorPlayer/" .. place), episode.people[i]
        image.Visible = name ~= nil
        if name then
            name = name == "Boy" and self.GetBoyName() or name
            local player = Episode.FindCharacter(name)
            local model = PlayerModels.Show(image, player, nil, player.shirt)
            image.Node.Name = "Actor_" .. name
            stage:SetActor(name, model)
            table.insert(self.actors, { image = image, model = model })
        end
    end
    if episode.dark and not talk then ui:Find(Image, "lamps/four").Color = Color(0.02, 0.03, 0.055, 1) end
    -- The background is quiet until the conversation switches to the sound of the crowd.
    LuaHelper.GetSoundManager():SwitchBacksound("Audio/UI/evening")
    local isLoaded = stage:Load(episode.story)
    local hasFilm = isLoaded and not talk
    if hasFilm then
        stage:BindTrack(0, ui:Find(Widget, "screen").Node)
        stage:InitTimeLine(episode.story, episode.story, 0)
        self:Bind()
        ui:Find(PlayTimeline):Play()
        self:ShowTitle()
    end
    stage:SetContinueMode(not (hasFilm and episode.led))
    stage:SetTimeOut(episode.hurry or 0)
    self.choosing, self.covered = false, false
    -- If its texts are missing, the episode ends at once, and the match begins.
    if isLoaded then stage.startConversation = talk or episode.story else self:CheckClose() end
end

-- Connects the tracks of a new film to the characters, in their order.
function Episode:Bind()
    local shine = episodes[self.number].shine or 0
    for _, actor in ipairs(self.actors) do
        local body = actor.model.humanoidInfo
        self.stage:BindingActor(actor.image.Node, actor.model.headModel, body and body.Node, shine, shine, shine)
    end
end

-- Shows the title before the episode begins.
function Episode:ShowTitle()
    local title = Screen.Make("ui/Episode/Title", self.ui.Node)
    title:Find(Text, "which").Value = Texts.Get("Episode" .. self.number)
    title:Find(Text, "name").Value = Texts.Get("EpisodeName" .. self.number)
    title:Play("in")
    self.stage:After(titleTime, function() if alive(title) then self.stage:DestroyStage(title) end end)
end

-- Continues the conversation at the line that the film has reached. 0 ends it.
Event.On("StoryLine", function(line)
    if Screen.Now() == Episode and alive(Episode.stage) then Episode.stage:SayNext(tonumber(line)) end
end)
Event.On("StorySound", function(name) LuaHelper.GetSoundManager():PlaySoundEffect(name) end)

-- Adds the boy to the club whose card was chosen, and continues the conversation with him.
function Episode:UpdateStoryByID(entry, person)
    self:Choose(RPNPC[person].ShowName)
    -- Continues when the camera has come down.
    self.stage:TimeTravel(arrivalTime, entry)
end

-- Adds the boy chosen in the first episode to the club. Seeing the episode again changes nothing.
function Episode:Choose(name)
    local now, boy = Club.now, Club.Player(Club.StoryPlayer)
    if self:WasSeenBefore() or boy and boy.name == name then return end
    now.story.chosen.name = name
    if not boy and #now.men >= Club.MaxPlayers then return end
    local from = Episode.FindCharacter(name)
    local player = {
        name = name, no = from.no, role = from.role, age = 17, h = from.h, b = from.b, skin = from.skin, head = from.head,
        skill = 0, tech = {}, a = { unpack(from.a) }, top = from.top, cards = 0, out = 0, played = 0, goals = 0,
    }
    -- If the first episode was abandoned during its match, it starts again, and the user may choose the other boy.
    if boy then
        for key, value in pairs(player) do boy[key] = value end
    else Club.Add(player).id = Club.StoryPlayer end
end

-- Ignores the key that has just made a choice, so that it does not continue the conversation, too.
function Episode:Chosen() self.used = true end

function Episode:Update()
    local pressed, covered = MenuBar.IsPressed("key:Enter", "pad:A", "mouse:Left"), LuaHelper.GetPanelManager().IsCovered
    if not alive(self.stage) or Screen.Now() ~= self or self.over then return end
    -- Pauses the film while another panel covers the episode.
    if covered ~= self.covered then
        self.covered = covered
        if covered then self.stage:PauseTimeline() else self.stage:ResumeTimeline() end
    end
    if covered then return end
    if pressed and not self.used and not self.stage.IsAsking then
        if self.stage.IsWaiting then self.stage:PlayClickSound() end
        self.stage:Next()
    end
    self.used = false
    -- Updates the hints when a choice begins or ends, because Esc has another meaning during a choice. The last line may have
    -- closed the stage.
    if alive(self.stage) and self.choosing ~= self.stage.IsChoosing then
        self.choosing = self.stage.IsChoosing
        MenuBar.ShowHints()
    end
end

-- Puts the boy into the eleven for this match: "wide" is out on the left, "front" is furthest forward.
function Episode:Place(where)
    local story, best, furthest = Club.now.story, nil, -1
    for place, slot in ipairs(LineUp.Slots()) do
        local distance = where == "front" and slot.x or slot.line > 2 and slot.y or furthest
        if distance > furthest then best, furthest = place, distance end
    end
    local other = Club.now.eleven.men[best]
    story.captain = story.captain or Club.now.eleven.captain
    if Club.Player(Club.StoryPlayer) and LineUp.Swap(Club.StoryPlayer, other) then story.instead = other end
end

function Episode:Captain()
    if not LineUp.SlotOf(Club.StoryPlayer) then self:Place("wide") end
    if not LineUp.SlotOf(Club.StoryPlayer) then return end
    Club.now.story.captain = Club.now.story.captain or Club.now.eleven.captain
    Club.now.eleven.captain = Club.StoryPlayer
end

-- Ends the episode when its conversation is over: continues with its match, or returns to the menus.
function Episode:CheckClose()
    if self.over then return end
    self.over = true
    local now, number = Club.now, self.number
    local first = now.story.next == number
    -- The first episode ends with its match. If it is abandoned before that, the episode starts again.
    if self.talk then
        now.story.next = math.max(now.story.next, number + 1)
        Episode.RestoreLineUp()
    end
    ClubStorage.Save()
    -- A player found by the scout is presented after the episode.
    if self.talk then return Screen.Open(first and now.scout and "Card" or "Home") end
    if number == 1 then
        if first then CurrentMatch.Begin("first") else Screen.Open("Story") end
    else CurrentMatch.Begin("story", number) end
end

-- Returns the conversation after the match of an episode.
function Episode.GetConversationAfterMatch(number, won)
    return episodes[number].after[won and "won" or "lost"]
end

function Episode:Hide()
    MenuStage.ShowCrowd(false)
    self.stage:Close()
    -- No music on the way into the match.
    if not CurrentMatch.kind then Game.Music() end
    for _, actor in ipairs(self.actors) do PlayerModels.Clear(actor.image) end
    local main = LuaHelper.GetMainManager()
    if alive(main) then main:EnterGloryUnLoadAtals() end
end

-- Whether the episode has been seen before. The user may then leave at any time.
function Episode:WasSeenBefore() return not self.talk and Club.now.story.next > self.number end

-- Handles Esc: skips to the next choice, or to the end.
function Episode:Back()
    if self:WasSeenBefore() then
        Episode.RestoreLineUp()
        Screen.Open("Story")
    elseif not self.stage:Return() then self.stage:SkipToNextNode() end
    return true
end

function Episode:SkipToNextNode() self.stage:Skip() end

function Episode:Hints()
    local isChoosing = alive(self.stage) and self.stage.IsChoosing
    local hints, back = { { key = "Enter", pad = "A", text = isChoosing and "HintChoose" or "HintGoOn" } }
    if self:WasSeenBefore() then back = "HintBack"
    elseif not isChoosing then back = "HintSkip"
    elseif self.stage.CanReturn then back = "HintAgain" end
    if back then table.insert(hints, { key = "Esc", pad = "B", text = back, call = function() self:Back() end }) end
    return hints
end

return Episode
