#pragma once

#include "frontend/online/account/AccountForm.h"

// A forgotten password is reset in three steps: the name of the account, the answer to its secret question,
// and the new password in OstraOnlineChangePassword. Only with that does the service see the answer.

/// Asks for the account, and fetches its secret question.
class OstraOnlineResetPassword final : public AccountForm
{
public:
    static constexpr const char* Name = "OstraOnlineResetPassword";

    OstraOnlineResetPassword() : AccountForm(Name) {}

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;

private:
    void Submit() override;
    void GoBack() override;
    bool OnOutcome(const Net::Event& event, const std::string& account);

    UI::EditText mAccount;
};

/// Shows the question and takes the answer.
class OstraOnlineResetPasswordSecretAnswerForm final : public AccountForm
{
public:
    static constexpr const char* Name = "OstraOnlineResetPasswordAnswer";

    OstraOnlineResetPasswordSecretAnswerForm() : AccountForm(Name) {}

    /// For the next showing.
    void SetQuestion(const std::u16string& question, std::string account);

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;

private:
    void Submit() override;
    void GoBack() override;

    UI::TextLabel mQuestion;
    UI::EditText mAnswer;
    std::string mAccount;
};
