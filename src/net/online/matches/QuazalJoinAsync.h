#pragma once

#include "net/online/AdvertisementService.h"
#include "net/online/matches/StationProbes.h"
#include "net/online/session/QuazalAsyncJob.h"

namespace Net
{

class QuazalAdvertisementService;

/// Enters a game at the service and probes those who are in it, which also opens the way through their
/// routers. The host must answer; the others can be reached through him. Players who have left meanwhile
/// are ignored.
class QuazalJoinAsync final : public AsyncJob, private QuazalAsyncJob
{
public:
    QuazalJoinAsync(QuazalAdvertisementService& service, uint32_t gathering, std::u16string password,
                    std::shared_ptr<JoinOutcome> outcome);

    bool Step() override;

private:
    // Each runs when the call before it has ended, and answers whether the job goes on.
    bool Start();
    bool FetchURL();
    bool RegisterURLs();
    bool Join();
    bool Probe();
    bool Report();
    bool Judge();
    bool Finish();

    bool AreNamesKnown() const;
    bool HasLeft(const Quazal::URLProbe& station) const;
    void AddStation(size_t index, const Quazal::URLProbe& station);
    void CancelParticipation();
    bool Fail(const char* failure, JoinOutcome::Result result);

    QuazalAdvertisementService& mService;
    const uint32_t mGathering;
    const std::u16string mPassword;
    const std::shared_ptr<JoinOutcome> mOutcome;
    bool (QuazalJoinAsync::*mStage)() = &QuazalJoinAsync::Start;
    NatPatience mNat;
    std::vector<Quazal::String> mURLs;
    Quazal::URLProbeList mStations; // the host's first
};

}
