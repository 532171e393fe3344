#include "frontend/online/account/OstraOnlineResetPassword.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/account/OstraOnlineChangePassword.h"
#include "kits/calc/Text.h"
#include "net/features/AccountManagementInterface.h"

void OstraOnlineResetPassword::BindWidgets()
{
    BindButtons("SubmitButton");
    BindNameField(mAccount, "NameField");
}

void OstraOnlineResetPassword::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        Focus(mAccount);
    }
}

void OstraOnlineResetPassword::GoBack()
{
    ClearFields();
    GetFrontEnd()->ShowForm(LoginScreen);
}

void OstraOnlineResetPassword::Submit()
{
    constexpr int reading = 561260;
    const std::string account = ToUtf8(mAccount.GetText());
    if (account.size() < MinNameLength)
    {
        Refuse(mAccount, AccountMessages::NameTooShort);
        return;
    }
    Wait(reading, [this, account](const Net::Event& event) { return OnOutcome(event, account); });
    FEOnline::AccountManagement()->GetSecretQuestion(account);
}

bool OstraOnlineResetPassword::OnOutcome(const Net::Event& event, const std::string& account)
{
    using AnswerForm = OstraOnlineResetPasswordSecretAnswerForm;
    const auto* outcome = event.As<Net::GetSecretQuestionEvent>();
    if (!outcome)
    {
        return false;
    }
    if (outcome->success)
    {
        GetFrontEnd()->FindForm<AnswerForm>(AnswerForm::Name)->SetQuestion(outcome->question.text, account);
        GetFrontEnd()->ShowForm(AnswerForm::Name);
    }
    else
    {
        Refuse(mAccount,
               FEOnline::IsConnected() ? AccountMessages::ResetRefused : AccountMessages::NoConnection);
    }
    return true;
}

// The answer ------------------------------------------------------------------------------------------------

void OstraOnlineResetPasswordSecretAnswerForm::SetQuestion(const std::u16string& question,
                                                           std::string account)
{
    mQuestion.SetText(question);
    mAccount = std::move(account);
}

void OstraOnlineResetPasswordSecretAnswerForm::BindWidgets()
{
    BindButtons("SubmitButton");
    BindProxy(mQuestion, "QuestionLabel");
    BindField(mAnswer, "SecretQuestionAnswerField");
}

void OstraOnlineResetPasswordSecretAnswerForm::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        Focus(mAnswer);
        return;
    }
    SetQuestion({}, {});
    ClearFields();
}

void OstraOnlineResetPasswordSecretAnswerForm::Submit()
{
    GetFrontEnd()
        ->FindForm<OstraOnlineChangePassword>(OstraOnlineChangePassword::Name)
        ->SetResetData(mAccount, mAnswer.GetText());
    GetFrontEnd()->ShowForm(OstraOnlineChangePassword::Name);
}

void OstraOnlineResetPasswordSecretAnswerForm::GoBack()
{
    GetFrontEnd()->ShowForm(OstraOnlineResetPassword::Name);
}
