include "common/tree"

local white = {
    fill { colour = 0xD8D4C4 },
    blotches { size = { 0.3, 0.07, 0.3 }, octaves = 2, cover = 0.22, colour = 0x2E2A24 },
    blotches { size = 0.15, height = { 0, 1.6 }, cover = 0.85, colour = 0x3E382E, raise = 0.01 },
}
seed(6)
local clumps = { { 0.2, 7.9, 0, 0.95 } }
for i = 1, 10 do
    local y = 3.2 + i * 0.41
    clumps[#clumps + 1] = with(add({ 0.1, y, 0 }, heading(i * 137.5, 0), 1.55 - i * 0.085), { [4] = between(0.95, 1.2) })
end

return tree(foliage({ 0x32421E, 0x465A26, 0x5E7030, 0x78863A, 0x949A4C }, broad_leaves(0.058, 34)), broadleaf {
    bark = white, height = 9, heart = { 0.1, 4.6, 0 }, clumps = clumps, cards = 11,
    trunk = { { 0, -0.8, 0, 0.3 }, { 0, 0.3, 0, 0.21 }, { 0.1, 2, 0.03, 0.17 }, { 0.04, 3.3, -0.05, 0.15 }, { 0.12, 4.6, 0, 0.12 },
              { 0.2, 5.8, 0.04, 0.09 }, { 0.18, 7, 0, 0.05 } },
})
