-- The first script: registers the packages of panels that each part of the game needs.
local menus = {
    "Menu", "Home", "Squad", "League", "Cup", "Academy", "Online", "Story", "Guide", "Settings", "Card", "OtherLineUp", "NewClub",
    "Result",
}
local match = { "Match", "Pause", "MacthReady" }
local stages = {
    EnterLoginLoad = { "Login", "Notice", "CmWait" },
    EnterMain_Hall_Load = menus, EnterMain_Glory_Load = { "Episode" }, EnterBattleLoad = match,
    -- Packages that are released on the way into a match, on the way back from it, and after an episode.
    EnterBattleDel = menus, EnterMainDel = match, EnterGloryDel = { "Episode" },
    Stay = { "MatchLoading" },
    -- Packages that stay loaded after full time, because the menus need them again at once.
    BattleFinishStay = Game.Afterwards,
}

local function Main()
    local bundles = {}
    for _, packages in pairs(stages) do
        for _, package in ipairs(packages) do bundles[package] = package end
    end
    bundles.CmWait = "SceneAllAB"
    LuaHelper.GetAtalsManager():InitAtals(stages, bundles)
end

return { Main = Main }
