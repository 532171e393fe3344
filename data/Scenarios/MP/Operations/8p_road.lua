-- One long road from corner to corner. It winds round two ridges and past all camps to the ford in the middle.
map { size = 384, symmetry = "half turn", seed = 97, height = 6, light = "dawn" }

swell { height = 2.4, length = 130, towards = 50 }
noise { height = 1.6, size = 26 }
hill { at = { -176, 168 }, radius = { 62, 44 }, turn = 50, height = 18 }
hill { at = { -112, 74 }, radius = { 34, 24 }, turn = 20, height = 9 }

river {
    width = 24, depth = 3, banks = 22, fords = { { 0, 0 }, { -56, 150 } },
    along = { { -110, 214 }, { -78, 182 }, { -56, 150 }, { -22, 112 }, { -10, 66 }, { -16, 28 }, { 0, 0 }, { 16, -28 }, { 10, -66 }, { 22, -112 }, { 56, -150 }, { 78, -182 }, { 110, -214 } },
}

-- the ridges, each with one way up
plateau { along = { { -230, -104 }, { -176, -112 }, { -128, -124 }, { -100, -122 } }, width = 24, height = 16, cliff = true }
plateau { along = { { -124, -36 }, { -92, -44 }, { -56, -38 }, { -26, -46 } }, width = 22, height = 15, cliff = true }
for _, path in ipairs { { { -142, -96 }, { -150, -118 } }, { { -84, -18 }, { -76, -42 } } } do
    ramp { along = path, width = 8, rough = 5 }
    paint { along = path, width = 2, ground = "dirt", share = 0.9, edge = 4 }
end

start { at = { { -116, 24 }, { -160, -54 }, { -54, -90 }, { -126, -168 } }, level = 20, edge = 24 }

local Road = { { -212, -176 }, { -168, -158 }, { -126, -146 }, { -84, -150 }, { -56, -132 }, { -66, -112 }, { -92, -90 }, { -126, -76 }, { -148, -30 }, { -136, -6 }, { -100, -2 }, { -62, -8 }, { -30, -8 }, { 0, 0 } }
for i = #Road - 1, 1, -1 do
    Road[#Road + 1] = { -Road[i][1], -Road[i][2] }
end
road { along = Road }
track { along = { { -136, -6 }, { -148, 30 }, { -146, 74 }, { -112, 122 }, { -56, 150 } } }

point { at = { 0, 0 }, level = 0 }
point { at = { { -94, 134 }, { -160, 96 }, { -112, -94 }, { -48, -160 } } }

-- a hamlet at the ford, farms along the road, the ferryman's house
house { at = { { -40, 5 }, { -55, 5 }, { -68, 7 }, { -47, 19 } }, kind = { "house", "farmhouse", "house" } }
wall { along = { { -33, 13 }, { -36, 25 }, { -47, 30 }, { -60, 26 }, { -72, 20 } } }
house { at = { { -32, -134 }, { -100, -160 }, { -114, -64 }, { -84, 152 } }, kind = "farmhouse" }
house { at = { -162, 4 }, kind = "kiln" }
fence { along = { { -40, -144 }, { -24, -146 }, { -20, -128 }, { -28, -114 } } }
fence { along = { { -110, -54 }, { -100, -58 }, { -98, -68 } } }
for row = 0, 2 do
    for place = 0, 3 do
        tree { at = { -26 + 6 * row + place, -110 + 7 * place - row }, kind = "birch" }
    end
end
paint { along = { { -212, -176 }, { -168, -158 }, { -126, -146 }, { -84, -150 }, { -56, -132 }, { -66, -112 }, { -92, -90 }, { -126, -76 } }, width = 14, ground = "dirt", share = 0.5, edge = 6 }

rocks { count = 46 }
wood { at = { -176, 150 }, radius = { 50, 36 }, turn = 50, count = 90 }
wood { count = 230 }
