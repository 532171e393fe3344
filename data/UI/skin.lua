-- Looks and shared blocks of all screens. Every screen file has them without asking.
--
-- Colours are 0xAARRGGBB. fill = { above, below }; over, pressed, checked and disabled change what they name.
-- Lengths are shares of the screen's height, or texts such as "24px" of which 600 make the height.

local steel, ink, paper = 0xFF3A4650, 0xFF12171C, 0xFFE9E3D2
local faded, amber, ember = 0xFF8C8F88, 0xFFF0A83C, 0xFFC8702A

style("panel", { fill = { 0xE0222B33, 0xE0151B21 }, edge = 0xFF46535E, cut = "10px" })
style("plain", {})
style("bar_back", { fill = { 0x00000000, 0xF00A0D10 } })
style("art", {})
style("movie", { fill = { ink, ink } })

style("text", { font = "UI", textColour = paper, shadow = true })
style("linktext", { from = "text" })
style("small", { from = "text", font = "UISmall", textColour = faded })
style("heading", { from = "text", font = "UIBold", textColour = amber })
style("title", { from = "text", font = "UITitle", align = "centre" })

style("button", {
    font = "UIBold", textColour = paper, align = "centre", shadow = true, cut = "7px",
    fill = { 0xF0414E59, 0xF0262F37 }, edge = 0xFF65747F,
    over = { fill = { 0xF0C07A2C, 0xF07A4517 }, edge = amber, textColour = 0xFFFFFFFF },
    pressed = { fill = { 0xF05E3612, 0xF08A5220 }, edge = amber },
    disabled = { fill = { 0x80262C31, 0x801B2024 }, edge = 0x8046505A, textColour = 0xFF6D7276 },
})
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

-- A convex piece of scenery; points in shares of the rectangle.
function piece(rect, fill, points)
    return panel(rect, { style = "plain", fill = fill, shape = points })
end

local circle = { 0.5, 0, 0.69, 0.04, 0.85, 0.15, 0.96, 0.31, 1, 0.5, 0.96, 0.69, 0.85, 0.85, 0.69, 0.96,
                 0.5, 1, 0.31, 0.96, 0.15, 0.85, 0.04, 0.69, 0, 0.5, 0.04, 0.31, 0.15, 0.15, 0.31, 0.04 }

local function disc(x, y, radius, colour)
    return piece({ x - radius * 0.5625, y - radius, radius * 1.125, radius * 2 }, { colour, colour }, circle)
end

-- A skyline from left to right; heights are shares of the strip between top and bottom.
local function ridge(top, bottom, fill, heights)
    local strip, n = panel({ 0, 0, 1, 1 }, { style = "plain" }), #heights - 1
    for i = 1, n do
        strip { piece({ (i - 1) / n, top, 1 / n, bottom - top }, fill,
            { 0, 1 - heights[i], 1, 1 - heights[i + 1], 1, 1, 0, 1 }) }
    end
    return strip
end

-- A tank seen from the side, its gun to the right.
local function tank(x, y, size, colour)
    local fill = { colour, ink }
    local function part(px, py, w, h, points)
        return piece({ x + px * size * 0.5625, y + py * size, w * size * 0.5625, h * size }, fill, points)
    end
    local box = { 0, 0, 1, 0, 1, 1, 0, 1 }
    return panel({ 0, 0, 1, 1 }, { style = "plain" }) {
        part(1.18, 0.205, 0.95, 0.035, box), part(2.08, 0.19, 0.1, 0.065, box),
        part(0.55, 0.12, 0.75, 0.24, { 0.2, 0, 0.8, 0, 1, 0.45, 0.95, 1, 0.05, 1, 0, 0.5 }),
        part(0.72, 0.05, 0.2, 0.08, { 0.15, 0, 0.85, 0, 1, 1, 0, 1 }), part(0.62, -0.3, 0.008, 0.45, box),
        part(0.05, 0.35, 1.75, 0.2, { 0.06, 0, 0.8, 0, 1, 0.5, 0.96, 1, 0.03, 1, 0, 0.4 }),
        part(0, 0.5, 1.8, 0.24, { 0.05, 0, 0.95, 0, 1, 0.35, 0.9, 1, 0.1, 1, 0, 0.35 }),
    }
end

local far = { 0.32, 0.45, 0.38, 0.6, 0.82, 0.7, 0.5, 0.58, 0.42, 0.3, 0.46, 0.66, 0.9, 0.74, 0.52, 0.4, 0.5 }
local near = { 0.7, 0.62, 0.57, 0.56, 0.56, 0.56, 0.54, 0.5, 0.48, 0.48, 0.48, 0.5, 0.46, 0.5, 0.58, 0.66, 0.8 }

-- A landscape at an hour of the day: sky above and below, light of the sun and where it stands, far and near hills.
function landscape(sky, light, sunX, sunY, hills, ground)
    local function glow(radius, alpha)
        return disc(sunX, sunY, radius, alpha * 0x1000000 + light % 0x1000000)
    end
    local halo = panel({ 0, 0, 1, 1 }, { style = "plain" })
    for i = 1, 12 do halo { glow(0.07 + 0.0035 * i * i, 20 - i) } end
    return panel({ 0, 0, 1, 1 }, { style = "plain", fill = sky }) {
        halo, glow(0.055, 230),
        ridge(0.44, 0.86, { hills, sky[2] }, far),
        tank(0.16, 0.66, 0.17, ground), tank(0.46, 0.736, 0.11, ground),
        ridge(0.6, 1, { ground, ink }, near),
        piece({ 0, 0.72, 1, 0.28 }, { 0x00000000, 0xE0060809 }, { 0, 0, 1, 0, 1, 1, 0, 1 }),
    }
end

-- The pictures behind loading screens and menus. The program shows one of the five.
function backgrounds()
    local function scene(name, ...) return art(name, { 0, 0, 1, 1 }) { landscape(...) } end
    return panel({ 0, 0, 1, 1 }, { style = "plain" }) {
        scene("bkg_HVN", { 0xFF27374B, 0xFFE08A45 }, 0xFFFFD9A0, 0.68, 0.5, 0xFF5A4A4C, 0xFF2A2624),
        scene("bkg_KYV1", { 0xFF0B1220, 0xFF33506B }, 0xFFCFE2F5, 0.17, 0.25, 0xFF22344A, 0xFF0F1824),
        scene("bkg_KYV2", { 0xFF6C7C86, 0xFFC9D2D3 }, 0xFFFFFFFF, 0.8, 0.3, 0xFF93A0A6, 0xFF4A555A),
        scene("bkg_HVNKYV1", { 0xFF2A1620, 0xFFB5402C }, 0xFFFFA060, 0.4, 0.56, 0xFF5B2A2C, 0xFF22141A),
        scene("bkg_Qen", { 0xFF3C5A66, 0xFFE5C98C }, 0xFFFFF2C8, 0.78, 0.32, 0xFF9A8458, 0xFF4B3E28),
    }
end

-- The name of the game as the loading screens show it.
function wordmark(y)
    return panel({ 0.1, y, 0.8, 0.16 }, { style = "plain" }) {
        text({ 0, 0, 1, 0.8 }, { style = "title", text = "H A L V O R N" }),
        piece({ 0.3, 0.86, 0.4, 0.025 }, { amber, ember }, { 0.02, 0, 0.98, 0, 1, 0.5, 0.98, 1, 0.02, 1, 0, 0.5 }),
    }
end
