#include "frontend/online/OstraOnlineTabs.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/FormRoles.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/OnlineRoles.h"
#include "kits/panel/ScreenManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/MatchInterface.h"
#include "net/features/Queries.h"

namespace
{
void CancelAutoMatching()
{
    if (auto* automatch = UIFrontEnd::Find<AutoMatchRole>("AutoMatch"))
    {
        automatch->CancelAutoMatching();
    }
}
}

void OstraOnlineTabs::BindWidgets()
{
    TabBarForm::BindWidgets();
    BindProxy(mLogout, "btnLogout");
    BindProxy(mTeamMatch, "TeamMatchButton");
    BindProxy(mCancelAutomatch, "btn_CancelAutomatch");
    BindProxy(mOnlineCount, "lblNumOnline");
    AddPanel(mStatus);
    mLogout.BindButtonClicked([this](UI::Button*) { OnLogout(); });
    mTeamMatch.BindButtonClicked([this](UI::Button*) { OnTeamMatch(); });
    mCancelAutomatch.BindButtonClicked([](UI::Button*) { CancelAutoMatching(); });
}

void OstraOnlineTabs::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        mStatus.GetGroup().Hide();
        mIsStatusShown = false;
        mTeamMatch.SetEnabled(Net::CanPlayNow());
    }
    else
    {
        UI::ScreenManager::i()->StopAnimation(std::exchange(mSlideAnimation, 0), false);
        mIsLogoutPending = false;
    }
    mInvitations.CloseQuestion();
}

void OstraOnlineTabs::OnUpdate(UI::Screen*, float seconds, bool, bool)
{
    mInvitations.Update(seconds);
    if (!mIsStatusShown && !UI::ScreenManager::i()->IsPlaying(mSlideAnimation))
    {
        mStatus.GetGroup().Hide();
    }
    UpdateChannelName();
    if (mIsLogoutPending && FEOnline::IsMatchIdle())
    {
        GetFrontEnd()->ReturnToMainMenu();
        return;
    }
    mTeamMatch.SetEnabled(Net::CanPlayNow());
    if (const auto* automatch = GetFrontEnd()->FindForm<AutoMatchRole>("AutoMatch"))
    {
        mCancelAutomatch.SetEnabled(automatch->CanChangeSearch());
        mLogout.SetEnabled(automatch->CanChangeSearch());
        SlideStatusPanel(UIFrontEnd::FindActive<AutoMatchRole>("AutoMatch") && automatch->IsSearchShown());
    }
}

void OstraOnlineTabs::UpdateChannelName()
{
    std::u16string name;
    if (const auto* chat = GetFrontEnd()->FindForm<ChatScreenRole>("OstraOnlineChat");
        chat && FEOnline::Chat())
    {
        FEOnline::Chat()->GetChannelName(chat->GetChannel(), name);
    }
    mChannelName.SetText(name);
    mChannelName.SetVisible(FEOnline::IsConnected());
}

void OstraOnlineTabs::SlideStatusPanel(bool isShown)
{
    if (isShown == std::exchange(mIsStatusShown, isShown))
    {
        return;
    }
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    screens.StopAnimation(mSlideAnimation, false);
    mSlideAnimation =
        screens.PlayAnimation(isShown ? "globalAutoMatchStatus_SlideIn" : "globalAutoMatchStatus_SlideOut",
                              GetScreenName().c_str(), mStatus.GetGroup().GetWidgetName());
    mStatus.GetGroup().Show(); // on its way out, too
}

void OstraOnlineTabs::OnLogout()
{
    if (FEOnline::IsInMatch())
    {
        FEOnline::Match()->Disconnect();
    }
    if (FEOnline::Match() && FEOnline::Match()->IsDisconnecting())
    {
        mIsLogoutPending = true;
        return;
    }
    CancelAutoMatching();
    GetFrontEnd()->ReturnToMainMenu();
}

void OstraOnlineTabs::OnTeamMatch()
{
    GetFrontEnd()->SelectTab(Games);
    GetFrontEnd()->ShowForm("AutoMatch");
}

/// Which tabs there are depends on the connection. That it is lost, the online widget tells.
void OstraOnlineTabs::OnAccountEvent(const Net::AccountEvent& event)
{
    constexpr int connectionBack = 562053;
    const auto* connect = event.As<Net::ConnectEvent>();
    // During a sign-in the player is logged out, and the form that waits for its outcome decides what is
    // shown.
    if (!IsActive() || !connect || (connect->success && !connect->info.isAutomatic) ||
        !FEOnline::IsLoggedIn())
    {
        return;
    }
    GetFrontEnd()->UpdateOnlineTabs();
    if (auto* widget = GetFrontEnd()->FindForm<NotificationRole>("OnlineWidget"); widget && connect->success)
    {
        widget->AddNotification(Localizer::GetString(connectionBack));
    }
}
