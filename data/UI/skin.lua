-- Looks and shared blocks of all screens. Every screen file has them without asking.
--
-- Colours are 0xAARRGGBB. fill = { above, below }; over, pressed, checked and disabled change what they name.
-- Lengths are shares of the screen's height, or texts such as "24px" of which 600 make the height.

local steel, ink, paper = 0xFF3A4650, 0xFF12171C, 0xFFE9E3D2
local faded, amber, ember = 0xFF8C8F88, 0xFFF0A83C, 0xFFC8702A

style("panel", { fill = { 0xE0222B33, 0xE0151B21 }, edge = 0xFF46535E, cut = "10px" })
style("plain", {})
style("frame", { cover = true, fill = { ink, ink }, edge = 0xFF65747F })
style("bar_back", { fill = { 0x00000000, 0xF00A0D10 } })
style("art", {})
style("view", { cover = true })
style("movie", { fill = { ink, ink } })

style("text", { font = "UI", textColour = paper, shadow = true })
style("linktext", { from = "text" })
style("small", { from = "text", font = "UISmall", textColour = faded })
style("heading", { from = "text", font = "UIBold", textColour = amber })
style("title", { from = "text", font = "UITitle", align = "centre" })
style("page_title", { from = "text", font = "UIHeading", textColour = amber, inset = "0px" })
style("dialog", { from = "panel", fill = { 0xFA222B33, 0xFA151B21 } })
style("dialog_title", { from = "page_title", align = "centre" })
style("box_title", { fill = { 0xFF36424C, 0xFF222B33 }, cut = "9px" })
style("box_heading", { from = "text", font = "UIBold", textColour = 0xFFF3D9A4, inset = "10px" })

style("button", {
    font = "UIBold", textColour = paper, align = "centre", shadow = true, cut = "7px",
    fill = { 0xF0414E59, 0xF0262F37 }, edge = 0xFF65747F,
    over = { fill = { 0xF0C07A2C, 0xF07A4517 }, edge = amber, textColour = 0xFFFFFFFF },
    pressed = { fill = { 0xF05E3612, 0xF08A5220 }, edge = amber },
    disabled = { fill = { 0x80262C31, 0x801B2024 }, edge = 0x8046505A, textColour = 0xFF6D7276 },
})
style("main_button", {
    from = "button", textColour = 0xFFFFFFFF, fill = { 0xF0D58A2E, 0xF08E4E17 }, edge = 0xFFFFC863,
    over = { fill = { 0xF0F0A83C, 0xF0B5651D }, edge = 0xFFFFE0A0, textColour = 0xFFFFFFFF },
})
style("menu_button", {
    from = "button", font = "UIHeading", align = "left", inset = "14px", cut = 0, fill = { 0x70202A32, 0x30151B21 },
    edge = 0, over = { fill = { 0xD0C07A2C, 0x307A4517 }, edge = 0, textColour = 0xFFFFFFFF },
    pressed = { fill = { 0xD08A5220, 0x305E3612 }, edge = 0 },
})
-- Takes clicks and looks like what lies on it.
style("plain_button", { textColour = paper, over = { fill = { 0x20F0A83C, 0x20F0A83C } } })
style("radio", {
    from = "button", font = "UI",
    checked = { fill = { 0xF06B4A20, 0xF0432D12 }, edge = amber, textColour = amber },
})
style("check", {
    font = "UI", textColour = paper, shadow = true,
    fill = { 0xF0101418, 0xF01C2329 }, edge = 0xFF65747F,
    over = { edge = amber }, disabled = { edge = 0x8046505A, textColour = 0xFF6D7276 },
})
style("mark", { fill = { amber, ember }, disabled = { fill = { faded, faded } } })

