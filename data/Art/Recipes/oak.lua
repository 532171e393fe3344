include "common/tree"

seed(4)
local clumps = { { 0.1, 6.6, 0, 1.5 }, { 0, 5, 0, 1.7 } }
for i = 1, 6 do clumps[#clumps + 1] = with(add({ 0, between(3.9, 4.7), 0 }, heading(i * 60 + about(15), 0), between(1.9, 2.5)), { [4] = between(1.15, 1.45) }) end
for i = 1, 4 do clumps[#clumps + 1] = with(add({ 0, between(5.6, 6.1), 0 }, heading(i * 90 + about(25), 0), between(1.3, 1.7)), { [4] = between(1.1, 1.35) }) end

return tree(foliage({ 0x223218, 0x304620, 0x425A28, 0x566E30, 0x748640 }, broad_leaves(0.072, 30)), broadleaf {
    bark = bark(0x5E4E3C), height = 8, heart = { 0, 4, 0 }, clumps = clumps, cards = 13,
    trunk = { { 0, -0.8, 0, 0.62 }, { 0, 0.15, 0, 0.46 }, { 0.03, 0.8, 0.02, 0.33 }, { 0.12, 2.3, 0, 0.3 }, { 0.02, 3.4, 0.1, 0.25 },
              { -0.08, 4.5, 0, 0.17 }, { 0, 5.6, 0, 0.1 } },
})
