-- What the models' behaviours and animations start. See docs/effects.md.

-- Until the behaviour ends.
local function lasting(fx, marker)
    return { "fx_attach", fx = fx, self_marker = marker, orientation = "up", stop_with_marker = true,
             spawn_offscreen = true }
end

local function behindTracks(fx)
    return { lasting(fx, "fx_track_l"), lasting(fx, "fx_track_r") }
end

return {
    footstep = { { "sound_attach", patch = "units/step" } },
    -- Once for each turn of the wheels. Marks that have a duration are hidden with their tank, so they give none away.
    treads = { { "splat_orphan", image = "nm_treads", size = 4, duration = 90, position = "fx_body",
                 orientation = "fx_body" } },
    dust_grass = behindTracks "dust_grass",
    dust_dirt = behindTracks "dust_dirt",
    dust_sand = behindTracks "dust_sand",
    wake = behindTracks "wake",
    wading = { { "fx_attach", fx = "wading", self_marker = "fx_body", orientation = "up", stop_with_marker = true,
                 spawn_offscreen = true } },
    engine = { { "sound_attach", patch = "units/engine", marker = "fx_body" } },
    tracks = { { "sound_attach", patch = "units/tracks", marker = "fx_body" } },
    exhaust = { lasting("exhaust", "exhaust") },
    chimney = { { "fx_inherit", fx = "chimney_smoke", self_marker = "chimney", orientation = "up",
                  spawn_offscreen = true } },
    signal = { { "fx_orphan", fx = "night_flare", self_marker = "fx_body", orientation = "up", spawn_offscreen = true } },
}
