#pragma once

#include <string>

#include "net/core/Features.h"
#include "net/core/UserId.h"

namespace Net
{
struct UserInfo;
}

/// The online features as the menus reach them: each is null without a network or where it isn't part of the
/// program, and the questions are answered with no then.
namespace FEOnline
{
Net::AccountInterface* Account();
Net::AccountManagementInterface* AccountManagement();
Net::AdvertisementInterface* Advertisements();
Net::AutomatchInterface* Automatch();
Net::ChatInterface* Chat();
Net::DownloadInterface* Downloads();
Net::InvitationInterface* Invitations();
Net::LeaderboardInterface* Leaderboard();
Net::MatchInterface* Match();
Net::NewsInterface* News();
Net::RelationshipInterface* Relationships();

bool IsConnected(); // to the service
bool IsLoggedIn();  // also without the service
bool HasSelectedProfile();
bool GetLocalUser(Net::UserInfo& user);
UserId GetLocalUserId();                 // None when nobody plays under a profile
std::u16string GetUserName(UserId user); // empty while it isn't known

bool IsInMatch();   // its session is connected
bool IsMatchIdle(); // in none, and on no way into or out of one
bool IsInAutomatchTeam();

/// While a game with others needs the connection.
void BlockDownloads(bool isBlocked);

/// Steps the network until the condition is false, or for so long that nothing is to be hoped for. False
/// then.
bool UpdateWhile(bool (*isBusy)());

/// Of an account that is logged in without the service, which answers at once.
void SelectProfileNow(const std::u16string& name);

/// Such an account of this machine has one profile, so there is nothing to choose. False for any other.
bool SelectProfileOfOfflineAccount();
}
