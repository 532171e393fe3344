#include "frontend/online/account/OstraOnlineAccountDetails.h"

#include "frontend/core/FEOnline.h"
#include "frontend/online/account/OstraOnlineProfileSelect.h"
#include "kits/calc/Text.h"
#include "net/core/Text.h"
#include "net/features/AccountManagementInterface.h"

namespace
{
constexpr AccountMessage detailsFailed{562130, 562131};
}

void OstraOnlinePasswordConfirmationForm::BindWidgets()
{
    BindButtons("ConfirmButton");
    BindField(mPassword, "PasswordField");
}

void OstraOnlinePasswordConfirmationForm::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        Focus(mPassword);
    }
    else
    {
        ClearFields();
    }
}

void OstraOnlinePasswordConfirmationForm::Submit()
{
    constexpr AccountMessage wrongPassword{559050, 559051};
    if (FEOnline::AccountManagement()->CheckPassword(mPassword.GetText()))
    {
        GetFrontEnd()->ShowForm(OstraOnlineAccountDetails::Name);
    }
    else
    {
        Refuse(mPassword, wrongPassword);
    }
}

void OstraOnlinePasswordConfirmationForm::GoBack()
{
    GetFrontEnd()->ShowForm(OstraOnlineProfileSelect::Name);
}

// The details -----------------------------------------------------------------------------------------------

void OstraOnlineAccountDetails::BindWidgets()
{
    BindButtons("UpdateButton");
    BindField(mEmail, "EmailField");
    BindField(mSecretAnswer, "SecretAnswerField");
    BindProxy(mQuestions, "SecretQuestionTextComboBox");
}

void OstraOnlineAccountDetails::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        Focus(mEmail);
    }
    else
    {
        ClearFields(); // the next visitor may have another account
    }
}

void OstraOnlineAccountDetails::OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost)
{
    constexpr int reading = 561260;
    if (isFirst)
    {
        Wait(reading, [this](const Net::Event& event) { return OnReadProgress(event); });
        std::vector<Net::SecretQuestion> known;
        FEOnline::AccountManagement()->GetSecretQuestionList(known);
        FillQuestions(known);
    }
    AccountForm::OnUpdate(screen, seconds, isFirst, isTopMost);
}

void OstraOnlineAccountDetails::GoBack()
{
    GetFrontEnd()->ShowForm(OstraOnlineProfileSelect::Name);
}

bool OstraOnlineAccountDetails::OnReadProgress(const Net::Event& event)
{
    if (const auto* list = event.As<Net::GetSecretQuestionListEvent>())
    {
        FillQuestions(list->questions);
        FillFields({});
        FEOnline::AccountManagement()->GetAccountDetails(Net::LocalController);
    }
    const auto* read = event.As<Net::GetAccountDetailsEvent>();
    if (!read)
    {
        return false;
    }
    FillFields(read->details);
    if (!read->success)
    {
        GoBack();
        Tell(detailsFailed);
    }
    return true;
}

void OstraOnlineAccountDetails::FillQuestions(std::span<const Net::SecretQuestion> questions)
{
    mQuestions->DeleteAllItems();
    AddQuestions(mQuestions, questions);
}

void OstraOnlineAccountDetails::FillFields(const Net::AccountDetails& details)
{
    mEmail.SetText(details.email);
    mEmail.MoveCaretToEnd();
    mSecretAnswer.SetText(details.secretAnswer);
    mQuestions->SelectItem(mQuestions->FindItemData(details.secretQuestion));
}

void OstraOnlineAccountDetails::Submit()
{
    constexpr int saving = 561261;
    Net::AccountDetails details;
    details.email = TrimSpaces(mEmail.GetText());
    details.secretAnswer = mSecretAnswer.GetText();
    const int question = mQuestions->GetSelectedIndex();
    if (!Net::IsValidEmailAddress(details.email))
    {
        Refuse(mEmail, AccountMessages::BadEmailAddress);
    }
    else if (TrimSpaces(details.secretAnswer).empty())
    {
        Refuse(mSecretAnswer, AccountMessages::NoSecretAnswer);
    }
    else if (question == UI::ListBox::LBI_Null)
    {
        Refuse(mSecretAnswer, AccountMessages::NoSecretQuestion);
    }
    else
    {
        details.secretQuestion = uint32_t(mQuestions->GetItemData(question));
        Wait(saving, [this](const Net::Event& event) { return OnSaveOutcome(event); });
        FEOnline::AccountManagement()->SetAccountDetails(Net::LocalController, details);
    }
}

bool OstraOnlineAccountDetails::OnSaveOutcome(const Net::Event& event)
{
    constexpr AccountMessage saved{559040, 559041};
    if (!event.As<Net::SetAccountDetailsEvent>())
    {
        return false;
    }
    GoBack();
    Tell(event.success ? saved : detailsFailed);
    return true;
}
