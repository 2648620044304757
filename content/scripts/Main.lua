-- The first script: says which packages of panels belong to which part of the game.
local menus = {
    "Menu", "Home", "Squad", "League", "Cup", "Academy", "Online", "Story", "Guide", "Settings", "Card", "Eleven", "Found",
    "Result",
}
local match = { "Match", "Pause", "MacthReady" }
local stages = {
    EnterLoginLoad = { "Login", "Notice", "CmWait" },
    EnterMain_Hall_Load = menus, EnterMain_Glory_Load = { "Evening" }, EnterBattleLoad = match,
    -- What is let go on the way into a match, on the way out of it, and when an evening is over.
    EnterBattleDel = menus, EnterMainDel = match, EnterGloryDel = { "Evening" },
    Stay = { "MatchLoading" },
    -- Shown after the last whistle, and needed again at once in the menus.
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
