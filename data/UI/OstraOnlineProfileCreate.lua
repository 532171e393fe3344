-- The name of a further profile.
include("blocks/account")

screen {
    question_page(7403, 7401, 0.3, "CreateButton", 7412) { remark(7411, "30px"), entry(7410, edit("ProfileNameField")) },
}
