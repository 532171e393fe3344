#pragma once

#include "frontend/online/account/AccountForm.h"

/// A new password, either against the old one or, as the last step of a reset, against the secret answer.
class OstraOnlineChangePassword final : public AccountForm
{
public:
    static constexpr const char* Name = "OstraOnlineChangePassword";

    enum class Mode
    {
        Change = 0, // of the account that is logged in
        Reset = 1
    };

    OstraOnlineChangePassword() : AccountForm(Name) {}

    /// It stays until it is set again.
    void SetMode(Mode mode);

    /// For the next showing.
    void SetResetData(std::string account, std::u16string secretAnswer);

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;

private:
    void Submit() override;
    void GoBack() override;
    void Clear();

    bool Validate();
    bool OnOutcome(const Net::Event& event);
    void Finish(AccountMessage message);

    UI::EditText mOldPassword, mNewPassword, mRepeatedPassword;
    UI::TextLabel mOldPasswordLabel;
    Mode mMode = Mode::Reset;
    std::string mResetAccount;
    std::u16string mSecretAnswer;
};
