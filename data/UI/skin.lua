-- Looks and shared blocks of all screens. Every screen file has them without asking.
--
-- Colours are 0xAARRGGBB. fill = { above, below }; over, pressed, checked and disabled change what they name.
-- Lengths are shares of the screen's height, or texts such as "24px" of which 600 make the height.

palette = {
    ink = 0xFF0C0F12, steel = 0xFF3A4650, line = 0x38C8D2D8, paper = 0xFFE9E3D2, faded = 0xFFB0B3AA,
    dim = 0xFF5E6468, amber = 0xFFF0A83C, ember = 0xFFC8702A, green = 0xFF86AC5C, red = 0xFFD0563C,
    blue = 0xFF9FC0D8,
    highlight = 0x30F0A83C, -- behind the player's own row
    shade = 0xB0050709,     -- over what a dialog covers
}
local ink, line, paper, faded, dim = palette.ink, palette.line, palette.paper, palette.faded, palette.dim
local amber, ember, white = palette.amber, palette.ember, 0xFFFFFFFF
local glow = { 0x48F0A83C, 0x20F0A83C } -- under the pointer

-- Areas ---------------------------------------------------------------------------------------------------------

style("plain", {})
style("panel", { fill = { 0xE4161B20, 0xE40E1215 }, edge = line })
style("dialog", { from = "panel", fill = { 0xFC1B2127, 0xFC101418 }, edge = 0x60C8D2D8 })
style("box_title", { fill = { 0x26C8D2D8, 0x10C8D2D8 } })
style("stripe", { fill = { 0x16C8D2D8, 0x0CC8D2D8 } }) -- behind a row of a list
style("rule", { fill = line })
style("accent", { fill = { amber, ember } })
style("frame", { cover = true, fill = { ink, ink }, edge = line })
style("bar_back", { fill = { 0x00000000, 0xF00A0D10 } }) -- under a caption on a picture
style("art", {})
style("view", { cover = true })
style("whole", { contain = true }) -- all of the picture, in its own proportions
style("movie", { fill = { ink, ink } })

-- Texts. The fonts UILogo, UITitle, UIMenu, UIDisplay and UICaption have capitals only: they are not for names.

style("text", { font = "UI", textColour = paper, shadow = true })
style("linktext", { from = "text" })
style("small", { from = "text", font = "UISmall", textColour = faded })
style("prose", { from = "text", wrap = true })
style("heading", { from = "text", font = "UICaption", textColour = amber })
style("column_title", { from = "small", font = "UISmall" })
style("title", { from = "text", font = "UITitle", align = "centre" })
style("page_title", { from = "text", font = "UIDisplay", inset = "0px" })
style("dialog_title", { from = "page_title", align = "centre" })
style("box_heading", { from = "text", font = "UICaption", textColour = 0xFFF3D9A4, inset = "10px" })

-- Buttons -------------------------------------------------------------------------------------------------------

style("button", {
    font = "UICaption", textColour = paper, align = "centre", shadow = true, cut = "6px", inset = "2px",
    fill = { 0xF0333D46, 0xF0222930 }, edge = 0x58C8D2D8,
    over = { fill = { 0xF04D5A66, 0xF0303A43 }, edge = amber, textColour = white },
    pressed = { fill = { 0xF01A2025, 0xF0262E35 }, edge = amber },
    disabled = { fill = { 0x701E2429, 0x70161A1E }, edge = 0x20C8D2D8, textColour = dim },
})
style("main_button", {
    from = "button", textColour = white, fill = { 0xFFDB8F2E, 0xFF9C5518 }, edge = 0xFFFFC863,
    over = { fill = { 0xFFF5B048, 0xFFBE6C1E }, edge = 0xFFFFE0A0, textColour = white },
    pressed = { fill = { 0xFF7A4214, 0xFFA8621E }, edge = amber },
})
style("small_button", { from = "button", font = "UISmall", cut = "4px" })
style("menu_button", {
    font = "UIMenu", textColour = 0xFFDAD4C4, align = "left", inset = "14px", shadow = true,
    over = { fill = { 0x50E9E3D2, 0x28E9E3D2 }, textColour = 0xFFFFC863 }, pressed = { fill = { 0x20E9E3D2, 0x30E9E3D2 } },
    disabled = { textColour = dim }, cut = "8px",
})
-- Takes clicks and looks like what lies on it.
style("plain_button", { font = "UI", textColour = paper, over = { fill = { 0x20F0A83C, 0x20F0A83C } } })
style("sort_button", { from = "plain_button", font = "UISmall", textColour = faded, align = "left" })
style("radio", {
    from = "button", checked = { fill = { 0xF0664620, 0xF0432D12 }, edge = amber, textColour = 0xFFFFD48A },
})
style("tab", {
    font = "UICaption", textColour = 0xFFB4B4AA, align = "centre", shadow = true, inset = "0px",
    over = { fill = { 0x08F0A83C, 0x38F0A83C }, textColour = white },
    checked = { fill = { 0xFFDB8F2E, 0xFF9C5518 }, textColour = white }, disabled = { textColour = 0xFF4C5256 },
})
style("check", {
    font = "UI", textColour = paper, shadow = true, fill = { 0xF00A0D10, 0xF0161B20 }, edge = 0x70C8D2D8,
    over = { edge = amber }, disabled = { edge = 0x28C8D2D8, textColour = dim },
})
style("mark", { fill = { amber, ember }, disabled = { fill = { faded, dim } } })
-- A check button that folds something away: an arrow that turns.
style("fold", {
    texture = "textures/drop_down_arrow", checked = { texture = "textures/drop_up_arrow" },
})

