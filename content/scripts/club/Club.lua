-- The user's club as it is saved, and every change to it.
local Club = {}

-- The saved document, nil before a club has been taken over.
Club.now = nil

Club.Most, Club.Fewest = 22, 16
-- How many of the smallest possible squad are goalkeepers.
local minKeepers = 2
Club.Sessions = 3
-- The id of the boy in the story, for tasks and conversations about him.
Club.Boy = 1000
-- Strength of the first eleven when a club is taken over.
local startStrength = 66
-- Strength of academy players relative to the average of the league.
local academyOffset = -8
-- Players found by a scout, with their strength relative to the average of the league: one who helps at once, or a boy who will
-- be better one day.
local scoutedPlayers = { { young = 23, old = 29, least = -1, most = 4 }, { young = 17, old = 20, least = -9, most = -2 } }
-- The player who joins the winner of the cup.
local cupTalent = { young = 18, old = 20, least = 0, most = 3 }

-- The chosen captain is among the best from the first day on.
local function StrengthenCaptain(now, wish)
    for _, leader in ipairs(Captains[wish.slot] or {}) do
        for _, man in ipairs(now.men) do
            if leader.no == wish.captain and man.no == leader.no and Man.Strength(man) < leader.strength then
                Man.Bring(man, leader.strength)
                man.top = math.max(man.top, leader.strength + 2)
            end
        end
    end
end

-- Takes over a town of League 2. `wish`: slot, name, short, crest, shirts, captain (shirt number), seed.
function Club.Found(wish)
    local squad, draw = Squads[wish.slot], Draw.New(wish.seed, wish.slot)
    local now = {
        v = 1, rev = 0, name = wish.name, short = wish.short, slot = wish.slot, crest = wish.crest, shirts = wish.shirts,
        season = Season.First(wish.slot, wish.seed), cup = { round = 1, out = false }, men = {}, last = 0,
        eleven = { form = squad.form, men = {}, style = 1, moves = { 1001 }, coach = 1 },
        sessions = 0, moments = {}, tasks = {}, honours = {}, story = { next = 1, chosen = {} }, friends = {}, seen = {},
    }
    Club.now = now
    for _, player in ipairs(squad.men) do
        local man = {
            no = player.no, name = player.name, role = player.role, age = draw:Whole(19, 32), h = player.h, b = player.b,
            skin = player.skin, head = player.head, skill = player.skill, tech = {}, a = {},
            cards = 0, out = 0, played = 0, goals = 0,
        }
        for i, tech in ipairs(player.tech) do man.tech[i] = tech end
        for i, ability in ipairs(player.a) do man.a[i] = ability end
        Club.Add(man)
    end
    LineUp.Strongest()
    -- All change by the same amount, so that the best player remains the best.
    local change = startStrength - LineUp.Strength()
    for _, man in ipairs(now.men) do
        Man.Bring(man, math.floor(Man.Strength(man) + change + 0.5))
        man.top = Man.Ceiling(man, draw)
    end
    StrengthenCaptain(now, wish)
    LineUp.Strongest()
    for _, man in ipairs(now.men) do
        if man.no == wish.captain then now.eleven.captain = man.id end
    end
    LineUp.Takers()
    return now
end

-- Removes the characters that would colour a text or break its line.
function Club.Bare(name) return (name:gsub("[%^<>%[%]]", "")) end

-- The name as entered, without such characters, and its three letters. Nil if nothing is left.
function Club.Named(typed, slot)
    local name = ClubLineUp.Plain(Club.Bare(typed))
    if name == "" then return end
    local short = name:gsub("[^%a]", ""):sub(1, 3):upper()
    return name, #short == 3 and short or Towns[slot].short
end

function Club.Rename(typed)
    local name, short = Club.Named(typed, Club.now.slot)
    if not name then return false end
    Club.now.name, Club.now.short = name, short
    Club.Save()
    return true
end

-- Other clubs are listed by their town.
function Club.Town(id)
    return id == Club.now.slot and Club.now.name or Squads[id].name:match("^%S+")
end

function Club.Crest(id)
    return Club.Picture(id == Club.now.slot and Club.now.crest or Squads[id].crest)
end

-- The address of a crest's image, by its number.
function Club.Picture(crest)
    return string.format("ui://CrestAtlasAl/crest_%02d", crest)
end

-- The colour of the club's first shirt, for panels.
function Club.Colour()
    return TeamLook.ColorOf(Club.now.shirts[1])
end

-- The colour of a shirt, for lists. A selected row is white, so white shirts are shown in grey, or in the colour `instead`.
function Club.OnPlate(shirt, instead)
    local white = shirt % 10 == 3
    return white and (instead or "#c3ccd9") or TeamLook.ColorOf(shirt)
end

-- Whether a tab has something new.
function Club.Waits(tab)
    if tab == "Cup" then return Matches.CupOpen() end
    if tab == "League" then return Club.now.scout ~= nil end
    if tab == "Online" then return Network.IsAsked() end
    if tab == "Story" then return Story.Waiting() > 0 end
    return tab == "Academy" and Club.now.sessions > 0
