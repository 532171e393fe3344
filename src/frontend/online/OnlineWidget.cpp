#include "frontend/online/OnlineWidget.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/OnlineRoles.h"
#include "frontend/online/OstraOnlineTabs.h"
#include "frontend/online/account/OstraOnlineProfileSelect.h"
#include "kits/panel/ScreenManager.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/AutomatchInterface.h"
#include "net/features/Queries.h"

namespace
{
constexpr const char *friendsScreen = "FriendsListPopup", *profilesScreen = "OstraOnlineProfileSelect";
}

void OnlineWidget::ConnectionStatusPanel::BindWidgets()
{
    static constexpr const char* names[] = {"artRed", "artYellow", "artGreen", "artGreen_dark"};
    BindProxy(mGroup, "grpOnlineStatus");
    for (size_t i = 0; i < mLights.size(); ++i)
    {
        BindProxy(mLights[i], names[i]);
    }
}

void OnlineWidget::ConnectionStatusPanel::Refresh()
{
    const Light lit = GetLight();
    for (size_t i = 0; i < mLights.size(); ++i)
    {
        mLights[i].SetVisible(i == lit);
    }
}

OnlineWidget::ConnectionStatusPanel::Light OnlineWidget::ConnectionStatusPanel::GetLight()
{
    constexpr uint32_t slowCall = 15000; // milliseconds
    if (!FEOnline::IsConnected())
    {
        return FEOnline::Account() && FEOnline::Account()->IsConnecting() ? Yellow : Red;
    }
    const Net::NetworkManager& network = *Net::NetworkManager::Get();
    std::string call;
    if (uint32_t age = 0; network.GetLongestPendingCall(call, age) && age > slowCall)
    {
        return Yellow;
    }
    return network.GetRunningJobNames().empty() ? DarkGreen : Green;
}

void OnlineWidget::BindWidgets()
{
    BindProxy(mFriends, "btnMyFriendsList");
    BindProxy(mStats, "btnMyStats");
    BindProxy(mPlayNow, "btnPlayNow");
    BindProxy(mSettings, "btnSettings");
    BindProxy(mSignIn, "btnSignIn");
    BindProxy(mMessage, "MsgButton");
    BindProxy(mProfileName, "lblProfileName");
    BindProxy(mPlayNowGroup, "grp_PlayButton");
    mFriends.BindButtonClicked([this](UI::Button*) { ToggleFriendsList(); });
    mStats.BindButtonClicked(
        [](UI::Button*) { FEHelpers::ShowPlayerStats(FEHelpers::GetLocalUserName(), 0, true); });
    mPlayNow.BindButtonClicked([this](UI::Button*) { OnPlayNow(); });
    mSettings.BindButtonClicked([this](UI::Button*) { OnSettings(); });
    mSignIn.BindButtonClicked([this](UI::Button*) { OnSignIn(); });
    mMessage.BindButtonClicked([this](UI::Button*) { OnNotificationClicked(); });
    AddPanel(mConnection);
}

void OnlineWidget::OnActivate(UI::Screen*, bool isActive)
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    screens.StopAnimation(std::exchange(mHighlightAnimation, 0), false);
    if (isActive)
    {
        mHighlightAnimation =
            screens.PlayAnimation("Play Now Highlight", GetScreenName().c_str(), mPlayNow.GetWidgetName());
        OnUpdate(GetScreen(), 0, true, false); // it may be drawn before its first update
    }
}

void OnlineWidget::OnUpdate(UI::Screen*, float, bool, bool)
{
    constexpr int notSignedIn = 561851, offline = 6444, findsAMatch = 559121, signInFirst = 559122;
    const Net::AccountInterface* account = FEOnline::Account();
    const bool hasProfile = FEOnline::HasSelectedProfile(), isConnected = FEOnline::IsConnected();
    mStats.SetEnabled(hasProfile);
    mFriends.SetEnabled(hasProfile);
    mSettings.SetEnabled(CanOpenSettings());
    mSettings.SetVisible(isConnected);
    const LocString name = FEHelpers::GetLocalUserName();
    mProfileName.SetText(!hasProfile   ? Localizer::GetString(notSignedIn)
                         : isConnected ? name
                                       : Localizer::FormatText(offline, name));
    mPlayNowGroup.SetVisible(IsPlayNowOffered());
    mPlayNow.SetEnabled(Net::CanPlayNow());
    mPlayNow.SetTextProperty("TooltipLabel", Localizer::GetString(isConnected ? findsAMatch : signInFirst));
    mSignIn.SetVisible(!isConnected);
    mSignIn.SetEnabled(account && account->IsDisconnected());
    mConnection.Refresh();
    UpdateNotifications();
}

