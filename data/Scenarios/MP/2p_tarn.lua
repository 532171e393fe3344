-- A lake between two camps, with a way round each end below a height that only one ramp leads up to. An island in the
-- middle can be waded to from both banks.
map { size = 256, symmetry = "half turn", seed = 5, height = 4, light = "dawn" }

swell { height = 1.2, length = 90, towards = 30 }
noise { height = 1.2, size = 25 }
hill { at = { -112, 104 }, radius = 56, height = 18, rough = 6 }
plateau { at = { -76, 70 }, radius = { 27, 20 }, turn = 40, height = 13, cliff = true, rough = 4 }
ramp { along = { { -78, 62 }, { -90, 14 } }, width = 13 }
cliff { along = { { 10, 116 }, { 30, 98 }, { 62, 94 } }, height = 8 }

lake {
    within = { { -52, 36 }, { -38, 52 }, { -14, 48 }, { 2, 30 }, { 26, 32 }, { 48, 14 }, { 52, -36 }, { 38, -52 }, { 14, -48 }, { -2, -30 }, { -26, -32 }, { -48, -14 } },
    depth = 4.5, banks = 14, rough = 4,
}
island { at = { 0, 0 }, radius = { 15, 9 }, turn = 120, height = 1.6, edge = 7, rough = 3 }
ford { along = { { -34, -34 }, { -16, -18 }, { 0, 0 }, { 16, 18 }, { 34, 34 } }, width = 10 }

start { at = { -94, -84 } }
road { along = { { -128, -92 }, { -94, -84 }, { -66, -62 } } }
road { along = { { -66, -62 }, { -66, -14 }, { -61, 34 }, { -42, 64 }, { 0, 60 }, { 40, 62 }, { 66, 62 } } } -- and its image round the other end
track { along = { { -66, -62 }, { -44, -48 }, { -34, -34 } } }

point { at = { { 0, 0 }, { -76, 70 }, { -10, -76 }, { 106, 16 } } }

-- a fishing village at the near end, and its landing stage
house { at = { { -28, -72 }, { -18, -50 }, { 8, -74 }, { 20, -72 } } }
house { at = { -4, -50 }, kind = "farmhouse" }
fence { along = { { -36, -82 }, { -30, -92 }, { 0, -94 }, { 18, -84 } } }
tree { at = { { -22, -84 }, { -14, -87 }, { -6, -86 }, { 3, -85 } }, kind = "apple" }
rock { at = { 0, -35 }, kind = "jetty", facing = 20 }
grass { shore = 3, kind = "reeds", above = { -0.6, 0.4 }, share = 0.7 }
tree { at = { { -7, -9 }, { -3, -11 } }, kind = "birch" }

rocks { at = { -76, 70 }, radius = 40, count = 14, spacing = 6 }
rocks { count = 16 }
wood { at = { -108, 18 }, radius = { 16, 28 } }
wood { at = { -20, 104 }, radius = { 34, 16 }, kind = { "birch", "spruce" } }
wood { count = 70 }
