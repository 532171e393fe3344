-- The one message box of menus and matches. The program shows the buttons that it needs, side by side.
local function answer(name, caption, style, x)
    return button(name, { x or 0.36, 0.73, 0.28, 0.2 }, { text = caption, style = style, visible = false })
end

screen { modal = true, fit = "centre",
    dialog({ 0.27, 0.33, 0.46, 0.33 }, text("txtTitle")) {
        text("txtMsg", { 0.05, 0.04, 0.9, 0.58 }, { wrap = true, align = "centre", valign = "centre" }),
        answer("btnYes", 43302, "main_button"), answer("btnNo", 43303), answer("btnAccept", 43306, "main_button"),
        answer("btnCancel", 43301), answer("btnCustom1"), answer("btnCustom2"),
        answer("button_accept", 43306, "main_button", 0.2), answer("button_cancel", 43301, nil, 0.52),
        answer("button_ok", 43306, "main_button"),
        check("checkbutton_showonce", 6050, { 0.06, 0.59, 0.88, 0.12 }, { visible = false }),
    },
}
