include "common/commander"

return commander(0x8A7A50, dome { radius = 0.115, height = 0.09, sides = 10, at = { 0.012, 1.715, 0.005 }, turn = { -6, 0, -12 }, paint = TEAM_CLOTH })