end

local clubFile = "club"
-- The content of the file when this window last read or saved it.
local lastContent = ""

-- The club saved on this machine, or nil. Then it also returns whether there is a damaged one.
function Club.Copy()
    local lines, text
    local isReadable, club = pcall(function()
        lines = TeamdataFileMgr.ReadFromFile(clubFile)
        text = table.concat(lines or {})
        return cjson.decode(text)
    end)
    local isValid = isReadable and Club.IsWhole(club)
    if not isValid or not Club.now or club.rev > Club.now.rev then lastContent = text or "" end
    if isValid then return club end
    -- Kept because a new club would overwrite it.
    if lines then pcall(TeamdataFileMgr.WriteOnFile, clubFile .. "-damaged", lines) end
    return nil, lines ~= nil
end

-- Whether the data is a club: it must have a league table and a line-up, without which no match can begin. This uses a copy,
-- because looking at a line-up repairs it.
function Club.IsWhole(club)
    if type(club) ~= "table" or club.v ~= 1 or type(club.rev) ~= "number" then return false end
    local current = Club.now
    Club.now = cjson.decode(cjson.encode(club))
    local isValid = pcall(function() return Season.Place(), LineUp.Strength(), LineUp.Own() end)
    Club.now = current
    return isValid
end

-- Keeps a copy of a club that is about to be replaced.
function Club.KeepBefore(club)
    pcall(TeamdataFileMgr.WriteOnFile, clubFile .. "-before", { cjson.encode(club) })
end

-- Saves the club on this machine and on the server. A full disk must not stop the game between a match and its result.
function Club.Save()
    Club.now.rev = Club.now.rev + 1
    local isSaved, fault = pcall(function()
        -- Another window of the game may have saved a newer state. Neither is lost.
        local content = table.concat(TeamdataFileMgr.ReadFromFile(clubFile) or {})
        if content ~= "" and content ~= lastContent then TeamdataFileMgr.WriteOnFile(clubFile .. "-before", { content }) end
        local text = cjson.encode(Club.now)
        TeamdataFileMgr.WriteOnFile(clubFile, { text })
        lastContent = text
    end)
    if not isSaved then
        print(fault)
        Screen.Tell("ClubNotKept")
    end
    Club.Send()
end

function Club.Send() Network.SaveClub(Club.now) end

function Club.Man(id)
    for _, man in ipairs(Club.now.men) do
        if man.id == id then return man end
    end
end

local function TakenNames()
    local taken = {}
    for _, man in ipairs(Club.now.men) do taken[man.name] = true end
    -- The player found by the scout may still join.
    if Club.now.scout then taken[Club.now.scout.name] = true end
    return taken
end

-- Gives the player an id that nobody has had before, and a free shirt number.
function Club.Add(man)
    local now, worn = Club.now, {}
    for _, other in ipairs(now.men) do worn[other.no] = true end
    now.last = now.last + 1
    man.id, man.from = now.last, man.from or now.slot
    if not man.no or worn[man.no] then
        man.no = 2
        while worn[man.no] do man.no = man.no + 1 end
    end
    table.insert(now.men, man)
    return man
end

local function Keepers()
    local count = 0
    for _, man in ipairs(Club.now.men) do
        if man.role == 1 then count = count + 1 end
    end
    return count
end

-- How many goalkeepers, or other players, there are beyond the minimum. With fewer, a goalkeeper would have to play outfield.
local function Surplus(role)
    local count = Keepers()
    return role == 1 and count - minKeepers or #Club.now.men - count - (Club.Fewest - minKeepers)
end

-- Whether a player can be released; if not, also the reason as the key of a text.
function Club.CanLetGo(man)
    if #Club.now.men <= Club.Fewest then return false, "LetGoFew" end
    if Surplus(man.role) <= 0 then return false, man.role == 1 and "LetGoKeeper" or "LetGoField" end
    return true
end

local function Remove(gone)
    for i, man in ipairs(Club.now.men) do
        if man == gone then table.remove(Club.now.men, i) break end
    end
end

function Club.LetGo(man)
    local can, why = Club.CanLetGo(man)
    if not can then return false, why end
    Remove(man)
    LineUp.Mend(true)
    return true
end

-- The role where a new player helps most: one of the three weakest positions.
local function NeededRole(draw)
    if Surplus(1) < 0 then return 1 end
    local slots, men, places, values = LineUp.Slots(), LineUp.Men(), {}, {}
    for place, slot in ipairs(slots) do
        -- A player who has just retired leaves his position empty.
        local man = men[place]
        places[place], values[place] = place, man and Man.Strength(man) * Man.Fits(man, slot.role) or 0
    end
    table.sort(places, function(a, b) return values[a] < values[b] or values[a] == values[b] and a < b end)
    local place = places[draw:Whole(1, 3)]
    -- A goalkeeper can wait until there are enough other players.
    return slots[place == 1 and Surplus() < 0 and places[4] or place].role
end

