#pragma once

#include "net/core/Clock.h"
#include "net/online/session/RendezvousManager.h"

/// What the jobs share that deal with other stations' addresses.
namespace Net
{

/// The session gets its NAT traversal a moment after the login. A job waits for it, but not for ever: then
/// its calls fail.
class NatPatience
{
public:
    bool MustWait(const RendezvousManager& session) const;
    /// Also while the last probe, of whichever job, may still run.
    bool MustWaitToProbe(const RendezvousManager& session) const;

private:
    const int64_t mStart = GetSteadySeconds();
};

/// Begins the call that asks how the world sees this machine.
void FetchPublicURL(RendezvousManager& session, RendezvousManager::Context& call);

inline UserId GetUser(const Quazal::URLProbe& probe)
{
    return UserId(probe.url.GetPrincipalId());
}

inline bool HasAnswered(const Quazal::URLProbe& probe)
{
    return probe.roundTrip >= 0;
}

/// Milliseconds, or SlotInfo::Unreachable.
uint16_t GetPing(const Quazal::URLProbe& probe);

/// Begins the call by which the probed users learn the result too.
void ReportPings(RendezvousManager& session, RendezvousManager::Context& call,
                 const std::vector<Quazal::URLProbe>& probes);

}
