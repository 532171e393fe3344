-- A page about the game.
screen {
    page(6550) {
        content {
            panel({ 0.2, 0.1, 0.6, 0.75 }) {
                wordmark(0.12)({ 0.1, 0.08, 0.8, 0.34 }),
                text(nil, 6551, { 0.1, 0.5, 0.8, 0.45 }, { style = "prose", align = "centre" }),
            },
        },
        footer {
            button("bttn_back", 6000, { w = "130px" }), spacer(),
            button("bttn_accept", 43306, { w = "190px", style = "main_button" }),
        },
    },
}
