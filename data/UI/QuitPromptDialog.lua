-- Asks before the program ends.
screen { modal = true, fit = "centre",
    dialog({ 0.32, 0.36, 0.36, 0.26 }, 6075) {
        column { pad = "16px", gap = "12px",
            text(nil, 6410, { wrap = true, align = "centre", valign = "centre" }),
            row { h = "32px", gap = "12px",
                button("btn_return", 6000), button("btn_exit", 6037, { style = "main_button" }) },
        },
    },
}
