-- The sixteen towns, by their rows of the table Club. `short`: three letters. `gain`: how much stronger or weaker than its league
-- the club is. `x` and `y`: position on the map from its centre, in units of 100 pixels, north up.
return {
    { short = "RED", gain = 5,  x = -1.25, y = -0.9 },
    { short = "KES", gain = 6,  x = -2.6, y = -2.8 },
    { short = "PEL", gain = -2, x = 2.2, y = -2.4 },
    { short = "UND", gain = -6, x = 2, y = 0.2 },
    { short = "ZEL", gain = 2,  x = 5.1, y = -1.4 },
    { short = "EAS", gain = -4, x = 3.6, y = 2 },
    { short = "JOR", gain = 0,  x = 0.7, y = -2.65 },
    { short = "OAK", gain = -1, x = -0.25, y = 2.1 },
    { short = "BLU", gain = 4,  x = 3.9, y = 0.35 },
    { short = "YEW", gain = -2, x = -2.1, y = 2.1 },
    { short = "DUN", gain = -6, x = -3.55, y = 0.75 },
    { short = "IRO", gain = 0,  x = -3.3, y = -1.55 },
    { short = "NET", gain = -4, x = -0.75, y = 0.55 },
    { short = "SAL", gain = 6,  x = -1, y = -2.2 },
    { short = "WEX", gain = 2,  x = 1.75, y = -1.2 },
    { short = "CIN", gain = -1, x = 1.6, y = 1.95 },
}
