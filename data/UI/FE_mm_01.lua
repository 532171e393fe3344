-- The main menu. The film behind it and the online widget above it are screens of their own.

local function entry(name, caption, hint)
    return button(name, caption, { style = "menu_button", tooltip = hint })
end

-- What belongs to a campaign. The program shows those that are installed.
local function campaign(name, n)
    local across = (n - 1) % 2
    local up = (n - 1 - across) / 2
    return panel(name, { 0.53 + 0.228 * across, 0.69 - 0.285 * up, 0.22, 0.27 }, { visible = false }) {
        column { pad = "5px", gap = "5px",
            group() {
                button("btn_image_campaign_" .. n, { 0, 0, 1, 1 }, { style = "frame", over = { edge = palette.amber } }),
                panel({ 0, 0.55, 1, 0.45 }, { style = "bar_back" }),
                button("btn_campaignName_" .. n, { 0, 0.76, 1, 0.24 }, { style = "heading", enabled = false }),
            },
            row { h = "26px", gap = "5px",
                button("btn_selectMission_" .. n, 6038, { enabled = false }),
                button("btn_continue_" .. n, 6039, { style = "main_button", enabled = false }) },
        },
    }
end

-- The badge of the army whose campaign was chosen last.
local function army(name, badge)
    return art(name, { 0, 0, 1, 1 }, { texture = "textures/symbol_" .. badge .. "_rewards", style = "whole",
        visible = false })
end

screen {
    logos({ 0.045, 0.1, 0.4, 0.2 }, "UILogo", "left"),

    group(nil, { 0.032, 0.385, 0.22, 0.52 }) {
        column { gap = "1px",
            entry("bttn_campaign", 6031, 6430), entry("bttn_skirmish", 6030, 6431),
            entry("bttn_multiplayer", 6032, 6432), entry("bttn_operations", 6033, 6433),
            entry("bttn_tutorial", 6034, 6434), spacer({ h = "12px" }),
            entry("bttn_options", 6035), entry("bttn_extras", 6036), entry("bttn_quit", 6037) } },

    group(nil, { 0.045, 0.935, 0.2, 0.04 }) {
        row {
            group(nil, { w = "26px" }) {
                army("art_USA", "allied"), army("art_Brits", "dmnn"), army("art_German", "axis"),
                army("art_character_QEN", "dmnn"), army("art_DLC2_usa", "allied"), army("art_DLC3_german", "vngd") },
            text("lblVersion", { style = "small" }) } },

    many("grp_campaign_%d", 1, 6, campaign),
    anim("Highlight", { time = 2, loop = true, colour = { 0xFFFFD48A, 0xFFFFFFFF } }),
}
