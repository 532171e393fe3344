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

    void WatchMatch(uint64_t matchId) override;
    bool IsMatchWatched(uint64_t matchId) const override;
    void AddCancelledParticipant(uint32_t gatheringId, const NamedUserID& user) override;

    // For its jobs.

    void UnwatchMatch(uint64_t matchId) { std::erase(mWatched, matchId); }
    size_t WatchedMatchCount() const { return mWatched.size(); }
    /// The service describes some games at a time; the next query asks for those behind this one.
    void SetListingCursor(uint32_t gatheringId) { mListingCursor = gatheringId; }

    /// Null when he hasn't left that game.
    const NamedUserID* FindCancelledParticipant(uint32_t gatheringId, UserId user) const;
    void ClearCancelledParticipants() { mCancelled.clear(); }

private:
    struct CancelledParticipant
    {
        uint32_t gatheringId;
        NamedUserID user;
    };

    std::vector<CancelledParticipant> mCancelled;
    std::vector<uint64_t> mWatched;
    uint32_t mListingCursor = 0;
};

}
