-- The connection to the online service is gone.
screen { modal = true, fit = "centre",
    dialog({ 0.31, 0.36, 0.38, 0.26 }, 555402) {
        column { pad = "16px", gap = "12px",
            text(nil, 562051, { wrap = true, align = "centre", valign = "centre" }),
            button("CancelButton", 43301, { h = "32px", w = "160px" }),
        },
    },
}
