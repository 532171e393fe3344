-- Players who hold up everybody, and the vote on them. The match goes on beside it.
screen { fit = "centre",
    panel({ 0.24, 0.12, 0.52, 0.42 }, { solid = true }) {
        column { pad = "12px", gap = "8px",
            text(nil, 6105, { style = "heading", align = "centre", h = "22px" }),
            text("InfoTextLabel", { wrap = true, h = "44px" }),
            panel({ h = "16px", style = "plain" }) {
                text({ 0.01, 0, 0.56, 1 }, { style = "small", text = 6106 }),
                text({ 0.57, 0, 0.17, 1 }, { style = "small", align = "centre", text = 6107 }),
                text({ 0.74, 0, 0.1, 1 }, { style = "small", align = "centre", text = 6108 }),
                text({ 0.84, 0, 0.16, 1 }, { style = "small", align = "centre", text = 6109 }),
            },
            rows("LagVoteList") {
                item("Player", "28px") {
                    text("playerNameLabel", { 0.01, 0, 0.56, 1 }, { font = "UIBold" }),
                    text("complaintsAgainst", { 0.57, 0, 0.17, 1 }, { align = "centre" }),
                    text("votesAgainst", { 0.74, 0, 0.1, 1 }, { align = "centre" }),
                    check("kickCheckBox", { 0.9, 0.15, 0.05, 0.7 }),
                },
            },
            button("ConfirmButton", 6110, { style = "main_button", h = "30px" }),
        },
    },
}
