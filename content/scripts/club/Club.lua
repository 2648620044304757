-- The user's club, and every change to it.
local Club = {}

-- The saved document; nil before a club has been taken over. These names are in existing files and on servers, so they stay.
-- New ones are nil in existing clubs:
--   v, rev          version of the format; how often the club has been saved
--   slot            the town, a row of `Squads` and `Towns`
--   short, shirts   three letters; the first, second and third shirt
--   men, last       the players, see below; the last id given to one
--   eleven          form: formation; men: ids by slot; style: row of `Styles`; moves: the chosen ones; coach: of the first move;
--                   captain, penalty, free, left, right: ids of the captain and the takers
--   season          no: its number; titles: won in League 1; order: the opponents by round; results: { scored, against } by
--                   round; own: home-grown players in the eleven after the last match
--   cup             round: the next one, 4 once it is won; out: true after a defeat
--   scout           the player found by the scout, who awaits an answer
--   sessions        training sessions left
--   moments, tasks  for each moment, how many tasks are done, and which
--   honours         { row of `ClubHonour`, season }
--   story           next: episode; chosen: the boy; instead, captain: ids of the player whom the boy replaces during an episode,
--                   and of the captain before it
--   friends         { won, drawn, lost } by user; counted: seed of the last match in them
--   seen            guides and offers that the user has seen, with the answer
-- A player, also in the line-ups sent to friends:
--   no, from        shirt number; the town that he comes from
--   a, top, done    abilities in the order of `Player.Abilities`; the strength that he can reach; training sessions by ability
--   h, b            height in centimetres; build
--   tech            techniques
--   cards, out      yellow cards since the last ban; matches of a ban that are left
--   instead, led    during a ban: who replaces him, and whether he was captain
Club.now = nil

Club.MaxPlayers, Club.MinPlayers = 22, 16
-- Minimum number of goalkeepers in a squad.
local minKeepers = 2
Club.MaxSessions = 3
-- The id of the boy in the story, for tasks and conversations about him.
Club.StoryPlayer = 1000
-- Strength of the first eleven when a club is taken over.
local startStrength = 66
-- Strength of academy players relative to the average of the league.
local academyOffset = -8
-- Players found by a scout, with their strength relative to the average of the league: one who helps at once, or a boy who will
-- be better one day.
local scoutedPlayers = { { young = 23, old = 29, least = -1, most = 4 }, { young = 17, old = 20, least = -9, most = -2 } }
-- The player who joins the winner of the cup.
local cupTalent = { young = 18, old = 20, least = 0, most = 3 }

-- Makes the chosen captain one of the best players from the first day on.
local function StrengthenCaptain(now, wish)
    for _, leader in ipairs(Captains[wish.slot] or {}) do
        for _, player in ipairs(now.men) do
            if leader.no == wish.captain and player.no == leader.no and Player.Strength(player) < leader.strength then
                Player.SetStrength(player, leader.strength)
                player.top = math.max(player.top, leader.strength + 2)
            end
        end
    end
end

-- Takes over a town of League 2. `wish`: slot, name, short, crest, shirts, captain (shirt number), seed.
function Club.Create(wish)
    local squad, random = Squads[wish.slot], Random.New(wish.seed, wish.slot)
    local now = {
        v = 1, rev = 0, name = wish.name, short = wish.short, slot = wish.slot, crest = wish.crest, shirts = wish.shirts,
        season = Season.First(wish.slot, wish.seed), cup = { round = 1, out = false }, men = {}, last = 0,
        eleven = { form = squad.form, men = {}, style = 1, moves = { 1001 }, coach = 1 },
        sessions = 0, moments = {}, tasks = {}, honours = {}, story = { next = 1, chosen = {} }, friends = {}, seen = {},
    }
    Club.now = now
    for _, row in ipairs(squad.men) do
        Club.Add {
            no = row.no, name = row.name, role = row.role, age = random:Integer(19, 32), h = row.h, b = row.b,
            skin = row.skin, head = row.head, skill = row.skill, tech = { unpack(row.tech) }, a = { unpack(row.a) },
            cards = 0, out = 0, played = 0, goals = 0,
        }
    end
    LineUp.PickStrongest()
    -- Changes all players by the same amount, so that the best one remains the best.
    local change = startStrength - LineUp.Strength()
    for _, player in ipairs(now.men) do
        Player.SetStrength(player, math.floor(Player.Strength(player) + change + 0.5))
        player.top = Player.Ceiling(player, random)
    end
    StrengthenCaptain(now, wish)
    LineUp.PickStrongest()
    for _, player in ipairs(now.men) do
        if player.no == wish.captain then now.eleven.captain = player.id end
    end
    LineUp.AssignTakers()
    return now
