-- Somebody wants to be the player's friend.
screen { modal = true, fit = "centre",
    dialog({ 0.27, 0.35, 0.46, 0.28 }, text("txtTitle")) {
        column { pad = "16px", gap = "12px",
            text("txtMsg", { wrap = true, align = "centre" }),
            row { h = "32px", gap = "10px",
                button("btnAccept", 7717, { style = "main_button" }), button("btnDecline", 7718),
                button("btnDecideLater", 7719),
            },
        },
    },
}
