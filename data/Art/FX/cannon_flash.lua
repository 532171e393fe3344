-- At the muzzle, pointing along the shot.
local powder = 0xC9C5BC

effect = Combo{
    -- the blast lifts the dust below the barrel
    Detail(Burst(9, {
        Emitter_Direction = "World Up", Emitter_Deviation = 180, Emitter_InnerDeviation = 170,
        Emitter_Offset = {0, 0.4, 0}, Particle_Speed = 11,
        Particle_Environment = Air{Drag = 0.42, Position = "SURFACE"},
        Particle_Fx = Cloud{Duration = 1.5, Radius = Swelling(0.6, 1.7), DepthOffset = -1.1,
                            Colour = Fading(0xB5A88C, 0.36, 0.08), Shader = Covering "wisp"},
    })),
    Burst(7, {
        Emitter_Deviation = 26, Emitter_Volume = {1, 2.6, 1}, Particle_Speed = 9,
        Particle_Environment = Air{Drag = 0.5, Gravity = -0.03, Wind = 1},
        Particle_Fx = Cloud{Duration = 1.7, Radius = Swelling(0.35, 1.35), Colour = Fading(powder, 0.5, 0.06),
                            Shader = Covering "puff"},
    }),
    Detail(Burst(6, {
        Emitter_Deviation = 170, Emitter_InnerDeviation = 140, Particle_Speed = 7,
        Particle_Environment = Air{Drag = 0.55, Gravity = -0.02, Wind = 1},
        Particle_Fx = Cloud{Duration = 1.1, Radius = Swelling(0.25, 0.9), Colour = Fading(powder, 0.5, 0.06),
                            Shader = Covering "wisp"},
    })),
    Burst(5, {
        Emitter_Deviation = 22, Emitter_Volume = {1, 2.2, 1}, Particle_Speed = 12,
        Particle_Environment = Air{Drag = 0.7},
        Particle_Fx = Flame{Duration = 0.16, Radius = Swelling(0.55, 1), DepthOffset = -0.4,
                            Colour = {{0, 0xFFFFFFFF}, {0.5, 0xD0FFC890}, {1, 0x00A04010}}, Shader = Covering "fire"},
    }),
    Beam{Duration = 0.11, Length = {{0, 3.4}, {1, 4.6}}, Width = 2,
         Colour = {{0, 0xFFFFFFFF}, {1, 0x40FFA050}}, Shader = Shining "jet"},
    Glint{Duration = 0.11, Radius = {{0, 1.9}, {1, 1.3}}, Offset = {0, 0.5, 0}, DepthOffset = -0.8,
          Colour = {{0, 0xFFFFFFFF}, {1, 0x30FFA050}}, Shader = Shining "flash"},
    Light{Duration = 0.26, Radius = 12, Offset = {0, 1.2, 0}, Colour = 0xFFFF9C48,
          Intensity_Multiplier = {{0, 1.2}, {0.4, 0.9}, {1, 0}}},
}
