-- A new password. At the end of a reset the old one is not asked for.
include("blocks/account")

screen {
    question_page(7407, 7404, 0.39, "ChangePasswordButton", 7442) {
        entry(7443, secret("OldPasswordField"), "lblOldPassword"),
        entry(7444, secret("NewPasswordField0")), entry(7421, secret("NewPasswordField1")),
        remark(7445, "22px"),
    },
}
