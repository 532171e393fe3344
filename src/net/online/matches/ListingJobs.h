#pragma once

#include "net/online/matches/StationProbes.h"
#include "net/online/session/QuazalAsyncJob.h"

/// The jobs that fill the advertisement feature's two caches.
namespace Net
{

class AdvertisementCache;
class PingCache;
class QuazalAdvertisementService;
struct AdvertisementEntry;

/// Learns the ids of all listed games and the details of some. It queues another fetch while much is missing.
class QuazalGetAdvertisementsAsync final : public QuazalCacheAsyncJob
{
public:
    /// `isWatched`: the fetch is for the watched game with the first id.
    QuazalGetAdvertisementsAsync(QuazalAdvertisementService& service, AdvertisementCache& cache,
                                 Cache::Batch batch, uint64_t firstId, bool isWatched);

    bool Step() override;

private:
    void StoreGames(AdvertisementEntry& list);
    void Complete(AdvertisementEntry& list);

    QuazalAdvertisementService& mService;
    const uint64_t mFirstId;
    const bool mIsWatched;
    bool mIsStarted = false;

    std::vector<uint32_t> mIds;
    std::vector<Quazal::String> mMaps;
    std::vector<Quazal::MatchAdvertisement> mRows;
};

/// Asks where the users of its batch are, probes them, and tells them what it has measured.
class QuazalGetPingAsync final : public QuazalCacheAsyncJob
{
public:
    QuazalGetPingAsync(PingCache& cache, Cache::Batch batch);

    bool Step() override;

private:
    // Each runs when the call before it has ended, and answers whether the job goes on.
    bool QueryURLs();
    bool Probe();
    bool Report();
    bool StorePings();

    bool GiveUp(const char* failure);

    bool (QuazalGetPingAsync::*mStage)() = &QuazalGetPingAsync::QueryURLs;
    NatPatience mNat;
    std::vector<Quazal::String> mURLs;
    Quazal::URLProbeList mStations;
};

}
