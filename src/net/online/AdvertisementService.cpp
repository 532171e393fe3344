#include "net/online/AdvertisementService.h"

#include <algorithm>

#include "kits/fault/Rand.h"
#include "net/cache/GameCaches.h"

namespace Net
{

namespace
{

/// Its outcome is known from the start. It is there so that all games take the same steps.
class UnlistedAsync : public AsyncJob
{
public:
    using AsyncJob::AsyncJob;

    bool Step() override { return false; }
};

/// The service numbers its games with 32 bits; these lie above them, and below NoMatch.
uint64_t MakeRandomMatchId()
{
    const uint64_t high = std::clamp<uint32_t>(Crt::RandStrong(), 1, UINT32_MAX - 1);
    return high << 32 | Crt::RandStrong();
}

}

AdvertisementService::Job AdvertisementService::Create_FindAdvertisementsAsync(AdvertisementCache& cache,
                                                                               Cache::Batch batch)
{
    return std::make_unique<RefreshCacheAsync>("GetAdvertisementsAsync", cache, std::move(batch));
}

AdvertisementService::Job AdvertisementService::CreateHostAsync(const MatchInfo& game,
                                                                std::shared_ptr<HostOutcome> outcome)
{
    if (!IsUnlisted(game))
    {
        return nullptr;
    }
    outcome->matchId = MakeRandomMatchId();
    return std::make_unique<UnlistedAsync>(HostJobName);
}

AdvertisementService::Job AdvertisementService::CreateJoinAsync(const AdvertisementInfo& game,
                                                                const std::u16string&,
                                                                std::shared_ptr<JoinOutcome> outcome)
{
    if (!IsUnlisted(game))
    {
        return nullptr;
    }
    outcome->result = JoinOutcome::Result::Joined;
    outcome->hostUrl = game.url;
    return std::make_unique<UnlistedAsync>(JoinJobName);
}

AdvertisementService::Job AdvertisementService::CreateLeaveAdvertisementAsync(const AdvertisementInfo& game)
{
    return IsUnlisted(game) ? std::make_unique<UnlistedAsync>(LeaveJobName) : nullptr;
}

}
