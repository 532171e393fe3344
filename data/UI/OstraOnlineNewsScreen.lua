-- News, the figures of the service, and a tip. The program makes each row of the news as high as it needs.
screen {
    page() {
        content {
            box({ 0, 0, 0.62, 0.79 }, 555150) {
                column { pad = "6px",
                    rows("NewsHistory", { style = "bare_list", part = "plain" }) { item("Chat Entry", "60px") {
                        panel({ 0.01, 0.06, 0.96, 0.017 }, { style = "rule" }),
                        text("TitleLabel", { 0.005, 0.22, 0.74, 0.35 }, { font = "UIBold", textColour = palette.amber, wrap = true }),
                        text("DateLabel", { 0.75, 0.22, 0.22, 0.3 }, { style = "small", align = "right", valign = "top" }),
                        linktext("BodyLabel", { 0.005, 0.6, 0.96, 0.35 }, { wrap = true }),
                    } },
                },
            },
            box({ 0, 0.81, 0.62, 0.19 }, 7451) { column { pad = "7px", passage("Tips_List", { lines = "24px" }) } },
            box({ 0.632, 0, 0.368, 1 }, 7450) {
                column { pad = "6px",
                    rows("StatsList", { style = "bare_list", part = "plain" }) { item("Figure", "30px") {
                        panel({ 0, 0.04, 1, 0.92 }, { style = "stripe" }),
                        text("column1ValueLabel", { 0, 0, 0.8, 1 }, { style = "small" }),
                        text("column2ValueLabel", { 0.45, 0, 0.55, 1 }, { align = "right" }),
                    } },
                },
            },
            text("lblNewsLinkColour", { 0, 0, 0, 0 }, { textColour = palette.blue, visible = false }),
        },
        footer {
            button("ReportBugButton", 7452, { w = "160px" }), button("cmdResetHelpText", 7453, { w = "210px" }), spacer(),
            button("cmdJoinCommunity", 7454, { w = "240px", style = "small_button" }),
        },
    },
}
