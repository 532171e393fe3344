#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "net/cache/GameCaches.h"
#include "net/core/Listener.h"
#include "net/features/AutomatchInterface.h"
#include "net/features/lobby/Matchmaker.h"
#include "net/online/Services.h"

namespace Net
{

class AccountInterface;
class AdvertisementInternal;
class ChatInternal;
class MatchInternal;

/// The local view of a team at the online service and of its search. Once the service has formed a game, its
/// step moves the local player into his seat and readies him.
class AutomatchInternal : public AutomatchInterface,
                          private InvitationListener,
                          public AsyncJob,
                          private Matchmaker
{
public:
    static AutomatchInternal& Get();

    /// No search, no team, no statistics.
    static constexpr uint64_t NoId = ~uint64_t(0);

    /// All made before it, and outliving it.
    struct Neighbours
    {
        AutomatchService& service;
        AccountInterface& account;
        ChatInternal& chat;
        LeaderboardInterface& leaderboards;
        AdvertisementInternal& advertisements;
        MatchInternal& lobby;
    };

    /// What the service tells a player for whom it has formed a game.
    struct Order
    {
        uint64_t matchId = 0; // 0, in an order to join: the host isn't ready yet
        UserId host = UserId::None;
        uint8_t team = SlotPreferences::Any, side = SlotPreferences::Any, army = SlotPreferences::Any;
    };

    explicit AutomatchInternal(const Neighbours& neighbours);
    ~AutomatchInternal() override;

    bool IsPolling() override;
    bool IsCreatingTeam() override;
    bool IsDestroyingTeam() override;
    bool IsInTeam() override;
    bool IsTeamLeader() override;
    bool GetStatus(AutomatchPartySettings& settings, AutomatchInfo& info) override;

    void SendTeamText(const std::u16string& text) override;
    void SendTeamData(const ByteVector& data) override;
    bool RemoveMember(UserId user) override;
    bool CreateParty() override;
    void LeaveParty() override;
    uint64_t GetTeamID() override { return mTeam.id; }
    uint64_t GetTeamStatsID() override { return mTeam.statistics; }
    bool GetMembers(std::vector<AutomatchPartyMember>& members) override;
    bool ValidateExtendAutomatchInvitation(uint64_t team) override;

    bool StartPolling(uint8_t matchType, const std::vector<AutomatchRaceSelection>& races,
                      const std::vector<std::u16string>& vetoedMaps, const std::string& key) override;
    void StopPolling() override;
    void SetTeamData(const ByteVector& data) override { mTeamData = data; }
    void GetMaps(std::vector<AutomatchMap>& maps) override;

    bool Step() override;

    // For the service's jobs. After a failure the ids are NoId and there is no `info`.

    void OnStartAsync(uint64_t automatchId, bool succeeded, const AutomatchInfo* info);
    void OnPollAsync(bool succeeded, const AutomatchInfo* info);
    void OnUpdateStatusAsync(bool succeeded);
    void OnStopPollingAsync(uint64_t automatchId);
    void OnCreatePartyAsync(uint64_t team, bool succeeded);
    void OnDestroyPartyAsync();

    // For the service's notifications.

    void OnHostAutomatch(const Order& order, const std::u16string& map);
    void OnJoinAutomatch(const Order& order, const std::string& hostUrl);
    void OnPartyPollStart(uint64_t automatchId, uint8_t matchType);
    void OnPartyPollStop(uint64_t automatchId);
    void OnJoinFailureNotification(uint64_t matchId);
    void OnAddPartyMemberNotification(uint64_t team, uint64_t statistics, const NamedUserID& user);
    void OnRemovePartyMemberNotification(uint64_t statistics, UserId user, bool isKicked);
    void OnDestroyPartyNotification(uint64_t team);
    /// False: the subject is none of the team's.
    bool HandlePartyWhisper(UserId sender, const std::u16string& subject, const std::u16string& text);

private:
    struct Search
    {
        uint64_t id = NoId; // also that of the match, on its host
        bool isPolling = false, mustStop = false;
        std::optional<int64_t> lastPoll, lastAction; // seconds
        AutomatchPartySettings settings;
        AutomatchInfo info;
    };
    struct Team
    {
        uint64_t id = NoId, statistics = NoId;
        std::vector<NamedUserID> members; // the leader first
        bool mustLeave = false;
    };
    /// The service gives an order once, so one that comes at a bad moment is kept.
    struct WaitingOrder
    {
        Order order;
        std::optional<std::u16string> map; // to host on; none: an order to join
        std::string hostUrl;
    };
    /// Of the host or join job that follows an order.
    enum class Entry
    {
        None,
        Wanted,
        CalledOff // the service has dissolved the game
    };
    struct TeamWhisper
    {
        UserId sender;
        std::u16string subject, text;
    };

    // AutomatchInternal.cpp: the search
    NamedUserID GetLocalUser();
    bool IsBusy(bool report = false);
    uint64_t GetLobbyMatchID();
    bool IsLobbyInUse(const char* operation);
    void Reset();
    void BeginSearch(uint8_t matchType);
    void EndSearch();
    void StartPendingRequests();
    void ContinueSearch();
    void ReportStatus(uint64_t matchId, bool succeeded);
    void OnCompleteWithSuccess();

    // AutomatchInternalGame.cpp: from the service's order to the start
    /// What all such games have in common. Option: "automatchpassword".
    static MatchInfo DescribeGame();
    uint32_t CountSeats() const { return mSearch.settings.teamCount * mSearch.settings.playersPerTeam; }
    void FollowOrder();
    // False: not now.
    bool Host(const Order& order, const std::u16string& map);
    bool Join(const Order& order, const std::string& hostUrl);
    bool TakesOutcome(const char* operation, bool succeeded);
    void LayOutSlots();
    void SettleIn();
    void RequestCorrectSlot();
    void OnHostComplete(bool succeeded) override;
    void OnJoinComplete(const AdvertisementInfo& game, bool succeeded) override;
    bool OnSwapSlotRequest(const SwapRequest& request) override;
    void OnStartComplete() override;

    // AutomatchInternalTeam.cpp
    bool IsMember(UserId user) const;
    void WithdrawInvitations();
    void LeaveTeamAtService();
    void SetTeamStatistics(uint64_t statistics);
    void WhisperToTeam(const std::u16string& subject, const std::u16string& text,
                       std::unique_ptr<Event> completion);
    void AnnounceWhisper(const TeamWhisper& whisper);
    void OnInvitationEvent(const InvitationEvent& event) override;

    AutomatchService& mService;
    AccountInterface& mAccount;
    ChatInternal& mChat;
    LeaderboardInterface& mLeaderboards;
    AdvertisementInternal& mAdvertisements;
    MatchInternal& mLobby;
    AutomatchMapCache mMaps;

    Search mSearch;
    Team mTeam;
    ByteVector mTeamData;
    std::optional<WaitingOrder> mOrder;
    Entry mEntry = Entry::None;
    std::vector<TeamWhisper> mEarlyWhispers; // may have overtaken the news that their sender is a member
};

}