/// Not while the profile is in use for a game, or on its way to one.
bool OnlineWidget::CanOpenSettings() const
{
    const auto* profiles = GetFrontEnd()->FindForm<OstraOnlineProfileSelect>(profilesScreen);
    Net::AutomatchInterface* automatch = FEOnline::Automatch();
    const bool isTeamChanging = automatch && (automatch->IsCreatingTeam() || automatch->IsDestroyingTeam());
    static constexpr const char* busyForms[] = {profilesScreen, "AutoMatch", "OnlineGameCreate"};
    return FEOnline::IsLoggedIn() && profiles && !profiles->IsInSubScreen() && !FEOnline::IsInMatch() &&
           !isTeamChanging && std::ranges::none_of(busyForms, UIFrontEnd::FindActive<FrontEndForm>);
}

bool OnlineWidget::IsPlayNowOffered() const
{
    auto* tabs = UIFrontEnd::FindActive<OstraOnlineTabs>("OstraOnlineTabs");
    const bool isSearching = tabs && tabs->GetStatusPanel().GetGroup().IsVisible();
    return FEOnline::HasSelectedProfile() && !FEOnline::IsInAutomatchTeam() && !isSearching;
}

// Notifications ---------------------------------------------------------------------------------------------

void OnlineWidget::AddActionNotification(const LocString& text, std::function<void()> action, UserId cause)
{
    constexpr ptrdiff_t mostWaiting = 5; // five seconds each
    if (cause != UserId::None)
    {
        std::erase_if(mNotifications,
                      [=](const Notification& other) { return !other.isShown && other.cause == cause; });
        const auto isWaiting = [](const Notification& other) {
            return !other.isShown && other.cause != UserId::None;
        };
        if (std::ranges::count_if(mNotifications, isWaiting) >= mostWaiting)
        {
            mNotifications.erase(std::ranges::find_if(mNotifications, isWaiting));
        }
    }
    mNotifications.push_back({text, std::move(action), cause});
}

/// Each stays for one run of the animation. That the service is lost stands there until it is read, or over.
void OnlineWidget::UpdateNotifications()
{
    constexpr int connectionLost = 562051;
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    if (screens.IsPlaying(mPopAnimation))
    {
        return;
    }
    if (!mNotifications.empty() && mNotifications.front().isShown)
    {
        mNotifications.pop_front();
    }
    const bool isLossShown = mNotifications.empty() && GetFrontEnd()->IsServiceLossUnread();
    mMessage.SetVisible(!mNotifications.empty() || isLossShown);
    if (isLossShown)
    {
        mMessage.SetText(Localizer::GetString(connectionLost));
        mPopAnimation = screens.PlayAnimation("pop_stay"); // the last notification has faded away
    }
    else if (!mNotifications.empty())
    {
        mMessage.SetText(mNotifications.front().text);
        mPopAnimation = screens.PlayAnimation("pop_in");
        mNotifications.front().isShown = true;
    }
}

void OnlineWidget::OnNotificationClicked()
{
    if (mNotifications.empty())
    {
        GetFrontEnd()->SetServiceLossRead();
        mMessage.Hide();
    }
    else if (const auto action = mNotifications.front().action)
    {
        action();
    }
}

// Friends ---------------------------------------------------------------------------------------------------

void OnlineWidget::ToggleFriendsList()
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    if (screens.IsScreenActive(friendsScreen))
    {
        screens.DeactivateScreen(friendsScreen);
    }
    else
    {
        screens.ActivateScreen(friendsScreen, 1);
    }
    StopAlert();
}

