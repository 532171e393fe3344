-- A lake with a way round each end. A height above each of them, which only one ramp leads up to, sees who comes.
map { size = 256, symmetry = "half turn", seed = 5, height = 4, light = "dawn" }

swell { height = 1.2, length = 90, towards = 30 }
noise { height = 1.2, size = 25 }
hill { at = { -108, 100 }, radius = 50, height = 16 }
plateau { at = { -70, 66 }, radius = { 26, 20 }, turn = 40, height = 13, cliff = true }
ramp { along = { { -72, 58 }, { -84, 14 } }, width = 12 }
cliff { along = { { 16, 114 }, { 34, 92 }, { 68, 88 } }, height = 8 }

lake { at = { 0, 0 }, radius = { 50, 28 }, turn = 45, depth = 4 }
island { at = { 0, 0 }, radius = 9, height = 1.5 }
ford { along = { { -32, -24 }, { 0, 0 }, { 32, 24 } }, width = 10 }

start { at = { -92, -84 } }
road { along = { { -128, -92 }, { -92, -84 }, { -62, -58 } } }
road { along = { { -62, -58 }, { -56, -10 }, { -46, 44 }, { 10, 66 }, { 62, 58 } } } -- and its image round the other end
track { along = { { -62, -58 }, { -32, -24 } } }

point { at = { { 0, 0 }, { -70, 66 }, { -14, -72 }, { 104, 16 } } }
house { at = { { -26, -78 }, { -2, -78 } } }
fence { along = { { -38, -74 }, { -38, -88 }, { 10, -88 }, { 10, -76 } }, straight = true }

rocks { count = 24 }
wood { at = { -106, 16 }, radius = 24 }
wood { count = 120 }
