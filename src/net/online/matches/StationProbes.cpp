#include "net/online/matches/StationProbes.h"

#include <algorithm>

#include "net/features/MatchInfo.h"

namespace Net
{

bool NatPatience::MustWait(const RendezvousManager& session) const
{
    constexpr int64_t patienceSeconds = 20;
    return !session.GetNATTraversalClient() && GetSteadySeconds() - mStart < patienceSeconds;
}

bool NatPatience::MustWaitToProbe(const RendezvousManager& session) const
{
    return MustWait(session) || !session.IsURLProbeOverdue();
}

void FetchPublicURL(RendezvousManager& session, RendezvousManager::Context& call)
{
    Quazal::ProtocolCallContext* context = call.BeginNamed();
    if (Quazal::ConnectivityManager* connectivity = session.GetConnectivityManager())
    {
        connectivity->FetchPublicURL(context);
    }
}

uint16_t GetPing(const Quazal::URLProbe& probe)
{
    return HasAnswered(probe) ? uint16_t(std::min(probe.roundTrip, SlotInfo::Unreachable - 1))
                              : SlotInfo::Unreachable;
}

void ReportPings(RendezvousManager& session, RendezvousManager::Context& call,
                 const std::vector<Quazal::URLProbe>& probes)
{
    std::vector<uint32_t> users, pings;
    for (const Quazal::URLProbe& probe : probes)
    {
        users.push_back(probe.url.GetPrincipalId());
        pings.push_back(uint32_t(probe.roundTrip));
    }
    Quazal::CallReportPings(call.BeginNamed(), session.GetMatchProtocol(), users, pings);
}

}
