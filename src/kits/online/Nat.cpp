#include "kits/online/Nat.h"

#include <algorithm>
#include <map>

#include "kits/fault/Format.h"
#include "kits/fault/Rand.h"
#include "kits/fault/Utf.h"
#include "kits/online/Line.h"
#include "kits/online/Method.h"

using namespace OnlineKit;

namespace
{
constexpr uint32_t ProbeIntervalMs = 500, PublicUrlTimeoutMs = 3000;
constexpr size_t MaxUrlsOfStation = 8; // the URLs are a stranger's, and each costs datagrams
constexpr size_t MaxWaitingAnswers = 256;
constexpr uint32_t ProbeBackMs = 3000;
constexpr size_t MaxProbedBack = 64;             // stations at once
constexpr uint32_t KeepAliveIntervalMs = 20'000; // routers forget a silent port after 30 seconds and more

std::vector<Quazal::ConnectivityManager*> connectivityManagers;

std::string DescribeAddress(uint32_t ip, uint16_t port)
{
    return Fault::Format("udp:/address=%s;port=%u", sock::ToText(ip), port);
}

Quazal::StationURL GetServiceUrl(const Line& line)
{
    return Quazal::StationURL(Fault::ToWide(DescribeAddress(line.GetAddress().ip, line.GetAddress().port)));
}

bool IsOwnAddress(uint32_t ip)
{
    std::vector<sock::Interface> interfaces;
    return sock::ListInterfaces(interfaces) && std::ranges::count(interfaces, ip, &sock::Interface::ip) > 0;
}
}

namespace Quazal
{

URLProbeList::URLProbeList(const std::vector<StationURL>& urls)
{
    std::map<uint32_t, size_t> placeOf;
    for (const StationURL& url : urls)
    {
        const auto [place, isNew] = placeOf.emplace(url.GetPrincipalId(), probes.size());
        if (isNew)
        {
            probes.push_back({url, {}});
        }
        probes[place->second].urls.push_back(url);
    }
}

struct ConnectivityManager::Round
{
    struct Sent
    {
        size_t station, url;
        uint64_t time;
    };

