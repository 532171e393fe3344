#pragma once

#include <span>

#include "frontend/core/EditFields.h"
#include "frontend/core/FEHelpers.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/online/account/AccountMessages.h"

namespace Net
{
struct SecretQuestion;
}

/// A form that is filled in and sent: edit fields in their tab order, a way back, and one action, which its
/// button and Enter start. The keyboard leaves the fields while a box or a wait covers them, and comes back.
class AccountForm : public FrontEndForm
{
public:
    // In characters.
    static constexpr int MinNameLength = 3, MaxNameLength = 32;
    static constexpr int MinPasswordLength = 8, MaxPasswordLength = 32, MaxEmailLength = 64;

    static constexpr const char* LoginScreen = "OstraOnlineLogin";

    /// The table of the player's profile that remembers what is typed and chosen on the way online.
    static constexpr const char* SettingsTable = "ostra_online_info";

    using FrontEndForm::FrontEndForm;

    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;
    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override;

    static void Tell(AccountMessage message) { FEHelpers::ShowMessage(message.title, message.text); }

    /// Comes before its request, which may be answered at once.
    static void Wait(int textId, FEHelpers::Waiter waiter);

protected:
    virtual void Submit() = 0;
    virtual void GoBack() = 0;

    void BindButtons(const char* submitButton);

    /// The tab key takes the fields in the order of these calls. A limit of 0 leaves that of the screen.
    void BindField(UI::EditText& field, const char* name, int maxCharacters = 0);

    /// For names of accounts and profiles: it takes ASCII letters and digits only.
    void BindNameField(UI::EditText& field, const char* name);

    void ClearFields();

    /// Gives the field the keyboard, as soon as nothing covers it.
    void Focus(UI::EditText& field);

    /// Says what is wrong, then lets the player mend the field. Always false.
    bool Refuse(UI::EditText& field, AccountMessage message);

    /// An item's data is the id of its question.
    static void AddQuestions(UI::TextComboBox& combo, std::span<const Net::SecretQuestion> questions);

    UI::Button mSubmit;

private:
    bool IsCovered() const;
    void UpdateFocus();
    void SubmitByKey();

    UI::Button mBack;
    std::vector<UI::EditText*> mFields;
    UI::EditText* mWaitingFocus = nullptr;
    EditFieldTabOrder mTabOrder{GetScreenName()};
};
