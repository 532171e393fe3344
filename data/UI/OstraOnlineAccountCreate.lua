-- A new account. Beside the field that has the keyboard stands what it is for.
include("blocks/account")

local function section(y, height, title, lines)
    return box({ 0.08, y, 0.54, height }, title) { column({ pad = "9px", gap = "5px" })(lines) }
end

local function balloon(number, y, height, words)
    return panel("grpHelpBaloon_" .. number, { 0.635, y, 0.285, height }, { style = "tooltip", visible = false }) {
        column { pad = "7px", text(nil, words, { font = "UISmall", wrap = true, valign = "centre" }) },
    }
end

local function typed(name)
    return edit(name, { max = 64 })
end

screen {
    page(6458) {
        content {
            section(0, 0.295, 7420, {
                entry(6452, edit("NameField")), entry(6453, secret("PasswordField0")),
                entry(7421, secret("PasswordField1")) }),
            section(0.62, 0.365, 7426, {
                entry(7427, typed("RealNameField")), entry(7428, typed("AddressLabelField_1")),
                entry(nil, typed("AddressLabelField_2")), check("CheckButton", 7429, { h = "26px", visible = false }) }),
            section(0.31, 0.295, 7422, {
                entry(7423, edit("EmailField")), entry(7424, combo("SecretQuestionTextComboBox", { drop = 6 })),
                entry(7425, typed("SecretAnswerField")) }),
            balloon(1, 0.075, 0.2, 7430), balloon(2, 0.36, 0.11, 7431), balloon(3, 0.465, 0.16, 7432),
            balloon(5, 0.69, 0.07, 7433),
        },
        back_and("CreateAccountButton", 7409),
    },
}
