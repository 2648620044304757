-- The first script: says which packages of panels belong to which part of the game.
local stages = {
    EnterLoginLoad = { "Login", "Notice", "CmWait" },
    EnterMain_Hall_Load = {
        "Menu", "Home", "Squad", "League", "Cup", "Academy", "Online", "Story", "Evening", "Guide", "Settings", "Card", "Eleven",
        "Found",
    },
    EnterMain_Glory_Load = { "Story" },
    EnterBattleLoad = { "Match", "Pause", "Result", "MacthReady" },
    Stay = { "MatchLoading" },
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
