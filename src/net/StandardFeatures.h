#pragma once

#include <memory>

#include "net/core/Features.h"

namespace Net
{

class ServiceLayer;
class Wire;

/// What the game has of the network: hand it to NetworkManager::Create.
class StandardFeatures : public CreateAccessor
{
public:
    /// Sessions run over UDP, on a thread of their own. Options: "port" for what game traffic shall run over,
    /// and "nosessionthread" to work on them in each update as well.
    StandardFeatures();
    /// Sessions run over this wire, within the network manager's update.
    StandardFeatures(std::unique_ptr<Wire> wire, std::unique_ptr<ServiceLayer> services);
    ~StandardFeatures() override;

    std::unique_ptr<ServiceInterface> CreateService() override;
    Feature<AccountInterface> CreateAccount() override;
    Feature<NewsInterface> CreateNews() override;
    Feature<ChatInterface> CreateChat() override;
    Feature<RelationshipInterface> CreateRelationship() override;
    Feature<LeaderboardInterface> CreateLeaderboard() override;
    Feature<AchievementInterface> CreateAchievement() override;
    Feature<AdvertisementInterface> CreateAdvertisement() override;
    Feature<MessageInterface> CreateMessage() override;
    Feature<StatsInterface> CreateStats() override;
    Feature<AccountManagementInterface> CreateAccountManagement() override;
    Feature<InvitationInterface> CreateInvitation() override;
    Feature<DownloadInterface> CreateDownload() override;
    Feature<SessionManager> CreateSessionManager() override;
    Feature<MatchInterface> CreateMatch() override;
    Feature<AutomatchInterface> CreateAutomatch() override;
    Feature<PartyInterface> CreateParty() override;
    Feature<QuickMatchInterface> CreateQuickMatch() override;
    Feature<VoiceInterface> CreateVoice() override;

private:
    // Until the network manager has them.
    std::unique_ptr<Wire> mWire;
    std::unique_ptr<ServiceLayer> mServices;
};

}
