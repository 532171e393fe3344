#include "frontend/online/account/OstraOnlineAgreement.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "net/features/AccountManagementInterface.h"

void OstraOnlineAgreement::Show(Callback onChoice)
{
    mOnChoice = std::move(onChoice);
    GetFrontEnd()->ShowForm(Name);
}

void OstraOnlineAgreement::BindWidgets()
{
    BindProxy(mBack, "BackButton");
    BindProxy(mOk, "OkButton");
    BindProxy(mText, "AgreementText");
    BindProxy(mAccept, "chkAccept");
    mOk.BindButtonClicked([this](UI::Button*) { Choose(AgreementButton::Ok); });
    mBack.BindButtonClicked([this](UI::Button*) { Choose(AgreementButton::Back); });
    mAccept.BindCheckButtonClicked([this](UI::CheckButton*, bool isChecked) { mOk.SetEnabled(isChecked); });
}

void OstraOnlineAgreement::OnActivate(UI::Screen*, bool isActive)
{
    mOk.Disable();
    mAccept.SetChecked(false);
    if (!isActive)
    {
        mText.ScrollToTop();
    }
    else if (Net::AccountManagementInterface* management = FEOnline::AccountManagement())
    {
        std::u16string older; // the event brings the text that counts
        management->GetTermsAndConditions(older);
    }
}

void OstraOnlineAgreement::Choose(AgreementButton button)
{
    if (const Callback onChoice = mOnChoice) // it may set another one
    {
        onChoice(button);
    }
}

void OstraOnlineAgreement::OnAccountManagementEvent(const Net::AccountManagementEvent& event)
{
    if (const auto* terms = event.As<Net::GetTermsAndConditionsEvent>())
    {
        mText.ScrollToTop();
        mText.DeleteAllItems();
        mText.AddItem("terms", terms->text);
    }
}
