-- The river between dark woods. The road crosses it below the village; upstream a path goes through the forest, unseen.
map { size = 256, symmetry = "none", seed = 71, height = 6, light = "night" }

swell { height = 1.8, length = 115, towards = 66 }
noise { height = 1.2, size = 22 }
ridge { along = { { -50, 128 }, { -6, 100 }, { 24, 92 } }, width = 34, height = 9 }
hill { at = { 116, -2 }, radius = { 30, 46 }, height = 12 }
hill { at = { -128, -6 }, radius = { 24, 44 }, height = 7 }
start { at = { { -88, -88 }, { 88, 88 } }, height = 5, level = 21, edge = 36 }

river {
    width = 20, depth = 2.8, banks = 18, fords = { { 0, 0 }, { -66, 70 } }, ford = 15,
    along = { { -155, 138 }, { -112, 116 }, { -82, 92 }, { -58, 58 }, { -40, 22 }, { 0, 0 }, { 40, -22 }, { 60, -60 }, { 84, -98 }, { 123, -123 }, { 163, -145 } },
}
island { at = { 0, 0 }, radius = 4, height = 0.7, edge = 5, rough = 0 }

-- The cinematic goes along this road: it swings 12 m to either side of the line between the camps.
local function beside(along, aside)
    local across = 12 * math.sin(along * 0.05) + aside
    return { (along + across) * math.sqrt(0.5), (along - across) * math.sqrt(0.5) }
end
road {
    smooth = 0,
    along = { { -133, -133 }, { -120, -103 }, { -89, -89 }, { -58, -75 }, { -44, -44 }, { -31, -14 }, { 0, 0 }, { 31, 14 }, { 44, 44 }, { 58, 75 }, { 89, 89 }, { 120, 103 }, { 133, 133 } },
}
track { along = { { -89, -89 }, { -104, -50 }, { -98, 0 }, { -94, 42 }, { -66, 70 }, { -34, 78 }, { -14, 74 }, { 10, 108 }, { 48, 112 }, { 89, 89 } } }

point { at = { 0, 0 }, level = 0 }
point { at = { { -78, 18 }, { 78, -26 }, { -22, -72 }, { 12, 66 } } }

-- the village: woodcutters' houses, the charcoal kiln at the edge of the forest
house { at = { beside(44, -13), beside(58, -13), beside(50, 13), beside(66, 14) }, kind = "house" }
house { at = { beside(38, 17), beside(74, -14) }, kind = "farmhouse" }
house { at = beside(58, 36), kind = "kiln" }
fence { along = { beside(36, -12), beside(38, -24), beside(54, -27), beside(64, -22) } }
fence { along = { beside(44, 24), beside(56, 25), beside(70, 24) } }
marker { name = "village", at = { 43, 42 }, radius = 25 }
marker { name = "wave", at = { 70, 70 }, radius = 10 } -- in front of the second camp

house { at = { -30, -42 }, kind = "farmhouse" }
rocks { count = 34 }
-- forest on both banks, with clearings
wood { at = { -14, 100 }, radius = { 46, 26 }, kind = { "spruce", "spruce", "spruce", "birch" }, spacing = 5.5, count = 70 }
wood { at = { 106, 0 }, radius = { 20, 52 }, kind = { "spruce", "spruce", "oak" }, spacing = 5.5, count = 50 }
wood { at = { -112, 10 }, radius = { 14, 60 }, kind = { "spruce", "spruce", "birch" }, spacing = 5.5, count = 34 }
wood { at = { 22, -84 }, radius = { 26, 34 }, kind = { "spruce", "birch", "spruce" }, spacing = 5.5, count = 44 }
wood { kind = { "spruce", "spruce", "oak", "birch" }, count = 110 }
