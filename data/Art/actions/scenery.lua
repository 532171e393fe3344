-- What maps keep running at fixed places; the map maker copies it into their ground.
return {
    kiln_smoke = { { "fx_attach", fx = "chimney_smoke", orientation = "up", scale = 1.3, stop_with_marker = true } },
    water_sound = { { "sound_attach", patch = "ambient/water" } },
}
