#pragma once

#include "frontend/online/account/AccountForm.h"

namespace Net
{
struct AccountDetails;
}

/// Stands before the details of the account, so that they are safe on a machine that logs in by itself.
class OstraOnlinePasswordConfirmationForm final : public AccountForm
{
public:
    static constexpr const char* Name = "OstraOnlinePasswordConfirmation";

    OstraOnlinePasswordConfirmationForm() : AccountForm(Name) {}

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;

private:
    void Submit() override;
    void GoBack() override;

    UI::EditText mPassword;
};

/// E-mail address, secret question and its answer. Each visit fetches the questions, then the details.
class OstraOnlineAccountDetails final : public AccountForm
{
public:
    static constexpr const char* Name = "OstraOnlineAccountDetails";

    OstraOnlineAccountDetails() : AccountForm(Name) {}

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

private:
    void Submit() override;
    void GoBack() override;

    bool OnReadProgress(const Net::Event& event);
    bool OnSaveOutcome(const Net::Event& event);
    void FillQuestions(std::span<const Net::SecretQuestion> questions);
    void FillFields(const Net::AccountDetails& details);

    UI::EditText mEmail, mSecretAnswer;
    UI::TextComboBox mQuestions;
};
