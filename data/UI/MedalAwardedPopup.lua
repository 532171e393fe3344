-- A medal that the player has just earned.
screen { modal = true,
    backgrounds(),
    dialog({ 0.29, 0.14, 0.42, 0.72 }, 6483) {
        panel({ 0, 0, 1, 0.62 }, { style = "plain", fill = { 0x00F0A83C, 0x30F0A83C } }),
        column { pad = "16px", gap = "14px",
            art("medal_image", { style = "whole", h = "220px" }),
            text("txtMedalAwarded", { font = "UIBold", wrap = true, align = "centre", valign = "centre" }),
            button("btn_continue", 6051, { style = "main_button", h = "32px", w = "190px" }),
        },
    },
}
