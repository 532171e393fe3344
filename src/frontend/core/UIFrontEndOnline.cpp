// What the front end does for the online service: presence, and the way back to the login.

#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/startup/MovieForm.h"
#include "kits/fault/Fault.h"
#include "kits/link/MatchType.h"
#include "kits/panel/ScreenManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/MatchInterface.h"
#include "net/features/RelationshipInterface.h"

namespace
{
/// Friends read "in automatch" about hosted skirmishes and operations, too.
bool IsShownAsAutomatch(const Net::MatchInfo& match)
{
    return match.matchType != MatchType::Basic;
}

Presence::Status GetLobbyPresence(const Net::MatchInfo& match)
{
    if (match.service != Net::AdvertisementInfo::Service::LocalNetwork)
    {
        return IsShownAsAutomatch(match) ? Presence::InAutomatch : Presence::InOnlineLobby;
    }
    const auto seats = std::ranges::count(match.slots, Net::SlotInfo::Type::Human, &Net::SlotInfo::type);
    return seats > 1 ? Presence::InLocalLobby : Presence::InFullLocalLobby;
}

Presence::Status GetMatchPresence()
{
    Net::MatchInfo match;
    std::vector<Net::PlayerInfo> players;
    if (FEOnline::Match() && FEOnline::Match()->GetMatchInfo(match))
    {
        FEOnline::Match()->GetPlayers(players);
    }
    if (players.size() <= 1)
    {
        return Presence::PlayingAlone;
    }
    if (match.service == Net::AdvertisementInfo::Service::LocalNetwork)
    {
        return Presence::PlayingLocally;
    }
    return IsShownAsAutomatch(match) ? Presence::PlayingAutomatch : Presence::PlayingOnline;
}
}

void UIFrontEnd::OnAccountEvent(const Net::AccountEvent& event)
{
    if (event.As<Net::ConnectEvent>())
    {
        Net::AccountUsers account;
        FEOnline::Account()->GetAccount(Net::LocalController, account);
        mIsServiceLossUnread = !event.success && FEOnline::IsLoggedIn() && !account.isOffline;
    }
    else if (event.As<Net::LoginEvent>() || event.As<Net::LogoutEvent>())
    {
        mAutoSelectsProfile = true;
        mIsServiceLossUnread = false;
    }
    else if (event.As<Net::SelectProfileEvent>())
    {
        mAutoSelectsProfile = false;
    }
}

void UIFrontEnd::LeaveToLogin(bool wasUsedElsewhere)
{
    constexpr int signedOut = 559022, usedElsewhere = 559023;
    if (auto* movies = FindForm<MovieForm>("MovieScreen"))
    {
        movies->Stop(); // or its end would lead away from the login
    }
    ResetForms();
    FEHelpers::HideWaitForm();
    ShowFormOverMovie("OstraOnlineLogin");
    if (Net::AccountInterface* account = FEOnline::Account())
    {
        account->Disconnect();
    }
    if (wasUsedElsewhere)
    {
        FEHelpers::ShowMessage(signedOut, usedElsewhere);
        UI::ScreenManager::i()->Flush();
    }
}

void UIFrontEnd::SendPresence(Presence::Status status)
{
    if (Net::RelationshipInterface* relationships = FEOnline::Relationships())
    {
        relationships->SetPresence(Net::LocalController, status);
    }
}

void UIFrontEnd::UpdatePresence()
{
    static constexpr Presence::Status ofTab[TabBarForm::TabCount] = {Presence::Unknown,
                                                                     Presence::Chatting,
                                                                     Presence::ReadingNews,
                                                                     Presence::ReadingStatistics,
                                                                     Presence::Unknown,
                                                                     Presence::LookingAtMedals,
                                                                     Presence::LookingAtSavedGames};
    if (!FEOnline::HasSelectedProfile() || !FEOnline::IsConnected())
    {
        return;
    }
    Presence::Status status = ofTab[mCurrentTab];
    if (Net::MatchInfo match; FEOnline::IsInMatch() && FEOnline::Match()->GetMatchInfo(match))
    {
        status = GetLobbyPresence(match);
    }
    else if (const Stack& games = mTabStacks[TabBarForm::Games];
             mCurrentTab == TabBarForm::Games && !games.empty())
    {
        const std::string& form = games.front()->GetScreenName();
        status = form == "OnlineSelectGame" ? Presence::BrowsingGames
                 : form == "AutoMatch"      ? Presence::InAutomatch
                                            : Presence::Unknown;
    }
    if (status != Presence::Unknown)
    {
        mPresence.Set(status);
    }
    mPresence.SendIfDue();
}

/// Publishes the presence for the match, and stops downloads while other players depend on the connection.
void UIFrontEnd::AnnounceMatch()
{
    mListener.FillRaceNames();
    Net::UserInfo user;
    if (!FEOnline::GetLocalUser(user) || user.isOffline)
    {
        FEOnline::BlockDownloads(false);
        return;
    }
    const Presence::Status status = mRoute == ToCampaign ? Presence::PlayingCampaign : GetMatchPresence();
    FEOnline::BlockDownloads(status != Presence::PlayingCampaign && status != Presence::PlayingAlone);
    mPresence.Set(status);
    mPresence.Send();
}
