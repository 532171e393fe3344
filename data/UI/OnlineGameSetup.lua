-- The lobby of one game: who plays where, on which map and by which rules.

local whole = { 0, 0, 1, 1 }

-- As clear for the others, who can't click it, as for its owner.
style("ready_mark", { fill = palette.green })

-- A seat. The names of the second team end with "_2".
local function seat(s, team)
    local function lead() return spacer { w = "76px" } end -- for number and flag, which lie on top
    return item("Player", "27px") {
        panel({ 0, 0.04, 1, 0.92 }, { style = "stripe" }),
        button("grpPlayer" .. s, whole, { style = "plain_button" }) {
            art("art_PlayerHighlight" .. s, { 0, 0.04, 1, 0.92 }, { colour = palette.highlight, visible = false }),
            row { gap = "4px", lead(),
                text("txtName" .. s, { font = "UIBold" }),
                icon("ArtFriend" .. s, nil, { visible = false }),
                group(nil, { w = "22px" }) {
                    row { icon("art_customize_on" .. s, "textures/icons/medal", { visible = false }) },
                    art("art_customize_off" .. s, whole, { visible = false }),
                },
                text("ArtRank" .. s, { w = "28px", style = "small", contain = true }),
                text("txtLevel" .. s, { w = "66px", style = "small" }),
                text("txtPing" .. s, { w = "42px", style = "small", align = "right", tooltip = 6225 }),
                metre("Team" .. team, { w = "30px" }),
                spacer { w = "4px" },
                group(nil, { w = "28px" }) {
                    row { icon("art_Host_icon" .. s, "textures/icons/victory", { size = 18, tooltip = 6018 }) },
                    check("btnReady" .. s, whole, { part = "ready_mark", tooltip = 6211 }),
                },
                column { w = "22px", spacer(),
                    button("KickButton" .. s, { h = "16px", style = "plain_button", tooltip = 6019, visible = false }) {
                        art(whole, { texture = "textures/chat_icons/ignored", contain = true }) },
                    spacer() },
                spacer { w = "2px" },
            },
        },
        button("grpOtherModes" .. s, whole, { style = "plain_button", visible = false }) {
            row { gap = "4px", lead(),
                text("txtCloseOpenAI" .. s, { textColour = palette.faded }),
                group(nil, { w = "60px" }) {
                    row { icon("art_Open" .. s, "textures/icons/move", { visible = false }) },
                    row { icon("art_Locked" .. s, "textures/icons/locked", { visible = false }) },
                    row { icon("art_AI_icon" .. s, "textures/icons/repair", { visible = false }) },
                },
            },
        },
        row { pad = "2px",
            text("txtPlayerNumber" .. s, { w = "26px", style = "small", align = "centre" }),
            button("RaceButton" .. s, { w = "44px", style = "small_button", cut = 0, tooltip = 6210 }) {
                art("Flag" .. s, { 0.07, 0.1, 0.86, 0.8 }, { contain = true }) },
        },
    }
end

-- The band above a team takes the colour of the side that it plays.
local function team(s, number, band)
    local function side(name, colour)
        return panel("bgPlayerList_inside_" .. name .. band, { 0, 0, 0.008, 1 }, { style = "plain", fill = colour })
    end
    return panel { h = "137px",
        column { pad = "1px",
            panel { style = "box_title", h = "24px",
                side("Allies", palette.green), side("Axis", palette.red),
                text("lbAllies" .. s, whole, { style = "box_heading" }) },
            rows("PlayersList" .. s, { style = "bare_list", part = "plain" }) { seat(s, number) },
        },
    }
end

local function talk()
    local function listeners(name, caption, text_id, width)
        return radio(name, { w = width, group = "talk", cut = "4px" }) {
            text(caption, text_id, whole, { font = "UISmall", align = "centre" }) }
    end
    return panel {
        column { pad = "6px", gap = "6px",
            chat_history(),
            row { h = "25px", gap = "5px",
                listeners("AllRadioButton", "tx_All", 6006, "48px"),
                listeners("TeamRadioButton", "tx_Team", 6007, "80px"),
                edit("txtChatEntry", { max = 200 }),
                button("btnSend", 6001, { w = "76px" }),
            },
        },
    }
end

local function map()
    local function size(name, caption, text_id, width)
        return radio(name .. "_RadioButton", { w = width, group = "sizes", cut = "4px" }) {
            text(caption, text_id, whole, { font = "UISmall", align = "centre", inset = "0px" }) }
    end
    return box({}, 6003) {
        column { pad = "7px", gap = "5px",
            map_facts(166),
            spacer(),
            game_types { h = "24px" },
            row { h = "24px", gap = "4px",
                button("L_scroll", "‹", { w = "28px", style = "small_button", font = "UIBold", tooltip = 6207 }),
                customcombo("MapList") { item("Map", "23px") {
                    row { spacer { w = "5px" },
                        group(nil, { w = "19px" }) {
                            row { icon("itemIcon_official_map", "textures/icons/point", { size = 14 }) },
                            row { icon("itemIcon_community_map", "textures/icons/supplies", { size = 14 }) } },
                        text("itemText_map") } } },
                button("R_scroll", "›", { w = "28px", style = "small_button", font = "UIBold", tooltip = 6206 }),
            },
            row { h = "21px", gap = "4px",
                size("AllMaps", "tx_All_Maps", 6010, 1.5), size("1v1", "tx_1v1players", 6201), size("2v2", "tx_2v2", 6202),
                size("3v3", "tx_3v3", 6203), size("4v4", "tx_4v4", 6204) },
        },
    }
end

local function rules()
    -- The text is for those who may not choose.
    local function rule(name, caption)
        return row { gap = "4px",
            text("txt" .. name, caption, { textColour = palette.faded }),
            group(nil, { w = 1.25 }) { combo("cbo" .. name, whole), text("lbl" .. name, whole, { visible = false }) },
        }
    end
    -- Operations hide the title, and with it the sheet that covers the remark.
    return box({ h = "160px" }, 6004) {
        text(nil, 6212, whole, { style = "small", align = "centre" }),
        text("GameRulesTitle", whole, { fill = palette.ink }),
        column { pad = "6px", gap = "3px",
            rule("Option0"), rule("Option1"), rule("OptionWeather", 6016), rule("WinCondition", 6017), rule("Option2") },
    }
end

screen {
    page() {
        content {
            row { gap = "8px",
                column { gap = "6px", team("", 1, "Top"), team("_2", 2, "Bottom"), talk() },
                column { w = "380px", gap = "6px", map(), rules() },
            },
        },
        footer {
            button("BackButton", 6000, { w = "110px" }),
            button("btnInstructions", 6012, { w = "150px" }),
            button("btnSwapSides", 6013, { w = "140px", tooltip = 6208 }),
            button("btnCustomizeArmy", 6014, { w = "110px" }),
            text("txtGameName", { font = "UIBold", align = "right", textColour = palette.faded }),
            button("StartButton", 559092, { w = "180px", style = "main_button" }),
        },

        -- The program has nothing to say in these, and nothing to do for the button.
        panel({ 0, 0, 0, 0 }, { visible = false }) { text("txtIPTitle"), text("txtIP"), button("btnDefaultOptions") },
    },
}
