-- The address of a host.
local function number(name, digits)
    return edit(name, { max = digits, ime = false, align = "centre" })
end

local function mark(character)
    return text({ text = character, w = "12px", align = "centre", inset = 0 })
end

screen { fit = "centre",
    dialog({ 0.29, 0.36, 0.42, 0.25 }, 6555) {
        column { pad = "16px", gap = "14px",
            row { number("txtIP0", 3), mark("."), number("txtIP1", 3), mark("."), number("txtIP2", 3), mark("."),
                number("txtIP3", 3), mark(":"), number("txtPort", 5)({ w = 1.4 }) },
            row { h = "32px", gap = "12px", button("btnBack", 6000), button("btnJoin", 6556, { style = "main_button" }) },
        },
    },
}
