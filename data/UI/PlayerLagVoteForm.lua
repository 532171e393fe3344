-- Players who hold up everybody, and the vote on them. The match goes on beside it.
screen { fit = "centre",
    panel({ 0.32, 0.12, 0.36, 0.42 }, { solid = true }) {
        column { pad = "12px", gap = "8px",
            text(nil, 6105, { style = "heading", align = "centre", h = "22px" }),
            text("InfoTextLabel", { wrap = true, h = "44px" }),
            panel({ h = "16px", style = "plain" }) {
                text({ 0.02, 0, 0.4, 1 }, { style = "small", text = 6106 }),
                text({ 0.4, 0, 0.2, 1 }, { style = "small", align = "centre", text = 6107 }),
                text({ 0.6, 0, 0.14, 1 }, { style = "small", align = "centre", text = 6108 }),
                text({ 0.74, 0, 0.25, 1 }, { style = "small", align = "centre", text = 6109 }),
            },
            rows("LagVoteList") {
                item("Player", "28px") {
                    text("playerNameLabel", { 0.02, 0, 0.4, 1 }, { font = "UIBold" }),
                    text("complaintsAgainst", { 0.4, 0, 0.2, 1 }, { align = "centre" }),
                    text("votesAgainst", { 0.6, 0, 0.14, 1 }, { align = "centre" }),
                    check("kickCheckBox", { 0.84, 0.15, 0.06, 0.7 }),
                },
            },
            button("ConfirmButton", 6110, { style = "main_button", h = "30px" }),
        },
    },
}
