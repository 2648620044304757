-- A season: the league and the cup. The league has seven matches, one against each other club. The results of the others are
-- never stored, but follow from the season's seed.
local Season = {}

Season.Matches = 7
Season.Clubs = 16
-- The average strength of a club in each league.
local meanStrength = { 73, 67 }
-- Strength of the other clubs: maximum gain over time, number of seasons for each point of it, and variation of a club from
-- season to season.
local maxGrowth, seasonsPerPoint, variation = 10, 2, 3
-- For simulated matches: number of chances per team, and the percentage of them that are goals: between equal teams, minimum, and
-- maximum.
local chances, evenRate, minRate, maxRate = 6, 22, 8, 50
-- Home advantage, in points of strength.
local homeAdvantage = 2

-- The average strength of a league. It rises over the seasons, and with each title of the user's club in League 1.
function Season.MeanStrength(league)
    local season = Club.now.season
    local growth = season.titles + math.floor((season.no - 1) / seasonsPerPoint)
    return meanStrength[league or season.league] + math.min(maxGrowth, growth)
end

-- A club's strength, which varies from season to season.
function Season.Strength(id)
    local season = Club.now.season
    return Season.MeanStrength(Season.League(id)) + Towns[id].gain + Random.New(season.seed, id, 3):Integer(-variation, variation)
end

-- The playing style of another club. It changes with the coach, every third season, but not for all clubs at once.
function Season.Style(id)
    return (id + math.floor((Club.now.season.no - 1 + id) / 3)) % #Styles + 1
end

-- The league in which another club plays now. The clubs in `order` are in the user's league.
function Season.League(id)
    local season = Club.now.season
    for _, other in ipairs(season.order) do
        if other == id then return season.league end
    end
    return id == Club.now.slot and season.league or 3 - season.league
end

-- Percentage by which a player is better here: in his own town, or at least in the league that he comes from.
function Season.HomeBonus(from)
    local slot, half = Club.now.slot, Season.Clubs / 2
    return from == slot and Gains.own or (from > half) == (slot > half) and Gains.league or 0
end

-- Number of matches played, and whether the season is over.
function Season.Played() return #Club.now.season.results end
function Season.IsOver() return Season.Played() >= Season.Matches end

-- The match of a round: the opponent, and whether it is at home.
function Season.Fixture(round)
    local season = Club.now.season
    round = round or Season.Played() + 1
    if round > Season.Matches then return nil end
    return { round = round, other = season.order[round], home = (season.seed + round) % 2 == 0, result = season.results[round] }
end

local function Goals(random, difference)
    local share, goals = math.max(minRate, math.min(maxRate, evenRate + difference)) / 100, 0
    for _ = 1, chances do
        if random:Fraction() < share then goals = goals + 1 end
    end
    return goals
end

-- The simulated score of a match, with the first team at home.
function Season.SimulateScore(random, first, second)
    local difference = first + homeAdvantage - second
    return Goals(random, difference), Goals(random, -difference)
end

local function Row(id)
    return { id = id, played = 0, won = 0, drawn = 0, lost = 0, scored = 0, against = 0, points = 0, form = {} }
end

local function AddResult(row, scored, against)
    row.played, row.scored, row.against = row.played + 1, row.scored + scored, row.against + against
    local points = scored > against and 3 or scored == against and 1 or 0
    row.points = row.points + points
    local outcome = points == 3 and "won" or points == 1 and "drawn" or "lost"
    row[outcome] = row[outcome] + 1
    table.insert(row.form, outcome)
end

local function Sort(rows, seed)
    for _, row in ipairs(rows) do
        row.difference = row.scored - row.against
        row.lot = Random.New(seed, row.id):Fraction()
    end
    table.sort(rows, function(a, b)
        if a.points ~= b.points then return a.points > b.points end
        if a.difference ~= b.difference then return a.difference > b.difference end
        if a.scored ~= b.scored then return a.scored > b.scored end
        return a.lot < b.lot
    end)
    for place, row in ipairs(rows) do row.place = place end
    return rows
end

-- Adds the results of the other clubs to the table. In each round, the user's club plays one of the other seven. The two clubs on
-- either side of that opponent in `order` play each other, then the next two, and so on.
local function PlayOthers(rows, order, seed, rounds)
    for round = 1, rounds do
        for step = 1, 3 do
            local first, second = order[(round + step - 1) % 7 + 1], order[(round - step - 1) % 7 + 1]
            if round % 2 == 0 then first, second = second, first end
            local random = Random.New(seed, round, first)
            local scored, against = Season.SimulateScore(random, Season.Strength(first), Season.Strength(second))
            AddResult(rows[first], scored, against)
            AddResult(rows[second], against, scored)
        end
    end
end

-- The table of the user's league after this number of rounds, by default after all that were played.
function Season.Table(rounds)
    local season, slot = Club.now.season, Club.now.slot
    rounds = rounds or Season.Played()
    local rows, list = { [slot] = Row(slot) }, {}
    for _, id in ipairs(season.order) do rows[id] = Row(id) end
    for round = 1, rounds do
        local result = season.results[round]
        AddResult(rows[slot], result[1], result[2])
        AddResult(rows[season.order[round]], result[2], result[1])
    end
    PlayOthers(rows, season.order, season.seed, rounds)
    for _, row in pairs(rows) do table.insert(list, row) end
    return Sort(list, season.seed)
