-- The missions of a campaign, as far as the player has come.
screen {
    page() {
        content {
            row { gap = "12px",
                box({ w = 0.62 }, 6460) {
                    column { pad = "8px", gap = "8px",
                        customcombo("cmbCampaign", { h = "28px" }) { item("Campaign", "26px") {
                            art("itemIcon", { 0.9, 0.1, 0.08, 0.8 }), text("itemText", { 0, 0, 1, 1 }, { font = "UIBold" }) } },
                        rows("CampaignListBox", { style = "bare_list" }) { item("Mission", "66px") {
                            panel({ 0, 0.03, 1, 0.94 }, { style = "stripe" }),
                            art("CampaignThumbnail", { 0.012, 0.1, 0.26, 0.8 }, { style = "frame" }),
                            text("txtMapNumber", { 0.28, 0, 0.1, 1 }, { font = "UIMenu", align = "centre",
                                textColour = palette.amber }),
                            text("txtMapName", { 0.37, 0, 0.63, 1 }, { font = "UIBold", wrap = true, valign = "centre" }),
                            art("disable", { 0, 0, 1, 1 }, { colour = palette.shade, visible = false }),
                        } },
                    },
                },
                panel {
                    column { pad = "1px",
                        group() {
                            art("CampaignScreenshot", { 0, 0, 1, 1 }, { style = "view" }),
                            panel({ 0, 0.6, 1, 0.4 }, { style = "bar_back" }),
                            text("Mission", { 0.015, 0.84, 0.75, 0.15 }, { font = "UIMenu" }),
                            group("completed", { 0.76, 0.05, 0.22, 0.1 })({ fill = 0xD0243018, edge = palette.green }) {
                                text({ 0, 0, 1, 1 }, { style = "heading", align = "centre", text = 6461,
                                    textColour = palette.green }) },
                        },
                        column { h = "160px", pad = "10px", gap = "6px",
                            passage("CampaignDescription", { lines = "106px" }),
                            row { h = "26px",
                                row { text(nil, 6464, { style = "small", w = 0.55 }), text("Name", { style = "small" }) },
                                group("Difficulty", { w = 1.2 }) {
                                    row { text(nil, 6462, { align = "right" }), combo("cmbDifficulty", { drop = 4 }) } },
                            },
                        },
                    },
                },
            },
        },
        footer {
            button("bttnMainMenu", 6000, { w = "130px" }), button("cmdHvn_Credits", 6036, { w = "130px" }), spacer(),
            button("bttnPlayMission", 6463, { w = "190px", style = "main_button" }),
        },
    },
}