-- After a win, the scout presents a player, who waits for the user's decision. `cup`: it was the final of the cup. Returns nil if
-- the scout has found nobody worth a look.
function Club.Scout(draw, cup)
    local range = cup and cupTalent or draw:One(scoutedPlayers)
    local strength = math.floor(Season.Mean()) + draw:Whole(range.least, range.most)
    local role, age = NeededRole(draw), draw:Whole(range.young, range.old)
    local man = Man.New(draw, role, age, math.min(strength, Man.Best - 3), TakenNames())
    man.from, man.cup = draw:One(Club.now.season.order), cup
    -- If the squad is full, the new player must be better than somebody who could leave.
    local _, gain, worth = LineUp.Rival(man)
    if #Club.now.men >= Club.Most and gain <= 0 and Man.Reach(man) <= worth then return end
    -- A player who is still waiting is only replaced by a better one.
    local waiting = Club.now.scout
    if waiting and Man.Strength(waiting) >= Man.Strength(man) then return end
    Club.now.scout = man
    return man
end

-- The players who could leave, beginning with the one who would be missed least.
function Club.Spare()
    local spare = {}
    for _, man in ipairs(Club.now.men) do
        if not LineUp.Place(man.id) and Club.CanLetGo(man) then table.insert(spare, man) end
    end
    table.sort(spare, function(a, b)
        local first, second = Man.Reach(a), Man.Reach(b)
        return first < second or first == second and a.id < b.id
    end)
    return unpack(spare)
end

function Club.TakeScouted()
    local man = Club.now.scout
    if not man then return false end
    if #Club.now.men >= Club.Most then return false end
    Club.now.scout = nil
    return Club.Add(man)
end

-- Holds one training session. Returns by how much the ability has grown, and whether it is now learnt for good. Nil if there are
-- no sessions left, or nothing to learn.
function Club.Train(man, ability, by)
    if Club.now.sessions < 1 or not Man.Learns(man, ability) then return nil end
    Club.now.sessions = Club.now.sessions - 1
    return Man.Train(man, ability, by)
end

function Club.Honour(id)
    table.insert(Club.now.honours, { id, Club.now.season.no })
end

function Club.Honours(id)
    local count = 0
    for _, honour in ipairs(Club.now.honours) do
        if honour[1] == id then count = count + 1 end
    end
    return count
end

-- Champions with this many players from the club's own town receive an honour for it.
local minHomegrown = 6

-- How many of the eleven come from the club's own town.
function Club.Homegrown()
    local own = 0
    for _, man in ipairs(LineUp.Men()) do own = own + (man.from == Club.now.slot and 1 or 0) end
    return own
end

-- The honours that a finished season has brought, the rarest first.
function Club.Feats()
    local now, place, row = Club.now, Season.Place()
    if not Season.Over() or place > 1 then return {} end
    local league, feats = now.season.league, {}
    -- Counts those who have won the title, even if others have joined since.
    local own = now.season.own or Club.Homegrown()
    if league == 1 and now.cup.round > 3 then table.insert(feats, 202) end
    if row.lost == 0 then table.insert(feats, 103) end
    if league == 1 and own >= minHomegrown then table.insert(feats, 104) end
    table.insert(feats, league == 1 and 102 or 101)
    return feats
end

-- Academy players replace others.
function Club.BringUp(boys, others)
    for i, boy in ipairs(boys) do
        if Club.LetGo(others[i]) then Club.Add(boy) end
    end
end

-- Starts the next season: everybody is a year older, some retire, academy players join, and cards are cleared. Returns the news.
-- `ready`: academy players for whom there is no room; `spare`: players who could leave for them.
function Club.NextSeason()
    local now, news = Club.now, { stopped = {}, boys = {} }
    local draw = Draw.New(now.season.seed, now.season.no, 9)
    for _, feat in ipairs(Club.Feats()) do Club.Honour(feat) end
    news.season = Season.Next()
    now.cup = { round = 1, out = false }
    for _, man in ipairs({ unpack(now.men) }) do
        man.cards, man.out = 0, 0
        if not Man.Ages(man) then
            Remove(man)
            table.insert(news.stopped, man)
        end
    end
    -- A player who has waited for an answer all summer is a year older, too.
    if now.scout and not Man.Ages(now.scout) then now.scout = nil end
    local names = TakenNames()
    local function NewBoy()
        return Man.New(draw, NeededRole(draw), draw:Whole(17, 18), math.floor(Season.Mean()) + academyOffset, names)
    end
    while #now.men < Club.Most and (#news.boys < 2 or #now.men < Club.Fewest or Surplus(1) < 0 or Surplus() < 0) do
        table.insert(news.boys, Club.Add(NewBoy()))
    end
    LineUp.Mend(true)
    news.ready, news.spare = {}, { Club.Spare() }
    for _ = #news.boys + 1, 2 do
        local boy, other = NewBoy(), news.spare[#news.ready + 1]
        if other and Man.Reach(boy) > Man.Reach(other) then table.insert(news.ready, boy) end
    end
    return news
end

return Club
