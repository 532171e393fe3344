-- A player's statistics: his best ranks, and below them his own results or his teams.
include("blocks/statistics")

local names = "260px"

local function personal()
    return group("grpPersonalStat", whole) { column {
        entry_heads(7816, army_width),
        rows("PersonalStats", { style = "bare_list", part = "plain" }) { item("Entry", "26px") {
            stripe(),
            entry_cells("personalStats", nil, row { w = army_width, spacer { w = "12px" },
                icon("artFlag_personalStats", nil, { size = 16, room = 24 }), text("lbArmy_personalStats") }),
            panel({ 0, 0, 0, 0 }, { visible = false }) { -- these rows never open
                check("PersonalStats_VisibilityCheckBox"), rows("PersonalStats_SubItemList") { item("None", "1px") } },
        } },
    } }
end

local function teams()
    local function mates()
        return rows("TeamStats_SubItemList", { style = "bare_list", part = "plain" }) { item("Member", "26px") {
            button("ItemGroup", whole, { style = "plain_button" }),
            row { text("SubItemName", { font = "UISmall" }), icon("RelationshipIcon", nil, { size = 14 }) } } }
    end
    return group("grpTeamStat", whole)({ visible = false }) { column {
        entry_heads(7817, side_width, text(nil, 7823, { style = "column_title", w = names, inset = "30px" }), true),
        rows("TeamStats", { style = "bare_list", part = "plain" }) { item("Team", "26px") {
            button("ItemGroup_teamStats", whole, { style = "plain_button" }) {
                stripe(),
                entry_cells("teamStats",
                    row { w = names, spacer { w = "24px" }, text("lbTeamMembers_teamStats", { font = "UISmall" }) },
                    text("lbFaction_teamStats", { w = side_width, inset = "14px" })),
            },
            row { row { w = names, opener("TeamStats_VisibilityCheckBox"), mates() } },
        } },
    } }
end

screen { modal = true,
    dialog({ 0.06, 0.14, 0.88, 0.76 }, text("lblPlayerName", { font = "UIHeading" })) {
        column { pad = "12px", gap = "8px",
            row { h = "64px", gap = "8px",
                rank_card("Allied", 5030), rank_card("Axis", 5031), rank_card("Allied_2", 5032), rank_card("Axis_2", 5033) },
            panel { style = "list", column { pad = "1px",
                row { h = "28px", radio("tabPersonalStats", 7824, { style = "tab", w = "150px" }),
                    radio("tabTeamStats", 7825, { style = "tab", w = "150px" }), spacer() },
                group() { personal(), teams() },
            } },
            totals(7827, "lbWins_Total", 7828, "lbLosses_Total"),
        },
    },
}
