-- A forgotten password, second step.
include("blocks/account")

screen {
    question_page(6459, 7424, 0.39, "SubmitButton", 7409) {
        remark(7447, "30px"),
        text("QuestionLabel", { font = "UIBold", wrap = true, valign = "centre", h = "34px" }),
        entry(7425, edit("SecretQuestionAnswerField", { max = 64 })),
    },
}
