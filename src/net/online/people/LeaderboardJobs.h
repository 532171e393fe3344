#pragma once

#include "kits/online/OstraRecords.h"
#include "net/online/Services.h"

namespace Net
{

std::vector<StatsEntry> ToStatsEntries(const std::vector<Quazal::HVN_MatchStats>& received);

/// Fetches the statistics of users and teams, and pages of the boards.
class QuazalLeaderboardService : public LeaderboardService
{
public:
    Job CreateGetUserStatsAsync(UserStatsCache& cache, Cache::Batch batch) override;
    Job CreateGetPartyStatsAsync(PartyStatsCache& cache, Cache::Batch batch) override;
    Job CreateGetPartyStatsByUserIDAsync(PartyByUserIDCache& cache, Cache::Batch batch) override;
    Job CreateLeaderboardAsync(uint64_t request, const LeaderboardQuery& query) override;
    Job CreateLeaderboardNearUserAsync(uint64_t request, const LeaderboardNearUserQuery& query) override;
    Job CreateLeaderboardForUsersAsync(uint64_t request, const LeaderboardForUsersQuery& query) override;
};

}
