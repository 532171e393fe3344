#pragma once

#include "frontend/core/FrontEndForm.h"
#include "net/core/Listener.h"

/// Leads back to the login when the account has been used elsewhere, whether its screen is shown or not.
class OstraOnlineConnectionProblemForm final : public FrontEndForm, private Net::AccountListener
{
public:
    OstraOnlineConnectionProblemForm() : FrontEndForm("OstraOnlineConnectionProblem") {}

    void BindWidgets() override;

private:
    void OnAccountEvent(const Net::AccountEvent& event) override;

    UI::Button mCancel;
};
