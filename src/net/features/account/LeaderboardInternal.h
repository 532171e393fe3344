#pragma once

#include <map>
#include <optional>
#include <variant>

#include "net/cache/StatsCaches.h"
#include "net/core/Listener.h"
#include "net/features/LeaderboardInterface.h"

namespace Net
{

class AccountInterface;
class LeaderboardService;

class LeaderboardInternal : public LeaderboardInterface, public AsyncJob
{
public:
    static LeaderboardInternal& Get();

    LeaderboardInternal(LeaderboardService& service, AccountInterface& account);

    bool GetUserStats(UserId user, bool full, UserStats& stats) override;
    bool GetPartyStats(uint64_t party, PartyStats& stats) override;
    bool GetPartyStatsForUser(UserId user, std::vector<PartyStats>& parties) override;

    uint64_t CreateRequest() override;
    bool DestroyRequest(uint64_t request) override { return mRequests.erase(request) > 0; }
    void RequestLeaderboard(uint64_t request, const LeaderboardQuery& query) override;
    void RequestLeaderboardNearUser(uint64_t request, const LeaderboardNearUserQuery& query) override;
    void RequestLeaderboardForUsers(uint64_t request, const LeaderboardForUsersQuery& query) override;

    /// Sends the queries that are due.
    bool Step() override;

    // For the service's jobs and notifications.

    /// One of the three events with a page. Dispatched unless its request is gone or has a newer query.
    template<int type> void OnLeaderboard(const LeaderboardPageEvent<type>& answer)
    {
        if (TakeAnswer(answer.page.request))
        {
            DispatchEvent(answer);
        }
    }

    /// The service has counted a match. `record`: all but the name and the result.
    void RNT_StatsUpdate(WinLossRecord record, uint32_t winningTeam, uint32_t ownTeam);

private:
    struct LeaderboardRequest
    {
        std::optional<std::variant<LeaderboardQuery, LeaderboardNearUserQuery, LeaderboardForUsersQuery>>
            pending;
        bool isInFlight = false;
        std::optional<int64_t> lastSend; // seconds
    };

    // False: the service has no job for it, and the failure is on its way.
    bool Send(uint64_t request, const LeaderboardQuery& query);
    bool Send(uint64_t request, const LeaderboardNearUserQuery& query);
    bool Send(uint64_t request, const LeaderboardForUsersQuery& query);

    bool TakeAnswer(uint64_t request);

    LeaderboardService& mService;
    AccountInterface& mAccount;
    UserStatsCache mUsers;
    PartyStatsCache mParties;
    PartyByUserIDCache mPartiesOfUsers;
    std::map<uint64_t, LeaderboardRequest> mRequests;
    uint64_t mNextRequest = 0;
};

}