style("edit", {
    font = "UI", textColour = paper, fill = { 0xF00C1013, 0xF0161C21 }, edge = 0xFF55636E,
    over = { edge = 0xFF8797A3 }, checked = { edge = amber },
    disabled = { edge = 0x8046505A, textColour = 0xFF6D7276 },
})
style("list", { font = "UI", textColour = paper, fill = { 0xE00E1216, 0xE0151A1F }, edge = 0xFF46535E })
style("rows", { from = "list" })
style("drop", { from = "list", fill = { 0xFC161C21, 0xFC0E1216 }, edge = amber })
style("item", {
    over = { fill = { 0x50F0A83C, 0x28F0A83C } },
    checked = { fill = { 0xC0835420, 0xC05A3713 }, textColour = 0xFFFFFFFF },
    disabled = { textColour = 0xFF6D7276 },
})
style("combo", {
    font = "UI", textColour = paper, fill = { 0xF0303A43, 0xF01C2329 }, edge = 0xFF65747F,
    over = { edge = amber }, checked = { edge = amber },
    disabled = { edge = 0x8046505A, textColour = 0xFF6D7276 },
})
style("customcombo", { from = "combo" })

style("progress", { fill = { 0xE00A0D10, 0xE0181E23 }, edge = 0xFF65747F, cut = "5px" })
style("bar", { fill = { 0xFFFFC863, ember }, cut = "4px" })
style("tooltip", { font = "UISmall", textColour = paper, fill = { 0xF4262019, 0xF4171410 }, edge = ember })

-- The pictures behind loading screens and menus. The program shows one of the five.
function backgrounds()
    local function scene(name, picture)
        return art(name, { 0, 0, 1, 1 }, { texture = "textures/backgrounds/" .. picture, style = "view" })
    end
    return panel({ 0, 0, 1, 1 }, { style = "plain" }) {
        scene("bkg_HVN", "dusk"), scene("bkg_KYV1", "night"), scene("bkg_KYV2", "noon"),
        scene("bkg_HVNKYV1", "evening"), scene("bkg_Qen", "dawn"),
    }
end

-- The name of the game as the loading screens show it.
function wordmark(y)
    return panel({ 0.1, y, 0.8, 0.16 }, { style = "plain" }) {
        text({ 0, 0, 1, 0.8 }, { style = "title", text = "H A L V O R N" }),
        panel({ 0.32, 0.86, 0.36, 0.02 }, { style = "plain", fill = { amber, ember } }),
    }
end

-- A full screen with a picture, a title above and room for buttons below: the children lie between the two.
function page(title)
    return function(children) return panel({ 0, 0, 1, 1 }, { style = "plain" }) {
        art({ 0, 0, 1, 1 }, { texture = "textures/backgrounds/dusk", style = "view" }),
        panel({ 0, 0, 1, 1 }, { style = "plain", fill = { 0x50060809, 0xB0060809 } }),
        panel({ 0, 0, 1, 0.088 }, { style = "plain", fill = { 0xF0080B0E, 0xB0080B0E } }),
        panel({ 0, 0.088, 1, 0.003 }, { style = "plain", fill = { amber, ember } }),
        text({ 0.025, 0, 0.5, 0.088 }, { style = "page_title", text = title }),
        panel({ 0, 0.921, 1, 0.079 }, { style = "plain", fill = { 0xB0080B0E, 0xF0080B0E } }),
        panel({ 0, 0, 1, 1 }, { style = "plain" })(children),
    } end
end

-- A framed part of a page with a heading.
function box(rect, title)
    return function(children) return panel(rect) {
        panel({ 0, 0, 1, 1 }, { style = "plain" }) {
            column { pad = "1px",
                panel { style = "box_title", h = "24px", text({ 0, 0, 1, 1 }, { style = "box_heading", text = title }) },
                panel({ style = "plain" })(children),
            } } } end
end

-- A dialog over a running match: what lies below gets darker, and the children share its frame below the title.
function dialog(rect, title)
    return function(children) return panel({ 0, 0, 1, 1 }, { style = "plain" }) {
        panel({ -1, 0, 3, 1 }, { style = "plain", fill = { 0x70060809, 0xA0060809 } }), -- also beside the screen
        panel(rect, { style = "dialog" }) {
            column { pad = "1px",
                panel { style = "box_title", h = "34px",
                    text({ 0, 0, 1, 1 }, { style = "dialog_title", text = title }) },
                panel({ style = "plain" })(children),
            },
        },
    } end
end
