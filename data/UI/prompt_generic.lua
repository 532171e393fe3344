-- A question with two answers.
screen { modal = true, fit = "centre",
    panel({ -1, 0, 3, 1 }, { style = "plain", fill = palette.shade }),
    panel({ 0.29, 0.37, 0.42, 0.24 }, { style = "dialog" }) {
        panel({ 0, 0, 1, 0.012 }, { style = "accent" }),
        column { pad = "16px", gap = "12px",
            text("areYouSureLbl", { wrap = true, align = "centre", valign = "centre" }),
            row { h = "32px", gap = "12px",
                button("btn_accept", { style = "main_button" }), button("btn_cancel") },
        },
    },
}