    Probe::Kind kind;
    URLProbeList list;
    uint32_t callId = 0; // 0: another station has asked for it
    uint64_t nextSending = 0, end = 0;
    std::map<uint32_t, Sent> sent = {}; // by serial, which is new each time: a late answer is timed truly
};

ConnectivityManager::ConnectivityManager(Line& line)
    : mLine(line.weak_from_this()), mPrincipalId(line.station.principalId)
{
    connectivityManagers.push_back(this);
}

ConnectivityManager::~ConnectivityManager()
{
    const KitLock lock;
    Calls::CancelAllOf(this);
    std::erase(connectivityManagers, this);
}

bool ConnectivityManager::RegisterTransportAdapter(NATTransportAdapter* adapter)
{
    const KitLock lock;
    if (mAdapter || !adapter)
    {
        return false;
    }
    mAdapter = adapter;
    return true;
}

bool ConnectivityManager::UnregisterTransportAdapter()
{
    const KitLock lock;
    return std::exchange(mAdapter, nullptr) != nullptr;
}

bool ConnectivityManager::FetchPublicURL(ProtocolCallContext* context)
{
    const KitLock lock;
    if (!Calls::Begin(context))
    {
        return false;
    }
    const std::shared_ptr<Line> line = mLine.lock();
    if (!line || !line->IsUp() || !mAdapter)
    {
        Calls::End(*context, Result::ConnectionFailure);
        return false;
    }
    const StationURL service = GetServiceUrl(*line);
    mNextKeepAlive = SystemClock::GetTime() + KeepAliveIntervalMs;
    StartRound(*context, std::make_shared<Round>(Round{Probe::WhatIsMyAddress, URLProbeList({service})}),
               PublicUrlTimeoutMs, nullptr);
    return true;
}

bool ConnectivityManager::GetPublicURL(StationURL& out) const
{
    const KitLock lock;
    if (mPublicURL)
    {
        out = *mPublicURL;
    }
    return mPublicURL.has_value();
}

bool ConnectivityManager::ProbeStations(ProtocolCallContext* context, URLProbeList& list, uint32_t timeoutMs)
{
    const KitLock lock;
    if (!Calls::Begin(context))
    {
        return false;
    }
    if (!mAdapter)
    {
        Calls::End(*context, Result::ConnectionFailure);
        return false;
    }
    const auto round = std::make_shared<Round>(Round{Probe::Ping, list});
    for (URLProbe& probe : round->list.probes)
    {
        probe.roundTrip = -1;
    }
    StartRound(*context, round, timeoutMs, [round, &list](Message&) { list = round->list; });
    RequestProbes(list);
    return true;
}

void ConnectivityManager::RequestProbes(const URLProbeList& list)
{
    Methods::Ids stations;
    for (const URLProbe& probe : list.probes)
    {
        stations.push_back(probe.url.GetPrincipalId());
    }
    const std::shared_ptr<Line> line = mLine.lock();
    ProtocolCallContext unheeded; // whether it worked shows in the answers to the probes
    if (line && line->IsUp() && !stations.empty() && Calls::Begin(&unheeded))
    {
        line->Call<Methods::RequestProbes>(unheeded, this, Calls::TimeoutMs, nullptr, stations);
    }
}

void ConnectivityManager::ProbeBack(const StationURL& url)
{
    const auto isForOthers = [](const auto& round) { return round->callId == 0; };
    const auto place = std::ranges::find_if(mRounds, [&](const auto& round) {
        return isForOthers(round) && round->list.probes[0].url.GetPrincipalId() == url.GetPrincipalId();
    });
    const uint64_t end = SystemClock::GetTime() + ProbeBackMs;
    if (place != mRounds.end())
    {
        (*place)->list = URLProbeList({url});
        (*place)->end = end;
        (*place)->sent.clear();
    }
    else if (size_t(std::ranges::count_if(mRounds, isForOthers)) < MaxProbedBack)
    {
        mRounds.push_back(std::make_shared<Round>(Round{Probe::Ping, URLProbeList({url}), 0, 0, end}));
    }
}

/// The public URL that others were told holds only as long as the router remembers the port.
void ConnectivityManager::KeepRouterOpen(uint64_t now)
{
    if (!mPublicURL || now < mNextKeepAlive)
    {
        return;
    }
    mNextKeepAlive = now + KeepAliveIntervalMs;
    if (const std::shared_ptr<Line> line = mLine.lock(); line && line->IsUp())
    {
        mOutgoing.push_back({GetServiceUrl(*line), {Probe::WhatIsMyAddress, Crt::RandStrong()}});
    }
}

void ConnectivityManager::StartRound(ProtocolCallContext& context, std::shared_ptr<Round> round,
                                     uint32_t timeoutMs, ResultReader reader)
{
    round->callId = context.GetCallId();
    round->end = SystemClock::GetTime() + timeoutMs;
    Calls::Start(context, this, this, ~0u, std::move(reader)); // the round ends it
    mRounds.push_back(std::move(round));
}

bool ConnectivityManager::Step(Round& round, uint64_t now)
{
    if (round.callId != 0 && !Calls::IsWaiting(round.callId))
    {
        return false;
    }
    std::vector<URLProbe>& probes = round.list.probes;
    const bool isComplete = std::ranges::count(probes, -1, &URLProbe::roundTrip) == 0;
    if (isComplete || now >= round.end)
    {
        const bool hasFailed = !isComplete && round.kind == Probe::WhatIsMyAddress;
        if (round.callId != 0)
        {
            Calls::Answer(this, round.callId, hasFailed ? Result::NoPublicAddress : Result::Success, {});
        }
        return false;
    }
    if (now < round.nextSending)
    {
        return true;
    }
    round.nextSending = now + ProbeIntervalMs;
    for (size_t station = 0; station < probes.size(); ++station)
    {
        const URLProbe& probe = probes[station];
        for (size_t url = 0; probe.roundTrip < 0 && url < std::min(probe.urls.size(), MaxUrlsOfStation);
             ++url)
        {
            const uint32_t serial = Crt::RandStrong(); // so that only its receiver can answer the probe
            round.sent[serial] = {station, url, now};
            mOutgoing.push_back(
                {probe.urls[url],
                 {.kind = round.kind, .serial = serial, .principalId = probe.url.GetPrincipalId()}});
        }
    }
    return true;
}

void ConnectivityManager::RunAll()
{
    std::vector<std::pair<NATTransportAdapter*, std::vector<Outgoing>>> sendings;
    {
        const KitLock lock;
        for (ConnectivityManager* manager : connectivityManagers)
        {
            std::erase_if(manager->mRounds,
                          [&](const auto& round) { return !manager->Step(*round, SystemClock::GetTime()); });
            manager->KeepRouterOpen(SystemClock::GetTime());
            if (std::vector<Outgoing> all = std::exchange(manager->mOutgoing, {});
                manager->mAdapter && !all.empty())
            {
                sendings.emplace_back(manager->mAdapter, std::move(all));
            }
        }
    }
    for (const auto& [adapter, all] : sendings)
    {
        for (const Outgoing& outgoing : all)
        {
            const uint8_t* header = nullptr;
            uint32_t size = 0;
            if (!adapter->GetPacketHeader(&header, &size))
            {
                continue;
            }
            Message datagram = Message::FromBytes(header, size);
            outgoing.probe.AppendTo(datagram);
            adapter->SendProbe(outgoing.to, datagram.GetBytes().data(), uint32_t(datagram.GetBytes().size()));
        }
    }
}

bool ConnectivityManager::ReceiveProbe(const uint8_t* payload, size_t size, const String& senderURL)
{
    const KitLock lock;
    const std::optional<Probe> probe = Probe::Parse({payload, size});
    if (!probe)
    {
        return false;
    }
    const bool isForUs = probe->principalId == 0 || probe->principalId == mPrincipalId;
    if (probe->kind != Probe::Ping)
    {
        TakeAnswer(*probe);
    }
    else if (isForUs && mOutgoing.size() < MaxWaitingAnswers)
    {
        mOutgoing.push_back({StationURL(senderURL), {Probe::Pong, probe->serial}});
    }
    return true;
}

void ConnectivityManager::TakeAnswer(const Probe& answer)
{
    for (const std::shared_ptr<Round>& round : mRounds)
    {
        const auto found = round->sent.find(answer.serial);
        const Probe::Kind expected = round->kind == Probe::Ping ? Probe::Pong : Probe::YourAddress;
        if (found == round->sent.end() || answer.kind != expected)
        {
            continue;
        }
        URLProbe& probe = round->list.probes[found->second.station];
        if (probe.roundTrip >= 0)
        {
            continue;
        }
        probe.url = probe.urls[found->second.url];
        probe.roundTrip = int32_t(SystemClock::GetTime() - found->second.time);
        Log(Fault::Format("%S answered after %d ms", probe.url.GetText().GetText(), probe.roundTrip),
            LogProbes);
        if (answer.kind == Probe::YourAddress)
        {
            mPublicURL = MakePublicURL(answer);
        }
    }
}

StationURL ConnectivityManager::MakePublicURL(const Probe& answer) const
{
    const int type = StationURL::Public | (IsOwnAddress(answer.ip) ? 0 : StationURL::BehindNat);
    return StationURL(Fault::ToWide(
        Fault::Format("%s;PID=%u;type=%d", DescribeAddress(answer.ip, answer.port), mPrincipalId, type)));
}

bool NATTraversalClient::Bind(const Station* station)
{
    const KitLock lock;
    if (!ServiceClient::Bind(station))
    {
        return false;
    }
    mManager.reset(new ConnectivityManager(*station->line));
    return true;
}

bool NATTraversalClient::Unbind()
{
    const KitLock lock;
    mManager.reset();
    return ServiceClient::Unbind();
}

void NATTraversalClient::OnProbeRequest(const StationURL& url)
{
    if (mManager)
    {
        mManager->ProbeBack(url);
    }
}

}