-- Fields and lists ----------------------------------------------------------------------------------------------

style("edit", {
    font = "UI", textColour = paper, fill = { 0xF0080A0C, 0xF0101418 }, edge = 0x50C8D2D8,
    over = { edge = 0xA0C8D2D8 }, checked = { edge = amber }, disabled = { edge = 0x20C8D2D8, textColour = dim },
})
style("list", { font = "UI", textColour = paper, fill = { 0x90060809, 0x90060809 }, edge = 0x24C8D2D8 })
style("rows", { from = "list" })
style("bare_list", { font = "UI", textColour = paper, shadow = true }) -- inside a box
style("drop", { from = "list", fill = { 0xFF171C21, 0xFF0E1215 }, edge = ember })
style("item", {
    over = { fill = glow }, checked = { fill = { 0xC0694218, 0xC0452A0F }, textColour = white },
    disabled = { textColour = dim },
})
style("combo", {
    font = "UI", textColour = paper, fill = { 0xF0262E35, 0xF0191F24 }, edge = 0x50C8D2D8,
    over = { edge = amber }, checked = { edge = amber },
    disabled = { fill = { 0x701E2429, 0x70161A1E }, edge = 0x20C8D2D8, textColour = dim },
})
style("customcombo", { from = "combo" })

style("progress", { fill = { 0xE0060809, 0xE0121619 }, edge = line })
style("bar", { fill = { 0xFFFFC863, ember } })
style("tooltip", { font = "UISmall", textColour = paper, fill = { 0xF4262019, 0xF4171410 }, edge = ember })

-- Small blocks. `where` is a rectangle, or the fields of a child of a row or column, such as { h = "24px" }. --------

-- Only holds its children.
function group(name, where)
    return panel(name, where, { style = "plain" })
end

-- Takes up the room that its neighbours leave, or so much.
function spacer(where)
    return group(nil, where)
end

-- A caption and the widget that it explains, as a line of a column.
function setting(caption, widget)
    return row { h = "25px", gap = "8px", text(nil, caption), widget { w = 1.1 } }
end

-- A groove with a thumb that the player drags: "slider_bar_<name>" and "slider_bttn_<name>".
function slider(name)
    return group() {
        panel({ 0, 0.38, 1, 0.24 }, { style = "progress" }),
        custom("slider_bar_" .. name, { 0, 0, 1, 1 }),
        art("slider_bttn_" .. name, { 0, 0.1, 0.055, 0.8 }, { style = "main_button", cut = "3px" }),
    }
end

-- A list whose one item is a text of several lines. where.lines: their height.
function passage(name, where)
    local height = where.lines or "90px"
    where.lines = nil
    return list(name, where, { style = "bare_list", part = "plain", wrap = true, item_h = height })
end

-- A framed part of a page with a heading.
function box(where, title)
    return function(children) return panel(where) {
        column { pad = "1px",
            panel { style = "box_title", h = "26px", text({ 0, 0, 1, 1 }, { style = "box_heading", text = title }) },
            group()(children),
        },
    } end
end

-- A box whose body folds away under its heading. names: of the whole, the bar, the body and the check button.
-- With `rising` the bar lies below the body.
function fold(names, where, title, rising)
    return function(children)
        local bar = panel(names[2], { h = "26px" }) {
            panel({ 0, 0, 1, 1 }, { style = "box_title" }),
            text({ 0, 0, 1, 1 }, { style = "box_heading", text = title }),
            row { spacer(), check(names[4], { style = "fold", part = "plain", w = "30px", h = "20px" }) },
        }
        local body = panel(names[3])(children)
        return group(names[1], where) { column(rising and { body, bar } or { bar, body }) }
    end
end

