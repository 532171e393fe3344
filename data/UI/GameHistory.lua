-- Saved games and recordings: the list with its filters, and map and players of the chosen one.

local function kind(name, icon)
    return art(name, { 0.005, 0.1, 0.055, 0.8 }, { style = "whole", texture = "textures/icons/" .. icon })
end

local function names(suffix)
    return row { h = "25px", gap = "6px",
        text(nil, 6473, { w = "64px", font = "UISmall" }), edit("gameName_edit" .. suffix, { max = 32 }),
        text(nil, 6003, { w = "56px", font = "UISmall" }), edit("mapName_edit" .. suffix, { max = 32 }) }
end

local function campaign(_, n)
    return row { check("campaignFilterCB" .. n, { w = "28px" }),
        text("campaignFilterText" .. n, { font = "UISmall", inset = 0 }) }
end

local function team(n)
    return rows("team" .. n .. "_list", { style = "bare_list", part = "plain" }) { item("Player", "19px") {
        panel({ 0, 0.04, 1, 0.92 }, { style = "stripe" }),
        art("Flag" .. n, { 0.01, 0.05, 0.09, 0.9 }, { style = "whole" }),
        text("txtName" .. n, { 0.1, 0, 0.8, 1 }, { font = "UISmall" }),
        art("ArtCPU" .. n, { 0.92, 0.05, 0.07, 0.9 }, { style = "whole", texture = "textures/icons/repair" }),
        art("ArtFriend" .. n, { 0.85, 0.05, 0.07, 0.9 }, { style = "whole" }),
        text("ArtRank" .. n, { 0.6, 0, 0.07, 1 }), text("txtLevel" .. n, { 0.67, 0, 0.18, 1 }, { style = "small" }),
    } }
end

screen {
    page() {
        content {
            panel({ 0, 0, 0.62, 1 }) {
                panel({ 0, 0, 1, 0.08 }, { style = "box_title" }) {
                    row { pad = "5px", text(nil, 6474, { style = "box_heading", w = "76px" }),
                        combo("GameSortComboBox", { drop = 3, w = "260px" }) },
                },
                group(nil, { 0.01, 0.085, 0.96, 0.045 }) {
                    text(nil, 6473, { 0.06, 0, 0.5, 1 }, { style = "column_title" }),
                    text(nil, 6475, { 0.58, 0, 0.28, 1 }, { style = "column_title" }),
                    text(nil, 6002, { 0.86, 0, 0.14, 1 }, { style = "column_title", align = "right" }),
                },
                rows("LANGameList", { 0.01, 0.13, 0.98, 0.58 }, { style = "bare_list" }) { item("Game", "28px") {
                    panel({ 0, 0.04, 1, 0.92 }, { style = "stripe" }),
                    kind("CampaignType", "medal"), kind("SavedType", "point"), kind("ReplayType", "move"),
                    text("GameName_tx", { 0.06, 0, 0.52, 1 }), text("Date_tx", { 0.58, 0, 0.3, 1 }, { font = "UISmall" }),
                    text("CurrentNumPlayers_tx", { 0.88, 0, 0.12, 1 }, { font = "UISmall", align = "right" }),
                } },
                filters({ "Multiplayer_filter_panel_grp", "filter_bar_grp_SP", "filter_grp_SP", "FilterButton_SP" },
                    { 0, 0.86, 1, 0.14 }, "ToggleFilterButton_SP", "revert_btn_SP") {
                    column { pad = "6px", names("_SP") },
                },
                filters({ "Campaign_filter_panel_grp", "filter_bar_grp_CP", "filter_grp_MP_CP", "FilterButton_CP" },
                    { 0, 0.71, 1, 0.29 }, "ToggleFilterButton_CP", "revert_btn_CP") {
                    column { pad = "6px", gap = "4px", names("_CP"), grid { cols = 2, many("", 0, 5, campaign) } },
                },
            },
            box({ 0.632, 0, 0.368, 0.55 }, 6003) { column { pad = "6px", map_info() } },
            fold({ "PlayerGroup", "PlayerBarGroup", "PlayerBodyGroupy", "FilterButton_2" }, { 0.632, 0.57, 0.368, 0.43 },
                6002) {
                column { pad = "5px", gap = "3px", team(1), panel { style = "rule", h = "1px" }, team(2) },
            },
        },
        footer {
            button("bttnLoad_Delete", 559106, { w = "130px" }), spacer(),
            button("StartButton", 6476, { w = "190px", style = "main_button" }),
        },
    },
}
