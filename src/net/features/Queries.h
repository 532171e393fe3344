#pragma once

#include <string>
#include <vector>

#include "net/features/ChatInterface.h"
#include "net/features/MatchInfo.h"
#include "net/features/RelationshipInterface.h"

/// Questions that take more than one feature, or more than one call. False without a network.
namespace Net
{

bool IsLocalUserID(UserId user);

/// Logged in at the online service, in no match and in no automatch team, nor founding or dissolving one.
bool IsOnlineIdle();
/// The same with a selected profile.
bool CanPlayNow();

bool GetLocalPlayerInfo(PlayerInfo& player);

/// On the host: every station has seen the description as it is now.
bool AreAllStationsUpToDate();

/// To the other players of the local player's team in the lobby.
void SendTeamChat(const std::u16string& text);

void GetJoinedChatChannels(std::vector<ChatChannelInfo>& channels);
bool IsJoiningAnyChatChannel();

/// The relationship of the local user with another one, None included. False for the local user himself.
bool GetRelationshipWith(UserId user, Relationship& relationship);
bool IsRelationshipType(UserId user, Relationship::Type type);
std::vector<UserId> GetOnlineFriendIDs();

}
