-- Four camps on each bank of the river.
map { size = 256, symmetry = "half turn", seed = 29, height = 7.5, light = "dawn" }

-- gentle hills, level around the camps
swell { height = 2.8, length = 100, towards = 53 }
swell { height = 2.2, length = 86, towards = 139 }
noise { height = 1, size = 20 }
start { at = { { -88, -88 }, { -96, -20 }, { -14, -106 }, { -110, 46 } }, height = 5, level = 21, edge = 36 }

river {
    width = 18, depth = 2.6, fords = { 0, 0 },
    along = { { -163, 145 }, { -123, 123 }, { -83, 102 }, { -62, 62 }, { -40, 22 }, { 0, 0 }, { 40, -22 }, { 62, -62 }, { 83, -102 }, { 123, -123 }, { 163, -145 } },
}
island { at = { 0, 0 }, radius = 4, height = 0.7, edge = 5, rough = 0 }
road {
    smooth = 0,
    along = { { -133, -133 }, { -120, -103 }, { -89, -89 }, { -58, -75 }, { -44, -44 }, { -31, -14 }, { 0, 0 }, { 31, 14 }, { 44, 44 }, { 58, 75 }, { 89, 89 }, { 120, 103 }, { 133, 133 } },
}

point { at = { { 0, 0 }, { -78, 26 }, { -22, -72 } }, level = 0 }

rocks { count = 30 }
wood { count = 140 }
