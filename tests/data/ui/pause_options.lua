widgets = {}
rows = {
    drop_squad_control = { "Off" }, drop_sticky_selection = { "Off" }, drop_event_cues = { "On" },
    drop_show_paths = { "On" }, drop_show_subtitles = { "On" }, drop_show_player_colour = { "Off" },
    drop_effects_density = { "High" },
}
selected = { drop_squad_control = 1, drop_sticky_selection = 1, drop_event_cues = 1, drop_show_paths = 1,
    drop_show_subtitles = 1, drop_show_player_colour = 1, drop_effects_density = 1 }
