-- A medal that the player has just earned.
screen { modal = true,
    backgrounds(),
    panel({ 0, 0, 1, 1 }, { style = "plain", fill = 0x90060809 }),
    panel({ 0.3, 0.16, 0.4, 0.66 }) {
        art("medal_image", { 0.25, 0.06, 0.5, 0.52 }),
        text("txtMedalAwarded", { 0.08, 0.62, 0.84, 0.2 }, { font = "UIHeading", wrap = true, align = "centre" }),
        button("btn_continue", { 0.3, 0.87, 0.4, 0.08 }, { style = "main_button", text = 6051 }),
    },
}
