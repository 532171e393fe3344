#pragma once

#include "frontend/online/account/AccountForm.h"

/// A new account: checks what is typed, has the terms accepted, creates the account and logs it in. The
/// fields keep their texts until that has succeeded or the player goes back.
class OstraOnlineAccountCreate final : public AccountForm
{
public:
    static constexpr const char* Name = "OstraOnlineAccountCreate";

    OstraOnlineAccountCreate() : AccountForm(Name) {}

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

private:
    void Submit() override;
    void GoBack() override;
    void Clear();

    void FetchQuestions();
    void FillQuestions(std::span<const Net::SecretQuestion> questions);

    // False when the player has to mend something.
    bool ValidateNameField();
    bool ValidatePasswordField();
    bool ValidateRecoveryFields();

    void CreateAccountFromUserData();
    bool OnCreateOutcome(const Net::Event& event);
    bool OnLoginOutcome(const Net::Event& event);

    UI::EditText mName, mPassword, mRepeatedPassword, mEmail, mSecretAnswer, mRealName, mAddress1, mAddress2;
    UI::TextComboBox mQuestions;
    UI::CheckButton mCheck;
    FEHelpers::EditFieldHints mHints{Name, {}};
};
