#include "net/online/matches/ListingJobs.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Options.h"
#include "net/cache/GameCaches.h"
#include "net/cache/PingCache.h"
#include "net/online/Requests.h"
#include "net/online/matches/QuazalAdvertisementService.h"

namespace Net
{

// The list of games

namespace
{
AdvertisementInfo DescribeListedGame(const Quazal::MatchAdvertisement& row, const Quazal::String& map)
{
    const auto narrow = [](const Quazal::String& text) { return Fault::ToNarrow(text.GetText()); };
    AdvertisementInfo game;
    game.service = AdvertisementInfo::Service::Online;
    game.matchId = row.GatheringID;
    game.host = UserId(row.AdvertisedID);
    game.name = row.Name.GetText();
    game.mapName = map.GetText();
    game.maxPlayers = row.AdvertisedCount;
    game.hasPassword = row.MatchFlag;
    game.settings = narrow(row.MatchText);
    if (!row.SlotsText.GetText().empty())
    {
        ReadSlotText(narrow(row.SlotsText), game.slots);
    }
    game.modInfo = {narrow(row.modName), narrow(row.modVersion), narrow(row.modDllFile), row.dataCRC,
                    row.appBinaryCRC,    row.modDllCRC,          row.isDevMode};
    return game;
}
}

QuazalGetAdvertisementsAsync::QuazalGetAdvertisementsAsync(QuazalAdvertisementService& service,
                                                           AdvertisementCache& cache, Cache::Batch batch,
                                                           uint64_t firstId, bool isWatched)
    : QuazalCacheAsyncJob("GetAdvertisementsAsync", cache, std::move(batch)), mService(service),
      mFirstId(firstId), mIsWatched(isWatched)
{}

bool QuazalGetAdvertisementsAsync::Step()
{
    auto& list = static_cast<AdvertisementEntry&>(*mBatch.begin()->second);
    if (bool keepRunning = true; !IsLoggedIn(keepRunning))
    {
        if (!keepRunning)
        {
            mCache.MarkFailed(list);
        }
        return keepRunning;
    }
    if (!std::exchange(mIsStarted, true))
    {
        Quazal::CallQueryMatch(Begin(), Session().GetMatchProtocol(), uint32_t(mFirstId), &mIds, &mMaps,
                               &mRows);
    }
    if (mCall.IsInProgress())
    {
        return true;
    }
    if (mCall.HasSucceeded())
    {
        StoreGames(list);
    }
    else
    {
        mCall.LogResult("Net::QuazalGetAdvertisementsAsync - CallQueryMatch() failed");
        mIds.clear();
    }
    Complete(list);
    return false;
}

void QuazalGetAdvertisementsAsync::StoreGames(AdvertisementEntry& list)
{
    dbTimeStampedTracefAux("QueryMatches: Got [%d] maps, [%d] ids, [%d] advertisements, startID [%u]\n",
                           mMaps.size(), mIds.size(), mRows.size(), uint32_t(mFirstId));
    list.KeepListed({mIds.begin(), mIds.end()});
    for (const Quazal::MatchAdvertisement& row : mRows)
    {
        if (row.MapIndex >= mMaps.size())
        {
            dbTimeStampedTracefAux("QueryMatches::GetEvents - we got a back map id from the server. Skipping "
                                   "this advertisement.");
            continue;
        }
        list.StoreAdvertisement(DescribeListedGame(row, mMaps[row.MapIndex]));
        if (!mIsWatched)
        {
            mService.SetListingCursor(row.GatheringID);
        }
        mService.UnwatchMatch(row.GatheringID);
    }
    if (mIsWatched)
    {
        mService.UnwatchMatch(mFirstId);
    }
}

void QuazalGetAdvertisementsAsync::Complete(AdvertisementEntry& list)
{
    mCache.MarkValid(list);
    const auto unknown =
        std::ranges::count_if(mIds, [&](uint32_t id) { return !list.FindAdvertisement(id); });
    if (unknown > 1 || mService.WatchedMatchCount() > 0)
    {
        dbTimeStampedTracefAux("QuazalGetAdvertisementsAsync: Queuing refresh to obtain unknown %d matches",
                               unknown);
        static_cast<AdvertisementCache&>(mCache).QueueRefresh();
    }
}

// Pings

QuazalGetPingAsync::QuazalGetPingAsync(PingCache& cache, Cache::Batch batch)
    : QuazalCacheAsyncJob("GetPingAsync", cache, std::move(batch))
{}

bool QuazalGetPingAsync::Step()
{
    if (bool keepRunning = true; !IsLoggedIn(keepRunning))
    {
        if (!keepRunning)
        {
            mCache.MarkAllDone(mBatch);
        }
        return keepRunning;
    }
    if (mStage == &QuazalGetPingAsync::Report)
    {
        mCall.startTime = GetElapsedMilliseconds(); // silent players don't make the service look slow
    }
    // A join has a player waiting, so it gets the next turn to probe.
    return mCall.IsInProgress() || IsRequestRunning(AdvertisementService::JoinJobName) || (this->*mStage)();
}

bool QuazalGetPingAsync::QueryURLs()
{
    std::vector<uint32_t> users;
    for (const auto& [user, entry] : mBatch)
    {
        users.push_back(uint32_t(user));
    }
    Quazal::CallQueryPrincipalsURLs(Begin(), Session().GetMatchProtocol(), users, &mURLs);
    mStage = &QuazalGetPingAsync::Probe;
    return true;
}

bool QuazalGetPingAsync::Probe()
{
    if (mNat.MustWaitToProbe(Session()))
    {
        return true;
    }
    if (!mCall.HasSucceeded())
    {
        return GiveUp("GetPings - CallQueryPrincipalsURLs() failed");
    }
    const std::vector<Quazal::StationURL> urls(mURLs.begin(), mURLs.end());
    mStations = Quazal::URLProbeList(urls);
    if (Plat::Options::Exist("transportlog"))
    {
        for (const Quazal::StationURL& url : urls)
        {
            dbTimeStampedTracefAux("%s: GetParticipantsURLs [%S]", GetName(), url.GetText().GetText());
        }
        dbTimeStampedTracefAux("%s: initiating ProbeStations against %d users, %d URLS:", GetName(),
                               mStations.probes.size(), urls.size());
    }
    if (!Session().StartURLProbe(mCall, mStations))
    {
        return GiveUp("GetPings - ProbeStations() failed to initialize");
    }
    mStage = &QuazalGetPingAsync::Report;
    return true;
}

bool QuazalGetPingAsync::Report()
{
    const std::vector<Quazal::URLProbe>& probes = mStations.probes;
    const auto answers = std::ranges::count_if(probes, HasAnswered);
    dbTimeStampedTracefAux("%s: Reporting Ping results for %u players (success=%d, fails=%d)", GetName(),
                           probes.size(), answers, std::ssize(probes) - answers);
    if (!probes.empty())
    {
        ReportPings(Session(), mCall, probes);
    }
    mStage = &QuazalGetPingAsync::StorePings;
    return true;
}

bool QuazalGetPingAsync::StorePings()
{
    for (const Quazal::URLProbe& probe : mStations.probes)
    {
        const auto asked = mBatch.extract(probe.url.GetPrincipalId());
        if (!asked)
        {
            dbTimeStampedTracefAux("%s : principalID [%u] not found in entries. ", GetName(),
                                   probe.url.GetPrincipalId());
            continue;
        }
        auto& entry = static_cast<PingEntry&>(*asked.mapped());
        entry.ping = GetPing(probe);
        entry.isMeasured |= HasAnswered(probe);
        mCache.MarkValid(entry);
    }
    for (const auto& [user, entry] : std::exchange(mBatch, {}))
    {
        dbTimeStampedTracefAux("%s: No ping result found for pid %u", GetName(), uint32_t(user));
        mCache.MarkFailed(*entry);
    }
    return false;
}

bool QuazalGetPingAsync::GiveUp(const char* failure)
{
    mCall.LogResult(failure);
    mCache.MarkAllDone(mBatch);
    return false;
}

}
