#pragma once

#include "net/online/AdvertisementService.h"

namespace Net
{

/// Lists, hosts and joins the games of the online service, and measures how far away its users are. Unlisted
/// games get the jobs of the base.
class QuazalAdvertisementService final : public AdvertisementService
{
public:
    Job Create_FindAdvertisementsAsync(AdvertisementCache& cache, Cache::Batch batch) override;
    Job CreateGetPingAsync(PingCache& cache, Cache::Batch batch) override;

    Job CreateHostAsync(const MatchInfo& game, std::shared_ptr<HostOutcome> outcome) override;
    Job CreateUpdateAdvertisementAsync(const MatchInfo& game) override;
    Job CreateUpdateStateAsync(const MatchInfo& game) override;
    Job CreateJoinAsync(const AdvertisementInfo& game, const std::u16string& password,
                        std::shared_ptr<JoinOutcome> outcome) override;
    Job CreateLeaveAdvertisementAsync(const AdvertisementInfo& game) override;

    void WatchMatch(std::uint64_t matchId) override;
    bool IsMatchWatched(std::uint64_t matchId) const override;
    void AddCancelledParticipant(std::uint32_t gatheringId, const NamedUserID& user) override;

    // For its jobs.

    void UnwatchMatch(std::uint64_t matchId) { std::erase(mWatched, matchId); }
    std::size_t WatchedMatchCount() const { return mWatched.size(); }
    /// The service describes some games at a time; the next query asks for those behind this one.
    void SetListingCursor(std::uint32_t gatheringId) { mListingCursor = gatheringId; }

    /// Null when he hasn't left that game.
    const NamedUserID* FindCancelledParticipant(std::uint32_t gatheringId, UserId user) const;
    void ClearCancelledParticipants() { mCancelled.clear(); }

private:
    struct CancelledParticipant
    {
        std::uint32_t gatheringId;
        NamedUserID user;
    };

    std::vector<CancelledParticipant> mCancelled;
    std::vector<std::uint64_t> mWatched;
    std::uint32_t mListingCursor = 0;
};

}
