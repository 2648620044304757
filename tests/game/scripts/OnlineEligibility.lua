-- Checks that other clients accept every player whom the game itself brings into a club.
local OnlineEligibility = {}

-- Club names as users type or paste them, some with invisible characters.
local names = { "FC Übermut", "红星", "الهلال", "\226\128\139Vela\226\128\174", "👨‍👩‍👧 United", "18 letters is a lot" }
local seasons = 25

-- Puts each player of the squad into the line-up once, as captain. Adds those whom other clients refuse to `refused`.
local function TryAll(refused)
    for _, man in ipairs(Club.now.men) do
        man.out = 0
        if not LineUp.Place(man.id) then LineUp.Swap(man.id, Club.now.eleven.men[man.role == 1 and 1 or 2]) end
        Club.now.eleven.captain = man.id
        local text = Friendly.Own()
        if not LineUp.Place(man.id) then table.insert(refused, man.name .. " is not in the line-up")
        elseif not Friendly.AreSound({ text, text }) then table.insert(refused, cjson.encode(man)) end
    end
end

-- Returns the players whom other clients refuse, and how many different heads and skills were tried.
function OnlineEligibility.Refused()
    local refused, heads, gifts, draw = {}, {}, {}, Draw.New(3)
    for slot = Season.Clubs / 2 + 1, Season.Clubs do
        local name, short = Club.Named(names[slot % #names + 1], slot)
        Club.Found {
            slot = slot, name = name, short = short, crest = Squads[slot].crest, shirts = Squads[slot].shirts,
            captain = Captains[slot][1].no, seed = slot,
        }
        Evening.number = 1
        Evening:Choose(slot % 2 == 0 and "Mika" or "Juno")
        for season = 1, seasons do
            for find = 1, 4 do
                if Club.Scout(draw, find == 4) then
                    if #Club.now.men >= Club.Most then Club.LetGo(Club.Spare()) end
                    Club.TakeScouted()
                end
            end
            for _, man in ipairs(Club.now.men) do
                for _ = 1, 8 do Man.Learn(man, draw) end
                Man.Train(man, season % 7 + 1, 3)
                heads[man.head], gifts[man.skill], gifts[man.tech[1] or 0] = true, true, true
            end
            TryAll(refused)
            local news = Club.NextSeason()
            Club.BringUp(news.ready, news.spare)
        end
    end
    local function Count(all)
        local count = 0
        for _ in pairs(all) do count = count + 1 end
        return count
    end
    return table.concat(refused, "\n"), Count(heads), Count(gifts)
end

return OnlineEligibility
