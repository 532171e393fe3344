-- The bar above the forms of the tabs. Their pages leave room for it, and the online widget lies at its right.
include("blocks/search")

-- The program takes the captions from the forms.
local function tab(name, caption, width)
    return radio(name, caption, { style = "tab", w = width })
end

local function stage(n)
    return row { gap = "4px", search_lamp(n, { w = "14px" }), search_bar(n) }
end

local function figure(name, caption, value)
    return row { text(name, caption, { style = "small", w = 2 }), text(value, { align = "right" }) }
end

local function pool(side)
    return figure("Status" .. side .. "PoolSize", nil, "Status" .. side .. "PoolSize_Num")
end

screen {
    text("lbGameStatus", { 0.022, 0.004, 0.33, 0.042 }, { style = "small", inset = 0 }),
    text("lbChannelName", { 0.352, 0.004, 0.13, 0.042 }, { style = "small", tooltip = 6445 }),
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
            text("lbStatusText_2", { h = "30px", style = "small", textColour = palette.amber, wrap = true, valign = "centre" }),
            row { gap = "8px", spacer { w = "0px" }, stage(1), stage(2), stage(3), spacer { w = "0px" } },
            pool("Allied"), pool("Axis"), pool("Random"),
            figure(nil, 6424, "Status_ElapsedTime_Num"), figure(nil, 6425, "Status_EstimatedTime_Num"),
            button("btn_CancelAutomatch", 43301, { h = "24px" }),
        },
        anim("globalAutoMatchStatus_SlideIn", { time = 0.3, move = { 0.27, 0, 0, 0 } }),
        anim("globalAutoMatchStatus_SlideOut", { time = 0.3, move = { 0, 0, 0.27, 0 } }),
    },
    anim("TabFlashAni", { time = 0.8, loop = true, colour = { palette.amber, 0xFFFFFFFF } }),
}
