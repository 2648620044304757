-- Checks that other clients accept every player whom the game itself brings into a club.
local OnlineEligibility = {}

-- Club names as users type or paste them, some with invisible characters.
local names = { "FC Übermut", "红星", "الهلال", "\226\128\139Vela\226\128\174", "👨‍👩‍👧 United", "18 letters is a lot" }
local seasons = 25

-- Puts each player of the squad into the line-up once, as captain. Adds those whom other clients refuse to `refused`.
local function TryAll(refused)
    for _, player in ipairs(Club.now.men) do
        player.out = 0
        if not LineUp.SlotOf(player.id) then LineUp.Swap(player.id, Club.now.eleven.men[player.role == 1 and 1 or 2]) end
        Club.now.eleven.captain = player.id
        local text = FriendMatch.OwnLineUp()
        if not LineUp.SlotOf(player.id) then table.insert(refused, player.name .. " is not in the line-up")
        elseif not FriendMatch.AreValid({ text, text }) then table.insert(refused, cjson.encode(player)) end
    end
end

-- Returns the players whom other clients refuse, and how many different heads and skills were tried.
function OnlineEligibility.Refused()
    local refused, heads, gifts, random = {}, {}, {}, Random.New(3)
    for slot = Season.Clubs / 2 + 1, Season.Clubs do
        local name, short = Club.CleanName(names[slot % #names + 1], slot)
        Club.Create {
            slot = slot, name = name, short = short, crest = Squads[slot].crest, shirts = Squads[slot].shirts,
            captain = Captains[slot][1].no, seed = slot,
        }
        Episode.number = 1
        Episode:Choose(slot % 2 == 0 and "Mika" or "Juno")
        for season = 1, seasons do
            for find = 1, 4 do
                if Club.Scout(random, find == 4) then
                    if #Club.now.men >= Club.MaxPlayers then Club.Release(Club.ReleaseCandidates()) end
                    Club.SignScouted()
                end
            end
            for _, player in ipairs(Club.now.men) do
                for _ = 1, 8 do Player.LearnFromMatch(player, random) end
                Player.Train(player, season % 7 + 1, 3)
                heads[player.head], gifts[player.skill], gifts[player.tech[1] or 0] = true, true, true
            end
            TryAll(refused)
            local news = Club.NextSeason()
            Club.PromoteBoys(news.ready, news.spare)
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