end

-- Removes the characters that would colour a text or break its line.
function Club.StripMarkup(name) return (name:gsub("[%^<>%[%]]", "")) end

-- Returns a club's name as the user has typed it, but without markup, and its three letters. Nil if nothing is left.
function Club.CleanName(typed, slot)
    local name = LineUpCheck.Plain(Club.StripMarkup(typed))
    if name == "" then return end
    local short = name:gsub("[^%a]", ""):sub(1, 3):upper()
    return name, #short == 3 and short or Towns[slot].short
end

function Club.Rename(typed)
    local name, short = Club.CleanName(typed, Club.now.slot)
    if not name then return false end
    Club.now.name, Club.now.short = name, short
    ClubStorage.Save()
    Club.ReportEvent("OnEnterGame")
    return true
end

-- Returns a club's name for tables and lists: the user's own name, or the town of another club.
function Club.DisplayName(id)
    return id == Club.now.slot and Club.now.name or Squads[id].name:match("^%S+")
end

function Club.Crest(id)
    return Club.CrestImage(id == Club.now.slot and Club.now.crest or Squads[id].crest)
end

-- The address of a crest's image, by its number.
function Club.CrestImage(crest)
    return string.format("ui://CrestAtlasAl/crest_%02d", crest)
end

-- The colour of the club's first shirt, for panels.
function Club.Colour()
    return TeamLook.ColorOf(Club.now.shirts[1])
end

-- The colour of a shirt, for lists. A selected row is white, so white shirts are shown in grey, or in the colour `instead`.
function Club.ListColour(shirt, instead)
    local white = shirt % 10 == 3
    return white and (instead or "#c3ccd9") or TeamLook.ColorOf(shirt)
end

-- Whether a tab has something new.
function Club.HasNews(tab)
    if tab == "Cup" then return Season.IsCupOpen() end
    if tab == "League" then return Club.now.scout ~= nil end
    if tab == "Online" then return Friends.HasRequests() end
    if tab == "Story" then return Story.GetWaitingEpisode() > 0 end
    return tab == "Academy" and Club.now.sessions > 0
end

-- Reports that the club has been founded, entered or promoted: "OnCreateRole", "OnEnterGame" or "OnRoleLevelUp". This also stores
-- its name for the list of profiles.
function Club.ReportEvent(what)
    local manager = LuaHelper.GetGameSDKManager()
    if not alive(manager) then return end
    manager[what](manager, { userID = Connection.User() or "", nickname = Club.now.name, level = Club.now.season.no })
end

function Club.Player(id)
    for _, player in ipairs(Club.now.men) do
        if player.id == id then return player end
    end
end

local function TakenNames()
    local taken = {}
    for _, player in ipairs(Club.now.men) do taken[Player.NameStart(player.name)] = true end
    -- The player found by the scout may still join, so his name is taken, too.
    if Club.now.scout then taken[Player.NameStart(Club.now.scout.name)] = true end
    return taken
end

-- Gives the player an id that nobody has had before, and a free shirt number.
function Club.Add(player)
    local now, worn = Club.now, {}
    for _, other in ipairs(now.men) do worn[other.no] = true end
    now.last = now.last + 1
    player.id, player.from = now.last, player.from or now.slot
    if not player.no or worn[player.no] then
        -- Goalkeepers wear 1, or a number above 11.
        player.no = player.role == 1 and (worn[1] and 12 or 1) or 2
        while worn[player.no] do player.no = player.no + 1 end
    end
    table.insert(now.men, player)
    return player
