-- The lobby of one game: who plays where, on which map and by which rules.

-- A place in a team. The names of the second team end with "_2".
local function place(s, team)
    local bars = "ProgressTeam" .. team
    return item("Player", "38px") {
        panel({ 0, 0.03, 1, 0.94 }, { style = "plain", fill = { 0x40303B45, 0x40161C21 } }),
        art("art_PlayerHighlight" .. s, { 0, 0.04, 1, 0.92 }, { colour = 0x38F0A83C, visible = false }),
        button("grpPlayer" .. s, { 0, 0, 1, 1 }, { style = "plain_button" }) {
            text("txtPlayerNumber" .. s, { 0.008, 0, 0.05, 1 }, { style = "small", align = "centre" }),
            button("RaceButton" .. s, { 0.07, 0.16, 0.11, 0.68 }, { style = "plain_button" }) {
                art("Flag" .. s, { 0, 0, 1, 1 }),
            },
            text("txtName" .. s, { 0.19, 0.06, 0.48, 0.54 }, { font = "UIBold" }),
            art("ArtFriend" .. s, { 0.6, 0.3, 0.04, 0.4 }, { visible = false }),
            text("ArtRank" .. s, { 0.19, 0.5, 0.26, 0.44 }, { style = "small" }),
            text("txtLevel" .. s, { 0.42, 0.5, 0.24, 0.44 }, { style = "small" }),
            text("txtPing" .. s, { 0.67, 0.08, 0.14, 0.56 }, { style = "small", align = "right", inset = 0 }),
            art("art_Host_icon" .. s, { 0.63, 0.12, 0.04, 0.38 },
                { texture = "textures/icons/victory", visible = false }),
            check("btnReady" .. s, { 0.86, 0, 0.09, 1 }),
            panel("grpProgressIconsTeam" .. team, { 0.7, 0.68, 0.11, 0.12 }, { style = "plain" }) {
                row { gap = "2px", many(bars .. "%d", 1, 5, art, { colour = 0xFF7FA05A }) },
            },
            art("art_customize_on" .. s, { 0.93, 0.3, 0.03, 0.4 },
                { texture = "textures/icons/medal", visible = false }),
            art("art_customize_off" .. s, { 0.93, 0.3, 0.03, 0.4 }, { visible = false }),
        },
        button("grpOtherModes" .. s, { 0, 0, 1, 1 }, { style = "plain_button", visible = false }) {
            art("art_Open" .. s, { 0.09, 0.25, 0.045, 0.5 }, { texture = "textures/icons/move", visible = false }),
            art("art_Locked" .. s, { 0.09, 0.25, 0.045, 0.5 },
                { texture = "textures/icons/locked", visible = false }),
            art("art_AI_icon" .. s, { 0.09, 0.25, 0.045, 0.5 },
                { texture = "textures/icons/repair", visible = false }),
            text("txtCloseOpenAI" .. s, { 0.2, 0, 0.6, 1 }, { textColour = 0xFF8C8F88 }),
        },
        button("KickButton" .. s, { 0.965, 0.3, 0.03, 0.4 },
            { style = "plain_button", texture = "textures/chat_icons/ignored", tooltip = 6019, visible = false }),
    }
end

local function team(s, number, title, list, side)
    return panel {
        panel("bgPlayerList_inside_" .. side .. "Top", { 0, 0, 1, 0.14 }, { style = "box_title" }),
        panel("bgPlayerList_inside_" .. side .. "Bottom", { 0, 0.985, 1, 0.015 }, { style = "plain" }),
        text(title, { 0, 0, 1, 0.14 }, { style = "box_heading" }),
        rows(list, { 0.005, 0.16, 0.99, 0.82 }, { fill = 0, edge = 0 }) { place(s, number) },
    }
end

-- A rule and its choices; the text beside the combo box is for those who may not choose.
local function rule(label, value, choices)
    return row {
        text(label, { style = "small", w = 0.8 }),
        panel { style = "plain", combo(choices, { 0, 0, 1, 1 }), text(value, { 0, 0, 1, 1 }, { visible = false }) },
    }
end

local function choice(name, caption, checked)
    return radio(name, caption, { group = "maps", checked = checked, font = "UISmall" })
end

