-- A village beyond the ford.
map { size = 256, symmetry = "half turn", seed = 23, height = 7.5, light = "dawn" }

-- gentle hills, level around the camps
swell { height = 2.8, length = 111, towards = 63 }
swell { height = 2.2, length = 96, towards = 147 }
noise { height = 1, size = 20 }
start { at = { -88, -88 }, height = 5, level = 21, edge = 36 }

river {
    width = 18, depth = 2.6, fords = { 0, 0 },
    along = { { -155, 137 }, { -117, 117 }, { -78, 97 }, { -58, 58 }, { -38, 20 }, { 0, 0 }, { 38, -20 }, { 58, -58 }, { 78, -97 }, { 117, -117 }, { 155, -137 } },
}
island { at = { 0, 0 }, radius = 4, height = 0.7, edge = 5, rough = 0 }
road {
    smooth = 0,
    along = { { -133, -133 }, { -120, -103 }, { -89, -89 }, { -58, -75 }, { -44, -44 }, { -31, -14 }, { 0, 0 }, { 31, 14 }, { 44, 44 }, { 58, 75 }, { 89, 89 }, { 120, 103 }, { 133, 133 } },
}

point { at = { { 0, 0 }, { -78, 26 }, { -22, -72 } }, level = 0 }

-- the village, on the second bank alone
house { at = { { 32, 34 }, { 52, 26 }, { 59, 44 } }, kind = "house", once = true }
house { at = { { 30, 47 }, { 41, 60 } }, kind = "farmhouse", once = true }
wall { along = { { 21, 41 }, { 19.3, 48 }, { 23, 55.5 }, { 28.5, 59 }, { 31, 64 } }, once = true }
wall {
    along = { { 55, 15.7 }, { 61.5, 21 }, { 63.5, 29 }, { 66.5, 36.5 }, { 69.7, 44 }, { 66.5, 52 } },
    once = true,
}
marker { name = "village", at = { 43, 42 }, radius = 25 }
marker { name = "wave", at = { 70, 70 }, radius = 10 } -- in front of the second camp

house { at = { -62, -28 }, kind = "kiln", once = true }
rocks { count = 30 }
wood { count = 140 }
