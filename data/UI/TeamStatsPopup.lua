-- An arranged team's statistics: its members, its ranks and its results.
include("blocks/statistics")

local function member(_, n)
    return button("TeamMember_" .. n, { style = "plain_button" }) {
        stripe(),
        own_row("PlayerHighlight_" .. n),
        row { pad = "3px", gap = "4px",
            rank_badge("RankIcon_" .. n) { w = "50px" },
            text("Name_" .. n, { font = "UIBold" }), icon("RelationshipIcon_" .. n),
            text("Level_" .. n, { style = "small", w = "70px", align = "right" }) },
    }
end

screen { modal = true,
    dialog({ 0.12, 0.18, 0.76, 0.68 }, text("lblTeamName", { font = "UIHeading" })) {
        column { pad = "12px", gap = "8px",
            row { h = "140px", gap = "8px",
                column { w = 1.2, many("", 0, 3, member) },
                column { gap = "6px", rank_card("Allied", 559103), rank_card("Axis", 559104) },
            },
            panel { style = "list", column { pad = "1px",
                entry_heads(7817, side_width),
                rows("TeamStats", { style = "bare_list", part = "plain" }) { item("Entry", "26px") {
                    stripe(),
                    entry_cells("teamStats", nil, text("lbFaction_teamStats", { w = side_width, inset = "14px" })) } },
            } },
            totals(7820, "lbWins_AccHistory", 7821, "lbLosses_AccHistory"),
        },
    },
}
