-- The search for opponents. While it runs, the tab bar slides its own panel over the hint at the top right.
include("blocks/search")

local whole = { 0, 0, 1, 1 }
local function bare(name, where) return rows(name, where, { style = "bare_list", part = "plain" }) end

local function choices()
    return column { gap = "6px",
        box({ h = "67px" }, 6900) {
            column { pad = "7px",
                customcombo("MatchTypeListBox", { drop = 8 }) { item("Type", "23px") {
                    art("itemIcon", { 0.02, 0.2, 0.08, 0.6 }, { visible = false }),
                    text("itemText", whole, { disabled = { textColour = palette.faded } }) } } } },
        box({ h = "186px" }, 6209) {
            column { pad = "4px",
                rows("RaceListBox", { style = "bare_list" }) { item("Army", "29px") {
                    row { spacer { w = "6px" }, icon("raceFlag", nil, { size = 22, room = 30 }), text("raceName") } } } } },
        box({}, 6901) {
            column { pad = "7px", gap = "4px",
                bare("MapVetoListBox") { item("Map", "26px") { check("MapCheckBox", { 0, 0.08, 1, 0.84 }) } },
                text(nil, 6902, { h = "32px", style = "small", wrap = true, inset = "0px" }) } },
    }
end

local function stage(n, caption)
    return row { h = "26px", gap = "4px", search_lamp(n, { w = "18px" }), text(nil, caption), search_bar(n) }
end

-- Lies over the list of maps.
local function status()
    -- The tab bar's panel shows the figures.
    local function pool(side)
        return group() { text("Status" .. side .. "PoolSize"), text("Status" .. side .. "PoolSize_Num") }
    end
    return panel("grpAutoMatchStatus", { style = "dialog", edge = palette.ember, visible = false, solid = true }) {
        column { pad = "12px", gap = "4px",
            text("lbStatusText_2",
                { font = "UIBold", textColour = palette.amber, align = "centre", valign = "centre", wrap = true }),
            stage(1, 6903), stage(2, 6904), stage(3, 6211), spacer { h = "8px" } },
        panel({ 0, 0, 0, 0 }, { visible = false }) {
            pool("Allied"), pool("Axis"), pool("Random"), text("Status_ElapsedTime_Num"), text("Status_EstimatedTime_Num") },
    }
end

local function member()
    return item("Member", "36px") {
        panel({ 0, 0.04, 1, 0.92 }, { style = "stripe" }),
        button("TeamPlayerGroup", whole, { style = "plain_button" }) {
            row { gap = "3px", spacer { w = "4px" },
                rank_badge("TeamRankLabel"),
                text("TeamPlayerName", { font = "UIBold", disabled = { textColour = palette.dim } }),
                text("TeamPlayerStatus", { w = "0px" }),
                icon("TeamFriendIcon", nil, { visible = false }),
                group(nil, { w = "22px" }) {
                    row { icon("art_customize_on", "textures/icons/medal", { visible = false }) },
                    art("art_customize_off", whole, { visible = false }),
                },
                icon("Flag", nil, { size = 22, room = 28, visible = false }),
                group(nil, { w = "36px" }) {
                    text("txtPing", whole, { style = "small", align = "right", tooltip = 6225 }),
                    row { spacer(), icon("RedX", "textures/icons/stop", { visible = false, tooltip = 6905 }) },
                },
                metre("Team1", { w = "30px" }),
                column { w = "24px", spacer(),
                    button("TeamKickButton", { h = "16px", style = "plain_button", tooltip = 6019, visible = false }) {
                        art(whole, { texture = "textures/chat_icons/ignored", contain = true }) },
                    spacer() },
            },
        },
        button("TeamInviteGroup", 6906, whole, { style = "plain_button", textColour = palette.amber, align = "centre" }),
    }
end

local function talk()
    return panel("ChatGroup", whole, { style = "dialog", edge = palette.line, visible = false }) {
        column { pad = "6px", gap = "6px",
            chat_history(),
            row { h = "25px", gap = "5px", edit("txtChatEntry", { max = 200 }), button("btnSend", 6001, { w = "76px" }) },
        },
    }
end

local function team()
    return column { gap = "6px",
        group("grpTeamAutomatch", { h = "174px" }) { box(whole, 6907) { bare("TeamListBox", whole) { member() } } },
        group() {
            panel(whole) { text(nil, 6908, { 0.1, 0, 0.8, 1 }, { style = "small", wrap = true, align = "centre", valign = "centre" }) },
            talk(),
        },
    }
end

local function ranks()
    return column { gap = "6px",
        box({ h = "174px" }, 551014) { column { pad = "7px",
            text(nil, 6909, { style = "small", wrap = true, valign = "top" }) } },
        box({}, 6910) { column { pad = "4px",
            group("RankGroup") { column { rank_panel("Allied", nil, 559103), rank_panel("Axis", nil, 559104) } },
            group("RankGroup_2") { column { rank_panel("Allied_2", nil, 5032), rank_panel("Axis_2", nil, 5033) } } } },
    }
end

screen {
    page() {
        group(nil, { 0.022, 0.128, 0.27, 0.772 }) {
            choices(),
            panel("grpInAutoMatchOverlay", whole, { style = "plain", fill = 0x60050709, solid = true, visible = false }),
            column { spacer { h = "265px" }, status() },
        },
        group(nil, { 0.3, 0.128, 0.43, 0.772 }) { team() },
        group(nil, { 0.738, 0.128, 0.24, 0.772 }) { ranks() },
        footer {
            button("BackButton", 6000, { w = "110px" }),
            button("btnCustomizeArmy", 6014, { w = "110px" }),
            spacer(),
            button("AutomatchButton", 559060, { w = "180px", style = "main_button" }),
        },

        -- The program has nothing to do for it.
        button("TeamMatchButton", { 0, 0, 0, 0 }, { visible = false }),
    },
}
