-- What a screen is for, told to somebody who sees it for the first time.
screen {
    panel({ 0.3, 0.3, 0.4, 0.4 }) {
        text("lblTitle", { 0.05, 0.04, 0.8, 0.12 }, { style = "page_title" }),
        button("cmdClose", { 0.9, 0.04, 0.07, 0.09 }, { text = "×" }),
        list("txtMessage_new", { 0.05, 0.19, 0.9, 0.51 }, { fill = 0, edge = 0, wrap = true }),
        check("chkShowMessages", { 0.05, 0.74, 0.9, 0.08 }, { text = 6050 }),
        button("cmdDismiss", { 0.35, 0.85, 0.3, 0.11 }, { text = 43306 }),
    },
}
