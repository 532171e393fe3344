-- A question with two answers.
screen { modal = true,
    panel({ 0, 0, 1, 1 }, { style = "plain", fill = 0x90060809 }),
    panel({ 0.3, 0.38, 0.4, 0.2 }, { style = "dialog" }) {
        column { pad = "16px", gap = "12px",
            text("areYouSureLbl", { wrap = true, align = "centre", valign = "centre" }),
            row { h = "32px", gap = "12px",
                button("btn_accept", { style = "main_button" }), button("btn_cancel") },
        },
    },
}
