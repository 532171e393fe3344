-- Two rivers with a village between them. Each river bends around a hill like a horseshoe.
map { size = 512, symmetry = "half turn", seed = 29, height = 5.2, light = "dawn" }

swell { height = 1.5, length = 150, towards = 60 }
swell { height = 1.2, length = 104, towards = 150 }
noise { height = 1.2, size = 30 }
ridge { along = { { -256, -30 }, { -246, 30 }, { -256, 90 } }, width = 44, height = 8, rough = 8 }
hill { at = { -30, 170 }, radius = { 30, 46 }, turn = 20, height = 9, rough = 7 }

-- the hill in the horseshoe: rocks towards the water, a way up from the village
hill { at = { -98, 52 }, radius = { 30, 25 }, turn = 20, height = 11, edge = 15, rough = 5 }

river {
    width = 13, depth = 2.6, banks = 13,
    along = {
        { -90, 256 }, { -76, 218 }, { -98, 176 }, { -70, 138 }, { -62, 104 }, { -84, 96 }, { -112, 104 }, { -142, 88 },
        { -150, 54 }, { -136, 18 }, { -106, 2 }, { -76, -2 }, { -66, -30 }, { -84, -66 }, { -100, -102 }, { -80, -146 },
        { -94, -190 }, { -112, -222 }, { -104, -256 },
    },
    fords = { { -86, 157 }, { -150, 54 }, { -66, -30 }, { -88, -128 } }, ford = 12,
}

start { at = { { -206, -176 }, { -216, -66 }, { -212, 62 }, { -196, 176 } }, height = 5, level = 20, edge = 30 }

road { along = { { -256, -190 }, { -206, -176 }, { -150, -146 }, { -110, -132 }, { -66, -124 }, { -40, -96 }, { -28, -50 }, { 0, 0 } } }
road { along = { { -256, -70 }, { -216, -66 }, { -164, -40 }, { -112, -36 }, { -66, -30 }, { -28, -50 } } }
road { along = { { -206, -176 }, { -216, -120 }, { -216, -66 }, { -204, 0 }, { -212, 62 }, { -206, 120 }, { -196, 176 } } }
road { along = { { -256, 198 }, { -196, 176 }, { -140, 172 }, { -86, 157 }, { -56, 130 }, { -34, 96 }, { -16, 44 }, { 0, 0 } } }
track { along = { { -212, 62 }, { -180, 50 }, { -150, 54 }, { -122, 46 }, { -98, 52 }, { -66, 56 }, { -16, 44 } } }
track { along = { { -42, 20 }, { -16, 44 } } }

-- in the village, on the hill, on the heights between the rivers, near the fords, behind the camps
point {
    at = {
        { 0, 0 }, { -98, 52 }, { -30, 170 }, { -24, -150 }, { -164, -96 }, { -160, 8 }, { -146, 128 }, { -146, -214 }, { -140, 222 },
    },
}

-- the village: houses along its roads, an orchard, and fields behind them
house { at = { { -15, 12 }, { -21, 26 }, { 2, 24 }, { -3, 36 }, { -26, -24 }, { -38, -34 }, { -40, -50 }, { -46, 34 } } }
house { at = { { -2, 54 }, { -26, 58 } }, kind = "farmhouse" }
for row = 0, 3 do
    for i = 0, 4 do
        tree { at = { -44 - row * 6.5 - i, 0 + i * 6 - row }, kind = "birch" }
    end
end
local function field(ground, x, z, width, length, turn)
    paint { ground = ground, at = { x, z }, size = { width, length }, turn = turn, rough = 0.8, edge = 1.5 }
    grass { kind = ground == "drygrass" and "dry" or "none", at = { x, z }, size = { width, length }, turn = turn, rough = 0 }
end
field("drygrass", 4, 84, 44, 34, -18)
field("dirt", 26, 124, 40, 30, -18)
fence { along = { { 20, 66 }, { 31, 97 }, { -8, 110 } }, straight = true }
wall { along = { { -51, 27 }, { -54, 36 }, { -49, 42 } } }

wood { at = { -224, 126 }, radius = { 18, 34 }, turn = 10, rough = 9 }
wood { at = { -168, -22 }, radius = { 14, 26 }, turn = 60, rough = 8 }
wood { at = { -122, 144 }, radius = { 16, 13 }, rough = 6 }
wood { at = { -20, 216 }, radius = { 32, 22 }, rough = 10 }
wood { at = { -136, -180 }, radius = { 24, 16 }, turn = 30, rough = 8 }
wood { at = { -234, -122 }, radius = { 12, 26 }, rough = 6 }
wood { at = { -98, 52 }, radius = { 27, 22 }, turn = 20, spacing = 7 }
wood { at = { -52, -160 }, radius = { 13, 28 }, turn = -20, rough = 7 }
wood { at = { -186, -226 }, radius = { 26, 12 }, rough = 6 }
wood { along = { { -110, 70 }, { -126, 118 }, { -46, 118 }, { -58, 140 } }, width = 26, count = 24, kind = "birch", spacing = 8 }
wood { along = { { -120, -10 }, { -90, -66 }, { -116, -108 } }, width = 34, count = 20, spacing = 8 }
rocks { count = 50 }
