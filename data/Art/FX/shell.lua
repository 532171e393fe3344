-- As long as the shot. The emitter flies down it in a seventh of a second and takes its one particle along.
local function Flying(particle)
    return {
        class = "FXSprayType", Emitter_Duration = 1, Emitter_Deviation = 0, Particle_Speed = 0,
        Emitter_Rate = {{0, 3000}, {0.001, 0}, {1, 0}},
        Emitter_Offset = {{0, {0, 0, 0}}, {0.02, {0, 0.01, 0}}, {0.15, {0, 0.97, 0}}, {1, {0, 0.97, 0}}},
        Particle_Environment = Air{Wind = 0, Position = "RELEMITTER"}, Particle_Fx = particle,
    }
end

effect = Combo{
    Detail(Flying(Trail{
        Duration = 0.9, Length = 0.8, FadeOutTime = 0.2, Lighting = "Default", MeterPerU = 5, UAddressMode = "Wrap",
        FrameWidth = {{0, 0.5}, {0.25, 1.3}, {1, 1.8}},
        Colour = {{0, 0x00E0E0E0}, {0.15, 0xA8E0E0E0}, {1, 0x00E0E0E0}}, Shader = Covering "plume",
    })),
    Flying(Trail{
        Duration = 0.22, Length = 0.06, FadeOutTime = 0.75, FrameWidth = {{0, 0.04}, {0.02, 0.45}, {0.25, 0.14}, {1, 0.1}},
        Colour = {{0, 0xFFFFF0C8}, {0.4, 0xC0FFA040}, {1, 0x00FF5010}}, Shader = Shining "line",
    }),
}
