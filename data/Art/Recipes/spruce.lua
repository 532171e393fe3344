include "common/tree"

-- a bough from the top of the quarter to its bottom: twigs like the bones of a fish, thick with needles
local function needles()
    return each(26, function(i)
        local share, side = math.floor((i + 1) / 2) / 13, i % 2 * 2 - 1
        local length = 0.5 * math.min(share * 2.6 + 0.2, 1.2 - share) * between(0.85, 1.1)
        return { at = { 0, 0.5 - share * 0.84, -share * 0.1 }, turn = { 0, 0, 180 + side * (52 - share * 30 + about(7)) },
                 leaf { length = length, width = 0.045, paint = { fill { colour = 0x22321E } } },
                 each(math.floor(length * 44), function(j)
                     return leaf { length = between(0.05, 0.085), width = 0.02, at = { 0, (j - 1) / 50, between(0, 0.04) },
                                   turn = { 0, 0, (j % 2 * 2 - 1) * between(25, 50) } }
                 end) }
    end)
end

seed(9)
local HEIGHT = 9.5
local shapes = { paint = bark(0x54402E),
    loft { sides = 6, caps = false, path = { { 0, -0.8, 0, 0.4 }, { 0, 0.4, 0, 0.25 }, { 0, 4, 0, 0.17 }, { 0, HEIGHT - 0.6, 0, 0.02 } } } }
for i = 1, 105 do
    local share = (i / 105) ^ 1.15
    local root, around = { 0, 2.1 + share * (HEIGHT - 2.1), 0 }, i * 137.5 + about(15)
    local length = (2.75 - 2.15 * share) * between(0.82, 1.12)
    local droop = -18 - 26 * math.abs(share - 0.35) - (share > 0.92 and 25 or 0) + about(8)
    local middle = add(root, heading(around, droop - 10), length * 0.55)
    local tip = add(middle, heading(around, droop + 14), length * 0.5)
    local across = heading(around + 90, about(18))
    local function row(at) return { add(at, across, -length * 0.42), add(at, across, length * 0.42) } end
    shapes[#shapes + 1] = sheet { rows = { row(root), row(middle), row(tip) }, picture = "leaves",
                                  cell = quarter(0.3 + share * 0.4 + about(0.45)), heart = add(root, { 0, -length * 0.6, 0 }) }
end

return tree(foliage({ 0x1C2C1C, 0x2E4426, 0x3E5830, 0x526C3A, 0x74884A }, needles), shapes)