void OnlineWidget::OpenFriendsList()
{
    auto* friends = GetFrontEnd()->FindForm<FriendsListRole>(friendsScreen);
    if (friends && !UI::ScreenManager::i()->IsScreenActive(friendsScreen))
    {
        ToggleFriendsList();
        friends->ShowOnlineFriends();
    }
}

void OnlineWidget::StopAlert()
{
    UI::ScreenManager::i()->StopAnimation(std::exchange(mAlertAnimation, 0), true);
}

void OnlineWidget::OnRelationshipEvent(const Net::RelationshipEvent& event)
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    switch (event.GetType())
    {
    case Net::AcceptFriendEvent::Type:
    case Net::DeclineFriendEvent::Type:
    case Net::ClearRelationshipEvent::Type:
        StopAlert();
        break;
    case Net::AddFriendReceivedEvent::Type:
    case Net::AcceptFriendReceivedEvent::Type:
    case Net::DeclineFriendReceivedEvent::Type:
    case Net::ClearRelationshipReceivedEvent::Type:
    case Net::FriendOnlineReceivedEvent::Type:
        if (!screens.IsScreenActive(friendsScreen) && !screens.IsPlaying(mAlertAnimation))
        {
            mAlertAnimation =
                screens.PlayAnimation("EventAlert", GetScreenName().c_str(), mFriends.GetWidgetName());
        }
        break;
    default:
        break;
    }
}

void OnlineWidget::OnAccountEvent(const Net::AccountEvent& event)
{
    if (event.As<Net::LoginEvent>() || event.As<Net::SelectProfileEvent>() || event.As<Net::LogoutEvent>())
    {
        StopAlert();
    }
}

// The other buttons -----------------------------------------------------------------------------------------

void OnlineWidget::OnPlayNow()
{
    if (auto* automatch = GetFrontEnd()->FindForm<AutoMatchRole>("AutoMatch"))
    {
        automatch->BeginAutomatchSetup(AutoMatchRole::PlayNow, {});
    }
    if (auto* profiles = GetFrontEnd()->FindForm<OstraOnlineProfileSelect>(profilesScreen))
    {
        profiles->SetInSubScreen(false);
    }
}

void OnlineWidget::OnSettings()
{
    UIFrontEnd& frontEnd = *GetFrontEnd();
    frontEnd.FindForm<OstraOnlineProfileSelect>(profilesScreen)->SetReturnScreen(frontEnd.GetTopFormName());
    frontEnd.ShowForm(profilesScreen);
}

void OnlineWidget::OnSignIn()
{
    constexpr int title = 562060, question = 562061;
    const auto onAnswer = [this](int, MessageBoxControls button) {
        if (button == MessageBoxYes)
        {
            WaitForSignIn();
            FEOnline::Account()->Logout(Net::LocalController);
            FEOnline::Account()->Connect();
        }
    };
    GetFrontEnd()->GetMessageBoxes().ShowMessageBox(Localizer::GetString(title),
                                                    Localizer::GetString(question),
                                                    MessageBoxYes | MessageBoxNo, nullptr, onAnswer);
}

void OnlineWidget::WaitForSignIn()
{
    constexpr int title = 555432, pleaseWait = 555433;
    FEHelpers::ShowWaitForm(title, pleaseWait,
                            [this](const Net::Event& event) { return OnSignInProgress(event); });
}

bool OnlineWidget::OnSignInProgress(const Net::Event& event)
{
    Net::AccountInterface& account = *FEOnline::Account();
    if (event.As<Net::LogoutEvent>())
    {
        GetFrontEnd()->ResetForms();
        GetFrontEnd()->ShowFormOverMovie("OstraOnlineLogin");
        return true;
    }
    if (!event.As<Net::ConnectEvent>())
    {
        return false;
    }
    if (event.success && !account.IsLoggingOut(Net::LocalController))
    {
        account.Logout(Net::LocalController);
    }
    if (account.IsLoggingOut(Net::LocalController)) // without a connection, too, the player is signed out
    {
        WaitForSignIn();
    }
    return true;
}
