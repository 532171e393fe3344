-- The allied soldier: a helmet with a brim, a short jacket, a tall pack with a blanket on it.
include "common/man"

local webbing = { colour = 0xCEC294, raise = 0.006 }
local drab = cloth(0x665E3C)
local jacket = {
    drab,
    patch { size = { 0.008, 0.55 }, at = { 0, 1.22, 0.12 }, turn = FRONT, depth = 0.1, shade = -0.4, raise = -0.004 },
    fill(with(webbing, { inside = { { 0.075, 1.06, -1 }, { 0.12, 1.6, 1 } }, mirror = true })),
    band(1.03, 1.09, webbing),
    band(1.5, 1.6, { shade = -0.2 }),
}
local sleeve = { drab, fill(team { height = { 1.27, 1.26 } }), band(0.9, 0.99, { shade = -0.2 }) }
local trousers = { cloth(0x54432E, 0.018), band(0, 0.27, webbing), band(0, 0.12, { colour = 0x4A3020 }) }
local canvas = { cloth(0x8E8660, 0.008), edges(0.015, 0.2) }
local helmet = {
    fill { colour = 0x343A2A, shine = 1 },
    cells { size = 0.022, joint = 0.004, colour = 0x535C3E, raise = -0.002 }, -- the net over it
    grain { size = 0.06, vary = 0.12 },
    fill { edge = { 0, 0.012 }, shade = 0.3 },
}

return soldier {
    animations = MAN_ANIMATIONS,
    shapes = {
        upper_body(jacket, sleeve),
        legs(trousers, leather(0x4A3020), 0.078),
        worn(lathe { sides = 14, bone = "head", paint = helmet, at = { 0, 1.7, 0.008 }, turn = { -5, 0, 0 }, scale = { 1, 1, 1.08 }, detail = 1.3,
                profile = { { 0.09, 0.015 }, { 0.162, -0.006 }, { 0.128, 0.018 }, { 0.115, 0.06, last = 1 }, { 0.08, 0.098 },
                            { 0.04, 0.114, last = 0 }, { 0, 0.118 } } }),
        { bone = "chest",
          box { size = { 0.29, 0.3, 0.15 }, top = { 0.92, 0.85 }, bevel = 0.03, at = { 0, 1.28, -0.19 }, smooth = 70, paint = {
              canvas, band(1.3, 1.31, { shade = -0.45 }),
              fill { inside = { { 0.055, 1, -1 }, { 0.08, 2, 1 } }, mirror = true, colour = 0x5A4228, raise = 0.004 } } },
          loft { sides = 7, radius = 0.07, side = { 0, 1, 0 }, paint = {
                     TEAM_CLOTH, fill { inside = { { 0.07, 1, -1 }, { 0.095, 2, 1 } }, mirror = true, colour = 0x5A4228, raise = -0.005 } },
                 path = { { -0.2, 1.43, -0.19 }, { -0.1, 1.475, -0.19, last = 1 }, { 0.1, 1.475, -0.19, last = 1 }, { 0.2, 1.43, -0.19 } } },
          box { size = { 0.085, 0.13, 0.055 }, at = { 0.098, 1.19, 0.15 }, turn = { 0, 10, 0 }, mirror = true, bone = "spine",
                paint = { canvas, band(1.21, 1.218, { shade = -0.45 }) } } },
        { bone = "pelvis",
          lathe { sides = 6, at = { 0.17, 0.9, -0.11 }, scale = { 1, 1, 0.7 }, turn = { 0, -45, 0 }, paint = cloth(0x6A6040),
                  profile = { { 0.055, 0 }, { 0.06, 0.11 }, { 0.018, 0.16 } } },
          box { size = { 0.06, 0.16, 0.17 }, at = { -0.2, 0.94, -0.03 }, turn = { 0, 0, -8 }, paint = canvas } },
    },
}
