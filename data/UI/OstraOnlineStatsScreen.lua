-- The leaderboards: one page of the chosen board, and beside it those with the most wins and the longest streaks.
include("blocks/statistics")

-- Widths of the columns around the name, for their heads and for the rows.
local place, rank, figure = "58px", "112px", "74px"

local function head(name, caption, fields)
    return button(name .. "SortButton", caption, { style = "sort_button", tooltip = 7826 }, fields)
end

local function members(list, name, target, height, where)
    return rows(list .. "_SubItemList", where, { style = "bare_list", part = "plain" }) { item("Member", height) {
        button(target, whole, { style = "plain_button" }), text(name, whole, { font = "UISmall" }) } }
end

local function board()
    local function number(name) return text(name, { w = figure, align = "right" }) end
    return rows("LeaderboardList", { style = "bare_list", part = "plain" }) { item("Place", "26.6px") {
        button("LeaderboardListItemGroup", whole, { style = "plain_button" }) {
            stripe(),
            own_row("PlayerHighlight"),
            art("PlayerSearchHighlight", { 0, 0.04, 1, 0.92 }, { fill = 0x309FC0D8, edge = palette.blue }),
            row { text("LeaderboardPosition", { w = place, align = "right", textColour = palette.amber }),
                spacer { w = "24px" }, text("Name", { font = "UIBold" }), icon("RelationshipIcon"),
                row { w = rank, gap = "2px", icon("RankIcon", nil, { size = 22 }), text("Level", { font = "UISmall" }) },
                number("Wins"), number("Losses"), number("Streak") },
        },
        row { spacer { w = place }, opener("LeaderboardList_VisibilityCheckBox"),
            members("LeaderboardList", "SubItemName", "ItemGroup", "26.6px", {}), spacer { w = "24px" },
            spacer { w = rank }, spacer { w = figure }, spacer { w = figure }, spacer { w = figure } },
    } }
end

local function leaderboard()
    local function number(name, caption) return head(name, caption, { w = figure, align = "right" }) end
    local function notice(name, caption, style)
        return group(name, whole)({ visible = false }) {
            text({ 0.32, 0.4, 0.36, 0.1 }, { style = style, font = "UI", align = "centre", text = caption }) }
    end
    return panel { column { pad = "1px",
        row { h = "38px", pad = "6px", gap = "8px",
            customcombo("MatchTypeListBox", { w = 1.3, drop = 13 }) { item("Type", "23px") {
                art("itemIcon", { 0, 0, 0, 0 }), text("itemText", whole) } },
            customcombo("RaceComboBox") { item("Army", "23px") {
                row { spacer { w = "6px" }, icon("raceFlag", nil, { size = 15, room = 22 }), text("raceName") } } },
            combo("FilterComboBox", { w = 0.8 }) },
        panel { style = "box_title", h = "22px",
            row { text(nil, 7810, { style = "column_title", w = place, align = "right" }), spacer { w = "24px" },
                head("RankPlayerName", 7811), number("Wins", 7812), number("Losses", 7813), number("Streak", 7814),
                scroll_bar() } },
        group() { column { board() }, notice("NoRecordsGroup", 7800, "small"), notice("WaitGroup", 7801, "tooltip") },
    } }
end

local function top_list(name, title)
    local function cell(suffix, fields) return text(name .. suffix, fields) end
    return box({}, title) { column { pad = "3px",
        rows(name, { style = "bare_list", part = "plain" }) { item("Place", "30px") {
            button(name .. "_ItemGroup", whole, { style = "plain_button" }) {
                stripe(), text(name .. "_Highlight", whole, { fill = palette.highlight }),
                row { cell("_LeaderboardPositio", { w = "24px", align = "centre", inset = 0, textColour = palette.amber }),
                    spacer { w = "18px" }, cell("_PlayerName", { font = "UISmall" }),
                    art(name .. "_RelationshipIcon", { w = "0px" }), icon(name .. "_RankIcon", nil, { size = 20 }),
                    cell("_Level", { style = "small", w = "62px", inset = "2px" }),
                    cell("_Stat", { font = "UIBold", w = "44px", align = "right" }) },
            },
            row { spacer { w = "18px" }, opener(name .. "_VisibilityCheckBox"),
                members(name, name .. "_SubItem_PlayerName", name .. "_SubItem_ItemGroup", "30px", {}), spacer { w = "133px" } },
        } },
    } }
end

screen {
    page() {
        content {
            row { gap = "8px",
                leaderboard(),
                column { w = "356px", gap = "8px",
                    box({ h = "70px" }, 7802) { row { pad = "8px", gap = "6px",
                        edit("SearchPlayerField", { max = 32 }),
                        button("SearchButton", 7803, { style = "small_button", w = "80px" }) } },
                    top_list("MostWinsAllies", 7804), top_list("HighestStreakAllies", 7805),
                },
            },
        },
        footer {
            button("PreviousPageButton", 7806, { w = "120px" }),
            text("StatusViewLabel", { w = "170px", align = "centre" }),
            button("NextPageButton", 7807, { w = "120px" }),
            text("StatusSortLabel", { style = "small" }),
            button("ViewMyStatsButton", 7808, { w = "220px", tooltip = 7809 }),
        },
    },
}
