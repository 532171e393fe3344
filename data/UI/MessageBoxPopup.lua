-- The one message box of menus and matches. The program shows the buttons that it needs, side by side.
local function answer(name, caption, x)
    return button(name, { x or 0.35, 0.77, 0.3, 0.15 }, { text = caption, visible = false })
end

screen { modal = true,
    panel({ 0, 0, 1, 1 }, { style = "plain", fill = 0x90060809 }),
    panel({ 0.28, 0.34, 0.44, 0.3 }, { style = "dialog" }) {
        panel({ 0.002, 0.005, 0.996, 0.18 }, { style = "box_title" }) {
            text("txtTitle", { 0, 0, 1, 1 }, { style = "dialog_title" }),
        },
        text("txtMsg", { 0.06, 0.22, 0.88, 0.45 }, { wrap = true, align = "centre", valign = "centre" }),
        answer("btnYes", 43302), answer("btnNo", 43303), answer("btnAccept", 43306), answer("btnCancel", 43301),
        answer("btnCustom1"), answer("btnCustom2"),
        answer("button_accept", 43306, 0.18), answer("button_cancel", 43301, 0.52), answer("button_ok", 43306),
        check("checkbutton_showonce", 6050, { 0.06, 0.66, 0.88, 0.08 }, { visible = false }),
    },
}
