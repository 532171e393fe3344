#include "net/online/nat/NatTraversal.h"

#include <algorithm>
#include <deque>

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Options.h"
#include "kits/host/Sockets.h"
#include "net/core/Lock.h"
#include "net/core/NetworkManager.h"
#include "net/core/WinTransport.h"
#include "net/session/SessionManager.h"

namespace Net
{

namespace
{

// A probe begins with these letters, the length of the sender's public URL in one byte, and that URL.
constexpr uint8_t ProbeLetters[] = {'Q', 'N', 'A'};
constexpr size_t ProbeHeaderSize = sizeof ProbeLetters + 1;
constexpr size_t MaxReportedUrlSize = 255;

constexpr size_t MaxWaitingProbes = 4096; // while the wire is busy; probes are repeated anyway

/// Keeps the online layer's probes until the transport's housekeeping sends them. It belongs to the session
/// and may outlive the transport.
class MyNATAdapter : public Quazal::NATTransportAdapter
{
public:
    MyNATAdapter(NatSession::Finder findSession, bool tracesProbes)
        : mFindSession(findSession), mTracesProbes(tracesProbes)
    {}

    bool GetPacketHeader(const uint8_t** data, uint32_t* size) override
    {
        const ScopedLock lock;
        const NatSession* session = mFindSession();
        std::string url = session ? session->GetPublicURL() : "";
        if (!session)
        {
            dbTimeStampedTracefAux("WinTransport - GetPacketHeader reported address empty, size = %u (no "
                                   "RendezvousManager::Instance()!)",
                                   ProbeHeaderSize);
        }
        else if (url.size() > MaxReportedUrlSize)
        {
            dbTimeStampedTracefAux(
                "WinTransport - GetPacketHeader reported address empty, size = %u (url too long!)",
                ProbeHeaderSize);
            url.clear();
        }
        std::ranges::copy(ProbeLetters, mHeader);
        mHeader[sizeof ProbeLetters] = uint8_t(url.size());
        std::ranges::copy(url, mHeader + ProbeHeaderSize);
        *data = mHeader;
        *size = uint32_t(ProbeHeaderSize + url.size());
        return true;
    }

    void SendProbe(const Quazal::StationURL& destination, const uint8_t* bytes, uint32_t size) override
    {
        const ScopedLock lock;
        const Address to = GetStationAddress(destination);
        if (!to.IsValid() || mOutgoing.size() >= MaxWaitingProbes)
        {
            return;
        }
        mOutgoing.push_back({to, ByteVector(bytes, bytes + size)});
        if (mTracesProbes)
        {
            dbTimeStampedTracefAux("WinTransport - Sent Quazal NAT Probe to %s (requested=%S)", to.ToString(),
                                   destination.GetText().GetText());
        }
    }

