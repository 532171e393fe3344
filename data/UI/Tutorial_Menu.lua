-- The menu of a tutorial: its sections on the left, what the one under the pointer is about, and the way on.

local function section(name, number)
    return panel({ style = "plain" }) {
        button(name, { 0, 0, 1, 1 }, { align = "left", inset = "34px", enabled = false }),
        art("tutorial_check_0" .. number, { 0.02, 0.22, 0.06, 0.56 }, { visible = false }),
    }
end

screen { modal = true, fit = "centre",
    dialog({ 0.22, 0.16, 0.56, 0.66 }, 6076) {
        panel({ 0.03, 0.05, 0.6, 0.6 }, { style = "plain" }) {
            column { gap = "6px", many("tutorial_btn_%02d", 1, 6, section) },
        },
        panel({ 0.03, 0.69, 0.6, 0.26 }, { style = "list" }) {
            text("tutorial_help", { 0.03, 0.06, 0.94, 0.88 }, { wrap = true, valign = "top" }),
        },
        panel({ 0.67, 0.05, 0.3, 0.9 }, { style = "plain" }) {
            column { gap = "8px",
                button("tutorial_Continue_btn", 6039, { style = "main_button" }),
                button("tutorial_Options_btn", 6035), button("tutorial_Restart_btn", 6073),
                button("tutorial_MainMenu_btn", 6074), button("tutorial_exit_windows_btn", 6075),
            },
        },
    },
    small_logos(),
}
