-- A forgotten password, first step.
include("blocks/account")

screen {
    question_page(6459, 7404, 0.3, "SubmitButton", 7409) { remark(7446, "30px"), entry(6452, edit("NameField")) },
}
