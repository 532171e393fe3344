#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>

#include "net/core/AsyncJob.h"

/// What the network manager owns without knowing more than its name: the layers above make it.
namespace Net
{

class AccountInterface;
class AccountManagementInterface;
class AchievementInterface;
class AdvertisementInterface;
class AutomatchInterface;
class ChatInterface;
class DownloadInterface;
class InvitationInterface;
class LeaderboardInterface;
class MatchInterface;
class MessageInterface;
class NewsInterface;
class PartyInterface;
class QuickMatchInterface;
class RelationshipInterface;
class SessionManager;
class StatsInterface;
class VoiceInterface;

/// A feature as its maker hands it over. One that is a job as well gets a step in each update.
template<class T> struct Feature
{
    Feature() = default;
    template<class Made> Feature(std::unique_ptr<Made> made)
    {
        if constexpr (std::is_base_of_v<AsyncJob, Made>)
        {
            job = made.get();
        }
        object = std::move(made);
    }

    std::shared_ptr<T> object; // shared pointers know how to delete what is only declared here
    AsyncJob* job = nullptr;
};

/// The way to the online service.
class ServiceInterface
{
public:
    virtual ~ServiceInterface() = default;

    /// Once per update, after all jobs.
    virtual void Update() = 0;

    /// Leaves the service for good; called before the features go.
    virtual void Disconnect() = 0;

    /// The call that has waited longest for its answer. False when none waits.
    virtual bool GetLongestPendingCall(std::string& name, uint32_t& milliseconds) = 0;
};

/// Makes the features. Those that it doesn't make are absent: the manager's getter then answers null. The
/// network manager exists while this runs; what was made earlier, in the order below, can be reached through
/// it.
class CreateAccessor
{
public:
    virtual ~CreateAccessor() = default;

    virtual std::unique_ptr<ServiceInterface> CreateService() { return nullptr; }
    virtual Feature<AccountInterface> CreateAccount() { return {}; }
    virtual Feature<NewsInterface> CreateNews() { return {}; }
    virtual Feature<ChatInterface> CreateChat() { return {}; }
    virtual Feature<RelationshipInterface> CreateRelationship() { return {}; }
    virtual Feature<LeaderboardInterface> CreateLeaderboard() { return {}; }
    virtual Feature<AchievementInterface> CreateAchievement() { return {}; }
    virtual Feature<AdvertisementInterface> CreateAdvertisement() { return {}; }
    virtual Feature<MessageInterface> CreateMessage() { return {}; }
    virtual Feature<StatsInterface> CreateStats() { return {}; }
    virtual Feature<AccountManagementInterface> CreateAccountManagement() { return {}; }
    virtual Feature<InvitationInterface> CreateInvitation() { return {}; }
    virtual Feature<DownloadInterface> CreateDownload() { return {}; }

    virtual Feature<SessionManager> CreateSessionManager() { return {}; }

    // These have game sessions.
    virtual Feature<MatchInterface> CreateMatch() { return {}; }
    virtual Feature<AutomatchInterface> CreateAutomatch() { return {}; }
    virtual Feature<PartyInterface> CreateParty() { return {}; }
    virtual Feature<QuickMatchInterface> CreateQuickMatch() { return {}; }
    virtual Feature<VoiceInterface> CreateVoice() { return {}; }
};

}