-- The same at the foot of a list, with the filters' switch and the button that resets them in its bar.
function filters(names, where, switch, reset)
    return function(children) return group(names[1], where) { column {
        panel(names[2], { style = "box_title", h = "26px" }) { row { pad = "2px", spacer({ w = "6px" }),
            check(switch, 6490, { font = "UICaption", textColour = 0xFFF3D9A4 }),
            button(reset, 6491, { style = "small_button", w = "80px" }), spacer({ w = "10px" }),
            check(names[4], { style = "fold", part = "plain", w = "30px" }) } },
        group(names[3])(children),
    } } end
end

-- Picture, name and size of a map.
function map_info(where)
    return group(nil, where) {
        art("artMapImage", { 0, 0, 1, 1 }, { style = "frame" }),
        panel({ 0, 0.6, 1, 0.4 }, { style = "bar_back" }),
        column { pad = "5px",
            spacer(),
            row { h = "22px", text("txtMapName", { font = "UIBold" }),
                text("txtMapMaxPlayers", { w = "60px", align = "right", tooltip = 6002 }) },
            row { h = "15px", text("txtGameTypeName", { style = "small" }),
                text("txtMapSize", { style = "small", align = "right" }) },
        },
        row { text("txtLblGameInfo", { style = "small", visible = false, valign = "top" }),
            text("txtGameInfo", { visible = false, valign = "top", align = "right" }) },
    }
end

-- Blocks of the lobby, the browser and the load screen ------------------------------------------------------------

-- A small picture in the middle of its place in a row, which is a third wider than high: on a narrow window all
-- widths shrink by so much.
function icon(name, texture, fields)
    fields = fields or {}
    local size = fields.size or 16
    return column { w = (fields.room or size) * 4 / 3 .. "px", spacer(),
        art(name, { h = size .. "px", texture = texture, contain = true, visible = fields.visible,
            tooltip = fields.tooltip }),
        spacer() }
end

-- Five rising bars that rate a player's machine and connection; the unlit ones show faintly.
function metre(name, where)
    local function bars(make)
        local all = {}
        for i = 1, 5 do
            local height = 0.14 + 0.08 * i
            all[i] = make(i, { 0.2 * (i - 1), 0.77 - height, 0.14, height })
        end
        return group(nil, { 0, 0, 1, 1 })(all)
    end
    return group("grpProgressIcons" .. name, where) {
        bars(function(_, rect) return panel(rect, { style = "rule" }) end),
        bars(function(i, rect) return art("Progress" .. name .. i, rect, { colour = palette.green }) end),
    }
end

-- A rank: its picture, and beside it the caption, its name and level, and the type of match. Wants 50px of height.
function rank_panel(suffix, where, caption)
    return group("Rank_" .. suffix, where) {
        row { gap = "2px",
            icon("Rank_RankIcon_" .. suffix, nil, { size = 36 }),
            column { spacer(),
                text(nil, caption, { h = caption and "14px" or "0px", style = "small", textColour = palette.amber }),
                text("Rank_RankName_" .. suffix, { h = "18px", font = "UIBold" }),
                row { h = "14px",
                    text("Rank_RankLabel_" .. suffix, { w = "70px", style = "small" }),
                    text("Rank_Label_" .. suffix, { style = "small", inset = "0px" }) },
                spacer() },
        },
    }
end

-- The picture of a player's rank, and beside it the size of the teams that it was earned in.
function rank_badge(name)
    return group(nil, { w = "64px" }) { -- the picture stands in the middle of its label
        text(name, { -0.5, 0, 1.5, 1 }, { style = "small", contain = true, align = "right", inset = "0px" }) }
end

-- What has been said in a chat.
function chat_history()
    return rows("clbChatHistory", { style = "bare_list", part = "plain" }) {
        item("System Message", "18px") {
            button("btnPlayerName", { 0, 0, 0, 1 }, { style = "plain_button" }),
            text("txtMessage", { 0, 0, 1, 1 }, { wrap = true }),
        },
        item("Chat Entry", "18px") {
            button("btnPlayerName", { 0, 0, 0.2, 1 },
                { style = "plain_button", font = "UIBold", align = "left", textColour = palette.amber }),
            text("txtMessage", { 0.2, 0, 0.8, 1 }, { wrap = true, inset = "0px" }),
        },
    }
end

-- The list of kinds of game, as the program fills it.
function game_types(where)
    return customcombo("GameTypeList", where, { drop = 7 }) {
        item("Type", "23px") {
            art("itemIcon", { 0.02, 0.2, 0.08, 0.6 }, { visible = false }), text("itemText", { 0, 0, 1, 1 }, { disabled = { textColour = dim } }) },
    }
end

