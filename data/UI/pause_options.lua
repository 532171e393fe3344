-- The settings that can be changed during a match.

local function choice(caption, list)
    return row { h = "25px", gap = "8px",
        text(nil, caption), combo(list, { w = 1.1, drop = 4 }) }
end

-- A groove with a thumb that the player drags.
local function slider(caption, name)
    return row { h = "25px", gap = "8px",
        text(nil, caption),
        panel({ style = "plain", w = 1.1 }) {
            panel({ 0, 0.34, 1, 0.32 }, { style = "progress", cut = "2px" }),
            custom("slider_bar_" .. name, { 0, 0, 1, 1 }),
            art("slider_bttn_" .. name, { 0, 0.08, 0.06, 0.84 }, { style = "main_button", cut = "3px" }),
        },
    }
end

local function group(caption)
    return text(nil, caption, { style = "heading", h = "22px" })
end

screen { modal = true, fit = "centre",
    dialog({ 0.17, 0.12, 0.66, 0.74 }, 6117) {
        panel({ 0.03, 0.03, 0.45, 0.83 }, { style = "plain" }) {
            column { gap = "6px",
                group(6080), slider(6081, "master_volume"), slider(6082, "music_volume"),
                slider(6083, "speech_volume"), slider(6084, "sfx_volume"), choice(6089, "drop_show_subtitles"),
                group(6085), slider(6086, "video_brightness"), slider(6087, "model_detail"),
                choice(6088, "drop_effects_density"), panel { style = "plain" },
            },
        },
        panel({ 0.52, 0.03, 0.45, 0.83 }, { style = "plain" }) {
            column { gap = "6px",
                group(6095), slider(6096, "mouse"), choice(6097, "drop_squad_control"),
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
}
