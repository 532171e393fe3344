#pragma once

#include <memory>
#include <string>
#include <vector>

#include "net/cache/Cache.h"
#include "net/features/AccountManagementInterface.h"
#include "net/features/AutomatchInterface.h"
#include "net/features/InvitationInterface.h"
#include "net/features/LeaderboardInterface.h"
#include "net/features/MatchInterface.h"
#include "net/features/PartyInterface.h"

/// What each feature asks of the online service. An operation makes one job, which the caller starts and
/// which reports to the feature or completes the entries of a cache. Here nothing is behind them: no job
/// means that the request can't be started.
namespace Net
{

class AutomatchMapCache;
class ChatChannelCache;
class NewsCache;
class OnlineStatsCache;
class PartyByUserIDCache;
class PartyStatsCache;
class RelationshipCache;
class TipsCache;
class UserIDCache;
class UserNameCache;
class UserStatsCache;
class UserStatusCache;

class FeatureService : public NetworkMemoryPool
{
public:
    using Job = std::unique_ptr<AsyncJob>;

    virtual ~FeatureService() = default;
};

class AccountService : public FeatureService
{
public:
    virtual Job CreateGetUserIDAsync(UserIDCache&, Cache::Batch) { return nullptr; }
    virtual Job CreateGetUserNameAsync(UserNameCache&, Cache::Batch) { return nullptr; }
    virtual Job CreateGetUserStatusAsync(UserStatusCache&, Cache::Batch) { return nullptr; }
};

class AccountManagementService : public FeatureService
{
public:
    virtual Job CreateCreateAccountAsync(const AccountCreateInfo&) { return nullptr; }
    virtual Job CreateTermsAndConditionsAsync() { return nullptr; }
    virtual Job CreateSecretQuestionListAsync() { return nullptr; }
    virtual Job CreateCreateProfileAsync(const ProfileRequest&) { return nullptr; }
    virtual Job CreateDeleteProfileAsync(const ProfileRequest&) { return nullptr; }
    virtual Job CreateChangePasswordAsync(const PasswordChange&) { return nullptr; }
    virtual Job CreateAccountDetailsAsync(int /*controller*/) { return nullptr; }
    virtual Job CreateSetAccountDetailsAsync(const AccountDetails&) { return nullptr; }
    virtual Job CreateResetPasswordAsync(const std::string& /*account*/,
                                         const std::u16string& /*secretAnswer*/,
                                         const std::u16string& /*newPassword*/)
    {
        return nullptr;
    }
    virtual Job CreateSecretQuestionAsync(const std::string& /*account*/) { return nullptr; }
};

class AutomatchService : public FeatureService
{
public:
    // The feature waits for jobs of these names.
    static constexpr char StartJobName[] = "StartPollingAsync", PollJobName[] = "PollAutomatchAsync",
                          StopJobName[] = "StopPollingAsync",
                          UpdateStatusJobName[] = "AutomatchUpdateStatusAsync",
                          CreatePartyJobName[] = "AutomatchCreatePartyAsync",
                          DestroyPartyJobName[] = "AutomatchDestroyPartyAsync";

