#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "net/core/Event.h"
#include "net/features/UserStats.h"

namespace Net
{

/// What a board is sorted by.
enum class Statistic : int32_t
{
    None = -1,
    Wins = 0,
    Losses = 1,
    Streak = 2,
    Drops = 3,
    Rating = 4
};

/// The online service's name of the column.
const char* GetStatisticName(Statistic statistic);

struct LeaderboardQuery
{
    Statistic statistic = Statistic::None;
    uint32_t race = StatsEntry::Any, matchType = StatsEntry::Any;
    uint32_t firstRow = 0, rowCount = 0;
};

struct LeaderboardNearUserQuery
{
    std::u16string name;
    Statistic statistic = Statistic::None;
    uint32_t race = StatsEntry::Any, matchType = StatsEntry::Any;
    uint32_t rowsAbove = 0, rowCount = 0;
};

struct LeaderboardForUsersQuery
{
    std::vector<std::u16string> names;
    uint32_t race = StatsEntry::Any, matchType = StatsEntry::Any;
    Statistic statistic = Statistic::None;
};

struct LeaderboardRow
{
    uint64_t id = 0;
    uint32_t position = ~uint32_t(0); // from 0
    std::vector<NamedUserID> members;
    StatsEntry stats;
};

struct LeaderboardPage
{
    uint64_t request = 0;
    std::vector<LeaderboardRow> rows;
    uint32_t total = 0; // rows of the whole board; not with the rows of given users
    NamedUserID user;   // around whom the page lies, when it was asked for that way
};

struct WinLossRecord
{
    enum class Result : uint32_t
    {
        None = 0,
        Win = 1,
        Loss = 2
    };

    UserId user = UserId(~uint64_t(0));
    std::u16string name;
    uint8_t matchType = StatsEntry::Any, race = StatsEntry::Any;
    std::string resultText;
    uint32_t oldLevel = 0, newLevel = 0;
    Result result = Result::None;
    uint64_t party = PartyStats::NoParty;
};

template<int type> struct LeaderboardPageEvent : NumberedEvent<LeaderboardEvent, type>
{
    LeaderboardPageEvent(bool succeeded, LeaderboardPage told)
        : NumberedEvent<LeaderboardEvent, type>(succeeded), page(std::move(told))
    {}
    LeaderboardPage page;
};
using GetLeaderboardEvent = LeaderboardPageEvent<0>;
using GetLeaderboardForUsersEvent = LeaderboardPageEvent<1>;
using GetLeaderboardNearUserEvent = LeaderboardPageEvent<2>;

struct GetUserStatsEvent : NumberedEvent<LeaderboardEvent, 3>
{
    explicit GetUserStatsEvent(UserStats told) : stats(std::move(told)) {}
    UserStats stats;
};

/// The service has counted a match. Succeeds with a win.
struct WinLossEvent : NumberedEvent<LeaderboardEvent, 4>
{
    explicit WinLossEvent(WinLossRecord told)
        : NumberedEvent(told.result == WinLossRecord::Result::Win), record(std::move(told))
    {}
    WinLossRecord record;
};

struct GetPartyStatsEvent : NumberedEvent<LeaderboardEvent, 5>
{
    explicit GetPartyStatsEvent(PartyStats told) : stats(std::move(told)) {}
    PartyStats stats;
};

struct GetPartyStatsByUserIDEvent : NumberedEvent<LeaderboardEvent, 6>
{
    GetPartyStatsByUserIDEvent(NamedUserID of, std::vector<PartyStats> told)
        : user(std::move(of)), parties(std::move(told))
    {}
    NamedUserID user;
    std::vector<PartyStats> parties;
};

/// Statistics of users and teams, and the leaderboards. Lookups return cached data and are cheap enough for
/// every frame. Missing or old data is fetched, and an event reports its arrival.
class LeaderboardInterface : public NetworkMemoryPool
{
public:
    virtual ~LeaderboardInterface() = default;

    /// `full`: the best entry alone won't do. Always true.
    virtual bool GetUserStats(UserId user, bool full, UserStats& stats) = 0;
    virtual bool GetPartyStats(uint64_t party, PartyStats& stats) = 0;
    virtual bool GetPartyStatsForUser(UserId user, std::vector<PartyStats>& parties) = 0;

    /// One for each list on a screen. A request sends a query every three seconds at most, and only its
    /// latest query is answered.
    virtual uint64_t CreateRequest() = 0;
    virtual bool DestroyRequest(uint64_t request) = 0;
    virtual void RequestLeaderboard(uint64_t request, const LeaderboardQuery& query) = 0;
    virtual void RequestLeaderboardNearUser(uint64_t request, const LeaderboardNearUserQuery& query) = 0;
    virtual void RequestLeaderboardForUsers(uint64_t request, const LeaderboardForUsersQuery& query) = 0;
};

}
