#include "frontend/online/account/OstraOnlineAccountCreate.h"

#include "frontend/core/FEOnline.h"
#include "frontend/online/account/OstraOnlineAgreement.h"
#include "frontend/online/account/OstraOnlineProfileSelect.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "net/core/Text.h"
#include "net/features/AccountInterface.h"
#include "net/features/AccountManagementInterface.h"

namespace
{
bool IsServiceLost()
{
    return !FEOnline::Account() || FEOnline::Account()->IsDisconnected();
}
}

void OstraOnlineAccountCreate::BindWidgets()
{
    BindButtons("CreateAccountButton");
    BindNameField(mName, "NameField");
    BindField(mPassword, "PasswordField0", MaxPasswordLength);
    BindField(mRepeatedPassword, "PasswordField1", MaxPasswordLength);
    BindField(mEmail, "EmailField", MaxEmailLength);
    BindField(mSecretAnswer, "SecretAnswerField");
    BindField(mRealName, "RealNameField");
    BindField(mAddress1, "AddressLabelField_1");
    BindField(mAddress2, "AddressLabelField_2");
    BindProxy(mQuestions, "SecretQuestionTextComboBox");
    BindProxy(mCheck, "CheckButton");

    for (UI::EditText* field : {&mName, &mPassword, &mRepeatedPassword})
    {
        FEHelpers::AddEditFieldHint(*field, mHints, "grpHelpBaloon_1");
    }
    FEHelpers::AddEditFieldHint(mEmail, mHints, "grpHelpBaloon_2");
    FEHelpers::AddEditFieldHint(mSecretAnswer, mHints, "grpHelpBaloon_3");
    for (UI::EditText* field : {&mRealName, &mAddress1, &mAddress2})
    {
        FEHelpers::AddEditFieldHint(*field, mHints, "grpHelpBaloon_5");
    }
}

void OstraOnlineAccountCreate::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        Focus(mName);
    }
}

void OstraOnlineAccountCreate::OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost)
{
    if (IsServiceLost())
    {
        GoBack();
        return;
    }
    if (isFirst)
    {
        FetchQuestions();
    }
    AccountForm::OnUpdate(screen, seconds, isFirst, isTopMost);
}

void OstraOnlineAccountCreate::GoBack()
{
    GetFrontEnd()->ShowForm(LoginScreen);
    Clear();
}

void OstraOnlineAccountCreate::Clear()
{
    ClearFields();
    mQuestions->DeleteAllItems();
    mCheck.SetChecked(false);
}

// Secret questions ------------------------------------------------------------------------------------------

void OstraOnlineAccountCreate::FetchQuestions()
{
    constexpr int reading = 561251;
    std::vector<Net::SecretQuestion> known;
    FEOnline::AccountManagement()->GetSecretQuestionList(known);
    if (!known.empty())
    {
        FillQuestions(known);
        return;
    }
    Wait(reading, [this](const Net::Event& event) {
        const auto* list = event.As<Net::GetSecretQuestionListEvent>();
        if (list)
        {
            FillQuestions(list->questions);
        }
        return list || IsServiceLost();
    });
}

void OstraOnlineAccountCreate::FillQuestions(std::span<const Net::SecretQuestion> questions)
{
    if (mQuestions->GetItemCount() == 0)
    {
        AddQuestions(mQuestions, questions);
        mQuestions->SelectItem(0);
    }
}

// Checking --------------------------------------------------------------------------------------------------

bool OstraOnlineAccountCreate::ValidateNameField()
{
    const std::u16string name = mName.GetText();
    if (Net::HasNonAlphanumeric(name))
    {
        return false;
    }
    if (name.size() > MaxNameLength)
    {
        dbTimeStampedTracefAux("OstraOnlineAccountCreate::ValidateNameField() - name too long");
        return false;
    }
    if (name.size() < MinNameLength)
    {
        dbTimeStampedTracefAux("OstraOnlineAccountCreate::ValidateNameField() - name too short");
        return Refuse(mName, AccountMessages::NameTooShort);
    }
    return true;
}

