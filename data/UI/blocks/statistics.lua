-- What the leaderboards and the two popups of statistics share.

whole = { 0, 0, 1, 1 }

-- Widths of columns.
side_width, army_width = "74px", "215px"
local level, figure = "112px", "62px"

-- The room that rows leave at the right of their list.
function scroll_bar()
    return spacer { w = "12px" }
end

-- The heads of the columns behind the first ones. With `sorts`, some are buttons.
function entry_heads(army, width, first, sorts)
    local function head(caption, width, name)
        local fields = { w = width, inset = "14px" } -- the arrow of the sorted column stands in the inset
        if sorts and name then return button(name .. "SortButton", caption, fields, { style = "sort_button" }) end
        return text(nil, caption, fields, { style = "column_title" })
    end
    local function number(caption) return text(nil, caption, { style = "column_title", w = figure, align = "right" }) end
    return panel { style = "box_title", h = "22px",
        row { first or spacer { w = "0px" }, head(army, width, "Faction"), head(7818, 1, "Type"),
            head(7819, level, "BestLevel"), head(7810, figure, "BestPosition"),
            number(7812), number(7813), number(7814), number(7815), scroll_bar() },
        row { art(sorts and "OrderWidget" or nil, { w = "15px", visible = false, contain = true }) },
    }
end

-- The cells of an entry behind the first ones; their names end in the template's.
function entry_cells(template, first, army)
    local function number(name) return text(name .. template, { w = figure, align = "right" }) end
    return row { first or spacer { w = "0px" }, army, text("lbType_" .. template, { font = "UISmall", inset = "14px" }),
        row { w = level, spacer { w = "10px" }, icon("artRank_" .. template, nil, { size = 20 }),
            text("lbLevel_" .. template, { font = "UISmall" }) },
        text("lbPosition_" .. template, { w = figure, inset = "14px", textColour = palette.amber }),
        number("lbWins_"), number("lbLosses_"), number("lbStreak_"), number("lbDrops_") }
end

function rank_card(suffix, caption)
    return panel { style = "stripe", column { pad = "6px", rank_panel(suffix, {}, caption) } }
end

-- Behind the player's own row; unlike the glow under the pointer, it has a mark at its edge.
function own_row(name)
    return group(name, { 0, 0.04, 1, 0.92 })({ fill = palette.highlight }) { row { panel { style = "accent", w = "4px" } } }
end

function stripe()
    return panel({ 0, 0.04, 1, 0.92 }, { style = "stripe" })
end

-- The foot of a popup.
function totals(wins_caption, wins, losses_caption, losses)
    local function sum(caption, name, colour)
        return row { w = "170px", text(nil, caption, { style = "small", align = "right", w = "110px" }),
            text(name, { font = "UIBold", textColour = colour }) }
    end
    return row { h = "32px", sum(wins_caption, wins, palette.green), sum(losses_caption, losses, palette.red), spacer(),
        button("btnDismiss", 7822, { style = "main_button", w = "130px" }) }
end

-- Opens a team to its members; checked while it is closed.
style("opener", { texture = "textures/drop_up_arrow", checked = { texture = "textures/drop_down_arrow" } })
function opener(name)
    return column { w = "24px", spacer(), check(name, { style = "opener", part = "plain", h = "20px" }), spacer() }
end
