#pragma once

#include "frontend/core/TabBarForm.h"
#include "frontend/online/Invitations.h"
#include "frontend/panels/AutoMatchStatusPanel.h"
#include "net/core/Listener.h"

/// The tab bar with all that it does for the online service: the way back to the main menu, the state of a
/// search for a match, a connection that comes and goes, and invitations.
class OstraOnlineTabs final : public TabBarForm, private Net::AccountListener
{
public:
    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

    /// Shows the search of the automatch form on the other tabs; that form keeps it up to date.
    AutoMatchStatusPanel& GetStatusPanel() { return mStatus; }

private:
    void UpdateChannelName();
    void SlideStatusPanel(bool isShown);
    void OnLogout();
    void OnTeamMatch();
    void OnAccountEvent(const Net::AccountEvent& event) override;

    UI::Button mLogout, mTeamMatch, mCancelAutomatch;
    UI::TextLabel mOnlineCount;
    AutoMatchStatusPanel mStatus;
    uint32_t mSlideAnimation = 0;
    bool mIsStatusShown = false;
    bool mIsLogoutPending = false; // until the lobby is left
    Invitations mInvitations{*this};
};
