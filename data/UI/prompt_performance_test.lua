-- What the performance test has measured.
local function result(caption, name)
    return row { h = "24px", text(nil, caption, { w = 0.6 }), text(name, { font = "UIBold", align = "right" }) }
end

screen { modal = true, fit = "centre",
    dialog({ 0.29, 0.28, 0.42, 0.44 }, 6411) {
        column { pad = "16px", gap = "4px",
            result(6412, "averageResults"), result(6413, "minimumResults"), result(6414, "maximumResults"),
            panel { style = "rule", h = "1px" },
            text("rating", { wrap = true, align = "centre", valign = "centre", textColour = palette.amber }),
            button("btn_continue", 6051, { style = "main_button", h = "32px", w = "160px" }),
        },
    },
}
