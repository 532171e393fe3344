include "common/boulders"

return boulders(3, {
    rock { size = { 4.4, 2.4, 3.8 }, at = { 0, 0, 0 }, turn = { 6, 0, 5 }, cells = 6, seed = 7, cuts = 16 },
    rock { size = { 2.6, 1.7, 2.2 }, at = { -0.4, 0.85, -0.3 }, turn = { 4, 50, 12 }, cells = 5, seed = 16, cuts = 16 },
})
