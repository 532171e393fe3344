-- Behind a track in the ford; it must point up.
local spray = 0xE6EEF0

local function Floating(rate, ring)
    return Stream(rate, {
        Emitter_Deviation = 0, Particle_Speed = 0, Particle_Fx = OnWater(ring), Particle_Environment = Air{Wind = 0},
    })
end

effect = Combo{
    Floating(3, {Duration = 1.8, Radius = Swelling(0.6, 3), Colour = Fading(spray, 0.4, 0.1), Shader = Covering "ripple"}),
    Floating(8, {Duration = 1.8, Radius = Swelling(0.6, 1.4), Colour = Fading(spray, 0.7, 0.06), Shader = Covering "foam"}),
    Stream(14, {
        Emitter_Direction = "World Up", Emitter_Deviation = 60, Emitter_Volume = {0.3, 0.3, 0.3},
        Emitter_InheritVelocity = 0.4, Particle_Speed = 4.5, Particle_Environment = Falling{},
        Particle_Fx = Cloud{Duration = 0.55, Radius = {{0, 0.3}, {1, 0.75}}, DepthOffset = -0.6, SpinZ = 5,
                            Colour = Fading(spray, 0.9, 0.1), Shader = Covering "grains"},
    }),
}
