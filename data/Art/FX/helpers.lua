-- Runs before the text of every effect; see docs/effects.md. Each helper fills in what the table leaves open.

local function With(defaults)
    return function(given)
        for name, value in pairs(defaults) do
            if given[name] == nil then given[name] = value end
        end
        return given
    end
end

-- These pictures hold two by two different ones.
local tiled = {puff = 2, wisp = 2, fire = 2, flash = 2, grains = 2, foam = 2, jet = 2}

local function Blended(blend)
    return function(picture)
        return {name = blend, tex0 = picture, TileX = tiled[picture] or 1, TileY = tiled[picture] or 1}
    end
end
Covering = Blended("fxshader_alpha")
Shining = Blended("fxshader_additive")

-- 0xRRGGBB with an alpha of 0 to 1.
function Tint(rgb, alpha)
    local byte = alpha * 255
    return (byte - byte % 1) * 0x1000000 + rgb
end

-- A colour that comes within the share `rise` of a life, and goes slowly.
function Fading(rgb, alpha, rise)
    return {{0, Tint(rgb, 0)}, {rise, Tint(rgb, alpha)}, {0.3 + 0.7 * rise, Tint(rgb, alpha * 0.6)},
            {0.7 + 0.3 * rise, Tint(rgb, alpha * 0.18)}, {1, Tint(rgb, 0)}}
end

-- Fast at first, as whatever the air brakes.
function Swelling(from, to)
    local way = to - from
    return {{0, from}, {0.1, from + way * 0.4}, {0.35, from + way * 0.72}, {1, to}}
end

-- Squares that face the viewer, no two alike. A negative DepthOffset keeps the ground from cutting them.
Cloud = With{class = "FXRingType", Billboard = true, RandomTile = true, SpinZ = 1.2, SpinRandom = true,
             SpinEpsilonZ = 1, RadiusEpsilon = 0.4, DurationEpsilon = 0.3}
Flame = With(Cloud{Lighting = "None", SpinZ = 4})
Glint = With(Flame{SpinZ = 0.01, RadiusEpsilon = 0.2, DurationEpsilon = 0})

-- A square that lies on the water; its effect must point up.
OnWater = With{class = "FXRingType", FollowTerrain = "Water", RandomTile = true, SpinY = 0.01, RadiusEpsilon = 0.3}

Beam = With{class = "FXBeamType", Noise = 0, Lighting = "None", RandomTile = true}
Trail = With{class = "FXTrailType", Lighting = "None", Detail = 0.05, Billboard = "FakeBillboard"}
Light = With{class = "FXLightType"}
Heat = With{class = "FXDisplacementType", AnimationRate = 0, Offset = {0, 0, 0},
            Shader = {name = "fxshader_displacement", tex0 = "disc"}}

-- Gravity 1 is six times the earth's. With Drag d a particle comes a tenth of its speed, divided by d, far.
Air = With{Gravity = 0, Wind = 0.5, Orientation = "FIXED", CollisionResponse = "IGNORE"}
Falling = With{Gravity = 0.25, Drag = 0.03, Orientation = "FIXED", CollisionResponse = "IGNORE"}

local Spray = With{class = "FXSprayType", Emitter_ScaleSpeed = true, Emitter_Shape = "Ellipsoid"}

-- So many particles within a moment, or within Emitter_Duration.
function Burst(count, spray)
    spray.Emitter_Duration = spray.Emitter_Duration or 0.01
    spray.Emitter_Rate = (count + 0.5) / spray.Emitter_Duration
    return Spray(spray)
end

-- So many particles a second, until it is stopped.
function Stream(rate, spray)
    spray.Emitter_Loop, spray.Emitter_Duration, spray.Emitter_Rate = true, spray.Emitter_Duration or 2, rate
    return Spray(spray)
end

