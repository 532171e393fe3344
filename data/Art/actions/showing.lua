-- How the simulation marks what it shows. "%name" stands for a parameter that it sets first.
return {
    ride = { { "animator_attach", self_marker = "seat", target = "carrier", target_marker = "commander" } },
    team_colour = { { "set_team_colour", ["player id"] = "%player" } },
    no_team_colour = { { "restore_team_colour" } },
    outline = { { "set_unit_occlusion", mode = "%side" } },
    no_outline = { { "remove_unit_occlusion" } },
    highlight = { {
        "animator_highlight", ["diffuse R"] = 40, ["diffuse G"] = 40, ["diffuse B"] = 34,
        ["specular R"] = 70, ["specular G"] = 70, ["specular B"] = 60,
    } },
    no_highlight = { { "animator_highlight", enable = "off" } },
}
