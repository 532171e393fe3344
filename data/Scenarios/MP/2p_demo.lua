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

-- a mill above the ford, and a farm on the other bank
house { at = { -14, -42 }, kind = "windmill", facing = 40, once = true }
house { at = { 14, 42 }, kind = "farmhouse", once = true }
wall { along = { { 4, 40 }, { 5, 50 }, { 14, 54 }, { 24, 52 } } }

-- fields, an orchard in rows, and charcoal burners
fence { along = { { -116, -8 }, { -100, 4 }, { -94, 18 } } }
rock { at = { { -104, 16 }, { -112, 24 }, { -100, 28 } }, kind = "haystack" }
for i = 0, 2 do
    tree { at = { { -48 + i * 7, -106 }, { -47 + i * 7, -99.5 }, { -48.5 + i * 7, -93 } }, kind = "apple" }
end
fence { along = { { -54, -88 }, { -54, -111 }, { -28, -111 } }, straight = true }
house { at = { -104, 78 }, kind = "kiln" }
rocks { along = { { -70, 100 }, { -44, 50 }, { -22, 18 }, { 22, -18 }, { 44, -50 }, { 70, -100 } }, width = 46, count = 16 }
rocks { count = 8 }
wood { count = 140 }
