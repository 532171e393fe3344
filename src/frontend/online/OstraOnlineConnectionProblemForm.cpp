#include "frontend/online/OstraOnlineConnectionProblemForm.h"

#include "frontend/core/UIFrontEnd.h"
#include "kits/fault/Fault.h"
#include "net/features/AccountInterface.h"

void OstraOnlineConnectionProblemForm::BindWidgets()
{
    BindProxy(mCancel, "CancelButton");
    mCancel.BindButtonClicked([this](UI::Button*) { GetFrontEnd()->LeaveToLogin(false); });
}

void OstraOnlineConnectionProblemForm::OnAccountEvent(const Net::AccountEvent& event)
{
    if (event.As<Net::AccountUsedRemotelyEvent>())
    {
        dbTimeStampedTracefAux(
            " OstraOnlineConnectionProblemForm::OnEvent - connection lost, we've been kicked.");
        GetFrontEnd()->LeaveToLogin(true);
    }
}
