-- The characters of the story: their looks, and the text of their cards. Those who play have a `PlayerID`.
local function Person(name, look)
    look.id, look.name, look.from, look.age, look.skill, look.tech = 1000, name, 0, 20, 0, {}
    look.a = look.a or { 60, 60, 60, 60, 60, 60, 60, 20 }
    return {
        ShowName = name, NPCDesc1 = look.about, Position = look.task, NationalID = 1, ShowPrefab = "ui/Episode/Actor",
        Get = look.top and 1 or 0, PlayerID = look.top and 1000 + look.no or 0, man = look,
    }
end

return {
    Person("Halvard", {
        no = 1, role = 1, h = 188, b = 4, skin = 2, head = 8, shirt = 7,
        task = "Groundsman", about = "Forty years with the same key.",
    }),
    Person("Orla", {
        no = 2, role = 1, h = 170, b = -2, skin = 1, head = 7, shirt = 7,
        task = "Coach", about = "She only says it once.",
    }),
    Person("Mika", {
        no = 27, role = 10, h = 176, b = -8, skin = 5, head = 10, top = 88, a = { 55, 66, 55, 55, 55, 66, 55, 20 },
        task = "17 years old", about = "He runs until the lights go out.",
    }),
    Person("Juno", {
        no = 28, role = 9, h = 173, b = -8, skin = 1, head = 9, top = 88, a = { 66, 55, 55, 55, 55, 55, 66, 20 },
        task = "17 years old", about = "He sees it before it happens.",
    }),
}
