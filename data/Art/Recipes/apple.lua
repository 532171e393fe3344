-- Small and round, for orchards.
include "common/tree"

seed(7)
local clumps = { { 0, 3.7, 0, 1.05 } }
for i = 1, 6 do clumps[#clumps + 1] = with(add({ 0, between(2.4, 3), 0 }, heading(i * 60 + about(16), 0), between(1, 1.4)), { [4] = between(0.75, 1) }) end

return tree(foliage({ 0x2E4020, 0x435A2A, 0x5A7434, 0x738A40, 0x93A254 }, broad_leaves(0.08, 26)), broadleaf {
    bark = bark(0x62564A), height = 4.6, heart = { 0, 2.6, 0 }, clumps = clumps, cards = 11,
    trunk = { { 0, -0.5, 0, 0.26 }, { 0, 0.1, 0, 0.19 }, { 0.05, 0.8, 0.02, 0.15 }, { 0.1, 1.4, 0, 0.14 }, { 0.02, 2, 0.06, 0.11 }, { 0, 2.9, 0, 0.06 } },
})