screen {
    page(551004) {
        text("txtGameName", { 0.3, 0, 0.4, 0.088 }, { font = "UIHeading", align = "centre" }),
        text("txtIPTitle", 6015, { 0.76, 0, 0.08, 0.088 }, { style = "small", align = "right" }),
        text("txtIP", { 0.84, 0, 0.14, 0.088 }),

        panel({ 0.022, 0.115, 0.6, 0.42 }, { style = "plain" }) {
            row { gap = "10px", team("", 1, "lbAllies", "PlayersList", "Allies"),
                team("_2", 2, "lbAllies_2", "PlayersList_2", "Axis") },
        },

        box({ 0.022, 0.555, 0.6, 0.345 }, 6005) {
            column { pad = "8px", gap = "6px",
                rows("clbChatHistory") {
                    item("System Message", "19px") { text("txtMessage", { 0, 0, 1, 1 }, { textColour = 0xFFF0A83C }) },
                    item("Chat Entry", "19px") {
                        button("btnPlayerName", { 0, 0, 0.19, 1 }, { style = "plain_button", font = "UIBold", align = "left",
                            textColour = 0xFF9FC0D8 }),
                        text("txtMessage", { 0.19, 0, 0.81, 1 }),
                    },
                },
                row { h = "26px", gap = "6px",
                    radio("AllRadioButton", { w = "56px", group = "talk", checked = true }) {
                        text("tx_All", 6006, { 0, 0, 1, 1 }, { align = "centre" }) },
                    radio("TeamRadioButton", { w = "76px", group = "talk" }) {
                        text("tx_Team", 6007, { 0, 0, 1, 1 }, { align = "centre" }) },
                    edit("txtChatEntry", { max = 200 }),
                    button("btnSend", 6001, { w = "80px" }),
                },
            },
        },

        box({ 0.64, 0.115, 0.338, 0.505 }, 6003) {
            column { pad = "8px", gap = "5px",
                row { h = "26px", gap = "6px",
                    customcombo("MapList") { item("Map", "24px") {
                        art("itemIcon_official_map", { 0.02, 0.2, 0.06, 0.6 }, { texture = "textures/icons/point" }),
                        art("itemIcon_community_map", { 0.02, 0.2, 0.06, 0.6 }, { visible = false }),
                        text("itemText_map", { 0.1, 0, 0.9, 1 }) } },
                    customcombo("GameTypeList", { w = 0.75 }) { item("Type", "24px") {
                        art("itemIcon", { 0.02, 0.2, 0.08, 0.6 }), text("itemText", { 0.1, 0, 0.9, 1 }) } },
                },
                panel { h = "142px", style = "frame",
                    art("artMapImage", { 0.003, 0.008, 0.994, 0.984 }, { style = "view" }),
                    panel({ 0.003, 0.7, 0.994, 0.292 }, { style = "plain", fill = { 0, 0xE8060809 } }),
                    text("txtMapName", { 0.02, 0.78, 0.5, 0.2 }, { font = "UIHeading" }),
                    text("txtMapSize", { 0.5, 0.88, 0.48, 0.1 }, { style = "small", align = "right" }),
                    text("txtMapMaxPlayers", { 0.5, 0.77, 0.48, 0.1 }, { style = "small", align = "right" }) },
                text("txtGameTypeName", { h = "16px", style = "small" }),
                text("txtLblGameInfo", { visible = false, h = "0.1px" }),
                text("txtGameInfo", { wrap = true }),
            },
        },

        box({ 0.64, 0.636, 0.338, 0.264 }, 6004) {
            text("GameRulesTitle", { 0, 0, 1, 0.1 }, { visible = false }),
            column { pad = "8px", gap = "3px",
                rule("lblWinCondition", "txtWinCondition", "cboWinCondition"),
                rule("lblOption0", "txtOption0", "cboOption0"),
                rule("lblOption1", "txtOption1", "cboOption1"),
                rule("lblOption2", "txtOption2", "cboOption2"),
                rule("lblOptionWeather", "txtOptionWeather", "cboOptionWeather"),
            },
        },

        panel({ 0.022, 0.934, 0.956, 0.054 }, { style = "plain" }) {
            row { gap = "8px",
                button("BackButton", 6000, { w = "110px" }),
                button("btnInstructions", 6012, { w = "120px" }),
                button("btnSwapSides", 6013, { w = "120px" }),
                button("btnCustomizeArmy", 6014, { w = "120px" }),
                panel { style = "plain" },
                button("btnDefaultOptions", 6011, { w = "130px" }),
                button("StartButton", 559092, { w = "170px", style = "main_button" }),
            },
        },

        -- which maps the list offers
        panel({ 0.64, 0.5, 0.338, 0.04 }, { style = "plain", visible = false }) {
            row { choice("AllMaps_RadioButton", 6010, true), choice("1v1_RadioButton"), choice("2v2_RadioButton"),
                choice("3v3_RadioButton"), choice("4v4_RadioButton") },
            text("tx_All_Maps"), text("tx_1v1players"), text("tx_2v2"), text("tx_3v3"), text("tx_4v4"),
            button("L_scroll"), button("R_scroll"),
        },
    },
}