    virtual Job CreateStartPollingAsync(const MatchInfo&, const std::vector<AutomatchRaceSelection>&,
                                        const std::vector<std::u16string>& /*vetoedMaps*/)
    {
        return nullptr;
    }
    virtual Job CreatePollAutomatchAsync(uint64_t /*automatchId*/) { return nullptr; }
    virtual Job CreateStopPollingAsync(uint64_t /*automatchId*/) { return nullptr; }
    virtual Job CreateUpdateStatusAsync(uint64_t /*automatchId*/, uint64_t /*matchId*/, bool /*succeeded*/)
    {
        return nullptr;
    }
    virtual Job CreatePartyAsync() { return nullptr; }
    virtual Job CreateDestroyPartyAsync(uint64_t /*team*/) { return nullptr; }
    virtual Job CreateGetAutomatchMapAsync(AutomatchMapCache&, Cache::Batch) { return nullptr; }
    virtual Job CreateRemovePartyMemberAsync(uint64_t /*team*/, UserId, bool /*isKicked*/) { return nullptr; }
};

class QuickMatchService : public FeatureService
{};

/// The result of the job that announces a party; the caller keeps it after the job.
struct HostPartyOutcome
{
    bool succeeded = false;
    uint64_t sessionId = NoPartyId;
};

class PartyService : public FeatureService
{
public:
    virtual Job CreateHostPartyAsync(const PartyInfo&, std::shared_ptr<HostPartyOutcome>) { return nullptr; }
    virtual Job CreateLeavePartyAsync(PartyKey, uint64_t /*sessionId*/) { return nullptr; }
    virtual Job CreatePublishPartyAsync(const PartyInfo&) { return nullptr; }
    virtual void OnPeerJoined(uint64_t /*sessionId*/, const PartyJoinData&) {}
    virtual void OnPeerLeft(uint64_t /*sessionId*/, const PartyJoinData&) {}
    virtual void SetHostStation(PartyKey, uint64_t /*sessionId*/, const PartyStation&, const std::string&) {}
};

class VoiceService : public FeatureService
{
public:
    virtual Job CreateStartAsync() { return nullptr; }
    virtual void Stop() {}
    virtual void Update() {}
    virtual std::vector<UserId> GetPeersToDrop() { return {}; }
    virtual bool DropPeer(UserId) { return false; }
    virtual bool IsTalking(UserId) const { return false; }
    virtual void SetMuted(UserId, bool) {}
};

class LeaderboardService : public FeatureService
{
public:
    virtual Job CreateGetUserStatsAsync(UserStatsCache&, Cache::Batch) { return nullptr; }
    virtual Job CreateGetPartyStatsAsync(PartyStatsCache&, Cache::Batch) { return nullptr; }
    virtual Job CreateGetPartyStatsByUserIDAsync(PartyByUserIDCache&, Cache::Batch) { return nullptr; }
    virtual Job CreateLeaderboardAsync(uint64_t /*request*/, const LeaderboardQuery&) { return nullptr; }
    virtual Job CreateLeaderboardNearUserAsync(uint64_t /*request*/, const LeaderboardNearUserQuery&)
    {
        return nullptr;
    }
    virtual Job CreateLeaderboardForUsersAsync(uint64_t /*request*/, const LeaderboardForUsersQuery&)
    {
        return nullptr;
    }
};

class MatchService : public FeatureService
{
public:
    virtual Job CreateReportResultsAsync(uint64_t /*matchId*/, UserId /*reporter*/, const MatchResults&)
    {
        return nullptr;
    }
};

class InvitationService : public FeatureService
{
public:
    virtual Job CreateExtendInvitationAsync(const InvitationInfo&) { return nullptr; }
    virtual Job CreateCancelInvitationAsync(const InvitationInfo&) { return nullptr; }
    virtual Job CreateReplyToInvitationAsync(const InvitationInfo&, uint32_t /*reply*/) { return nullptr; }
};

class NewsService : public FeatureService
{
public:
    virtual Job CreateGetTipsAsync(TipsCache&, Cache::Batch) { return nullptr; }
    virtual Job CreateGetNewsAsync(NewsCache&, Cache::Batch) { return nullptr; }
    virtual Job CreateGetOnlineStatsAsync(OnlineStatsCache&, Cache::Batch) { return nullptr; }
};

/// What players whisper to each other about their relationships.
enum class RelationshipCode
{
    AddFriend = 0,
    AcceptFriend = 1,
    DeclineFriend = 2,
    Ignore = 3,
    ClearRelationship = 4,
    FriendOnline = 5,
    FriendOffline = 6,
    SetPresence = 7,
    Unknown = 8
};

class RelationshipService : public FeatureService
{
public:
    virtual Job CreateGetRelationshipAsync(RelationshipCache&, Cache::Batch) { return nullptr; }
    /// The other one's id or name will do.
    virtual Job CreateAddFriendAsync(UserId /*owner*/, const NamedUserID& /*other*/) { return nullptr; }
    virtual Job CreateAcceptFriendAsync(UserId /*owner*/, UserId /*other*/, bool /*accept*/)
    {
        return nullptr;
    }
    virtual Job CreateIgnoreAsync(UserId /*owner*/, const NamedUserID& /*other*/) { return nullptr; }
    virtual Job CreateClearRelationshipAsync(UserId /*owner*/, UserId /*other*/) { return nullptr; }
    virtual Job CreateSetPresenceAsync(UserId /*owner*/, int32_t /*presence*/) { return nullptr; }

    /// Starts a job that tells the user's friends who are online.
    virtual void PostRelationshipNotification(UserId, RelationshipCode, const std::u16string& /*text*/) {}
    /// A whisper has come. False: its subject is none of the codes.
    virtual bool HandleRelationshipNotification(const std::u16string& /*subject*/, UserId /*sender*/,
                                                UserId /*receiver*/, const std::u16string& /*text*/)
    {
        return false;
    }
};

class StatsService : public FeatureService
{
public:
    virtual Job PostStats(ByteVector /*schema*/, ByteVector /*rows*/, const std::string& /*name*/,
                          uint32_t /*version*/, uint32_t /*schemaCrc*/)
    {
        return nullptr;
    }
};

/// Base of the job that joins a chat channel: while one runs, its channel counts as being joined.
class JoinChannelAsyncJob : public AsyncJob
{
public:
    static constexpr char Name[] = "JoinChannelAsyncJob";

    JoinChannelAsyncJob(uint32_t wanted, bool again) : AsyncJob(Name), channel(wanted), isRejoin(again) {}

    const uint32_t channel;
    bool isRejoin;
};

class ChatService : public FeatureService
{
public:
    // A logout waits for jobs of these names.
    static constexpr char WhisperJobName[] = "SendWhisperAsyncJob", LeaveJobName[] = "LeaveChannelAsyncJob";
    // Subjects of the lines with which a program enters and leaves a channel.
    static constexpr char16_t JoinNotice[] = u"N:Jn", LeaveNotice[] = u"N:Lv";

    virtual Job CreateChatChannelsAsync(ChatChannelCache& cache, Cache::Batch batch);
    virtual std::unique_ptr<JoinChannelAsyncJob> CreateJoinChannelAsync(uint32_t /*channel*/,
                                                                        bool /*isRejoin*/)
    {
        return nullptr;
    }
    /// To the line's channel.
    virtual Job CreateSendTextAsync(const ChatLine&) { return nullptr; }
    /// To the line's user, whose id or name will do.
    virtual Job CreateSendWhisperAsync(const ChatLine&) { return nullptr; }
    virtual Job CreateLeaveChannelAsync(uint32_t /*channel*/) { return nullptr; }
};

}
