-- Saved games of the running match's kind.
screen { modal = true, fit = "centre",
    dialog({ 0.26, 0.14, 0.48, 0.7 }, 6104) {
        column { pad = "16px", gap = "10px",
            custom("Campaign", { h = "28px" }) {
                row { gap = "10px", text(nil, 6116, { w = 0.4 }), combo("cmbCampaign", { drop = 6 }) },
            },
            rows("CampaignListBox") {
                item("Save", "30px") {
                    text("txtSaveName", { 0.02, 0, 0.6, 1 }, { font = "UIBold" }),
                    text("txtDate", { 0.62, 0, 0.36, 1 }, { style = "small", align = "right" }),
                },
            },
            row { h = "34px", gap = "12px",
                button("bttn_pause_load_game", 6103, { style = "main_button" }),
                button("bttn_pause_cancel", 43301),
            },
        },
    },
    group("HVN_logo_copy", { 0, 0, 0, 0 }), group("Qen_logo", { 0, 0, 0, 0 }), -- the menu below has the game's name
}
