-- What lies about in farmyards. Each thing is a part that drops out with distance, and all of a heap are one draw.
include "common/props"

local things = {}
local function put(shape, t) things[#things + 1] = with(t, { shape, part = "thing_" .. #things + 1 }) end

local oak = wood(0x6E5A40, 3)
local log = lathe { sides = 6, turn = { 90, 0, 0 }, profile = { { 0.1, -0.4 }, { 0.1, 0.4 } }, share = true,
                    paint = { wood(0x4E3E2C, 2), fill { edge = { 0.06, 0.03 }, colour = 0xB0925E, opacity = 0.6 } } }
local churn = lathe { sides = 8, smooth = 50, share = true, paint = painted(0x8E9290),
                      profile = { { 0.16, -0.1 }, { 0.16, 0.42 }, { 0.09, 0.54 }, { 0.11, 0.62 } } }
local wheel = { turn = { 0, 0, 90 }, share = true, paint = oak,
    lathe { sides = 12, smooth = 40, profile = { { 0.4, -0.03 }, { 0.47, -0.03 }, { 0.47, 0.03 }, { 0.4, 0.03 }, { 0.4, -0.03 } } },
    box { size = { 0.82, 0.035, 0.04 }, copies = { 4, turn = { 0, 45, 0 } }, last = 0 } }

-- A hand cart with bags, tipped onto its shafts.
function hand_cart()
    put({ box { size = { 0.95, 0.05, 1.4 }, paint = planks(0x7E6646, 0.16) },
          box { size = { 0.04, 0.3, 1.4 }, at = { 0.48, 0.15, 0 }, mirror = true, paint = planks(0x5E6A58, 0.15) },
          box { size = { 0.06, 0.06, 2.3 }, at = { 0.36, -0.05, 0.45 }, mirror = true, paint = oak } },
        { at = { -0.9, 0.52, 0 }, turn = { 17, 0, 0 } })
    put(wheel, { at = { -1.47, 0.44, 0 } })
    put(wheel, { at = { -0.33, 0.44, 0 } })
    for i = 1, 3 do put(bag { share = true }, { at = { -0.9 + about(0.12), 0.72 - i * 0.1, i * 0.34 - 0.6 }, turn = { 17, about(20), 0 } }) end
end

function firewood()
    for row = 0, 3 do
        for i = 1, 6 - row do
            put(log, { at = { 0.2 + i * 0.2 + row * 0.1, 0.04 + row * 0.172, about(0.06) - 0.5 }, turn = { 0, about(4), about(90) } })
        end
    end
    put(drum { radius = 0.24, height = 0.6, sides = 8, paint = { wood(0x4E3E2C, 2), fill { up = { 0.9, 0.8 }, colour = 0xA88C5C } } }, { at = { 0.6, 0.12, 0.6 } })
end

function milk_churns()
    for _, at in ipairs { { 1.3, 0, 0.4 }, { 1.55, 0, 0.7 }, { 1.2, 0, 0.85 } } do put(churn, { at = at }) end
end

function clutter(...)
    seed(5)
    for _, pile in ipairs { ... } do pile() end
    return {
        merged = true,
        atlas = { size = 256, reach = 0.3 },
        weather = weather(0.15),
        levels = { { from = 70, smallest = 0.1 }, { from = 120, smallest = 0.35 } },
        properties = { material = "wood" },
        shapes = things,
    }
end