end

function Season.Place(id, rounds)
    for place, row in ipairs(Season.Table(rounds)) do
        if row.id == (id or Club.now.slot) then return place, row end
    end
end

-- The outcome of the season for the club: "Champion", "Up", "Down" or "Stays". Nil before the season is over.
function Season.Ending()
    if not Season.IsOver() then return nil end
    local place, league = Season.Place(), Club.now.season.league
    return place == 1 and "Champion" or league == 2 and place == 2 and "Up" or league == 1 and place > 6 and "Down" or "Stays"
end

-- The places of the user's club and of the next opponent after this result. The scores of the other matches are fixed already.
function Season.PlacesAfter(scored, against)
    local results, other = Club.now.season.results, Season.Fixture().other
    table.insert(results, { scored, against })
    local own, theirs = Season.Place(), Season.Place(other)
    table.remove(results)
    return own, theirs
end

-- The outcome that depends on the last match: "Champion", "Up" or "Down". Nil if other matches come first, or if the result makes
-- no difference.
function Season.AtStake()
    if Season.Played() ~= Season.Matches - 1 then return nil end
    local league, won, lost = Club.now.season.league, Season.PlacesAfter(1, 0), Season.PlacesAfter(0, 1)
    return won == 1 and lost > 1 and "Champion" or league == 2 and won <= 2 and lost > 2 and "Up"
        or league == 1 and won <= 6 and lost > 6 and "Down" or nil
end

-- Whether the club is champion before the last match, however high it loses there.
function Season.IsTitleSafe()
    return Season.Played() == Season.Matches - 1 and (Season.PlacesAfter(0, 9)) == 1
end

-- The final table of the other league. `PlayOthers` only covers seven clubs, so the matches of the eighth are simulated here.
local function OtherTable()
    local season, rows, order, list = Club.now.season, {}, {}, {}
    for id = 1, Season.Clubs do
        if id ~= Club.now.slot and Season.League(id) ~= season.league then
            rows[id] = Row(id)
            table.insert(order, id)
        end
    end
    local random = Random.New(season.seed, 2)
    random:Shuffle(order)
    local eighth = table.remove(order)
    for round = 1, Season.Matches do
        local other = order[round]
        local scored, against = Season.SimulateScore(random, Season.Strength(eighth), Season.Strength(other))
        AddResult(rows[eighth], scored, against)
        AddResult(rows[other], against, scored)
    end
    PlayOthers(rows, order, random:NextSeed(), Season.Matches)
    for _, row in pairs(rows) do table.insert(list, row) end
    return Sort(list, season.seed)
end

function Season.IsCupWon() return Club.now.cup.round > 3 end

-- Whether the next round of the cup can be played. The rounds open after the second, fourth and sixth league match.
function Season.IsCupOpen()
    local cup = Club.now.cup
    return not cup.out and not Season.IsCupWon() and Season.Played() >= 2 * cup.round
end

-- The opponent in the cup: a different club of the user's league in each round, and in the final the strongest one left.
function Season.CupOpponent()
    local season, round = Club.now.season, Club.now.cup.round
    local function Opponent(of) return season.order[(season.seed + 2 * of) % 7 + 1] end
    if round < 3 then return Opponent(round) end
    local best
    for _, id in ipairs(season.order) do
        local isNew = id ~= Opponent(1) and id ~= Opponent(2)
        if isNew and (not best or Season.Strength(id) > Season.Strength(best)) then best = id end
    end
    return best
end

-- Moves two clubs of each league to the other one, then creates the next season. Returns the final place of the user's club, and
-- what it has led to.
function Season.Next()
    local season, slot = Club.now.season, Club.now.slot
    local own, other = Season.Table(), OtherTable()
    local place, league = Season.Place(), season.league
    local first, second = league == 1 and own or other, league == 1 and other or own
    local members = { {}, {} }
    for i = 1, 8 do
        table.insert(members[i <= 6 and 1 or 2], first[i].id)
        table.insert(members[i <= 2 and 1 or 2], second[i].id)
    end
    local newLeague, order = 2, {}
    for _, id in ipairs(members[1]) do
        if id == slot then newLeague = 1 end
    end
    for _, id in ipairs(members[newLeague]) do
        if id ~= slot then table.insert(order, id) end
    end
    local random = Random.New(season.seed, season.no)
    local titles = season.titles + (league == 1 and place == 1 and 1 or 0)
    Club.now.season = {
        no = season.no + 1, league = newLeague, seed = random:NextSeed(), titles = titles, order = random:Shuffle(order),
        results = {},
    }
    return { place = place, from = league, league = newLeague, champion = place == 1 }
end

-- The first season, in League 2. Weaker opponents tend to come first.
function Season.First(slot, seed)
    local order, random, worth = {}, Random.New(seed), {}
    for id = Season.Clubs / 2 + 1, Season.Clubs do
        if id ~= slot then
            table.insert(order, id)
            worth[id] = Towns[id].gain + 3 * random:Fraction()
        end
    end
    table.sort(order, function(a, b) return worth[a] < worth[b] end)
    return { no = 1, league = 2, seed = seed, titles = 0, order = order, results = {} }
end

return Season
