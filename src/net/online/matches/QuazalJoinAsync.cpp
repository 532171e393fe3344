#include "net/online/matches/QuazalJoinAsync.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/online/Endpoint.h"
#include "net/cache/PingCache.h"
#include "net/cache/UserCaches.h"
#include "net/core/NetworkManager.h"
#include "net/features/AutomatchInterface.h"
#include "net/online/matches/QuazalAdvertisementService.h"
#include "net/online/nat/NatTraversal.h"

namespace Net
{

QuazalJoinAsync::QuazalJoinAsync(QuazalAdvertisementService& service, uint32_t gathering,
                                 std::u16string password, std::shared_ptr<JoinOutcome> outcome)
    : AsyncJob(AdvertisementService::JoinJobName), QuazalAsyncJob(GetName()), mService(service),
      mGathering(gathering), mPassword(std::move(password)), mOutcome(std::move(outcome))
{}

bool QuazalJoinAsync::Step()
{
    if (bool keepRunning = true; !IsLoggedIn(keepRunning))
    {
        mOutcome->result = JoinOutcome::Result::CallFailed;
        if (!keepRunning)
        {
            dbTimeStampedTracefAux("%s - lost connection to server", GetName());
        }
        return keepRunning;
    }
    return mCall.IsInProgress() || (this->*mStage)();
}

bool QuazalJoinAsync::Start()
{
    mService.ClearCancelledParticipants();
    dbTimeStampedTracefAux("%s: initiating FetchPublicURL\n", GetName());
    mStage = &QuazalJoinAsync::FetchURL;
    return FetchURL();
}

bool QuazalJoinAsync::FetchURL()
{
    if (!mNat.MustWait(Session()))
    {
        FetchPublicURL(Session(), mCall);
        mStage = &QuazalJoinAsync::RegisterURLs;
    }
    return true;
}

bool QuazalJoinAsync::RegisterURLs()
{
    if (!mCall.HasSucceeded())
    {
        return Fail("Net::QuazalJoinAsync - FetchPublicURL failed", JoinOutcome::Result::HostUnreachable);
    }
    if (!Session().PublishLocalURLs(mCall, mGathering))
    {
        dbTimeStampedTracefAux("%s - GetPublicURL failed", GetName());
        mOutcome->result = JoinOutcome::Result::HostUnreachable;
        return false;
    }
    mStage = &QuazalJoinAsync::Join;
    return true;
}

bool QuazalJoinAsync::Join()
{
    if (!mCall.HasSucceeded())
    {
        return Fail("Net::QuazalJoinAsync - RegisterLocalURLs failed", JoinOutcome::Result::MatchGone);
    }
    Quazal::CallJoinMatch(Begin(), Session().GetMatchProtocol(), mGathering, mPassword, &mURLs);
    mStage = &QuazalJoinAsync::Probe;
    return true;
}

bool QuazalJoinAsync::Probe()
{
    if (!mCall.HasSucceeded())
    {
        const OnlineKit::ResultCode refusal = mCall.Get()->GetResultCode();
        return Fail("Net::QuazalJoinAsync - CallJoinMatch failed",
                    refusal == OnlineKit::Result::InvalidPassword         ? JoinOutcome::Result::WrongPassword
                    : refusal == OnlineKit::Result::MaxConnectionsReached ? JoinOutcome::Result::MatchFull
                                                                          : JoinOutcome::Result::MatchGone);
    }
    if (mNat.MustWaitToProbe(Session()))
    {
        return true;
    }
    // A player must not learn from his log who he is matched with while he can still back out.
    AutomatchInterface* automatch = NetworkManager::Get()->GetAutomatchInterface();
    const bool isSecret = automatch && automatch->IsPolling();

    std::vector<Quazal::StationURL> urls;
    for (const Quazal::String& text : mURLs)
    {
        const Quazal::StationURL url(text);
        if (url.GetPrincipalId() == Session().GetPrincipalId())
        {
            break; // players who came later probe this station themselves
        }
        if (!isSecret)
        {
            dbTimeStampedTracefAux("JoinMatch: lstStationURLsToProbe [%S]", url.GetText().GetText());
        }
        urls.push_back(url);
    }
    mStations = Quazal::URLProbeList(urls);
    AreNamesKnown(); // they are fetched while the probes are under way
    dbTimeStampedTracefAux("JoinMatch: initiating ProbeStations against %d users, %d URLS:",
                           mStations.probes.size(), urls.size());
    Session().StartURLProbe(mCall, mStations);
    mStage = &QuazalJoinAsync::Report;
    return true;
}

bool QuazalJoinAsync::Report()
{
    std::vector<Quazal::URLProbe> measured = mStations.probes;
    const size_t unknown = std::erase_if(measured, [this](const Quazal::URLProbe& station) {
        return !HasAnswered(station) && HasLeft(station);
    });
    if (measured.empty())
    {
        dbTimeStampedTracefAux("JoinMatch - No Ping results to report for %u players", 0);
    }
    else
    {
        const auto good = std::ranges::count_if(measured, HasAnswered);
        dbTimeStampedTracefAux(
            "JoinMatch - Reporting Ping results for %u players (good:%u, bad:%u, unknown: %u)",
            measured.size(), good, std::ssize(measured) - good, unknown);
        ReportPings(Session(), mCall, measured);
    }
    mStage = &QuazalJoinAsync::Judge;
    for (const Quazal::URLProbe& station : measured) // last, as listeners may end the session
    {
        FindCache<PingCache>()->StorePing(GetUser(station), GetPing(station));
    }
    return true;
}

bool QuazalJoinAsync::Judge()
{
    if (!AreNamesKnown())
    {
        return true;
    }
    mOutcome->result = JoinOutcome::Result::Joined;
    for (size_t i = 0; i < mStations.probes.size(); ++i)
    {
        AddStation(i, mStations.probes[i]);
    }
    if (mOutcome->result == JoinOutcome::Result::Joined)
    {
        return false;
    }
    CancelParticipation();
    mStage = &QuazalJoinAsync::Finish;
    return true;
}

void QuazalJoinAsync::AddStation(size_t index, const Quazal::URLProbe& station)
{
    const bool isHost = index == 0, hasLeft = HasLeft(station);
    const JoinPingResult ping{GetUser(station), FindCache<UserNameCache>()->Lookup(GetUser(station)).name,
                              GetPing(station),
                              (station.url.GetTypeBits() & Quazal::StationURL::BehindNat) != 0};
    const std::string label = Fault::Format("station#%d, pid=%u, name=%S, NAT=%d", index,
                                            station.url.GetPrincipalId(), ping.name, ping.isBehindNat)
                                  .substr(0, 1023);
    if (!hasLeft)
    {
        mOutcome->pings.push_back(ping);
    }
    if (HasAnswered(station))
    {
        (isHost ? mOutcome->hostUrl : mOutcome->stationUrls.emplace_back()) =
            GetStationAddress(station.url).ToString();
        if (hasLeft)
        {
            dbTimeStampedTracefAux("JoinMatch: Ping of %s was %u ms (cancelled join)", label, ping.ping);
        }
    }
    else if (hasLeft)
    {
        dbTimeStampedTracefAux("JoinMatch: Ping of %s was infinite (ignoring)", label);
    }
    else if (isHost)
    {
        dbTimeStampedTracefAux("JoinMatch: Ping of %s was infinite (unable to connect)", label);
        mOutcome->result = JoinOutcome::Result::HostUnreachable;
    }
    else
    {
        dbTimeStampedTracefAux("JoinMatch: Ping of %s was infinite (ignoring - not the host)", label);
    }
}

/// The players learn who could not be reached.
void QuazalJoinAsync::CancelParticipation()
{
    std::vector<uint32_t> silent;
    for (const Quazal::URLProbe& station : mStations.probes)
    {
        if (!HasAnswered(station) && !HasLeft(station))
        {
            silent.push_back(station.url.GetPrincipalId());
        }
    }
    dbTimeStampedTracefAux("JoinMatch: Cancelling participation with %d badPids\n", silent.size());
    Quazal::CallLeaveMatch(Begin(), Session().GetMatchProtocol(), mGathering, true, silent);
}

bool QuazalJoinAsync::Finish()
{
    if (!mCall.HasSucceeded())
    {
        mCall.LogResult(GetName());
    }
    return false;
}

/// Queues those that aren't.
bool QuazalJoinAsync::AreNamesKnown() const
{
    UserNameCache& names = *FindCache<UserNameCache>();
    return std::ranges::count_if(mStations.probes, [&](const Quazal::URLProbe& station) {
               return names.Lookup(GetUser(station)).state == CacheEntry::State::Pending;
           }) == 0;
}

bool QuazalJoinAsync::HasLeft(const Quazal::URLProbe& station) const
{
    return mService.FindCancelledParticipant(mGathering, GetUser(station)) != nullptr;
}

bool QuazalJoinAsync::Fail(const char* failure, JoinOutcome::Result result)
{
    mCall.LogResult(failure);
    mOutcome->result = result;
    return false;
}

}
