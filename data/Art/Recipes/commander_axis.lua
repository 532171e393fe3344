include "common/commander"

return commander(0x34363A, {
    lathe { sides = 10, at = { 0, 1.7, 0.008 }, turn = { -8, 0, 0 }, scale = { 1, 1, 1.12 },
            paint = { cloth(0x34363A), fill(team { height = { 1.76, 1.75 } }) },
            profile = { { 0.09, 0 }, { 0.092, 0.045 }, { 0.122, 0.075 }, { 0, 0.095 } } },
    box { size = { 0.13, 0.012, 0.07 }, at = { 0, 1.71, 0.125 }, turn = { 18, 0, 0 }, paint = BLACK },
})
