-- The browser: the games that wait for players, the filters, and all about the selected game.

local whole = { 0, 0, 1, 1 }

-- Widths of the columns behind name and map, for their heads and for the rows.
local marks, count, speed, ping = "52px", "42px", "68px", "58px"

local function head(name, caption, width, tooltip)
    -- The arrow of the sorted column stands in the inset.
    return button(name .. "SortButton", caption, { style = "sort_button", inset = "14px", w = width, tooltip = tooltip })
end

local function cell(name, width, font)
    return text(name, { w = width, font = font, inset = "14px", disabled = { textColour = palette.faded } })
end

local function game()
    return item("Game", "27px") {
        panel({ 0, 0.04, 1, 0.92 }, { style = "stripe" }),
        art("lanGameHighlight", { 0, 0.04, 0.005, 0.92 }, { colour = palette.green, tooltip = 6250 }),
        row {
            row { w = marks, gap = "2px", spacer { w = "4px" },
                icon("LockIcon", "textures/icons/locked", { tooltip = 6249 }),
                icon("FriendArt", "textures/chat_icons/friend_online") },
            cell("GameName", 1, "UIBold"), cell("MapName", 1), cell("NumPlayers", count), cell("MaxNumPlayers", count),
            row { w = speed, spacer { w = "14px" }, metre("Perf", { w = "26px" }) },
            group(nil, { w = ping }) {
                row { cell("PingTxt") },
                row { spacer { w = "14px" }, icon("PingInvalidArt", "textures/chat_icons/ignored") } },
            row { w = marks, icon("GameRank_Allies", nil, { size = 18 }), icon("GameRank_Axis", nil, { size = 18 }) },
        },
    }
end

local function filters()
    local function hide(name, caption) return check("hide" .. name .. "_btn", caption, { font = "UISmall" }) end
    local function field(caption, widget)
        return column { text(nil, caption, { style = "small", h = "15px", inset = "0px" }), widget }
    end
    return fold({ "filter_panel_grp", "filter_bar_grp", "filter_grp", "FilterButton" }, { h = "190px" }, 6229, true) {
        column { pad = "7px", gap = "4px",
            row { h = "72px", gap = "8px",
                column { hide("passworded", 6234), hide("full", 6235), hide("unreachable", 6236), hide("unfriendly", 6237) },
                column { hide("VP", 6238), hide("Annihilate", 6239), hide("Allied", 6240), hide("Axis", 6241) },
            },
            row { gap = "6px",
                field(6231, edit("gameName_edit", { max = 64 })), field(6232, edit("mapName_edit", { max = 64 })),
                field(nil, button("revert_btn", 6233, { style = "small_button" })) },
            row { gap = "6px",
                field(6002, combo("numplayers_cmb")), field(6225, combo("ping_cmb")),
                field(6224, customcombo("performance_cmb") { item("Speed", "21px") {
                    text("perfTxt", whole), row { spacer { w = "6px" }, metre("", { w = "26px" }) } } }) },
        },
    }
end

local function list()
    return panel {
        column { pad = "1px",
            row { h = "36px", pad = "6px", gap = "8px",
                game_types { w = "220px" }, text("NumGamesTxt", { style = "small", align = "right" }) },
            panel { style = "box_title", h = "22px",
                row { spacer { w = marks }, head("GameName", 6220, 1), head("MapName", 6221, 1),
                    head("CurrentNumPlayers", 6222, count, 6251), head("MaxPlayersNum", 6223, count, 6252),
                    head("Perf", 6224, speed), head("Ping", 6225, ping), spacer { w = "64px" } }, -- marks and the scroll bar
                row { art("OrderWidget", { w = "13px", visible = false }) },
            },
            rows("LANGameList", { style = "bare_list" }) { game() },
            filters(),
        },
        column { pad = "1px", spacer(),
            row { h = "26px", spacer(), check("ToggleFilterButton", 6230, { w = "74px", font = "UISmall" }),
                spacer { w = "34px" } } },
    }
end

local function rules()
    local function rule(name, caption)
        return row { text(name .. "Label", caption, { style = "small" }),
            text(name .. "Label_Value", { font = "UISmall", align = "right" }) }
    end
    return fold({ "GameRulesAndOptionsGroup", "GameOptionsBarGroup", "GameOptionsBodyGroup", "FilterButton_1" },
        { h = "118px" }, 6004) {
        column { pad = "5px", rule("StartingLocation", 6246), rule("Resources", 6247), rule("Weather", 6016),
            rule("WinCondition", 6017), rule("VictoryPointTicker", 6245) },
        panel({ 0, 0, 0, 0 }, { visible = false }) { rule("GameType", 6244), rule("AllowObservers", 6248) },
    }
end

local function team(n, title)
    return column {
        text("team" .. n .. "_title", title, { style = "column_title", h = "15px" }),
        rows("team" .. n .. "_list", { style = "bare_list", part = "plain" }) { item("Player", "18px") {
            button("grpPlayerMain" .. n, whole, { style = "plain" }) {
                button("grpPlayer" .. n, whole, { style = "plain_button" }),
                row { gap = "3px", spacer { w = "2px" },
                    icon("Flag" .. n, nil, { size = 14, room = 21 }),
                    text("txtName" .. n, { font = "UISmall" }),
                    icon("ArtFriend" .. n, nil, { size = 14 }),
                    group(nil, { w = "38px" }) {
                        text("txtPing" .. n, whole, { style = "small", align = "right" }),
                        row { spacer(), icon("RedX" .. n, "textures/chat_icons/ignored", { size = 14 }) } },
                    metre(n, { w = "22px" }),
                    group(nil, { w = "22px" }) {
                        text("ArtRank" .. n, whole, { style = "small", contain = true }),
                        group("ArtModeGroup" .. n, whole) {
                            row { icon("art_Open" .. n, "textures/icons/move", { size = 14 }) },
                            row { icon("art_Locked" .. n, "textures/icons/locked", { size = 14 }) },
                            row { icon("art_AI_icon" .. n, "textures/icons/repair", { size = 14 }) } } },
                },
                panel({ 0, 0, 0, 0 }, { visible = false }) { text("txtLevel" .. n), art("art_Host_icon" .. n) },
            },
        } },
    }
end

screen {
    page() {
        content {
            row { gap = "8px",
                list(),
                column { w = "330px",
                    panel { h = "128px", column { pad = "5px", map_facts(118) } },
                    spacer { h = "6px" },
                    rules(),
                    fold({ "PlayerGroup", "PlayerBarGroup", "PlayerBodyGroup", "FilterButton_2" }, {}, 6002) {
                        column { pad = "4px", team(1, 6242), team(2, 6243) } },
                },
            },
        },
        footer {
            button("BackButton", 6000, { w = "110px" }),
            button("RefreshButton", 6228, { w = "110px" }),
            spacer(),
            button("HostButton", 6226, { w = "180px" }),
            button("JoinButton", 6227, { w = "180px", style = "main_button" }),
        },
    },
}
