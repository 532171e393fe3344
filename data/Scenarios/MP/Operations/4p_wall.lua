-- A town on either bank, on a rock behind its old wall. Three gates lead out of it: the main one to the ford.
map { size = 256, symmetry = "half turn", seed = 43, height = 4, light = "evening" }

swell { height = 1.6, length = 100, towards = 63 }
noise { height = 1.2, size = 24 }
river {
    width = 18, depth = 2.8, banks = 16, fords = { 0, 0 },
    along = { { -150, 152 }, { -104, 108 }, { -78, 70 }, { -34, 40 }, { 0, 0 }, { 34, -40 }, { 78, -70 }, { 104, -108 }, { 150, -152 } },
}

-- the rock: a round one, whose middle lies in the corner of the map
local Middle, Radius = -122, 113
local function at(degrees, radius)
    local angle = math.rad(degrees)
    return { Middle + radius * math.cos(angle), Middle + radius * math.sin(angle) }
end
plateau { at = { Middle, Middle }, radius = Radius, height = 9.5, cliff = true, rough = 0.5 }
local Gates = { 13, 45, 78 }
for _, gate in ipairs(Gates) do
    ramp { along = { at(gate, Radius - 12), at(gate, Radius + 18) }, width = 9, edge = 3 }
end
local function rampart(from, to)
    local places = {}
    for i = 0, 8 do
        places[i + 1] = at(from + (to - from) * i / 8, Radius - 1.5)
    end
    wall { along = places }
end
rampart(-3, Gates[1] - 4)
rampart(Gates[1] + 4, Gates[2] - 4)
rampart(Gates[2] + 4, Gates[3] - 4)
rampart(Gates[3] + 4, 93)

start { at = { { -60, -102 }, { -102, -60 } }, height = 9.5, level = 21, edge = 10 }

-- the main street and the lane that joins the camps and the side gates
road { along = { { -140, -140 }, { -104, -104 }, { -66, -66 }, { -42, -42 }, { -20, -22 }, { 0, 0 } }, smooth = 4 }
road { along = { { -20, -22 }, { 0, 0 }, { 20, 22 } }, smooth = 0 }
road { along = { at(78, Radius + 18), at(78, Radius - 12), { -92, -40 }, { -66, -66 }, { -40, -92 }, at(13, Radius - 12), at(13, Radius + 18) }, smooth = 4 }
track { along = { at(78, Radius + 18), { -70, 14 }, { -44, -4 }, { -20, -22 }, { -4, -44 }, { 14, -70 }, at(13, Radius + 18) } }


point { at = { 0, 0 }, level = 0 }
point { at = { { -81, -81 }, { -62, 24 } } } -- the market; the meadow outside

-- houses along the lane, along the street, and below the wall
house {
    at = {
        { -52, -66 }, { -43.5, -74.5 },  { -43, -56 }, { -33, -67 }, -- east of the street
        { -67, -51.5 }, { -75, -43 }, { -84, -34.5 }, { -56, -42.5 }, { -68, -32 }, -- west of it
        { -67, -80 }, { -80, -66.5 }, { -85, -103 }, { -104, -86 }, { -96, -111 }, { -112, -97 },
    },
    kind = { "house", "house", "farmhouse", "house" },
}
paint { at = { -81, -81 }, radius = 13, ground = "gravel", share = 0.8, edge = 5 }
paint { along = { { -92, -40 }, { -66, -66 }, { -40, -92 } }, width = 16, ground = "dirt", share = 0.7, edge = 6 }

-- outside: a farm with its orchard, and the brickworks by the river
house { at = { -84, 20 }, kind = "farmhouse" }
house { at = { -4, -58 }, kind = "kiln" }
fence { along = { { -104, 12 }, { -100, 34 }, { -76, 37 } } }
for row = 0, 2 do
    for place = 0, 3 do
        tree { at = { -99 + 7 * place + row, 30 - 6 * row + place }, kind = "birch" }
    end
end

rocks { count = 22 }
wood { at = { 34, -92 }, radius = { 24, 14 }, turn = 30, count = 36 }
wood { count = 80 }
