-- A club in the middle of a season, for pictures of the menus and for tests.
local Sample = {}

function Sample.Club()
    Club.Found { slot = 12, name = "Ironquay", short = "IRO", crest = 12, shirts = { 6, 3, 1 }, captain = 9, seed = 1908 }
    local now = Club.now
    now.season.order = { 11, 10, 13, 14, 15, 16, 9 }
    now.season.seed = 4
    now.season.results = { { 2, 0 }, { 1, 1 }, { 3, 1 } }
    now.sessions = 2
    now.moments = { ["1"] = 3, ["2"] = 1, ["3"] = 2 }
    Club.Scout(Draw.New(7))
end

function Sample.Report()
    local function Side(id, goals, scorers) return { name = Club.Town(id), crest = Club.Crest(id), goals = goals, scorers = scorers } end
    return {
        own = Side(12, 2, "Kovarin 34, 71"), other = Side(14, 1, "Fendale 58"), title = "Top of League 2", what = "A scout has found somebody", scouted = true,
        figures = { "54%", "46%", 11, 8, "81%", "77%", 5, 3 }, best = { man = Club.Man(Club.now.eleven.men[11]), rating = 8.4 },
    }
end

-- Opens a screen as it looks with this club. Words that are numbers are handed over as numbers.
function Sample.Open(name, ...)
    Sample.Club()
    MenuStage.Wear(Club.Colour())
    local things = { ... }
    for i, thing in ipairs(things) do things[i] = tonumber(thing) or thing end
    if name == "Result" then things = { Sample.Report() } end
    Screen.Open(name, unpack(things))
end

return Sample
