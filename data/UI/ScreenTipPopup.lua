-- What a screen is for, told to somebody who sees it for the first time.
screen { modal = true, fit = "centre",
    dialog({ 0.28, 0.3, 0.44, 0.4 }, text("lblTitle")) {
        column { pad = "16px", gap = "8px",
            passage("txtMessage_new", { lines = "125px" }),
            row { h = "32px", gap = "6px",
                check("chkShowMessages", { w = "26px" }), text("TextLabel", 6050, { style = "small", inset = 0 }),
                button("cmdDismiss", 43306, { style = "main_button", w = "120px" }) },
        },
    },
    button("cmdClose", { 0.685, 0.308, 0.03, 0.045 }, { style = "plain_button", align = "centre", text = "×" }),
}
