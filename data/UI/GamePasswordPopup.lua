-- Asks for the password of a game.
screen { modal = true, fit = "centre",
    dialog({ 0.31, 0.35, 0.38, 0.29 }, 6261) {
        column { pad = "14px", gap = "10px",
            text(nil, 6268, { align = "centre" }),
            edit("txtPasswordField", { h = "27px", password = true, max = 64 }),
            row { h = "32px", gap = "12px", button("btnCancel", 6269), button("btnAccept", 6227, { style = "main_button" }) },
        },
    },
}
