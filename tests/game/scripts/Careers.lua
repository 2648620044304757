-- Whole careers by the rules alone: nobody plays, the league's own luck decides the own matches too.
local Careers = {}

local function Fail(text, ...)
    local season = Club.now and Club.now.season.no or 0
    error(string.format("career %d, season %d: " .. text, Careers.career, season, ...), 0)
end

local function Whole(number)
    return type(number) == "number" and number == math.floor(number)
end

-- Everything that must hold whatever has happened.
function Careers.Check()
    local now, ids, numbers, keepers = Club.now, {}, {}, 0
    for _, man in ipairs(now.men) do
        if ids[man.id] or man.id > now.last then Fail("the id %d is given twice", man.id) end
        if numbers[man.no] then Fail("two men wear %d", man.no) end
        ids[man.id], numbers[man.no] = man, true
        if man.no < 1 or man.no > 99 then Fail("number %d", man.no) end
        if man.age >= 35 or man.age < 17 then Fail("%s is %d", man.name, man.age) end
        if man.role == 1 then keepers = keepers + 1 end
        for ability = 1, 8 do
            local can = man.a[ability]
            if not Whole(can) or can < 10 or can > Man.Best then Fail("%s has %s", man.name, tostring(can)) end
        end
        if man.a[6] < 55 then Fail("%s is too slow to play", man.name) end
    end
    if #now.men < Club.Fewest or #now.men > Club.Most or keepers < 2 then Fail("%d men, %d keepers", #now.men, keepers) end
    local on = {}
    for place = 1, 11 do
        local man = ids[now.eleven.men[place] or 0]
        if not man or on[man] then Fail("nobody plays in place %d", place) end
        on[man] = true
        if (place == 1) ~= (man.role == 1) then Fail("%s, %s, stands in place %d", man.name, Roles[man.role].name, place) end
    end
    for _, task in ipairs { "captain", "penalty", "free", "left", "right" } do
        if not on[ids[now.eleven[task]]] then Fail("the %s is not on the pitch", task) end
    end
    if not ClubLineUp.IsSound(LineUp.Own()) then Fail("no friend would play against this side") end
    local clubs = { [now.slot] = true }
    for _, id in ipairs(now.season.order) do
        if clubs[id] or id < 1 or id > Season.Clubs then Fail("club %d is in the league twice", id) end
        clubs[id] = true
    end
    if #now.season.order ~= 7 then Fail("%d clubs", #now.season.order) end
    local points, difference, rows = 0, 0, Season.Table()
    if #rows ~= 8 then Fail("%d clubs in the table", #rows) end
    for _, row in ipairs(rows) do
        points, difference = points + row.points, difference + row.difference
        if row.played ~= Season.Round() then Fail("club %d has played %d matches", row.id, row.played) end
    end
    if difference ~= 0 or points < 8 * Season.Round() or points > 12 * Season.Round() then Fail("a table that cannot be") end
end

-- What a match of equal luck gives the eleven.
local function Happened(draw, own)
    local men = {}
    for _, id in ipairs(Club.now.eleven.men) do
        men[id] = { goals = 0, yellow = draw:Part() < 0.12 and 1 or 0, red = draw:Part() < 0.02 and 1 or 0 }
    end
    for _ = 1, own do
        local id = Club.now.eleven.men[draw:Whole(5, 11)]
        men[id].goals = men[id].goals + 1
    end
    return men
end

local function Train(draw, by)
    while Club.now.sessions > 0 do
        local man = Club.Man(Club.now.eleven.men[draw:Whole(2, 11)])
        if not Man.Learns(man, draw:One(Man.Strong(man))) then return end
        Club.Train(man, draw:One(Man.Strong(man)), by)
    end
end

-- What television writes above the two clubs.
local function Names(kind)
    MatchModule.Kind = kind
    local name = MatchModule.GetMatchName()
    if not name or name:find("NoDefine") then Fail("a match of the %s is called %s", kind, tostring(name)) end
    for move in pairs(Moves) do
        local coach = MatchModule.GetMoveCoach("Move" .. move)
        if not coach or coach:find("NoDefine") then Fail("the coach of move %d is called %s", move, tostring(coach)) end
    end
    MatchModule.Kind = nil
end

local function Match(kind, draw)
    Names(kind)
    LineUp.Mend(kind == "league")
    local other = kind == "league" and Season.Strength(Season.Fixture().other) or Season.Mean()
    local won, lost = Season.Score(draw, math.floor(LineUp.Strength() + 0.5), other)
    local news = Matches.Count(kind, won, lost, Happened(draw, won))
    Train(draw, 2)
    if news.scouted then
        -- Takes whom he can use; sends the weakest away when all places are taken.
        local man, worst = Club.now.scout, nil
        for _, one in ipairs(Club.now.men) do
            local worse = not worst or Man.Strength(one) < Man.Strength(worst)
            if worse and Man.Line(one) == Man.Line(man) and Club.CanLetGo(one) then worst = one end
        end
        if #Club.now.men >= Club.Most and worst and Man.Strength(worst) < Man.Strength(man) then Club.LetGo(worst) end
        if draw:Part() < 0.8 then Club.TakeScouted() end
    end
    if draw:Part() < 0.5 then LineUp.Strongest(draw:One(LineUp.Forms)) end
end

local function Found(slot, seed)
    Club.Found { slot = slot, name = "Testers", short = "TST", crest = 12, shirts = { 6, 3, 1 }, captain = 9, seed = seed }
end

-- So many careers; gives back how many went up within three seasons, titles for each, and the mean strength at the end.
function Careers.Play(careers, seasons)
    local risen, titles, strength = 0, 0, 0
    for career = 1, careers do
        Careers.career = career
        local draw = Draw.New(career, 77)
        Found(draw:Whole(9, 16), career)
        local up = false
        for season = 1, seasons do
            while not Season.Over() do
                Match("league", draw)
                while Matches.CupOpen() do Match("cup", draw) end
                Careers.Check()
            end
            Club.NextSeason()
            Careers.Check()
            up = up or season <= 3 and Club.now.season.league == 1
        end
        risen, titles, strength = risen + (up and 1 or 0), titles + Club.now.season.titles, strength + LineUp.Strength()
    end
    return risen, titles / careers, strength / careers
end

-- One career, a line for each season: how strong the eleven is against its league, and what there was to do.
function Careers.Course(career, seasons)
    Careers.career = career
    local draw, lines = Draw.New(career, 77), {}
    Found(9 + career % 8, career)
    for season = 1, seasons do
        local before, known, took, cups = LineUp.Strength(), {}, 0, 0
        for _, man in ipairs(Club.now.men) do known[man.id] = true end
        local league, mean = Club.now.season.league, Season.Mean()
        while not Season.Over() do
            Match("league", draw)
            while Matches.CupOpen() do
                Match("cup", draw)
                cups = cups + 1
            end
        end
        for _, man in ipairs(Club.now.men) do took = took + (known[man.id] and 0 or 1) end
        local new = 0
        for _, man in ipairs(LineUp.Men()) do new = new + (known[man.id] and 0 or 1) end
        local place, row = Season.Place()
        table.insert(lines, string.format("season %2d  league %d  %d. with %2d points  eleven %.1f > %.1f, league %d  "
            .. "cup matches %d  %d men came, %d play  squad %d", season, league, place, row.points, before, LineUp.Strength(),
            mean, cups, took, new, #Club.now.men))
        Club.NextSeason()
    end
    return table.concat(lines, "\n")
end

return Careers
