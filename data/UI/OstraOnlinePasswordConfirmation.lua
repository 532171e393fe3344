-- Before the details of the account.
include("blocks/account")

screen {
    question_page(7408, 7404, 0.28, "ConfirmButton", 7409) { remark(7440, "22px"), entry(6453, secret("PasswordField")) },
}
