-- A burning wreck; it must point up. The smoke is thin enough to see a fight through it.
effect = Combo{
    {
        class = "FXStreamerType", Loop = true, Duration = 6, Speed = 2.4, Length = 13, Detail = 0.02,
        Drag = 0.045, Gravity = -0.13, Wind = 0.16, MeterPerU = 11, Texture_U_Speed = 2.4, UAddressMode = "Wrap",
        FrameWidth = {{0, 1.2}, {0.25, 3.4}, {1, 7.5}}, FrameWidthEpsilon = 1, AnimationRate = 0,
        Colour = {{0, 0x00282420}, {0.08, 0xC02C2824}, {0.5, 0x98403E3C}, {1, 0x00686664}},
        MasterColour = 0xFFFFFFFF, Shader = Covering "plume",
    },
    Stream(3.5, {
        Emitter_Direction = "World Up", Emitter_Deviation = 35, Emitter_Volume = {0.6, 0.6, 0.6}, Particle_Speed = 2.4,
        Particle_Environment = Air{Drag = 0.045, Gravity = -0.022, Wind = 0.16},
        Particle_Fx = Cloud{Duration = 3.8, Radius = {{0, 0.6}, {0.3, 1.4}, {1, 2.6}}, DepthOffset = -0.6,
                            Colour = Fading(0x504C4A, 0.85, 0.1), Shader = Covering "puff"},
    }),
    Stream(15, {
        Emitter_Direction = "World Up", Emitter_Deviation = 40, Emitter_Shape = "Circle Perimeter",
        Emitter_Volume = {0.35, 0, 0.35}, Particle_Speed = 1.3, Particle_Environment = Air{Drag = 0.1, Gravity = -0.07},
        Particle_Fx = Flame{Duration = 0.7, Radius = {{0, 0.35}, {0.3, 0.62}, {1, 0.25}}, DepthOffset = -0.8, SpinZ = 6,
                            Colour = {{0, 0x00FFFFFF}, {0.15, 0xF0FFF0D8}, {0.55, 0xB0FFA860}, {1, 0x00802808}},
                            Shader = Covering "fire"},
    }),
    Stream(4, {
        Emitter_Direction = "World Up", Emitter_Deviation = 70, Particle_Speed = 3.5,
        Particle_Environment = Air{Drag = 0.08, Gravity = -0.02, Wind = 1},
        Particle_Fx = Glint{Duration = 1.3, DurationEpsilon = 0.5, Radius = 0.14, DepthOffset = -0.8,
                            Colour = {{0, 0xFFFFD080}, {0.6, 0xFFFF8020}, {1, 0x00FF4000}}, Shader = Shining "glow"},
    }),
    Glint{Loop = true, Duration = 0.9, Radius = 2, Offset = {0, 0.4, 0}, DepthOffset = -1.5, Shader = Shining "glow",
          Colour = {{0, 0x70FF8830}, {0.3, 0x90FF9038}, {0.55, 0x60FF8028}, {0.8, 0x88FF9038}, {1, 0x70FF8830}}},
    Light{Loop = true, Duration = 1.3, Radius = 9, Offset = {0, 1.2, 0}, Colour = 0xFFFF8434,
          Intensity_Multiplier = {{0, 0.85}, {0.15, 1}, {0.3, 0.78}, {0.5, 0.95}, {0.6, 0.85}, {0.8, 1}, {1, 0.85},
                                  mode = "smooth"}},
    Heat{Loop = true, Duration = 1, Radius = 1.8, Offset = {0, 1.5, 0}, DepthOffset = -1, Colour = 0x70FFFFFF},
}
