-- The player's settings on three pages.

local function choice(caption, list)
    return setting(caption, combo(list))
end

local function scale(caption, name)
    return setting(caption, slider(name))
end

local function part(title)
    return function(lines)
        return box({}, title) { column({ pad = "14px", gap = "7px" })(lines) }
    end
end

local function sheet(name, parts)
    return group(name, { 0, 0, 1, 1 }) { row({ gap = "12px" })(parts) }
end

screen {
    page(6035) {
        group(nil, { 0.2, 0.052, 0.42, 0.054 }) {
            row { gap = "2px", radio("bttn_controls", 6500, { style = "tab" }),
                radio("bttn_audio", 6080, { style = "tab" }), radio("bttn_video", 6085, { style = "tab" }) },
        },
        content {
            sheet("Controls", {
                part(6500) {
                    scale(6096, "mouse"), choice(6097, "drop_squad_control"), choice(6098, "drop_stickysel"),
                    choice(6099, "drop_squad_eventcues"), choice(6100, "drop_show_paths"),
                    choice(6101, "drop_show_player_colour"), choice(6089, "drop_show_subtitles"),
                },
                part(6501) {
                    row { h = "28px", gap = "8px",
                        edit("edit_profile_entry"), button("bttn_rename_profile_settings", 6502, { w = "130px" }) },
                    text(nil, 6503, { style = "small", wrap = true, h = "60px", inset = 0 }),
                },
            }),
            sheet("Audio", {
                part(6510) {
                    scale(6081, "master_volume"), scale(6082, "music_volume"), scale(6083, "speech_volume"),
                    scale(6084, "sfx_volume"),
                },
                part(6511) {
                    choice(6512, "drop_quality_setting"), choice(6513, "drop_frequency"), choice(6514, "drop_voices"),
                    choice(6515, "drop_speaker_config"),
                    row { h = "25px", gap = "8px", text("lbl_options_audio_environment", 6516),
                        combo("drop_enviromental_reverb", { w = 1.1 }) },
                },
            }),
            sheet("Video", {
                part(6520) {
                    choice(6521, "drop_resolution"), scale(6086, "brightness"), choice(6522, "drop_antialiasing"),
                    panel { style = "rule", h = "1px" },
                    setting(6512, row { gap = "6px", radio("rdo_graphics_auto", 6523), radio("rdo_graphics_custom", 2937) }),
                    choice(6524, "drop_shader_quality"), choice(6525, "drop_model_quality"), scale(6087, "model_detail"),
                    choice(6526, "drop_texture_detail"),
                    panel { style = "rule", h = "1px" },
                    setting(6527, progress("progress_memory_used", { h = "12px" })),
                    setting(6528, button("bttn_performance_test", 6411)),
                },
                part(6530) {
                    choice(6531, "drop_shadows"), choice(6532, "drop_reflections"), choice(6533, "drop_post_processing"),
                    choice(6534, "drop_object_scarring"), choice(6535, "drop_building_detail"),
                    choice(6536, "drop_tree_quality"), choice(6537, "drop_terrain_detail"),
                    choice(6538, "drop_physics"), choice(6539, "drop_effects_fidelity"),
                    choice(6088, "drop_effects_density"), choice(6540, "drop_rain_detail"),
                },
            }),
        },
        footer {
            button("bttn_back", 43301, { w = "130px" }), spacer(),
            button("bttn_accept", 701034, { w = "190px", style = "main_button" }),
        },
    },
}
