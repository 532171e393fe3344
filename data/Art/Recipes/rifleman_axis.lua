-- The axis soldier: a deep helmet, a long coat, high boots, a blanket slung over the shoulder.
include "common/man"

local straps = { colour = 0x2A2420, shine = 0.6, raise = 0.006 }
local grey = cloth(0x727C7E)
local coat = {
    grey,
    patch { size = { 0.008, 1 }, at = { 0.02, 1, 0.14 }, turn = FRONT, depth = 0.12, shade = -0.45, raise = -0.004 },
    each(4, function(i)
        return decal { outline = DISC, size = 0.018, at = { 0.05, 1.06 + i * 0.09, 0.13 }, turn = FRONT, mirror = true, colour = 0xB8B8B0 }
    end),
    band(1.03, 1.09, straps),
    patch { size = { 0.05, 0.045 }, at = { 0, 1.06, 0.12 }, turn = FRONT, colour = 0xA8A8A0, shine = 1 },
    band(1.485, 1.6, { colour = 0x39443F }),
}
local skirt = {
    fill { colour = 0x727C7E },
    grain { size = { 0.05, 0.5, 0.05 }, octaves = 2, vary = 0.16, raise = 0.02 },
    band(1.03, 1.09, straps),
}
local sleeve = { grey, fill(team { height = { 1.33, 1.32 } }), band(0.9, 1.04, { shade = -0.25 }) }
local trousers = { cloth(0x60666A, 0.018), band(0, 0.41, straps) }
local helmet = {
    fill { colour = 0x4C555A, shine = 0.7 },
    grain { size = 0.05, vary = 0.14 },
    decal(team { outline = DISC, size = 0.05, at = { 0.11, 1.745, 0 }, turn = RIGHT, mirror = true, depth = 0.05 }),
}

-- the rim hangs low over ears and neck
local function rim(radius, y, drop)
    return each(12, function(i)
        local low = math.min(1, math.max(0, (0.75 - cos(i * 30)) * 1.6))
        return { sin(i * 30) * (radius + low * drop * 0.3), y - low * drop, 0.008 + cos(i * 30) * (radius * 1.14 + low * drop * 0.3) }
    end)
end

return soldier {
    animations = borrowed("rifleman", MAN_ANIMATIONS),
    shapes = {
        upper_body(coat, sleeve),
        legs(trousers, leather(0x26221F), 0.068),
        loft { sides = 10, square = 0.3, caps = false, paint = skirt, bone = { "pelvis", "thigh_l", "thigh_r" }, path = {
            { 0, 0.6, 0, 0.25, 0.175 }, { 0, 0.78, 0, 0.228, 0.16, last = 1 }, { 0, 0.95, 0, 0.2, 0.142 }, { 0, 1.06, 0, 0.16, 0.117 } } },
        worn(stack { bone = "head", paint = helmet, smooth = 60, detail = 1.3,
                rings = { rim(0.134, 1.695, 0.06), rim(0.115, 1.712, 0.02), rim(0.108, 1.765, 0), rim(0.08, 1.802, 0), rim(0.035, 1.818, 0) } }),
        loft { sides = 6, radius = 0.048, bone = { "spine", "chest" }, side = { 0, 0, 1 }, paint = TEAM_CLOTH, path = {
            { 0.2, 1.03, 0.02 }, { 0.12, 1.13, 0.15 }, { -0.04, 1.33, 0.17, last = 1 }, { -0.13, 1.48, 0.09 }, { -0.15, 1.52, -0.02, last = 1 },
            { -0.12, 1.46, -0.13 }, { -0.02, 1.3, -0.17, last = 1 }, { 0.13, 1.12, -0.14 }, { 0.2, 1.03, -0.01 } } },
        { bone = "pelvis",
          drum { radius = 0.056, height = 0.26, sides = 7, at = { -0.05, 0.98, -0.195 }, turn = { 0, 0, 65 }, paint = {
              painted(0x4A5648), bricks { size = { 0.03, 5, 1 }, joint = 0.008, shade = 0.2, raise = 0.004 } } },
          box { size = { 0.12, 0.085, 0.05 }, at = { 0.1, 1.05, 0.135 }, turn = { 0, 20, 0 }, mirror = true,
                paint = { leather(0x2A2420), edges(0.012, 0.6) } },
          box { size = { 0.06, 0.17, 0.16 }, at = { -0.225, 0.9, -0.03 }, turn = { 0, 0, -10 }, paint = cloth(0x7E7658) } },
    },
}
