-- A team mate was sent away: how does the player go on?
screen { modal = true, fit = "centre",
    dialog({ 0.29, 0.34, 0.42, 0.28 }, 6111) {
        column { pad = "16px", gap = "12px",
            text(nil, 6112, { wrap = true, align = "centre" }),
            row { h = "32px", gap = "10px",
                button("btnKeepPlaying", 6113, { style = "main_button" }), button("btnResign", 6114),
                button("btnDsipute", 6115),
            },
        },
    },
}
