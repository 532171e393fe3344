#include "frontend/core/dialogs/OstraOnlineWaitForm.h"

#include "kits/panel/ScreenManager.h"

void OstraOnlineWaitForm::BindWidgets()
{
    BindProxy(mTitle, "TitleLabel");
    BindProxy(mBody, "BodyLabel");
}

void OstraOnlineWaitForm::Show(int titleId, int bodyId, FEHelpers::Waiter waiter)
{
    mTitle.SetText(Localizer::GetString(titleId));
    mBody.SetText(Localizer::GetString(bodyId));
    if (!IsActive())
    {
        mWaits.clear(); // stale: the events they wait for may have passed, and the form would never close
    }
    mWaits.push_front({mNextId++, std::move(waiter)});
    if (!IsActive())
    {
        UI::ScreenManager::i()->ActivateScreen(Name, 0, true);
        UI::ScreenManager::i()->Flush();
    }
}

void OstraOnlineWaitForm::Close()
{
    mWaits.clear();
    UI::ScreenManager::i()->DeactivateScreen(Name);
}

void OstraOnlineWaitForm::OnEvent(const Net::Event& event)
{
    if (!IsActive())
    {
        return;
    }
    for (const Wait& wait : std::list(mWaits)) // waiters add and drop waits
    {
        const auto isThis = [&](const Wait& other) { return other.id == wait.id; };
        if (std::ranges::any_of(mWaits, isThis) && wait.waiter(event))
        {
            mWaits.remove_if(isThis);
        }
    }
    if (mWaits.empty())
    {
        Close();
    }
}
