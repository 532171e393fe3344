#pragma once

#include <array>
#include <deque>
#include <functional>

#include "frontend/core/FormRoles.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/core/FrontEndPanel.h"
#include "net/core/Listener.h"

/// The strip above all menus: who is signed in, how the connection is, notifications, and the buttons for
/// friends, statistics, a quick match and the account.
class OnlineWidget final : public FrontEndForm,
                           public NotificationRole,
                           private Net::RelationshipListener,
                           private Net::AccountListener
{
public:
    class ConnectionStatusPanel final : public FrontEndPanel
    {
    public:
        enum Light : size_t
        {
            Red,      // no connection
            Yellow,   // connecting, or the service is slow
            Green,    // something is being asked
            DarkGreen // all is quiet
        };

        void BindWidgets() override;
        void Refresh();

    private:
        static Light GetLight();

        UI::GenericWidget mGroup;
        std::array<UI::ArtLabel, 4> mLights;
    };

    OnlineWidget() : FrontEndForm("OnlineWidget") {}

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

    void AddNotification(const LocString& text) override { AddActionNotification(text, nullptr); }

    /// The action runs when the player clicks the notification while it is shown. Of what others cause, only
    /// the newest of each waits, and only a few in all.
    void AddActionNotification(const LocString& text, std::function<void()> action,
                               UserId cause = UserId::None);

    void ToggleFriendsList();
    void OpenFriendsList() override;

private:
    struct Notification
    {
        LocString text;
        std::function<void()> action;
        UserId cause = UserId::None;
        bool isShown = false;
    };

    bool CanOpenSettings() const;
    bool IsPlayNowOffered() const;
    void UpdateNotifications();
    void StopAlert();

    void OnNotificationClicked();
    void OnPlayNow();
    void OnSettings();
    void OnSignIn();
    void WaitForSignIn();
    bool OnSignInProgress(const Net::Event& event);

    void OnRelationshipEvent(const Net::RelationshipEvent& event) override;
    void OnAccountEvent(const Net::AccountEvent& event) override;

    UI::Button mFriends, mStats, mPlayNow, mSettings, mSignIn, mMessage;
    UI::TextLabel mProfileName;
    UI::GenericWidget mPlayNowGroup;
    ConnectionStatusPanel mConnection;
    std::deque<Notification> mNotifications; // the first is shown
    uint32_t mAlertAnimation = 0, mHighlightAnimation = 0, mPopAnimation = 0;
};
