#include "net/online/matches/QuazalAdvertisementService.h"

#include <algorithm>

#include "net/online/matches/HostingJobs.h"
#include "net/online/matches/ListingJobs.h"
#include "net/online/matches/QuazalJoinAsync.h"

namespace Net
{

AdvertisementService::Job
QuazalAdvertisementService::Create_FindAdvertisementsAsync(AdvertisementCache& cache, Cache::Batch batch)
{
    const bool isWatched = !mWatched.empty();
    return std::make_unique<QuazalGetAdvertisementsAsync>(
        *this, cache, std::move(batch), isWatched ? mWatched.front() : mListingCursor + 1, isWatched);
}

AdvertisementService::Job QuazalAdvertisementService::CreateGetPingAsync(PingCache& cache, Cache::Batch batch)
{
    return std::make_unique<QuazalGetPingAsync>(cache, std::move(batch));
}

AdvertisementService::Job QuazalAdvertisementService::CreateHostAsync(const MatchInfo& game,
                                                                      std::shared_ptr<HostOutcome> outcome)
{
    return IsUnlisted(game) ? AdvertisementService::CreateHostAsync(game, outcome)
                            : std::make_unique<QuazalHostAsync>(game, outcome);
}

AdvertisementService::Job QuazalAdvertisementService::CreateUpdateAdvertisementAsync(const MatchInfo& game)
{
    return IsUnlisted(game) ? nullptr : std::make_unique<QuazalUpdateAdvertisementAsync>(game);
}

AdvertisementService::Job QuazalAdvertisementService::CreateUpdateStateAsync(const MatchInfo& game)
{
    return IsUnlisted(game) ? nullptr : std::make_unique<QuazalUpdateStateAsync>(game);
}

AdvertisementService::Job QuazalAdvertisementService::CreateJoinAsync(const AdvertisementInfo& game,
                                                                      const std::u16string& password,
                                                                      std::shared_ptr<JoinOutcome> outcome)
{
    return IsUnlisted(game)
               ? AdvertisementService::CreateJoinAsync(game, password, outcome)
               : std::make_unique<QuazalJoinAsync>(*this, uint32_t(game.matchId), password, outcome);
}

AdvertisementService::Job
QuazalAdvertisementService::CreateLeaveAdvertisementAsync(const AdvertisementInfo& game)
{
    return IsUnlisted(game) ? AdvertisementService::CreateLeaveAdvertisementAsync(game)
                            : std::make_unique<QuazalLeaveAdvertisementAsync>(game);
}

void QuazalAdvertisementService::WatchMatch(uint64_t matchId)
{
    if (!IsMatchWatched(matchId))
    {
        mWatched.push_back(matchId);
    }
}

bool QuazalAdvertisementService::IsMatchWatched(uint64_t matchId) const
{
    return std::ranges::count(mWatched, matchId) > 0;
}

void QuazalAdvertisementService::AddCancelledParticipant(uint32_t gatheringId, const NamedUserID& user)
{
    mCancelled.push_back({gatheringId, user});
}

const NamedUserID* QuazalAdvertisementService::FindCancelledParticipant(uint32_t gatheringId,
                                                                        UserId user) const
{
    const auto found = std::ranges::find_if(mCancelled, [&](const CancelledParticipant& each) {
        return each.gatheringId == gatheringId && each.user.id == user;
    });
    return found == mCancelled.end() ? nullptr : &found->user;
}

}
