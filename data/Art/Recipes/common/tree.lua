-- Trees: sweeps that branch, and cards that show a picture of leaves. The picture has four quarters, from the
-- darkest, for the heart of the crown, to the lightest, for its top.
include "common/paints"

function bark(colour)
    return {
        fill { colour = colour },
        grain { size = { 0.06, 0.6, 0.06 }, octaves = 2, vary = 0.35, raise = 0.025 },
        blotches { size = 0.4, height = { 0, 3 }, cover = 0.5, soft = 0.2, colour = 0x4A5230, opacity = 0.6 },
    }
end

-- spray(paint) gives the shapes of one quarter, within half a unit of its middle.
function foliage(greens, spray)
    return {
        size = 512, area = 2, reach = 0.12, shade = 0.55, cutout = true,
        shapes = each(4, function(i)
            local paint = { fill { colour = greens[i], other = greens[i + 1], vary = 0.16 } }
            return { at = { (i - 1) % 2 - 0.5, 0.5 - math.floor((i - 1) / 2), 0 }, paint = paint, spray() }
        end),
    }
end

function leaf(t)
    local l, w = t.length, t.width / 2
    return sheet(with(t, { rows = { { { -0.002, 0, 0 }, { 0.002, 0, 0 } }, { { -w, l * 0.3, 0 }, { w, l * 0.3, 0 } },
                                    { { -w * 0.85, l * 0.65, 0 }, { w * 0.85, l * 0.65, 0 } }, { { -0.002, l, 0 }, { 0.002, l, 0 } } } }))
end

local twig = { fill { colour = 0x3A2E20 } }

-- Twigs from the middle outwards, each with a tuft of leaves.
function broad_leaves(length, count)
    return function()
        return each(13, function(i)
            local angle, far = i * 137.5, 0.36 * math.sqrt(i / 13)
            local tuft = { sin(angle) * far, cos(angle) * far, -far * 0.3 }
            return { rod { from = { 0, 0, -0.2 }, to = add(tuft, { 0, 0, -0.05 }), radius = 0.005, sides = 3, paint = twig },
                     each(count, function()
                         local way = about(180)
                         return leaf { length = length * between(0.8, 1.15), width = length * 0.62, turn = { about(30), about(30), -way + about(40) },
                                       at = add(tuft, { sin(way), cos(way), about(0.8) }, between(0, 0.13 - length)) }
                     end) }
        end)
    end
end

-- tone: 0 to 1
function quarter(tone)
    local i = math.max(0, math.min(3, math.floor(tone * 4)))
    local u, v = i % 2 / 2, math.floor(i / 2) / 2
    return { { u, v }, { u + 0.5, v + 0.5 } }
end

function card(at, facing, size, tone, heart)
    local right = unit(cross(facing, { about(1), about(1), about(1) }))
    local up = cross(facing, right)
    local function corner(x, y) return add(add(at, right, x * size / 2), up, y * size / 2) end
    return sheet { rows = { { corner(-1, 1), corner(1, 1) }, { corner(-1, -1), corner(1, -1) } },
                   picture = "leaves", cell = quarter(tone), heart = heart }
end

-- A crown of clumps, each at the end of a bough. t.clumps lists where they are and how big.
function broadleaf(t)
    local shapes = { paint = t.bark, loft { sides = 7, path = t.trunk, caps = false } }
    for _, clump in ipairs(t.clumps) do
        local fork = t.trunk[math.min(#t.trunk, math.max(4, math.floor(#t.trunk * clump[2] / t.height)))]
        local bend = add(add(fork, add(clump, fork, -1), 0.55), { about(0.25), -0.3, about(0.25) })
        shapes[#shapes + 1] = loft { sides = 4, caps = false, side = { 0.6, 0.1, 0.7 }, path = {
            { fork[1], fork[2] - 0.2, fork[3], fork[4] * 0.6 }, with(bend, { [4] = fork[4] * 0.36 }), { clump[1], clump[2], clump[3], 0.02 } } }

        -- lit partly as a ball of its own, partly as a piece of the whole crown
        local heart = add(clump, add(t.heart, clump, -1), 0.3)
        local light = between(-0.25, 0.1)
        for i = 1, t.cards do
            local way = heading(i * 137.5 + about(25), math.deg(math.asin(1 - 1.55 * (i - 0.5) / t.cards)))
            local at = add(clump, way, clump[4] * between(0.55, 0.8))
            local facing = unit(add(way, { about(1), between(0, 1), about(1) }, 0.55))
            local tone = 0.1 + about(0.15) + 0.5 * way[2] + 0.5 * (at[2] - t.heart[2] + 1.5) / (t.height - t.heart[2] + 1.5) + light
            shapes[#shapes + 1] = card(at, facing, clump[4] * between(1.35, 1.7), tone, heart)
        end
    end
    return shapes
end

function tree(leaves, shapes)
    return {
        atlas = { size = 256, reach = 1.5 },
        pictures = { leaves = with(leaves, { material = { windSway = 0.14 } }) },
        weather = { fill { height = { 4.5, 1.5 }, shade = -0.45 } }, -- the shade of the crown
        properties = { material = "wood" },
        shapes = shapes,
    }
end
