-- The upper valley in a dry summer. Our camp stands on a rock with two ways up; the river is low enough to wade anywhere.
map { size = 256, symmetry = "none", seed = 53, height = 5, light = "noon" }

swell { height = 1.6, length = 120, towards = 63 }
noise { height = 1.4, size = 22 }
hill { at = { -118, 96 }, radius = { 50, 34 }, turn = 50, height = 18 }
hill { at = { 104, -104 }, radius = { 46, 40 }, height = 16 }
hill { at = { 6, 112 }, radius = { 44, 18 }, turn = 95, height = 6 }

-- a bed of gravel, with pools and banks in it
river {
    width = 38, depth = 0.55, banks = 18,
    along = { { -150, 96 }, { -100, 46 }, { -58, 36 }, { -24, 10 }, { 0, 0 }, { 26, -14 }, { 52, -44 }, { 60, -90 }, { 96, -150 } },
}
lake { at = { -84, 41 }, radius = { 13, 6 }, turn = 20, depth = 1.6, banks = 4 }
lake { at = { 54, -64 }, radius = { 15, 6 }, turn = 80, depth = 1.6, banks = 4 }
island { at = { { -46, 30 }, { 33, -22 } }, radius = { 13, 4 }, turn = 35, height = 0.8, edge = 5 }
island { at = { { -110, 62 }, { 66, -104 } }, radius = { 12, 4 }, turn = 48, height = 0.8, edge = 5 }
island { at = { 0, 0 }, radius = 5, height = 0.7, edge = 5, rough = 0 }
paint { at = { { 36, 12 }, { 70, 20 }, { -24, -104 } }, size = { 26, 18 }, turn = 35, ground = "dirt", share = 0.9 } -- fields
paint { ground = "rock", slope = { 0.7, 9 } }
paint { ground = "gravel", shore = 16, above = { -3, 1.5 } }
grass { kind = "dry", share = 0.5 }
grass { kind = "none", shore = 16, above = { -3, 1.5 } }

-- the rock with the camp
plateau { at = { -96, -94 }, radius = { 46, 42 }, turn = 45, height = 12, cliff = true }
ramp { along = { { -66, -66 }, { -42, -46 } }, width = 13 }
ramp { along = { { -104, -62 }, { -102, -30 } }, width = 10 }
start { at = { -88, -88 }, height = 12, level = 21, edge = 8 }
start { at = { 88, 88 }, height = 7, level = 24, edge = 30 }

road { along = { { -136, -128 }, { -110, -106 }, { -84, -76 }, { -66, -66 }, { -42, -46 }, { -26, -22 }, { 0, 0 } }, smooth = 4 }
road { along = { { 0, 0 }, { 26, 12 }, { 42, 40 }, { 64, 62 }, { 88, 88 }, { 136, 120 } }, smooth = 4 }
track { along = { { -84, -76 }, { -104, -62 }, { -102, -30 }, { -92, 2 }, { -70, 16 } }, smooth = 4 }

point { at = { 0, 0 }, level = 0 }
point { at = { { -78, 14 }, { 78, -26 }, { -8, -84 }, { 22, 72 } } }

-- a parapet above each way up
wall { along = { { -77, -59.5 }, { -85, -53.5 }, { -94, -52 } } }
wall { along = { { -65, -78 }, { -62.5, -87 }, { -62, -99 } } }

-- farms that nobody lives in any more
house { at = { { 28, 32 }, { 56, 42 }, { 42, 58 } }, kind = { "farmhouse", "house" } }
house { at = { { -28, -86 }, { -88, 0 } }, kind = "farmhouse" }
house { at = { 64, -14 }, kind = "kiln" }
wall { along = { { 20, 40 }, { 22, 50 }, { 32, 58 } } }
marker { name = "village", at = { 43, 42 }, radius = 25 }
marker { name = "wave", at = { 70, 70 }, radius = 10 } -- in front of the second camp

rocks { count = 60 }
wood { at = { -116, 96 }, radius = { 42, 26 }, turn = 50, kind = { "spruce", "spruce", "birch" }, count = 50 }
wood { at = { 104, -100 }, radius = 36, kind = { "spruce", "birch" }, count = 36 }
wood { count = 36 }
