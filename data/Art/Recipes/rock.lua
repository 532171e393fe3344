include "common/boulders"

return boulders(1, {
    rock { size = { 3.9, 4, 3.2 }, at = { -0.2, 0.35, 0 }, turn = { 8, 20, -10 }, cells = 7, seed = 4, cuts = 18 },
    rock { size = { 2, 2.2, 1.9 }, at = { 1.1, 0.1, 0.8 }, cells = 4, seed = 9 },
})
