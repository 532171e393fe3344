-- What helps when the password is forgotten.
include("blocks/account")

screen {
    question_page(7408, 7422, 0.41, "UpdateButton", 7442) {
        entry(7423, edit("EmailField", { max = 64 })),
        entry(7424, combo("SecretQuestionTextComboBox", { drop = 6 })),
        entry(7425, edit("SecretAnswerField", { max = 64 })),
        remark(7441),
    },
}