end

local function Keepers()
    local count = 0
    for _, player in ipairs(Club.now.men) do
        if player.role == 1 then count = count + 1 end
    end
    return count
end

-- Number of goalkeepers (role 1) or outfield players above the minimum. With fewer outfield players than the minimum, a
-- goalkeeper would have to play among them.
local function Surplus(role)
    local count = Keepers()
    return role == 1 and count - minKeepers or #Club.now.men - count - (Club.MinPlayers - minKeepers)
end

-- Whether a player can be released; if not, also the reason as the key of a text.
function Club.CanRelease(player)
    if #Club.now.men <= Club.MinPlayers then return false, "LetGoFew" end
    if Surplus(player.role) <= 0 then return false, player.role == 1 and "LetGoKeeper" or "LetGoField" end
    return true
end

local function Remove(gone)
    for i, player in ipairs(Club.now.men) do
        if player == gone then table.remove(Club.now.men, i) break end
    end
end

function Club.Release(player)
    local can, why = Club.CanRelease(player)
    if not can then return false, why end
    Remove(player)
    LineUp.ReplaceUnavailable(true)
    return true
end

-- Returns the role where a new player helps most: one of the three weakest positions.
local function NeededRole(random)
    if Surplus(1) < 0 then return 1 end
    local slots, players, places, values = LineUp.Slots(), LineUp.Players(), {}, {}
    for place, slot in ipairs(slots) do
        -- A player who has just retired leaves his position empty.
        local player = players[place]
        places[place], values[place] = place, player and Player.Strength(player) * Player.Fit(player, slot.role) or 0
    end
    table.sort(places, function(a, b) return values[a] < values[b] or values[a] == values[b] and a < b end)
    local place = places[random:Integer(1, 3)]
    -- If the club needs more outfield players, the goalkeeper can wait: chooses the fourth weakest position instead.
    return slots[place == 1 and Surplus() < 0 and places[4] or place].role
end

-- Lets the scout look for a player after a win. A player whom he finds waits for the user's decision. `cup`: it was the final of
-- the cup. Returns nil if the scout has found nobody worth a look.
function Club.Scout(random, cup)
    local range = cup and cupTalent or random:Choose(scoutedPlayers)
    local strength = math.floor(Season.MeanStrength()) + random:Integer(range.least, range.most)
    local role, age = NeededRole(random), random:Integer(range.young, range.old)
    local player = Player.New(random, role, age, math.min(strength, Player.MaxAbility - 3), TakenNames())
    player.from, player.cup = random:Choose(Club.now.season.order), cup
    -- If the squad is full, the new player must be better than somebody who could leave.
    local _, gain, worth = LineUp.ReplacedBy(player)
    if #Club.now.men >= Club.MaxPlayers and gain <= 0 and Player.Potential(player) <= worth then return end
    -- A player who is still waiting is only replaced by a better one.
    local waiting = Club.now.scout
    if waiting and Player.Strength(waiting) >= Player.Strength(player) then return end
    Club.now.scout = player
    return player
end

-- The players who could leave, beginning with the one who would be missed least.
function Club.ReleaseCandidates()
    local spare = {}
    for _, player in ipairs(Club.now.men) do
        if not LineUp.SlotOf(player.id) and Club.CanRelease(player) then table.insert(spare, player) end
    end
    table.sort(spare, function(a, b)
        local first, second = Player.Potential(a), Player.Potential(b)
        return first < second or first == second and a.id < b.id
    end)
    return unpack(spare)
end

function Club.SignScouted()
    local player = Club.now.scout
    if not player then return false end
    if #Club.now.men >= Club.MaxPlayers then return false end
    Club.now.scout = nil
    return Club.Add(player)
end