    /// A probe that fails is lost; when the wire is busy, the rest wait for the next time.
    void SendQueued(Transport& transport)
    {
        while (!mOutgoing.empty())
        {
            const Wire::Outgoing& probe = mOutgoing.front();
            // The URLs are a stranger's, who must not make us shout into our own network.
            const Wire::SendResult result = probe.to.ip != transport.GetBroadcastAddress().ip
                                                ? transport.SendRaw(probe.to, probe.datagram)
                                                : Wire::SendResult::Sent;
            if (result == Wire::SendResult::Busy)
            {
                return;
            }
            if (result == Wire::SendResult::Failed)
            {
                const int code = sock::LastError();
                dbTimeStampedTracefAux("WinTransport - sendto failed with %d:%s", code,
                                       WinsockErrorName(code));
            }
            mOutgoing.pop_front();
        }
    }

private:
    const NatSession::Finder mFindSession;
    const bool mTracesProbes;
    std::deque<Wire::Outgoing> mOutgoing; // oldest first
    uint8_t mHeader[ProbeHeaderSize + MaxReportedUrlSize] = {};
};

class QuazalLogDevice : public Quazal::LogDevice
{
public:
    void Write(const std::u16string& line) override { dbTimeStampedTracefAux("QuazalLog - [%S]", line); }
};

/// What the difference between the address that a probe came from and the one that its sender was told by the
/// service says about the router in front of him.
void TraceProbe(const Address& from, std::string reported)
{
    std::ranges::replace_if(
        reported, [](unsigned char c) { return c < ' ' || c > '~'; }, '?');
    const Address told = GetStationAddress(Quazal::StationURL(Fault::ToWide(reported)));
    const char* kind = reported.empty()         ? "server probe"
                       : told.port != from.port ? "strict"
                       : told.ip == from.ip     ? "direct"
                                                : "open";
    dbTimeStampedTracefAux("WinTransport - Received Quazal NAT probe from [%s], reported = [%s] (%s)",
                           from.ToString(), reported, kind);
}

}

void NatTraversal::Install(Transport& transport, NatSession::Finder findSession)
{
    const ScopedLock lock;
    transport.SetEventHandler(std::unique_ptr<NatTraversal>(new NatTraversal(transport, findSession)));
}

NatTraversal::NatTraversal(Transport& transport, NatSession::Finder findSession)
    : mTransport(transport), mFindSession(findSession),
      mTracesProbes(!Plat::Options::Get("transportlog").empty())
{
    dbTimeStampedTracefAux("WinTransport - Quazal address string = %S",
                           Fault::ToWide(transport.GetLocalAddress().ToStationURL()));
}

NatTraversal::~NatTraversal()
{
    if (mLogDevice && OnlineKit::GetLogDevice() == mLogDevice.get())
    {
        OnlineKit::SetLogDevice(nullptr);
    }
}

bool NatTraversal::HandleRawDatagram(const Address& from, std::span<const uint8_t> datagram)
{
    const NatSession* session = mFindSession();
    if (!session || !session->GetTransportAdapter() || datagram.size() < ProbeHeaderSize ||
        !std::ranges::equal(datagram.first(sizeof ProbeLetters), ProbeLetters))
    {
        return false;
    }
    const size_t urlSize = datagram[sizeof ProbeLetters];
    if (datagram.size() < ProbeHeaderSize + urlSize)
    {
        return false;
    }
    if (mTracesProbes)
    {
        const auto url = datagram.subspan(ProbeHeaderSize, urlSize);
        TraceProbe(from, {url.begin(), url.end()});
    }
    const Quazal::NATTraversalClient* client = session->GetNATTraversalClient();
    if (Quazal::ConnectivityManager* manager = client ? client->GetConnectivityManager() : nullptr)
    {
        const auto payload = datagram.subspan(ProbeHeaderSize + urlSize);
        manager->ReceiveProbe(payload.data(), payload.size(), Fault::ToWide(from.ToStationURL()));
    }
    return true;
}

void NatTraversal::Housekeeping()
{
    const ScopedLock lock;
    NatSession* session = mFindSession();
    if (!session)
    {
        return;
    }
    if (!session->GetNATTraversalClient() && session->IsLoggedIn())
    {
        StartClient(*session);
    }
    OnlineKit::RunPendingWork();
    if (Quazal::NATTransportAdapter* adapter = session->GetTransportAdapter())
    {
        static_cast<MyNATAdapter*>(adapter)->SendQueued(mTransport);
    }
}

void NatTraversal::StartClient(NatSession& session)
{
    session.CreateNATTraversalClient(std::make_unique<MyNATAdapter>(mFindSession, mTracesProbes));
    if (!session.GetNATTraversalClient())
    {
        return;
    }
    if (!OnlineKit::GetLogDevice())
    {
        mLogDevice = std::make_unique<QuazalLogDevice>();
        OnlineKit::SetLogDevice(mLogDevice.get());
    }
    OnlineKit::AddLogFlags(OnlineKit::LogProbes);
}

Quazal::StationURL GetLocalStationURL()
{
    const ScopedLock lock;
    const NetworkManager* manager = NetworkManager::Get();
    SessionManager* sessions = manager ? manager->GetSessionManager() : nullptr;
    const Address local = sessions ? sessions->GetTransport().GetLocalAddress() : Address();
    return Quazal::StationURL(Fault::ToWide(local.ToStationURL()));
}

Address GetStationAddress(const Quazal::StationURL& url)
{
    sock::Address address;
    if (!sock::ParseAddress(Fault::ToNarrow(url.GetAddress()), address))
    {
        return {};
    }
    address.port = url.GetPort();
    return address;
}

}
