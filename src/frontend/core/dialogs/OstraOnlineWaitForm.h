#pragma once

#include <list>

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FrontEndForm.h"
#include "net/core/Listener.h"

/// "Please wait": stays until the network has told what each of its waiters waits for. Forms reach it through
/// FEHelpers::ShowWaitForm.
class OstraOnlineWaitForm final : public FrontEndForm, private Net::EventListener
{
public:
    static constexpr const char* Name = "OstraOnlineWait";

    OstraOnlineWaitForm() : FrontEndForm(Name) {}

    /// A waiter may itself show the form again, for a next step.
    void Show(int titleId, int bodyId, FEHelpers::Waiter waiter);

    /// The waiters hear nothing more.
    void Close();

    void BindWidgets() override;

private:
    struct Wait
    {
        int id;
        FEHelpers::Waiter waiter;
    };

    void OnEvent(const Net::Event& event) override;

    UI::TextLabel mTitle, mBody;
    std::list<Wait> mWaits; // the newest first
    int mNextId = 0;
};