bool OstraOnlineAccountCreate::ValidatePasswordField()
{
    const std::u16string password = mPassword.GetText();
    if (password.size() < MinPasswordLength)
    {
        dbTimeStampedTracefAux("OstraOnlineAccountCreate::ValidatePasswordField - password too short");
        return Refuse(mPassword, AccountMessages::PasswordTooShort);
    }
    if (password != mRepeatedPassword.GetText())
    {
        return Refuse(mRepeatedPassword, AccountMessages::PasswordsDiffer);
    }
    if (password.size() > MaxPasswordLength)
    {
        dbTimeStampedTracefAux("OstraOnlineAccountCreate::ValidatePasswordField - password too long");
        return false;
    }
    return true;
}

bool OstraOnlineAccountCreate::ValidateRecoveryFields()
{
    if (!Net::IsValidEmailAddress(mEmail.GetText()))
    {
        return Refuse(mEmail, AccountMessages::BadEmailAddress);
    }
    if (mQuestions->GetSelectedIndex() == UI::ListBox::LBI_Null)
    {
        return Refuse(mSecretAnswer, AccountMessages::NoSecretQuestion);
    }
    return !mSecretAnswer.GetText().empty() || Refuse(mSecretAnswer, AccountMessages::NoSecretAnswer);
}

// Creating --------------------------------------------------------------------------------------------------

void OstraOnlineAccountCreate::Submit()
{
    if (!ValidateNameField() || !ValidatePasswordField() || !ValidateRecoveryFields())
    {
        return;
    }
    using Choice = OstraOnlineAgreement::AgreementButton;
    GetFrontEnd()->FindForm<OstraOnlineAgreement>(OstraOnlineAgreement::Name)->Show([this](Choice choice) {
        GetFrontEnd()->ShowForm(Name);
        if (choice == Choice::Ok)
        {
            CreateAccountFromUserData();
        }
    });
}

void OstraOnlineAccountCreate::CreateAccountFromUserData()
{
    constexpr int creating = 561252;
    dbTimeStampedTracefAux("OstraOnlineAccountCreate::CreateAccountFromUserData");
    Net::AccountCreateInfo info;
    info.name = mName.GetText();
    info.password = mPassword.GetText();
    info.email = TrimSpaces(mEmail.GetText()); // as it was checked
    info.secretQuestion = uint32_t(mQuestions->GetItemData(mQuestions->GetSelectedIndex()));
    info.secretAnswer = mSecretAnswer.GetText();
    info.fullName = mRealName.GetText();
    info.address1 = mAddress1.GetText();
    info.address2 = mAddress2.GetText();
    info.isChecked = mCheck.GetChecked();

    // The list of questions is on its way too, since the form has just come back: it must not end this wait.
    Wait(creating, [this](const Net::Event& event) { return OnCreateOutcome(event); });
    FEOnline::AccountManagement()->CreateAccount(info);
}

bool OstraOnlineAccountCreate::OnCreateOutcome(const Net::Event& event)
{
    constexpr uint32_t nameTaken = 2, nameNotAllowed = 4, emailNotAllowed = 6;
    constexpr int signingIn = 561254;
    constexpr AccountMessage notCreated{555448, 555449};
    const auto* outcome = event.As<Net::CreateAccountEvent>();
    if (!outcome)
    {
        const bool isOver = IsServiceLost();
        if (isOver)
        {
            Tell(notCreated);
        }
        return isOver;
    }
    switch (outcome->info.result)
    {
    case Net::AccountCreateInfo::Created:
        Clear();
        Wait(signingIn, [this](const Net::Event& next) { return OnLoginOutcome(next); });
        FEOnline::Account()->Login(Net::LocalController, outcome->info.name, outcome->info.password);
        break;
    case nameTaken:
        Refuse(mName, {555406, 555407});
        break;
    case nameNotAllowed:
        Refuse(mName, {555410, 555411});
        break;
    case emailNotAllowed:
        Refuse(mEmail, {555444, 555445});
        break;
    default:
        Tell(notCreated);
        break;
    }
    return true;
}

bool OstraOnlineAccountCreate::OnLoginOutcome(const Net::Event& event)
{
    constexpr AccountMessage welcome{555404, 555405};
    if (!event.As<Net::LoginEvent>())
    {
        return false;
    }
    GetFrontEnd()->ShowForm(OstraOnlineProfileSelect::Name);
    Tell(welcome);
    return true;
}