-- Holds one training session. Returns by how much the ability has grown, and whether it is now learnt for good. Nil if there are
-- no sessions left, or nothing to learn.
function Club.Train(player, ability, by)
    if Club.now.sessions < 1 or not Player.CanTrain(player, ability) then return nil end
    Club.now.sessions = Club.now.sessions - 1
    return Player.Train(player, ability, by)
end

-- Rows of `ClubHonour`. Champions of one of the leagues can be unbeaten or home-grown, too.
Club.Honours = {
    LeagueTwo = 101, LeagueOne = 102, Unbeaten = 103, Homegrown = 104, Cup = 201, Double = 202, AllTasks = 301,
}

function Club.AddHonour(id)
    table.insert(Club.now.honours, { id, Club.now.season.no })
end

function Club.CountHonours(id)
    local count = 0
    for _, honour in ipairs(Club.now.honours) do
        if honour[1] == id then count = count + 1 end
    end
    return count
end

-- Minimum number of players from the club's own town for which champions receive an honour.
local minHomegrown = 6

-- Number of players in the eleven who come from the club's own town.
function Club.CountHomegrown()
    local own = 0
    for _, player in ipairs(LineUp.Players()) do own = own + (player.from == Club.now.slot and 1 or 0) end
    return own
end

-- The honours that a finished season has brought, the rarest first.
function Club.SeasonHonours()
    local now, place, row = Club.now, Season.Place()
    if not Season.IsOver() or place > 1 then return {} end
    local league, feats = now.season.league, {}
    -- Home-grown players in the eleven that won the title, even if others have joined since.
    local own = now.season.own or Club.CountHomegrown()
    if league == 1 and Season.IsCupWon() then table.insert(feats, Club.Honours.Double) end
    if row.lost == 0 then table.insert(feats, Club.Honours.Unbeaten) end
    if league == 1 and own >= minHomegrown then table.insert(feats, Club.Honours.Homegrown) end
    table.insert(feats, league == 1 and Club.Honours.LeagueOne or Club.Honours.LeagueTwo)
    return feats
end

-- Adds academy players, and releases another player for each of them.
function Club.PromoteBoys(boys, others)
    for i, boy in ipairs(boys) do
        if Club.Release(others[i]) then Club.Add(boy) end
    end
end

-- Starts the next season: everybody is a year older, some retire, academy players join, and cards are cleared. Returns the news.
-- `ready`: academy players for whom there is no room; `spare`: players who could leave for them.
function Club.NextSeason()
    local now, news = Club.now, { stopped = {}, boys = {} }
    local random = Random.New(now.season.seed, now.season.no, 9)
    for _, feat in ipairs(Club.SeasonHonours()) do Club.AddHonour(feat) end
    news.season = Season.Next()
    now.cup = { round = 1, out = false }
    for _, player in ipairs({ unpack(now.men) }) do
        player.cards, player.out = 0, 0
        if not Player.GrowOlder(player) then
            Remove(player)
            table.insert(news.stopped, player)
        end
    end
    -- A player who has waited for an answer all summer is a year older, too.
    if now.scout and not Player.GrowOlder(now.scout) then now.scout = nil end
    local names = TakenNames()
    local function NewBoy()
        local role, age = NeededRole(random), random:Integer(17, 18)
        return Player.New(random, role, age, math.floor(Season.MeanStrength()) + academyOffset, names)
    end
    while #now.men < Club.MaxPlayers and (#news.boys < 2 or #now.men < Club.MinPlayers or Surplus(1) < 0 or Surplus() < 0) do
        table.insert(news.boys, Club.Add(NewBoy()))
    end
    LineUp.ReplaceUnavailable(true)
    news.ready, news.spare = {}, { Club.ReleaseCandidates() }
    for _ = #news.boys + 1, 2 do
        local boy, other = NewBoy(), news.spare[#news.ready + 1]
        if other and Player.Potential(boy) > Player.Potential(other) then table.insert(news.ready, boy) end
    end
    return news
end

return Club
