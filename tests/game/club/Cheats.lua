-- Line-ups as a modified client could send them.
local Cheats = {}

local function FoundClub()
    Club.Create { slot = 9, name = "Testers", short = "TST", crest = 12, shirts = { 6, 3, 1 }, captain = 9, seed = 1 }
end

local changes = {
    ["an ability above the maximum"] = function(side) side.men[9].a[2] = 96 end,
    ["a fractional ability"] = function(side) side.men[9].a[2] = 60.5 end,
    ["an ability that is NaN"] = function(side) side.men[9].a[2] = 0 / 0 end,
    ["text as a height"] = function(side) side.men[9].h = "tall" end,
    ["a missing value"] = function(side) side.men[9].skin = nil end,
    ["ten players"] = function(side) table.remove(side.men) end,
    ["the same player twice"] = function(side) side.men[9] = side.men[10] end,
    ["two goalkeepers"] = function(side) side.slots[9].role = 1 end,
    ["a position behind the goal"] = function(side) side.slots[9].x = 40 end,
    ["an unknown skill"] = function(side) side.men[9].skill = 77 end,
    ["four techniques"] = function(side) side.men[9].tech = { 2001, 2002, 2004, 2005 } end,
    ["the same technique twice"] = function(side) side.men[9].tech = { 2001, 2001 } end,
    ["a technique that everybody has"] = function(side) side.men[9].tech = { 998 } end,
    ["a name with a line break"] = function(side) side.men[9].name = "Ann\nwins" end,
    ["an unknown shirt"] = function(side) side.shirts[1] = 98 end,
    ["an unknown style"] = function(side) side.style = 1e9 end,
}

-- Returns the manipulated line-ups that the check accepts.
function Cheats.Accepted()
    FoundClub()
    -- Line-ups with the young player of the story used to be refused.
    Episode.number = 1
    Episode:Choose("Mika")
    Episode:Captain()
    local text, accepted = cjson.encode(MatchTeams.CreateOwn()), {}
    if not LineUpCheck.IsValid(cjson.decode(text)) then return "an honest line-up is rejected" end
    for name, change in pairs(changes) do
        local side = cjson.decode(text)
        change(side)
        if LineUpCheck.IsValid(side) then table.insert(accepted, name) end
    end
    return table.concat(accepted, ", ")
end

-- Returns by how much a line-up of perfect players is stronger than an honest one in an online match.
function Cheats.Ahead()
    FoundClub()
    local text, difference = cjson.encode(MatchTeams.CreateOwn()), 0
    local best = cjson.decode(text)
    for _, player in ipairs(best.men) do
        for i = 1, #player.a do player.a[i] = 95 end
        player.done = { 9, 9, 9, 9, 9, 9, 9, 9 }
    end
    if not LineUpCheck.IsValid(best) then return "the line-up is rejected" end
    local _, _, home, away = FriendMatch.CreateTeams(cjson.encode(best), text)
    for i = 1, 11 do difference = difference + (Player.Strength(home.men[i]) - Player.Strength(away.men[i])) / 11 end
    return home.men[1].done and "trained abilities are kept" or difference
end

return Cheats
