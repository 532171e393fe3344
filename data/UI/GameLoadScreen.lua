-- While a match loads: the map, how far it is, and who else is still loading.

-- A player of a team of a networked match.
local function place(team)
    return item("Player", "30px") {
        panel({ 0, 0.04, 1, 0.92 }, { style = "stripe" }),
        row { gap = "3px", spacer { w = "2px" },
            icon("Flag" .. team, nil, { size = 18, room = 27, visible = false }),
            text("name" .. team .. "_txt", { font = "UIBold" }),
            icon("friend" .. team, nil, { visible = false }),
            group(nil, { w = "24px" }) {
                text("rank" .. team .. "_art", { 0, 0, 1, 1 }, { style = "small", contain = true }),
                row { icon("cpu" .. team .. "_art", "textures/icons/repair", { visible = false }) } },
            group(nil, { w = "38px" }) {
                text("ping" .. team .. "_txt", { 0, 0, 1, 1 }, { style = "small", align = "right" }),
                row { spacer(), icon("Red_X" .. team, "textures/chat_icons/ignored", { visible = false }) } },
            metre(team, { w = "24px" }),
            group(nil, { w = "54px" }) {
                progress("playerLoad_bar_" .. team, { 0.04, 0.34, 0.88, 0.32 }),
                row { spacer(), icon("status_" .. team, "textures/icons/victory", { visible = false }), spacer() } },
        },
    }
end

local function team(number)
    return column {
        row { h = "26px",
            text("team" .. number .. "_title", { style = "heading" }),
            text("team" .. number .. "_rank", { w = "26px", style = "small", visible = false }) },
        rows("team" .. number .. "_list", { style = "bare_list", part = "plain" }) { place(number) },
    }
end

screen {
    art("art_picture", { 0, 0, 1, 1 }, { style = "view" }),
    panel({ 0, 0, 1, 0.2 }, { style = "plain", fill = { 0xD0080B0E, 0x00080B0E } }),
    panel({ 0, 0.7, 1, 0.3 }, { style = "plain", fill = { 0x00080B0E, 0xE8080B0E } }),

    text("text_missionTitle", { 0.05, 0.04, 0.9, 0.1 }, { style = "title" }),
    panel("MP_Mapname_grp", { 0.05, 0.04, 0.9, 0.1 }, { style = "plain" }) {
        text("txtMapName", { 0, 0, 1, 1 }, { style = "title" }),
    },

    panel("players_grp", { 0.08, 0.22, 0.84, 0.3 }, { visible = false }) {
        row { pad = "6px", gap = "10px", team(1), team(2) } },

    text("txtTips", { 0.1, 0.775, 0.8, 0.06 }, { align = "centre", wrap = true }),
    text("Loading", 6062, { 0.2, 0.83, 0.3, 0.04 }, { style = "small" }),
    text("text_message", { 0.5, 0.83, 0.3, 0.04 }, { style = "small", align = "right" }),
    progress("progress_loadprogress", { 0.2, 0.88, 0.6, 0.028 }),
    text("waitingForPlayers", 6061, { 0.2, 0.86, 0.6, 0.06 }, { style = "heading", align = "centre", visible = false }),
    button("btnStart", 6060, { 0.38, 0.86, 0.24, 0.065 }, { style = "main_button", visible = false }),
}