-- A square map with what there is to know about it at its side.
function map_facts(size)
    local function fact(caption, name)
        return row { h = "18px", text(nil, caption, { style = "small" }), text(name, { align = "right" }) }
    end
    return row { h = size .. "px", gap = "6px",
        panel { style = "list", w = size * 1.15 .. "px", art("artMapImage", { 0.01, 0.01, 0.98, 0.98 }, { contain = true }) },
        column {
            text("txtMapName", { h = "22px", font = "UIBold" }),
            text("txtGameTypeName", { h = "18px", textColour = palette.amber }),
            fact(6002, "txtMapMaxPlayers"), fact(6205, "txtMapSize"),
            group() {
                text("txtLblGameInfo", { 0, 0, 0, 0 }, { visible = false }),
                text("txtGameInfo", { 0, 0, 1, 1 },
                    { style = "small", wrap = true, valign = "bottom", textColour = palette.red, visible = false }),
            },
        },
    }
end

-- Whole screens -------------------------------------------------------------------------------------------------

-- The pictures behind loading screens and menus. The program shows one of the five.
function backgrounds()
    local function scene(name, picture)
        return art(name, { 0, 0, 1, 1 }, { texture = "textures/backgrounds/" .. picture, style = "view" })
    end
    return group(nil, { 0, 0, 1, 1 }) {
        scene("bkg_HVN", "dusk"), scene("bkg_KYV1", "night"), scene("bkg_KYV2", "noon"),
        scene("bkg_HVNKYV1", "evening"), scene("bkg_Qen", "dawn"),
    }
end

-- The name of the game as the loading screens show it.
function wordmark(y)
    return group(nil, { 0.1, y, 0.8, 0.18 }) {
        text({ 0, 0, 1, 0.86 }, { style = "title", font = "UILogo", text = "HALVORN" }),
        panel({ 0.36, 0.88, 0.28, 0.02 }, { style = "accent" }),
    }
end

function logo_name(font, align, height)
    return text({ 0, 0, 1, height or 1 }, { style = "title", font = font, align = align, inset = "0px", text = "HALVORN" })
end

-- The name of the game with that of the edition below it. The program shows one of the four.
function logos(where, font, align)
    local function logo(name, edition)
        return group(name, { 0, 0, 1, 1 })({ visible = false }) {
            logo_name(font, align, 0.78),
            text({ 0, 0.74, 1, 0.26 }, { style = "heading", align = align, inset = "2px", text = edition }),
        }
    end
    return group(nil, where) {
        logo("HVN_logo", 6400), logo("HVNZR_logo", 6401), logo("Qen_logo", 6402), logo("HVN_amber_logo", 6403) }
end

-- Above the dialogs of a running match.
function small_logos()
    return logos({ 0.3, 0.02, 0.4, 0.096 }, "UITitle", "centre")
end

-- A full screen over the film of the menus: a band above for the online widget and for the title, which the
-- forms of the tabs leave to the tab bar, and a band below for buttons. Its children are a content and a footer.
function page(title)
    return function(children) return group(nil, { 0, 0, 1, 1 }) {
        panel({ 0, 0.105, 1, 0.815 }, { style = "plain", fill = { 0x98050709, 0xB0050709 } }),
        panel({ 0, 0, 1, 0.105 }, { style = "plain", fill = { 0xF4080B0E, 0xE00E1215 } }),
        panel({ 0, 0.105, 1, 0.003 }, { style = "accent" }),
        text({ 0.022, 0.035, 0.6, 0.07 }, { style = "page_title", text = title }),
        panel({ 0, 0.92, 1, 0.08 }, { style = "plain", fill = { 0xE00E1215, 0xF4080B0E } }),
        panel({ 0, 0.92, 1, 0.0015 }, { style = "rule" }),
        group(nil, { 0, 0, 1, 1 })(children),
    } end
end

-- The room between the bands of a page.
function content(children)
    return group(nil, { 0.022, 0.128, 0.956, 0.772 })(children)
end

-- The buttons of a page, side by side: the way back first, the main one last.
function footer(buttons)
    return group(nil, { 0.022, 0.934, 0.956, 0.053 }) { row({ gap = "8px" })(buttons) }
end

-- What lies below gets darker, and the children share the dialog's frame below the title. The title is a text
-- or its number, or a widget.
function dialog(rect, title)
    local heading = type(title) == "table" and title or text({ text = title })
    return function(children) return group(nil, { 0, 0, 1, 1 }) {
        panel({ -1, 0, 3, 1 }, { style = "plain", fill = palette.shade }), -- also beside the screen
        panel(rect, { style = "dialog" }) {
            column { pad = "1px",
                panel { style = "box_title", h = "36px", heading({ 0, 0, 1, 1, style = "dialog_title" }) },
                panel { style = "accent", h = "1.5px" },
                group()(children),
            },
        },
    } end
end