-- The list's entries in the slots of a combo or a lens flare; later ones are drawn over earlier ones.
local function Slotted(class)
    return function(list)
        for i, slot in ipairs{"Fx1", "Fx2", "FX3", "FX4", "FX5", "FX6", "FX7", "FX8"} do
            list[slot], list[i] = list[i], nil
        end
        list.class = class
        return list
    end
end
Combo = Slotted("FXComboType")
LensFlare = Slotted("FXLensFlareType")

-- What far or crowded scenes do without. No stream: one that begins far away would come near without it.
function Detail(effect)
    effect.LOD = "Medium and High"
    return effect
end

-- Solid pieces that fly, bounce and lie for a moment: as rigid bodies, as far as the physics allows.
function Debris(count, rgb, size, speed)
    return Detail(Burst(count, {
        Emitter_Direction = "World Up", Emitter_Deviation = 120, Emitter_InnerDeviation = 20, Emitter_Duration = 0.08,
        Particle_Speed = {{0, speed}, {1, speed * 0.5}},
        Particle_Environment = {class = "FXPhyWorldEnv", InitSpinRandom = true, InitSpinEpsilonX = 1, InitSpinEpsilonY = 1,
                                InitSpinEpsilonZ = 1, Fallback_Environment = Falling{CollisionResponse = "BOUNCE"}},
        Particle_Fx = {class = "FXMeshType", Mesh = "debris", Duration = 5, RateEpsilon = 0.3, Scale = size,
                       ScaleEpsilon = 1, SpinX = {{0, 30}, {0.2, 0}}, SpinZ = {{0, 20}, {0.2, 0}},
                       SpinRandom = true, SpinEpsilonX = 1, UseDepthTest = true, EnableLighting = true,
                       Colour = {{0, Tint(rgb, 1)}, {0.85, Tint(rgb, 1)}, {1, Tint(rgb, 0)}}},
    }))
end

-- A panel of a building comes down: slabs, crumbs and their dust.
function FallingPanel(rgb, dust)
    local slabs, crumbs = Debris(4, rgb, 0.42, 3.5), Debris(8, rgb, 0.18, 6)
    slabs.Emitter_Volume, crumbs.Emitter_Volume = {0.6, 0.5, 0.6}, {0.6, 0.5, 0.6}
    return Combo{slabs, crumbs, Burst(7, {
        Emitter_Direction = "World Up", Emitter_Deviation = 300, Emitter_Duration = 0.3, Emitter_Volume = {0.7, 0.7, 0.7},
        Particle_Speed = 3, Particle_Environment = Air{Drag = 0.3, Gravity = 0.03},
        Particle_Fx = Cloud{Duration = 2.4, Radius = Swelling(0.6, 1.7), DepthOffset = -1,
                            Colour = Fading(dust, 0.6, 0.08), Shader = Covering "wisp"},
    })}
end

-- What tracks raise from the ground.
function TrackDust(rgb, alpha, rate)
    return Stream(rate, {
        Emitter_Direction = "World Up", Emitter_Deviation = 150, Emitter_Volume = {0.4, 0.4, 0.4},
        Emitter_InheritVelocity = 0.25, Particle_Speed = 1.3, Particle_Environment = Air{Drag = 0.14},
        Particle_Fx = Cloud{Duration = 1.9, Radius = Swelling(0.55, 2), DepthOffset = -0.9,
                            Colour = Fading(rgb, alpha, 0.08), Shader = Covering "wisp"},
    })
end

-- What they throw up.
function TrackClods(rgb, rate)
    return Stream(rate, {
        Emitter_Direction = "World Up", Emitter_Deviation = 60, Emitter_Volume = {0.3, 0.3, 0.3},
        Emitter_InheritVelocity = 0.35, Particle_Speed = 3, Particle_Environment = Falling{},
        Particle_Fx = Cloud{Duration = 0.42, Radius = {{0, 0.22}, {1, 0.5}}, DepthOffset = -0.3, SpinZ = 8,
                            Colour = Fading(rgb, 1, 0.1), Shader = Covering "grains"},
    })
end
