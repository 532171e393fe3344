-- The menu of a running match.

local function entry(name, caption)
    return button(name, caption, { font = "UIDisplay" })
end

screen { modal = true, fit = "centre",
    dialog({ 0.37, 0.14, 0.26, 0.7 }, text("lblTitle", 5316)) {
        column { pad = "16px", gap = "7px",
            button("bttn_continue", 6039, { style = "main_button", font = "UIDisplay", h = 1.2 }),
            entry("bttn_save_game", 6071), entry("bttn_load_game", 6072), entry("bttn_options", 6035),
            entry("bttn_restart_game", 6073), entry("bttn_quit_game", 6074), entry("bttn_exit_to_windows", 6075),
        },
    },
    small_logos(),
}
