-- A club in the middle of a season, for pictures of the menus.
local Sample = {}

function Sample.Club()
    Club.Found { slot = 12, name = "Ironquay", short = "IRO", crest = 12, shirts = { 6, 3, 1 }, captain = 9, seed = 1908 }
    local now = Club.now
    now.season.order = { 11, 10, 13, 14, 15, 16, 9 }
    now.season.seed = 4
    now.season.results = { { 2, 0 }, { 1, 1 }, { 3, 1 } }
    now.sessions = 2
end

function Sample.Open(name, ...)
    Sample.Club()
    MenuStage.Wear(Club.Colour())
    Screen.Open(name, ...)
end

return Sample
