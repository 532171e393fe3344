-- While a match loads: the map, how far it is, and who else is still loading.

-- A player of a team of a networked match.
local function place(team)
    local bars = "Progress" .. team
    return item("Player", "30px") {
        panel({ 0, 0.04, 1, 0.92 }, { style = "plain", fill = { 0x40303B45, 0x40161C21 } }),
        art("Flag" .. team, { 0.01, 0.2, 0.09, 0.6 }, { visible = false }),
        art("cpu" .. team .. "_art", { 0.03, 0.2, 0.05, 0.6 }, { texture = "textures/icons/repair", visible = false }),
        text("name" .. team .. "_txt", { 0.12, 0, 0.4, 1 }, { font = "UIBold" }),
        text("rank" .. team .. "_art", { 0.52, 0, 0.1, 1 }, { style = "small", visible = false }),
        art("friend" .. team, { 0.62, 0.25, 0.04, 0.5 }, { visible = false }),
        text("ping" .. team .. "_txt", { 0.67, 0, 0.1, 1 }, { style = "small", align = "right", visible = false }),
        art("Red_X" .. team, { 0.73, 0.25, 0.04, 0.5 }, { texture = "textures/icons/locked", visible = false }),
        panel("grpProgressIcons" .. team, { 0.67, 0.78, 0.1, 0.12 }, { style = "plain", visible = false }) {
            row { gap = "2px", many(bars .. "%d", 1, 5, art, { colour = 0xFF7FA05A }) },
        },
        progress("playerLoad_bar_" .. team, { 0.79, 0.3, 0.19, 0.4 }),
        art("status_" .. team, { 0.86, 0.2, 0.05, 0.6 }, { texture = "textures/icons/victory", visible = false }),
    }
end

local function team(number, x)
    return panel({ x, 0, 0.49, 1 }, { style = "plain" }) {
        text("team" .. number .. "_title", { 0, 0, 0.6, 0.16 }, { style = "heading" }),
        text("team" .. number .. "_rank", { 0.6, 0, 0.4, 0.16 }, { style = "small", align = "right", visible = false }),
        rows("team" .. number .. "_list", { 0, 0.18, 1, 0.82 }, { fill = 0, edge = 0 }) { place(number) },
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

    panel("players_grp", { 0.15, 0.22, 0.7, 0.4 }, { visible = false }) { team(1, 0.005), team(2, 0.505) },

    text("txtTips", { 0.15, 0.74, 0.7, 0.07 }, { align = "centre", wrap = true }),
    text("Loading", 6062, { 0.2, 0.83, 0.3, 0.04 }, { style = "small" }),
    text("text_message", { 0.5, 0.83, 0.3, 0.04 }, { style = "small", align = "right" }),
    progress("progress_loadprogress", { 0.2, 0.88, 0.6, 0.028 }),
    text("waitingForPlayers", 6061, { 0.2, 0.86, 0.6, 0.06 }, { style = "heading", align = "centre", visible = false }),
    button("btnStart", 6060, { 0.38, 0.86, 0.24, 0.065 }, { style = "main_button", visible = false }),
}
