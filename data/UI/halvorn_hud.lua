-- What the player sees during a match. The world lies below everything else.
--
-- The program keeps both maps and all small pictures as wide as high and moves the selection beside the map.

local dark = { 0xD0222B33, 0xD0151B21 }

local function order(n, x)
    return button("btnBuild" .. n, { x, 0.05, 0.48, 0.9 }, { tooltipWidget = "lblHint" }) {
        art("artBuild" .. n, { 0.05, 0.12, 0.2, 0.42 }),
        text("lblBuildName" .. n, { 0.33, 0.08, 0.65, 0.3 }, { font = "UIBold" }),
        text("lblBuildPrice" .. n, { 0.33, 0.38, 0.4, 0.28 }),
        text("lblBuildQueue" .. n, { 0.62, 0.38, 0.33, 0.28 }, { align = "right", textColour = 0xFFF0A83C }),
        progress("barBuild" .. n, { 0.05, 0.74, 0.9, 0.16 }, { visible = false }),
    }
end

screen {
    custom("game_view", { 0, 0, 1, 1 }, { solid = true }),

    panel("grpHud", { 0, 0, 1, 1 }, { style = "plain" }) {
        panel("grpSupplies", { 0.008, 0.012, 0.13, 0.045 }, { fill = dark, solid = true, tooltip = 5328 }) {
            art("artSupplies", { 0.04, 0.12, 0.14, 0.76 }, { texture = "textures/icons/supplies" }),
            text("lblSupplies", { 0.26, 0, 0.72, 1 }, { font = "UIBold" }),
        },
        panel("grpPoints", { 0.44, 0.012, 0.12, 0.045 }, { fill = dark, solid = true, tooltip = 5329 }) {
            art("artPoints", { 0.04, 0.12, 0.14, 0.76 }, { texture = "textures/icons/victory" }),
            text("lblPoints", { 0.2, 0, 0.76, 1 }, { font = "UIBold", align = "centre" }),
        },
        panel("grpGoal", { 0.008, 0.066, 0.27, 0.11 }, { fill = dark, visible = false }) {
            text("lblGoal", { 0.035, 0.04, 0.93, 0.92 }, { wrap = true, valign = "centre" }),
        },
        button("btnMap", 5317, { 0.852, 0.012, 0.066, 0.045 }),
        button("btnMenu", 5316, { 0.926, 0.012, 0.066, 0.045 }),

        text("lblBanner", { 0.29, 0.08, 0.42, 0.2 }, { font = "UIHeading", align = "centre", valign = "top", wrap = true }),

        text("chat_box", { 0.008, 0.38, 0.42, 0.27 },
            { font = "UIBold", textColour = 0xFFFFFFFF, valign = "bottom", wrap = true }),
        edit("chat_entry", { 0.008, 0.66, 0.36, 0.038 }, { visible = false }),

        custom("minimap", { 0.008, 0.715, 0.152, 0.27 }, { solid = true }),

        panel("grpSelection", { 0.18, 0.875, 0.26, 0.11 }, { fill = dark, solid = true, visible = false }) {
            art("artSelection", { 0.03, 0.14, 0.17, 0.7 }),
            text("lblSelectionName", { 0.26, 0.08, 0.72, 0.36 }, { style = "heading" }),
            text("lblSelectionHealth", { 0.26, 0.42, 0.72, 0.26 }),
            progress("barSelectionHealth", { 0.26, 0.74, 0.7, 0.14 }, { to = 100 }),
        },

        panel("grpBuild", { 0.682, 0.875, 0.31, 0.11 }, { fill = dark, solid = true, visible = false }) {
            order(1, 0.01), order(2, 0.51),
        },

        text("lblHint", { 0.682, 0.805, 0.31, 0.062 }, { style = "tooltip", wrap = true, valign = "centre", inset = "6px", visible = false }),

        panel("grpTacticalMap", { 0, 0, 1, 1 }, { style = "plain", fill = 0xA0060809, visible = false }) {
            custom("tactical_map", { 0.275, 0.1, 0.45, 0.8 }, { solid = true }),
        },

        -- below the place where it was decided, which most players see in the middle or further up
        panel("grpGameOver", { 0.29, 0.715, 0.42, 0.265 }, { solid = true, visible = false }) {
            text("lblResult", { 0.04, 0.02, 0.92, 0.33 }, { style = "title" }),
            text("lblReason", { 0.04, 0.355, 0.92, 0.12 }, { align = "centre" }),
            text("lblMatchFacts", { 0.04, 0.48, 0.92, 0.12 }, { align = "centre" }),
            text("lblTimeToLeave", { 0.04, 0.605, 0.92, 0.12 }, { align = "centre" }),
            button("btnSaveReplay", 5331, { 0.06, 0.76, 0.42, 0.18 }),
            button("btnLeave", 5318, { 0.52, 0.76, 0.42, 0.18 }, { style = "main_button" }),
        },
    },

    text("lblCinematicHint", { 0.1, 0.78, 0.8, 0.14 },
        { font = "UIHeading", align = "centre", valign = "bottom", wrap = true, visible = false }),
}
