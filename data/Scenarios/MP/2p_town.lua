-- A market town. The main street leads through its middle, lanes and yards lie behind the houses, and a road on each side
-- goes round it all, below a hill that sees over the roofs.
map { size = 256, symmetry = "half turn", seed = 23, height = 4, light = "evening" }

swell { height = 1.4, length = 130, towards = 20 }
noise { height = 0.9, size = 28 }
hill { at = { 14, 110 }, radius = { 48, 24 }, turn = -8, height = 8, edge = 24, rough = 6 }
hill { at = { -120, 90 }, radius = 44, height = 14 }
plateau { at = { 0, 0 }, radius = { 60, 40 }, turn = 20, height = 5, edge = 30 }
start { at = { -100, -36 }, level = 18, edge = 26 }

road { along = { { -128, -42 }, { -100, -36 }, { -66, -31 }, { -40, -20 }, { -14, -13 }, { 0, 0 }, { 14, 13 }, { 40, 20 }, { 66, 31 }, { 100, 36 }, { 128, 42 } } }
road { along = { { -82, -33 }, { -86, -8 }, { -80, 22 }, { -62, 50 }, { -30, 66 }, { 10, 80 }, { 50, 82 }, { 82, 66 }, { 96, 36 } } }
road { along = { { 0, 0 }, { -11, 22 }, { -16, 46 }, { -30, 66 } } }
track { along = { { -15, 42 }, { -40, 36 }, { -62, 22 }, { -84, 8 } } }
track { along = { { -15, 42 }, { 10, 46 }, { 30, 40 }, { 40, 20 } } }
track { along = { { 50, 82 }, { 44, 98 }, { 16, 108 } } }
paint { at = { 0, 0 }, radius = { 17, 12 }, turn = 45, ground = "gravel", share = 0.8 }

point { at = { 0, 0 }, level = 0 }                               -- the market
point { at = { { -46, 12 }, { -108, 12 }, { 14, 108 } } }        -- a yard, a farm, the hill

-- Houses beside a street: metres along a line.
local function row(from, to, metres)
    local x, z = to[1] - from[1], to[2] - from[2]
    local length = math.sqrt(x * x + z * z)
    for i, along in ipairs(metres) do
        local back = (i * 5 % 3 - 1) * 0.6
        house {
            at = { from[1] + (x * along - z * back) / length, from[2] + (z * along + x * back) / length },
            kind = (i + #metres) % 4 == 1 and "farmhouse" or "house",
        }
    end
end
row({ -69, -22 }, { -16, -3 }, { 0, 8.5, 17, 31, 39.5, 54 })  -- the main street
row({ -66, -40 }, { -14, -23 }, { 0, 8.5, 23, 31.5, 47 })
row({ 2, 21 }, { -4, 54 }, { 0, 8.5, 30.5 })                         -- the cross street
row({ -66, 33 }, { -28, 47 }, { 0, 9, 23.5, 32 })                     -- the lanes
row({ 4, 56 }, { 44, 44 }, { 3, 12, 24, 33 })
row({ 12, 38 }, { 30, 31 }, { 0, 9 })

-- The church stands on one side of the market, the inn on the other.
house { at = { -26, 22 }, kind = "church", facing = 250, once = true }
house { at = { { 29, -19 }, { 23, -25 } }, kind = "farmhouse", once = true }
wall { along = { { -19, 9 }, { -33, 8 }, { -37, 16 }, { -36, 28 } }, straight = true }
wall { along = { { -30, 32 }, { -20, 35 } }, straight = true }
tree { at = { { -33, 13 }, { -32, 29 } }, kind = "spruce" }

-- An orchard in rows behind the farm, hay on the fields, and lime trees at the market.
house { at = { -118, 22 }, kind = "farmhouse" }
for i = 0, 3 do
    for k = 0, 4 do
        if i * 5 + k ~= 7 and i * 5 + k ~= 14 then
            tree { at = { -119 + i * 7 + k % 2 * 0.8, 36 + k * 6.5 - i % 3 * 0.7 }, kind = "apple" }
        end
    end
end
fence { along = { { -124, 31 }, { -104, 31 } }, straight = true }
fence { along = { { -93, 32 }, { -92, 66 }, { -112, 69 } }, straight = true }
rock { at = { { 72, 92 }, { 84, 98 }, { 78, 108 }, { -52, 84 } }, kind = "haystack" }
fence { along = { { 64, 88 }, { 62, 116 } }, straight = true }

wood { at = { -112, 96 }, radius = 34 }
wood { at = { -30, 112 }, radius = { 34, 14 }, kind = { "oak", "birch" }, count = 30 }
wood { at = { 0, 0 }, radius = { 74, 58 }, turn = 20, kind = { "apple", "oak", "apple", "birch" }, spacing = 9, count = 36 }
rocks { count = 10 }
