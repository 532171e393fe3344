-- The bar above the forms of the tabs. Their pages leave room for it, and the online widget lies at its right.

-- The program takes the captions from the forms.
local function tab(name, caption, width)
    return radio(name, caption, { style = "tab", w = width })
end

-- One of the three steps of a search for a match.
local function stage(n, letter)
    local function lamp(state, colour)
        return art("art_" .. n .. "_" .. state, { 0, 0.2, 0.14, 0.6 }, { colour = colour, visible = state == "off" })
    end
    return group() {
        lamp("off", palette.steel), lamp("on", palette.green), lamp("active", palette.amber),
        group("grpProgressIcons" .. letter, { 0.2, 0.3, 0.75, 0.4 }) {
            row { gap = "2px", many("Progress" .. letter .. "%d", 1, 4, art, { colour = palette.green }) } },
    }
end

local function figure(name, caption, value)
    return row { text(name, caption, { style = "small", w = 2 }), text(value, { align = "right" }) }
end

local function pool(side)
    return figure("Status" .. side .. "PoolSize", nil, "Status" .. side .. "PoolSize_Num")
end

screen {
    text("lbGameStatus", { 0.022, 0.004, 0.33, 0.042 }, { style = "small", inset = 0 }),
    text("lbChannelName", { 0.352, 0.004, 0.13, 0.042 }, { style = "small" }),
    text("lblNumOnline", { 0.352, 0.004, 0.13, 0.042 }, { style = "small", visible = false }),

    group(nil, { 0.022, 0.052, 0.68, 0.054 }) {
        row { gap = "2px",
            tab("GameSetupTab", 6420, 1.3), tab("ChatTab", 6421, 0.7), tab("NewsTab", 555150, 0.7),
            tab("StatsTab", 555161, 1.3), tab("AchievementsTab", 559089, 0.9), tab("GameSavedTab", 559090, 1.25) },
    },
    radio("StoreTab", { visible = false }),

    group(nil, { 0.75, 0.056, 0.228, 0.043 }) {
        row { gap = "6px", button("TeamMatchButton", 6422), button("btnLogout", 6423) } },

    panel("grpAutoMatchStatus", { 0.738, 0.112, 0.24, 0.3 }, { style = "dialog", visible = false, solid = true }) {
        column { pad = "6px", gap = "2px",
            text("lbStatusText_2", { style = "heading" }),
            row { gap = "4px", stage(1, "A"), stage(2, "B"), stage(3, "C") },
            pool("Allied"), pool("Axis"), pool("Random"),
            figure(nil, 6424, "Status_ElapsedTime_Num"), figure(nil, 6425, "Status_EstimatedTime_Num"),
            button("btn_CancelAutomatch", 43301, { h = "24px" }),
        },
        anim("globalAutoMatchStatus_SlideIn", { time = 0.3, move = { 0.27, 0, 0, 0 } }),
        anim("globalAutoMatchStatus_SlideOut", { time = 0.3, move = { 0, 0, 0.27, 0 } }),
    },
    anim("TabFlashAni", { time = 0.8, loop = true, colour = { palette.amber, 0xFFFFFFFF } }),
}
