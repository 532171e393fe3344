-- The main menu. The film behind it is a screen of its own.

local function entry(name, caption)
    return button(name, caption, { style = "menu_button" })
end

-- What belongs to a campaign. The demo has one; the others wait for their files.
local function campaign(n, visible)
    return panel({ 0.66, 0.33, 0.31, 0.47 }, { visible = visible }) {
        column { pad = "8px", gap = "6px",
            button("btn_campaignName_" .. n, { h = "26px", style = "plain_button", font = "UIHeading" }),
            button("btn_image_campaign_" .. n, { texture = "textures/campaigns/hvn", style = "frame" }),
            row { h = "30px", gap = "6px",
                button("btn_selectMission_" .. n, 6038), button("btn_continue_" .. n, 6039, { w = 0.8 }) },
        },
    }
end

local function army(name, flag)
    return art(name, { 0.035, 0.29, 0.035, 0.045 }, { texture = "textures/textures_fe/" .. flag, visible = false })
end

screen {
    panel({ 0, 0, 0.34, 1 }, { style = "plain", fill = 0x90060809 }),
    panel({ 0.34, 0, 0.002, 1 }, { style = "plain", fill = { 0x00C8702A, 0xFFF0A83C } }),

    text({ 0.03, 0.08, 0.3, 0.12 }, { style = "title", align = "left", text = "HALVORN" }),
    panel({ 0.038, 0.2, 0.2, 0.004 }, { style = "plain", fill = { 0xFFF0A83C, 0xFFC8702A } }),
    art("HVN_logo", { 0, 0, 0, 0 }), art("HVNZR_logo", { 0, 0, 0, 0 }), art("Qen_logo", { 0, 0, 0, 0 }),
    art("HVN_amber_logo", { 0, 0, 0, 0 }),
    army("art_USA", "flag_allies"), army("art_Brits", "flag_dominion"), army("art_German", "flag_axis"),
    army("art_character_QEN", "flag_dominion"), army("art_DLC2_usa", "flag_allies"),
    army("art_DLC3_german", "flag_vanguard"),

    panel({ 0.03, 0.36, 0.28, 0.52 }, { style = "plain" }) {
        column { gap = "5px",
            entry("bttn_campaign", 6031), entry("bttn_skirmish", 6030), entry("bttn_multiplayer", 6032),
            entry("bttn_operations", 6033), entry("bttn_tutorial", 6034), entry("bttn_options", 6035),
            entry("bttn_extras", 6036), entry("bttn_quit", 6037) } },
    text("lblVersion", { 0.03, 0.94, 0.2, 0.04 }, { style = "small" }),

    campaign(1, true), campaign(2, false), campaign(3, false), campaign(4, false), campaign(5, false),
    campaign(6, false),
    anim("Highlight", { time = 1.5, loop = true, colour = { 0xFFFFFFFF, 0xFFFFC863 } }),
}
