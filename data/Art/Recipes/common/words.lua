-- The words that recipes are written in; see docs/models.md.

local function tagger(field, name)
    return function(table)
        table[field] = name
        return table
    end
end

for _, kind in ipairs { "box", "extrusion", "stack", "lathe", "loft", "sheet", "belt", "rock" } do
    _G[kind] = tagger("kind", kind)
end
for _, pattern in ipairs { "fill", "blotches", "grain", "bricks", "cells", "rivets", "decal" } do
    _G[pattern] = tagger("pattern", pattern)
end

-- A new table with the entries of all that are given; later ones win.
function with(...)
    local joined = {}
    for _, table in ipairs { ... } do
        for key, value in pairs(table) do joined[key] = value end
    end
    return joined
end

-- The list of make(1) to make(count).
function each(count, make)
    local list = {}
    for i = 1, count do list[#list + 1] = make(i) end
    return list
end

function sin(degrees) return math.sin(math.rad(degrees)) end
function cos(degrees) return math.cos(math.rad(degrees)) end

-- Chance that is the same on every machine.
local state = 1
function seed(number) state = number * 7919 + 104729 end
function between(least, most)
    state = state * 16807 % 2147483647
    return least + (most - least) * (state % 10007) / 10006
end
function about(spread) return between(-spread, spread) end

-- a + b * share
function add(a, b, share)
    share = share or 1
    return { a[1] + b[1] * share, a[2] + b[2] * share, a[3] + b[3] * share }
end
function cross(a, b) return { a[2] * b[3] - a[3] * b[2], a[3] * b[1] - a[1] * b[3], a[1] * b[2] - a[2] * b[1] } end
function unit(a) return add({ 0, 0, 0 }, a, 1 / math.sqrt(a[1] ^ 2 + a[2] ^ 2 + a[3] ^ 2)) end
function heading(around, up) return { sin(around) * cos(up), sin(up), cos(around) * cos(up) } end

-- Shapes that are asked for all the time.
function rod(t) return loft(with({ sides = 5, path = { t.from, t.to } }, t)) end
function beam(t) return rod(with({ sides = 4, smooth = 30, radius = t.thick / 2 }, t)) end
function drum(t) return lathe(with({ profile = { { t.radius, -t.height / 2 }, { t.radius, t.height / 2 } } }, t)) end
function dome(t)
    local r, h = t.radius, t.height
    return lathe(with({ profile = { { r, 0 }, { r * 0.85, h * 0.6, last = 1 }, { r * 0.45, h * 0.92 }, { 0, h } } }, t))
end

-- A ring for `stack` at a height, from the x and z of its right half.
function plan(y, half)
    local ring = {}
    for i, point in ipairs(half) do
        ring[i] = { point[1], point[3] or y, point[2] }
        ring[2 * #half + 1 - i] = { -point[1], point[3] or y, point[2] }
    end
    return ring
end

-- Outlines of decals, one unit across, and the ways to look at a model.
SQUARE = { { -0.5, -0.5 }, { 0.5, -0.5 }, { 0.5, 0.5 }, { -0.5, 0.5 } }
DISC = each(20, function(i) return { sin(i * 18) / 2, cos(i * 18) / 2 } end)
STAR = each(10, function(i) return { sin(i * 36) * (0.5 - i % 2 * 0.3), cos(i * 36) * (0.5 - i % 2 * 0.3) } end)
COG = each(32, function(i)
    local radius = i % 4 < 2 and 0.5 or 0.38
    return { sin(i * 11.25 - 5.6) * radius, cos(i * 11.25 - 5.6) * radius }
end)
FRONT, BACK, RIGHT, LEFT, TOP = { 0, 180, 0 }, { 0, 0, 0 }, { 0, -90, 0 }, { 0, 90, 0 }, { 90, 0, 0 }
function patch(t) return decal(with({ outline = SQUARE }, t, { size = { t.size[1], t.size[2], 1 } })) end

-- What the game tells those who move over the ground.
GROUNDS = { "<unknown>", "water", "road", "gravel", "sand", "rock", "dirt", "drygrass", "grass" }
LARGER_THAN_LIFE = 1.18 -- soldiers and what they carry, or they would be specks on the battlefield

-- What the game tells everything that can be destroyed.
POSTURES = { "idle", "aim", "dying", "dead" }
ALIVE = { "Posture ~= dying", "Posture ~= dead" }
DESTROYED = { any = { "Posture == dying", "Posture == dead" } }

-- The same animations, played from the file of the model that has them.
function borrowed(model, animations)
    local references = {}
    for name, animation in pairs(animations) do
        references[name] = with(animation, { model = animation.keys and model })
    end
    return references
end
