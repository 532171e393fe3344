-- The ford: a river between two banks, a road from camp to camp.
map { size = 256, symmetry = "half turn", seed = 11, height = 7.5, light = "noon" }

-- gentle hills, level around the camps
swell { height = 2.8, length = 115, towards = 66 }
swell { height = 2.2, length = 99, towards = 150 }
noise { height = 1, size = 20 }
start { at = { -88, -88 }, height = 5, level = 21, edge = 36 }

river {
    width = 18, depth = 2.6, fords = { 0, 0 },
    along = { { -141, 123 }, { -106, 106 }, { -70, 89 }, { -53, 53 }, { -36, 17 }, { 0, 0 }, { 36, -17 }, { 53, -53 }, { 70, -89 }, { 106, -106 }, { 141, -123 } },
}
island { at = { 0, 0 }, radius = 4, height = 0.7, edge = 5, rough = 0 }
road {
    smooth = 0,
    along = { { -133, -133 }, { -120, -103 }, { -89, -89 }, { -58, -75 }, { -44, -44 }, { -31, -14 }, { 0, 0 }, { 31, 14 }, { 44, 44 }, { 58, 75 }, { 89, 89 }, { 120, 103 }, { 133, 133 } },
}

point { at = { { 0, 0 }, { -78, 26 }, { -22, -72 } }, level = 0 }

house { at = { -104, 78 }, kind = "kiln" }
rocks { count = 30 }
wood { count = 140 }
