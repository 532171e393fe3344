-- The ways to a game with others.
screen { fit = "centre",
    dialog({ 0.36, 0.26, 0.28, 0.48 }, 6032) {
        column { pad = "16px", gap = "7px",
            button("btnOnline", 6552, { style = "main_button" }), button("btnLAN", 6553), button("btnDirectHost", 6554),
            button("btnDirectJoin", 6555), spacer({ h = "6px" }), button("btnBack", 6000),
        },
    },
}
