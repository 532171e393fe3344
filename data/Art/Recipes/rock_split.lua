include "common/boulders"

return boulders(2, {
    rock { size = { 1.9, 4.8, 3.2 }, at = { -0.75, 0.4, 0 }, turn = { 0, 0, 14 }, cells = 6, seed = 21, cuts = 18 },
    rock { size = { 1.9, 3.6, 3 }, at = { 0.7, 0.2, 0.1 }, turn = { 0, 12, 20 }, cells = 5, seed = 13, cuts = 16 },
})
