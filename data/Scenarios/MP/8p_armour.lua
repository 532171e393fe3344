-- Open fields for tanks. An avenue leads through them, over ground where tanks have fought before.
map { size = 384, symmetry = "half turn", seed = 83, height = 5, light = "dusk" }

swell { height = 1.8, length = 170, towards = 35 }
swell { height = 1.2, length = 118, towards = 120 }
noise { height = 0.8, size = 34 }

-- long backs that hide a column
ridge { along = { { -100, 118 }, { -46, 88 }, { 12, 86 } }, width = 64, height = 7, rough = 7 }
ridge { along = { { -186, 60 }, { -176, 110 }, { -186, 170 } }, width = 44, height = 8, rough = 6 }

start { at = { { -150, -142 }, { -158, -50 }, { -152, 44 }, { -60, -158 } }, height = 5, level = 21, edge = 36 }

-- the avenue runs from corner to corner; only near the middle has it lost its trees
local along, across = { 0.726, 0.688 }, { -0.688, 0.726 }
local function place(ahead, aside)
    return { ahead * along[1] + aside * across[1], ahead * along[2] + aside * across[2] }
end
road { along = { place(-270, 0), place(-206, 0), place(-100, 0), place(0, 0) } }
for ahead = -178, -52, 9 do
    if ahead % 4 ~= 3 then
        tree { at = { place(ahead, 7.5), place(ahead + 2, -7.5) }, kind = "oak" }
    end
end

road { along = { { -60, -158 }, { -106, -152 }, { -150, -142 }, { -162, -96 }, { -158, -50 }, { -156, 0 }, { -152, 44 } } }
track { along = { { -152, 44 }, { -104, 56 }, { -48, 40 }, { 0, 0 } } }

-- fields on both sides of the avenue
local function field(ground, ahead, aside, length, width)
    paint { ground = ground, at = place(ahead, aside), size = { width, length }, turn = 46.5, rough = 0.8, edge = 1.5 }
    grass { kind = ground == "drygrass" and "dry" or "none", at = place(ahead, aside), size = { width, length }, turn = 46.5, rough = 0 }
end
field("drygrass", -152, 31, 34, 38)
field("dirt", -115, 32, 34, 40)
field("drygrass", -78, 30, 34, 36)
field("dirt", -98, 74, 44, 36)
field("dirt", -148, -30, 38, 36)
field("drygrass", -106, -33, 40, 42)
field("dirt", -66, -31, 34, 36)
field("drygrass", -84, -78, 36, 40)
fence { along = { place(-134, 12.5), place(-134, 53), place(-97, 53) }, straight = true }
fence { along = { place(-126, -13), place(-126, -55), place(-104, -55) }, straight = true }

-- craters, thicker towards the middle
for i = 1, 60 do
    local turn, away = i * 2.39996, 9 + 8.6 * math.sqrt(i) * (1 + 0.2 * math.sin(i * 7))
    local size = 4 + 1.6 * math.sin(i * 3.3)
    basin { at = { away * math.sin(turn), away * math.cos(turn) }, radius = size, depth = 0.5 + size * 0.3, once = true }
    paint { at = { away * math.sin(turn), away * math.cos(turn) }, radius = size * 0.9, rough = 2, once = true }
end

-- and what was left there
local wrecks = { { 17, -9, 70 }, { -12, 22, 200 }, { -34, -3, 120 }, { 6, 48, 10 }, { -52, -26, 40 }, { -70, 22, 85 }, { -28, -62, 300 }, { -96, -30, 55 }, { 24, 84, 240 } }
for _, wreck in ipairs(wrecks) do
    rock { at = { wreck[1], wreck[2] }, kind = "tank_wreck", facing = wreck[3] }
end

point { at = { { 0, 0 }, { -24, 88 }, { -110, -10 }, { -104, -150 }, { -104, 120 }, { -30, -96 } } }

wood { at = { -150, 104 }, radius = { 14, 24 }, rough = 6 }
wood { at = { -20, 152 }, radius = { 30, 14 }, turn = -10, rough = 8 }
wood { at = { -76, 142 }, radius = 13, rough = 5 }
wood { at = { -178, -4 }, radius = { 10, 22 }, rough = 5 }
rocks { count = 8 }
