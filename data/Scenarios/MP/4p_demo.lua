-- A tableland that a gorge cuts in two. Tanks take the gorge, under the eyes of whoever holds the tops.
map { size = 256, symmetry = "half turn", seed = 41, height = 3.5, light = "dusk" }

swell { height = 1.6, length = 96, towards = 70 }
noise { height = 1.1, size = 24 }

-- the rock, higher towards the gorge, with a tor on each half
hill { at = { 0, 0 }, radius = { 38, 74 }, turn = -14, height = 10, edge = 3.5, rough = 9 }
hill { at = { -10, 36 }, radius = { 26, 34 }, turn = -14, height = 4 }
plateau {
    along = { { -70, -18 }, { -36, -13 }, { -14, -10 }, { 0, 0 }, { 14, 10 }, { 36, 13 }, { 70, 18 } },
    width = 17, height = 3, edge = 4, rough = 3,
}

-- each top has a broad way up on its own side, and a steep one from the enemy's
ramp { along = { { -22, 36 }, { -64, 46 } }, width = 15 }
ramp { along = { { 6, 48 }, { 44, 66 } }, width = 9 }

-- tarns at the foot of the cliffs; the way round leads past them
lake { at = { -26, 92 }, radius = { 26, 11 }, turn = 8, depth = 2.4, banks = 9, rough = 5 }

start { at = { { -100, -62 }, { -100, 50 } }, height = 4, level = 18, edge = 26 }

road { along = { { -128, -72 }, { -100, -62 }, { -76, -38 }, { -60, -18 }, { -36, -13 }, { -14, -10 }, { 0, 0 } } }
road { along = { { -128, 56 }, { -100, 50 }, { -80, 16 }, { -60, -18 } } }
track { along = { { -100, 50 }, { -84, 84 }, { -50, 114 }, { -4, 116 }, { 36, 104 }, { 72, 88 }, { 100, 62 } } }

point { at = { { 0, 0 }, { -8, 42 }, { -64, -96 }, { -86, 86 }, { 22, 110 } } }

-- a farm on each top, at the edge of the gorge
plateau { at = { -12, 20 }, radius = 6, edge = 5, rough = 0 }
house { at = { -12, 20 }, kind = "farmhouse" }
wall { along = { { -27, 15 }, { -20, 12 }, { -11, 11 }, { -2, 16 }, { 3, 22 } } }

paint { ground = "drygrass", above = { 10, 40 }, slope = { 0, 0.4 }, share = 0.8 }
wood { at = { -62, 14 }, radius = { 12, 20 }, turn = -20 }
wood { at = { -56, 72 }, radius = { 22, 12 }, turn = 40 }
wood { at = { 2, 66 }, radius = 8 }
wood { at = { -114, -6 }, radius = { 14, 24 } }
wood { at = { -28, -94 }, radius = 15 }
rocks { along = { { -42, -2 }, { -46, 24 } }, width = 8, spacing = 5 }
rocks { count = 26 }
wood { count = 50 }
