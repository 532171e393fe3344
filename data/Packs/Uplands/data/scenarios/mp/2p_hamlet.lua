-- A hamlet on a saddle of the uplands, between two crags. The high road passes among its houses; a shepherd's path goes
-- round behind each crag, from where one climbs it and looks down on the roofs.
map { size = 224, symmetry = "half turn", seed = 64, height = 8, rim = 22, light = "dawn" }

swell { height = 1.5, length = 90, towards = 75 }
noise { height = 1, size = 24 }
hill { at = { -50, 112 }, radius = { 92, 50 }, turn = 12, height = 13, edge = 44, rough = 8 }  -- the moor
basin { at = { 96, 84 }, radius = 44, depth = 5, edge = 36 }
hill { at = { 8, 43 }, radius = { 23, 12 }, turn = -24, height = 8, edge = 5, rough = 5 }      -- the crag
ramp { along = { { 22, 72 }, { 10, 45 } }, width = 10 }
start { at = { -82, -34 }, level = 18, edge = 24 }

road { along = { { -112, -44 }, { -82, -34 }, { -56, -14 }, { -28, -10 }, { 0, 0 }, { 28, 10 }, { 56, 14 }, { 82, 34 }, { 112, 44 } } }
track { along = { { -82, -34 }, { -84, 4 }, { -66, 36 }, { -34, 58 }, { 0, 70 }, { 34, 72 }, { 64, 58 }, { 82, 34 } } }
track { along = { { -14, -6 }, { -20, 18 }, { -34, 58 } } }

point { at = { { 0, 0 }, { -56, 52 }, { 44, 82 } } }

-- the hamlet: some live by the road, some at the path to the moor
house { at = { { -25, 1 }, { -39, -2 }, { -9, 12 }, { -36, -21 } } }
house { at = { { -30, 15 }, { -19, -19 } }, kind = "farmhouse" }
wall { along = { { -49, -5 }, { -48, 8 }, { -40, 20 }, { -32, 24 } } }
wall { along = { { -45, -20 }, { -42, -31 }, { -28, -32 }, { -16, -28 } } }
tree { at = { { -3, 14 }, { -39, 9 }, { -29, -27 }, { -11, 24 } }, kind = { "oak", "apple", "apple", "birch" } }
marker { name = "village", at = { 0, 0 }, radius = 25 }

-- a sheepfold on the moor, hay and a fence in the fields
wall { along = { { -69, 58 }, { -72, 70 }, { -60, 78 }, { -46, 72 } } }
fence { along = { { 52, 90 }, { 40, 96 }, { 22, 92 } } }
rock { at = { { 58, 74 }, { 68, 80 }, { 62, 88 } }, kind = "haystack" }

paint { ground = "drygrass", above = { 13, 60 }, slope = { 0, 0.5 }, share = 0.8 }
wood { at = { -92, 70 }, radius = { 14, 26 }, kind = "spruce" }
wood { at = { -16, 92 }, radius = { 24, 11 }, turn = 12, kind = { "spruce", "birch" } }
wood { at = { -56, 16 }, radius = { 9, 14 }, kind = { "birch", "oak" } }
wood { at = { 92, 84 }, radius = { 14, 20 } }
rocks { at = { 8, 43 }, radius = { 36, 22 }, turn = -24, spacing = 7, count = 14 }
rocks { count = 14 }
