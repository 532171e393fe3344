#pragma once

#include <functional>

#include "frontend/core/FrontEndForm.h"
#include "net/core/Listener.h"

/// The terms of the online service, fetched anew for each showing.
class OstraOnlineAgreement final : public FrontEndForm, private Net::AccountManagementListener
{
public:
    static constexpr const char* Name = "OstraOnlineAgreement";

    enum class AgreementButton
    {
        Ok = 0, // the terms are accepted
        Back = 1
    };
    using Callback = std::function<void(AgreementButton)>;

    OstraOnlineAgreement() : FrontEndForm(Name) {}

    /// Makes it the only form of the stack. It is the callback that leads away from it again.
    void Show(Callback onChoice);

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;

private:
    void Choose(AgreementButton button);
    void OnAccountManagementEvent(const Net::AccountManagementEvent& event) override;

    UI::Button mBack, mOk;
    UI::TextListBox mText;
    UI::CheckButton mAccept;
    Callback mOnChoice;
};
