#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "net/core/AsyncJob.h"
#include "net/core/Datastore.h"
#include "net/core/Features.h"
#include "net/core/MemoryAccessor.h"

namespace Net
{

class NetworkGameSettings;
class ReconnectPolicy;

/// The one way into the network. The application makes it at its start, updates it once per frame and
/// destroys it at its end. Main thread.
class NetworkManager : public NetworkMemoryPool
{
public:
    struct Settings
    {
        NetworkGameSettings* game = nullptr; // not owned; may be null
        std::u16string language;
        std::u16string buildKind = u"live";
        std::u16string downloadProgram;
        std::string cacheFolder = "cache:"; // of the datastore's files, where no accessor is given for them
    };

    /// How the network reaches disk and memory. A standard one serves for each that is null.
    struct Accessors
    {
        std::unique_ptr<FileAccessor> cacheFiles;
        std::unique_ptr<MemoryAccessor> serviceMemory, sessionMemory;
    };

    // By these the online service knows the program. Players see them behind a 2.
    static constexpr int ServiceMajor = 600, ServiceMinor = 0;

    /// Null, and nothing changes, when there is a manager already. Without a factory there are no features.
    static NetworkManager* Create(const Settings& settings, std::unique_ptr<CreateAccessor> factory = nullptr,
                                  Accessors accessors = {});
    /// Null while there is none.
    static NetworkManager* Get();
    static void Destroy();

    ~NetworkManager();
    NetworkManager(const NetworkManager&) = delete;
    NetworkManager& operator=(const NetworkManager&) = delete;

    /// Steps all jobs. May be called again from whatever it calls, so that a screen can wait for a job's end.
    void Update();

    /// What the online features are busy with.
    std::vector<std::string> GetRunningJobNames() const;
    /// False when no call waits for the online service.
    bool GetLongestPendingCall(std::string& name, uint32_t& milliseconds) const;

    // Each is null when the feature is absent.
    AccountInterface* GetAccountInterface() const { return mAccount.get(); }
    AccountManagementInterface* GetAccountManagementInterface() const { return mAccountManagement.get(); }
    NewsInterface* GetNewsInterface() const { return mNews.get(); }
    ChatInterface* GetChatInterface() const { return mChat.get(); }
    RelationshipInterface* GetRelationshipInterface() const { return mRelationship.get(); }
    LeaderboardInterface* GetLeaderboardInterface() const { return mLeaderboard.get(); }
    AchievementInterface* GetAchievementInterface() const { return mAchievement.get(); }
    AdvertisementInterface* GetAdvertisementInterface() const { return mAdvertisement.get(); }
    AutomatchInterface* GetAutomatchInterface() const { return mAutomatch.get(); }
    QuickMatchInterface* GetQuickMatchInterface() const { return mQuickMatch.get(); }
    PartyInterface* GetPartyInterface() const { return mParty.get(); }
    VoiceInterface* GetVoiceInterface() const { return mVoice.get(); }
    MatchInterface* GetMatchInterface() const { return mMatch.get(); }
    MessageInterface* GetMessageInterface() const { return mMessage.get(); }
    StatsInterface* GetStatsInterface() const { return mStats.get(); }
    InvitationInterface* GetInvitationInterface() const { return mInvitation.get(); }
    DownloadInterface* GetDownloadInterface() const { return mDownload.get(); }

    // For the network's own parts.

    /// Short jobs that requests start: a feature looks here whether one of its kind runs.
    AsyncJobDriver& GetOnlineDriver() { return mOnlineDriver; }
    /// Caches, each of them a driver of its own fetch jobs.
    AsyncJobDriver& GetCacheDriver() { return mCacheDriver; }
    /// Features that need a step in each update.
    AsyncJobDriver& GetFeatureDriver() { return mFeatureDriver; }

    Datastore& GetDatastore() { return mDatastore; }
    ServiceInterface* GetService() const { return mService.get(); }
    SessionManager* GetSessionManager() const { return mSessionManager.get(); }
    const Settings& GetSettings() const { return mSettings; }

    /// False with the option "nosessionthread": each update then does the network thread's work as well.
    bool UseSessionThread() const;
    /// Whether the connection to the online service may come back by itself just now.
    bool AllowsAutoReconnect() const;

private:
    NetworkManager(const Settings& settings, std::unique_ptr<FileAccessor> cacheFiles);

    void MakeFeatures(CreateAccessor& factory);

    Settings mSettings;
    std::unique_ptr<ReconnectPolicy> mReconnectPolicy;

    // What follows goes in reverse order. Features lean on the jobs, the datastore and the service, and those
    // with game sessions on the session manager.
    std::unique_ptr<ServiceInterface> mService;
    Datastore mDatastore;
    AsyncJobDriver mOnlineDriver, mCacheDriver, mFeatureDriver;
    std::shared_ptr<AccountInterface> mAccount;
    std::shared_ptr<NewsInterface> mNews;
    std::shared_ptr<ChatInterface> mChat;
    std::shared_ptr<RelationshipInterface> mRelationship;
    std::shared_ptr<LeaderboardInterface> mLeaderboard;
    std::shared_ptr<AchievementInterface> mAchievement;
    std::shared_ptr<AdvertisementInterface> mAdvertisement;
    std::shared_ptr<MessageInterface> mMessage;
    std::shared_ptr<StatsInterface> mStats;
    std::shared_ptr<AccountManagementInterface> mAccountManagement;
    std::shared_ptr<InvitationInterface> mInvitation;
    std::shared_ptr<DownloadInterface> mDownload;
    std::shared_ptr<SessionManager> mSessionManager;
    std::shared_ptr<MatchInterface> mMatch;
    std::shared_ptr<AutomatchInterface> mAutomatch;
    std::shared_ptr<PartyInterface> mParty;
    std::shared_ptr<QuickMatchInterface> mQuickMatch;
    std::shared_ptr<VoiceInterface> mVoice;
};

}
