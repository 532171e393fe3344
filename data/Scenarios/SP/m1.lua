-- A village beyond the ford, between our camp and the enemy's. Another ford, downstream, leads round it.
map { size = 256, symmetry = "none", seed = 23, height = 5.5, light = "dawn" }

swell { height = 1.4, length = 111, towards = 63 }
noise { height = 1, size = 20 }
hill { at = { -10, 118 }, radius = { 52, 30 }, turn = 80, height = 14 }
hill { at = { 122, 20 }, radius = { 26, 44 }, height = 13 }
hill { at = { -122, -24 }, radius = { 24, 40 }, height = 10 }
hill { at = { 18, -124 }, radius = { 44, 22 }, height = 9 }
start { at = { -88, -88 }, height = 5, level = 21, edge = 36 }
start { at = { 88, 88 }, height = 9, level = 30, edge = 34 }

river {
    width = 18, depth = 2.6, fords = { { 0, 0 }, { 66, -74 } },
    along = { { -155, 137 }, { -117, 117 }, { -80, 94 }, { -62, 56 }, { -38, 20 }, { 0, 0 }, { 38, -20 }, { 56, -52 }, { 74, -92 }, { 112, -112 }, { 155, -137 } },
}
island { at = { 0, 0 }, radius = 4, height = 0.7, edge = 5, rough = 0 }

-- The cinematics drive along this road: it swings 12 m to either side of the line between the camps.
local function beside(along, aside)
    local across = 12 * math.sin(along * 0.05) + aside
    return { (along + across) * math.sqrt(0.5), (along - across) * math.sqrt(0.5) }
end
road {
    smooth = 0,
    along = { { -133, -133 }, { -120, -103 }, { -89, -89 }, { -58, -75 }, { -44, -44 }, { -31, -14 }, { 0, 0 }, { 31, 14 }, { 44, 44 }, { 58, 75 }, { 89, 89 }, { 120, 103 }, { 133, 133 } },
}
track { along = { { -58, -75 }, { -22, -84 }, { 28, -88 }, { 66, -74 }, { 92, -50 }, { 92, -8 }, { 96, 42 }, { 92, 88 } } }
track { along = { beside(60, 0), beside(62, -20), { 6, 66 }, { -34, 74 } } }

local Square = beside(52, -12)
point { at = { 0, 0 }, level = 0 }
point { at = { { -78, 26 }, { 78, -26 }, { -22, -72 }, Square } }

-- the village: a street with a square, farms behind it, gardens with walls
paint { at = Square, radius = 11, ground = "gravel", share = 0.8, edge = 5 }
house { at = { beside(33, -12), beside(72, -12), beside(84, -13) }, kind = "house" }
house { at = { beside(34, 13), beside(55, 13), beside(67, 12.5), beside(79, 13) }, kind = "house" }
house { at = { beside(38, -29), beside(54, -25), beside(62, 30) }, kind = "farmhouse" }
wall { along = { beside(30, -22), beside(28, -36), beside(42, -41), beside(48, -36) } }
wall { along = { beside(48, 21), beside(50, 37), beside(62, 42), beside(74, 38) } }
fence { along = { beside(74, 22), beside(86, 24), beside(88, 12) } }
for row = 0, 2 do
    for place = 0, 3 do
        tree { at = beside(46 + 6 * place + row, 48 + 6 * row - place), kind = "birch" }
    end
end
marker { name = "village", at = Square }
marker { name = "wave", at = { 70, 70 }, radius = 10 } -- in front of the second camp

-- our bank: the ferryman's house, the brickworks
house { at = { -24, -32 }, kind = "farmhouse" }
house { at = { -62, -28 }, kind = "kiln" }

rocks { count = 30 }
wood { at = { -10, 112 }, radius = { 50, 24 }, turn = 80, count = 60 }
wood { at = { 112, 20 }, radius = { 14, 40 }, count = 26 }
wood { at = { -108, -20 }, radius = { 16, 36 }, count = 26 }
wood { count = 90 }
