-- The settings that can be changed during a match.

local function choice(caption, list)
    return setting(caption, combo(list, { drop = 4 }))
end

local function scale(caption, name)
    return setting(caption, slider(name))
end

local function section(caption)
    return text(nil, caption, { style = "heading", h = "22px" })
end

screen { modal = true, fit = "centre",
    dialog({ 0.17, 0.14, 0.66, 0.74 }, 6117) {
        panel({ 0.03, 0.03, 0.45, 0.83 }, { style = "plain" }) {
            column { gap = "6px",
                section(6080), scale(6081, "master_volume"), scale(6082, "music_volume"),
                scale(6083, "speech_volume"), scale(6084, "sfx_volume"), choice(6089, "drop_show_subtitles"),
                section(6085), scale(6086, "video_brightness"), scale(6087, "model_detail"),
                choice(6088, "drop_effects_density"), panel { style = "plain" },
            },
        },
        panel({ 0.52, 0.03, 0.45, 0.83 }, { style = "plain" }) {
            column { gap = "6px",
                section(6095), scale(6096, "mouse"), choice(6097, "drop_squad_control"),
                choice(6098, "drop_sticky_selection"), choice(6099, "drop_event_cues"),
                choice(6100, "drop_show_paths"), choice(6101, "drop_show_player_colour"), panel { style = "plain" },
            },
        },
        panel({ 0.03, 0.88, 0.94, 0.09 }, { style = "plain" }) {
            row { gap = "12px",
                button("bttn_pause_options_default", 6102), panel { style = "plain" },
                button("bttn_pause_options_cancel", 43301),
                button("bttn_pause_options_save", 43307, { style = "main_button" }),
            },
        },
    },
    small_logos(),
}
