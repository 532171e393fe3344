#include "frontend/online/account/OstraOnlineChangePassword.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/online/account/OstraOnlineProfileSelect.h"
#include "net/features/AccountInterface.h"
#include "net/features/AccountManagementInterface.h"

namespace
{
constexpr AccountMessage passwordChanged{559028, 559029};

AccountMessage GetResetMessage(uint32_t result)
{
    constexpr AccountMessage wrongAnswer{559038, 559039};
    switch (result)
    {
    case Net::ResetPasswordEvent::Reset:
        return passwordChanged;
    case 2: // no such account
    case 5: // refused
        return AccountMessages::ResetRefused;
    case 3:
    case 4:
        return wrongAnswer;
    default: // the connection is lost, or the call has failed
        return AccountMessages::NoConnection;
    }
}

/// Where the login remembers the password of this very account.
void UpdateRememberedDigest(const std::string& digest)
{
    Net::AccountUsers account;
    FEOnline::Account()->GetAccount(Net::LocalController, account);
    if (const ProfileTable table(AccountForm::SettingsTable); table && !table.GetString("password").empty())
    {
        std::u16string rememberedName;
        LCGetWString(*table, "player_name", rememberedName);
        if (Localizer::CompareEqual(rememberedName, account.name))
        {
            table->SetString("password", digest);
        }
    }
    SaveCurrentProfile();
}
}

void OstraOnlineChangePassword::BindWidgets()
{
    BindButtons("ChangePasswordButton");
    BindProxy(mOldPasswordLabel, "lblOldPassword");
    BindField(mOldPassword, "OldPasswordField", MaxPasswordLength);
    BindField(mNewPassword, "NewPasswordField0", MaxPasswordLength);
    BindField(mRepeatedPassword, "NewPasswordField1", MaxPasswordLength);
    SetMode(Mode::Reset);
}

void OstraOnlineChangePassword::SetMode(Mode mode)
{
    mMode = mode;
    mOldPassword.SetEnabled(mode == Mode::Change);
    mOldPassword.SetVisible(mode == Mode::Change);
    mOldPasswordLabel.SetVisible(mode == Mode::Change);
}

void OstraOnlineChangePassword::SetResetData(std::string account, std::u16string secretAnswer)
{
    mResetAccount = std::move(account);
    mSecretAnswer = std::move(secretAnswer);
}

void OstraOnlineChangePassword::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        Focus(mMode == Mode::Change ? mOldPassword : mNewPassword);
    }
    else
    {
        Clear();
    }
}

void OstraOnlineChangePassword::Clear()
{
    SetResetData({}, {});
    ClearFields();
    mSubmit.Enable();
}

void OstraOnlineChangePassword::GoBack()
{
    GetFrontEnd()->ShowForm(mMode == Mode::Change ? OstraOnlineProfileSelect::Name : LoginScreen);
}

bool OstraOnlineChangePassword::Validate()
{
    constexpr AccountMessage wrongOldPassword{559047, 559048};
    if (mNewPassword.GetText().size() < MinPasswordLength)
    {
        return Refuse(mNewPassword, AccountMessages::PasswordTooShort);
    }
    if (mNewPassword.GetText() != mRepeatedPassword.GetText())
    {
        return Refuse(mRepeatedPassword, AccountMessages::PasswordsDiffer);
    }
    return mMode == Mode::Reset || FEOnline::AccountManagement()->CheckPassword(mOldPassword.GetText()) ||
           Refuse(mOldPassword, wrongOldPassword);
}

void OstraOnlineChangePassword::Submit()
{
    constexpr int changing = 561253;
    if (!Validate())
    {
        return;
    }
    mSubmit.Disable();
    Wait(changing, [this](const Net::Event& event) { return IsActive() && OnOutcome(event); });
    if (mMode == Mode::Reset)
    {
        FEOnline::AccountManagement()->ResetPassword(mResetAccount, mSecretAnswer, mNewPassword.GetText());
    }
    else
    {
        FEOnline::AccountManagement()->ChangePassword(Net::LocalController, mOldPassword.GetText(),
                                                      mNewPassword.GetText());
    }
}

bool OstraOnlineChangePassword::OnOutcome(const Net::Event& event)
{
    constexpr AccountMessage notChanged{562122, 562123};
    if (const auto* changed = event.As<Net::ChangePasswordEvent>())
    {
        if (changed->success)
        {
            UpdateRememberedDigest(changed->change.newHash);
        }
        Finish(changed->success ? passwordChanged : notChanged);
        return true;
    }
    const auto* reset = event.As<Net::ResetPasswordEvent>();
    if (reset)
    {
        Finish(GetResetMessage(reset->result));
    }
    return reset;
}

void OstraOnlineChangePassword::Finish(AccountMessage message)
{
    if (mMode == Mode::Change)
    {
        GoBack();
        Tell(message);
        return;
    }
    Clear();
    GetFrontEnd()->GetMessageBoxes().ShowMessageBox(Localizer::GetString(message.title),
                                                    Localizer::GetString(message.text), MessageBoxAccept,
                                                    nullptr, [this](int, MessageBoxControls) { GoBack(); });
}
