#include "net/core/WinTransport.h"

#include <algorithm>
#include <utility>

#include "kits/fault/Fault.h"

namespace Net
{

namespace
{
constexpr int WouldBlock = 10035;
constexpr int Interrupted = 10004;
constexpr int TooLarge = 10040;
constexpr int Reset = 10054; // a peer's port is closed; says nothing about this socket
constexpr int MaxLoggedFailures = 16;

/// The format ends in "%d:%s" for the last error's code and name.
template<class... A> void TraceError(const char* format, const A&... args)
{
    const int code = sock::LastError();
    dbTimeStampedTracefAux(format, args..., code, WinsockErrorName(code));
}

sock::Socket CreateSocket(uint16_t port, bool broadcasts, bool shared)
{
    sock::Socket socket = sock::Create(false);
    if (socket == sock::kNone)
    {
        TraceError("WinTransport - Unable to create socket %d:%s");
        return sock::kNone;
    }
    if (shared && !sock::SetReuse(socket))
    {
        TraceError("WinTransport - Unable to set SO_REUSEADDR %d:%s (continuing)");
    }
    if (!sock::Bind(socket, port, shared))
    {
        TraceError("WinTransport - Unable to bind to favored port %hu - %d:%s", port);
        sock::Close(socket);
    }
    else if (!sock::SetNonBlocking(socket))
    {
        TraceError("WinTransport - Unable to set nonblocking I/O %d:%s");
        sock::Close(socket);
    }
    else if (broadcasts && !sock::SetBroadcast(socket))
    {
        TraceError("WinTransport - Unable to set for BROADCASTs %d:%s (continuing)");
    }
    return socket;
}

std::string DescribeFamily(int family)
{
    if (family == 2)
    {
        return "AF_INET";
    }
    if (family == 17)
    {
        return "AF_NETBIOS";
    }
    if (family == 23)
    {
        return "AF_INET6";
    }
    return std::to_string(family);
}

std::string DescribeInterfaceFlags(int flags)
{
    static constexpr const char* names[] = {"IFF_UP ", "IFF_BROADCAST ", "IFF_LOOPBACK ", "IFF_POINTTOPOINT ",
                                            "IFF_MULTICAST "};
    std::string text;
    for (size_t bit = 0; bit < std::size(names); ++bit)
    {
        text += flags >> bit & 1 ? names[bit] : "";
    }
    return text;
}

/// What the machine's own name stands for.
std::vector<uint32_t> LogHost()
{
    std::string name;
    sock::HostInfo host;
    if (!sock::GetHostName(name))
    {
        TraceError("WinTransport - gethostname failed %d:%s");
        return {};
    }
    if (!sock::Resolve(name, host))
    {
        dbTimeStampedTracefAux("WinTransport - gethostbyname(%s) returned null", name);
        return {};
    }
    std::string aliases;
    for (const std::string& alias : host.aliases)
    {
        aliases += (aliases.empty() ? "" : " ") + alias;
    }
    dbTimeStampedTracefAux("WinTransport - Host Name: %s, aliases: %s, type=%s, len=%d", host.name, aliases,
                           DescribeFamily(host.family), host.length);
    for (size_t i = 0; i < host.addresses.size(); ++i)
    {
        dbTimeStampedTracefAux("WinTransport - Host IP Address #%d: %s", i, sock::ToText(host.addresses[i]));
    }
    return host.addresses;
}

/// Answers the addresses under which others reach this machine, the best one first.
std::vector<uint32_t> LogNetworkAdapters()
{
    std::vector<uint32_t> addresses = LogHost();
    std::vector<sock::Interface> interfaces;
    if (!sock::ListInterfaces(interfaces))
    {
        TraceError("WinTransport - WSAIoctl failed %d:%s");
    }
    if (interfaces.size() > 2) // one of them is the loopback
    {
        dbTimeStampedTracefAux("WinTransport - WARNING, MultipleNetwork adapters may cause problems");
    }
    for (size_t i = 0; i < interfaces.size(); ++i)
    {
        const sock::Interface& one = interfaces[i];
        dbTimeStampedTracefAux("WinTransport - Interface #%d: ip:%s, broadcast:%s, flags=%s", i,
                               sock::ToText(one.ip), sock::ToText(one.broadcast),
                               DescribeInterfaceFlags(one.flags));
        const bool isUpAndNoLoopback = (one.flags & 5) == 1;
        if (addresses.empty() && isUpAndNoLoopback)
        {
            addresses.push_back(one.ip);
        }
    }
    return addresses;
}

void StartSockets()
{
    int low = 0, high = 0;
    if (const int error = sock::Startup(low, high))
    {
        dbTimeStampedTracefAux("WinTransport - WSAStartup returned error %d:%s", error,
                               WinsockErrorName(error));
    }
    else if (low != 2 || high != 2)
    {
        dbTimeStampedTracefAux("WinTransport - WSAStartup started wrong version %d.%d", low, high);
    }
}
}

WinTransport::WinTransport(uint16_t gamePort)
{
    StartSockets();
    const bool isBroadcastPortOurs = OpenBroadcastPort();
    bool hasGamePort = isBroadcastPortOurs;
    if (gamePort != 0 && gamePort != BroadcastPort && OpenGamePort(gamePort))
    {
        hasGamePort = true;
    }
    if (!hasGamePort)
    {
        OpenRandomPort();
    }
    if (!isBroadcastPortOurs)
    {
        BroadcastFromGamePort();
    }
    if (!mPorts.empty())
    {
        mLocalIps = LogNetworkAdapters();
    }
}

WinTransport::~WinTransport()
{
    for (Port& port : mPorts)
    {
        sock::Close(port.socket);
    }
}

/// True when the port is ours alone, so that it can take the game's own traffic too.
bool WinTransport::OpenBroadcastPort()
{
    bool isOurs = true;
    sock::Socket socket = CreateSocket(BroadcastPort, true, false);
    if (socket == sock::kNone)
    {
        dbTimeStampedTracefAux(
            "WinTransport - CreateSocket broadcast port previously in use, trying for a shared port");
        isOurs = false;
        socket = CreateSocket(BroadcastPort, true, true);
    }
    else
    {
        dbTimeStampedTracefAux("WinTransport - CreateSocket exclusive broadcast socket was available.");
    }
    if (socket == sock::kNone)
    {
        dbTimeStampedTracefAux("WinTransport - CreateSocket failed broadcast socket, broadcasts unavailable");
        return false;
    }
    dbTimeStampedTracefAux("WinTransport - CreateSocket listening for broadcasts on default port");
    mPorts.push_back({socket, BroadcastPort, true});
    return isOurs;
}

/// A game is joined at the address that its broadcasts come from, and only one program hears what is sent to
/// a shared port.
void WinTransport::BroadcastFromGamePort()
{
    if (mPorts.size() > 1 && sock::SetBroadcast(mPorts[0].socket))
    {
        mPorts[0].broadcasts = true;
        mPorts[1].broadcasts = false;
    }
}

bool WinTransport::OpenGamePort(uint16_t number)
{
    const sock::Socket socket = CreateSocket(number, false, false);
    if (socket == sock::kNone)
    {
        dbTimeStampedTracefAux(
            "WinTransport - unable to run game traffic over %hu, defaulting to random port", number);
        return false;
    }
    dbTimeStampedTracefAux("WinTransport - running game traffic over %hu", number);
    mPorts.insert(mPorts.begin(), {socket, number, false});
    return true;
}

void WinTransport::OpenRandomPort()
{
    sock::Socket socket = CreateSocket(0, false, false);
    sock::Address bound;
    if (socket == sock::kNone)
    {
        dbTimeStampedTracefAux(
            "WinTransport - unable to run game traffic over random port - network unavailable");
    }
    else if (!sock::GetLocal(socket, bound))
    {
        TraceError(
            "WinTransport - getsockname failed unable to determine local port %d:%s, network unavailable");
        sock::Close(socket);
    }
    else
    {
        dbTimeStampedTracefAux("WinTransport - running game traffic over random port %hu", bound.port);
        mPorts.insert(mPorts.begin(), {socket, bound.port, false});
    }
}

Address WinTransport::GetLocalAddress() const
{
    return mLocalIps.empty() ? Address() : sock::Address{mLocalIps[0], mPorts[0].number};
}

Address WinTransport::GetBroadcastAddress() const
{
    return sock::Address{0xFFFFFFFF, BroadcastPort};
}

Wire::SendResult WinTransport::Send(const Address& to, std::span<const uint8_t> datagram)
{
    const bool isBroadcast = to == GetBroadcastAddress();
    SendResult result = SendResult::Failed;
    for (const Port& port : mPorts)
    {
        if (isBroadcast && !port.broadcasts)
        {
            continue;
        }
        const int size = int(datagram.size());
        if (sock::SendTo(port.socket, datagram.data(), size, sock::Address(to)) == size)
        {
            mSendFailures = 0;
            result = SendResult::Sent;
        }
        else if (sock::LastError() == WouldBlock)
        {
            result = result == SendResult::Sent ? result : SendResult::Busy;
        }
        else
        {
            if (!isBroadcast && mSendFailures < MaxLoggedFailures)
            {
                ++mSendFailures;
                TraceError("WinTransport - sendto s[%d] failed with %d:%s", &port - mPorts.data());
            }
            sock::TakePendingError(port.socket); // or the next call would fail with it
            continue;
        }
        if (!isBroadcast)
        {
            break;
        }
    }
    return result;
}

size_t WinTransport::SendMany(std::span<const Outgoing> datagrams)
{
    size_t done = 0;
    while (done < datagrams.size())
    {
        std::array<sock::Departure, BatchSize> batch;
        size_t size = 0;
        for (; size < batch.size() && done + size < datagrams.size(); ++size)
        {
            const Outgoing& next = datagrams[done + size];
            if (next.to == GetBroadcastAddress())
            {
                break;
            }
            batch[size] = {sock::Address(next.to), next.datagram};
        }
        const int sent =
            size > 1 && !mPorts.empty() ? sock::SendMany(mPorts[0].socket, std::span(batch).first(size)) : 0;
        if (sent > 0)
        {
            done += size_t(sent);
            mSendFailures = 0;
        }
        else if (Send(datagrams[done].to, datagrams[done].datagram) == SendResult::Busy)
        {
            break;
        }
        else
        {
            ++done;
        }
    }
    return done;
}

bool WinTransport::Receive(Address& from, ByteVector& datagram)
{
    while (mNextArrival < mArrivalCount || (!std::exchange(mIsDrained, false) && ReceiveMore()))
    {
        const int index = mNextArrival++;
        const sock::Arrival& arrival = mArrivals[index];
        if (arrival.size < 0)
        {
            TraceReceiveFailure(TooLarge);
        }
        else if (!IsOwnEcho(arrival.from))
        {
            const auto start = mBuffers.begin() + index * ptrdiff_t(MaxReceivedSize);
            datagram.assign(start, start + arrival.size);
            from = arrival.from;
            return true;
        }
    }
    datagram.clear();
    return false;
}

/// Broadcasts leave over all adapters and come back over each. The one from our local address passes, as on a
/// machine with a single adapter: whoever listens knows that address.
bool WinTransport::IsOwnEcho(const Address& from) const
{
    const auto isFrom = [&](const Port& port) { return port.broadcasts && port.number == from.port; };
    return std::ranges::any_of(mPorts, isFrom) && from != GetLocalAddress() &&
           std::ranges::find(mLocalIps, from.ip) != mLocalIps.end();
}

/// Takes what waits at the first port that has something.
bool WinTransport::ReceiveMore()
{
    for (mArrivalPort = 0; mArrivalPort < mPorts.size(); ++mArrivalPort)
    {
        const int count =
            sock::ReceiveMany(mPorts[mArrivalPort].socket, mBuffers.data(), MaxReceivedSize, mArrivals);
        if (count > 0)
        {
            mArrivalCount = count;
            mNextArrival = 0;
            mIsDrained = mArrivalPort + 1 == mPorts.size() && count < BatchSize;
            return true;
        }
        const int error = sock::LastError();
        if (error != WouldBlock && error != Interrupted && error != Reset)
        {
            TraceReceiveFailure(error);
            sock::TakePendingError(mPorts[mArrivalPort].socket);
        }
    }
    return false;
}

void WinTransport::TraceReceiveFailure(int error)
{
    if (mReceiveFailures < MaxLoggedFailures)
    {
        ++mReceiveFailures;
        dbTimeStampedTracefAux("WinTransport - recvfrom s[%d] failed with %d:%s", mArrivalPort, error,
                               WinsockErrorName(error));
    }
}

const char* WinsockErrorName(int code)
{
    struct Name
    {
        int code;
        const char* text;
    };
    static constexpr Name names[] = {
        {0, "the last operation completed successfully"},
        {10004, "WSAEINTR: Blocking call cancelled"},
        {10014, "WSAEFAULT: The namelen argument is incorrect."},
        {10022, "WSAEINVAL: app version not supported by DLL"},
        {10024, "WSAEMFILE: no file descriptors available"},
        {10035, "WSAEWOULDBLOCK: socket marked as non-blocking and SO_LINGER set not 0"},
        {10036, "WSAEINPROGRESS: A blocking Windows Sockets call is in progress."},
        {10038, "WSAENOTSOCK: descriptor is not a socket"},
        {10040, "WSAEMSGSIZE: The message was too large to fit into the specified buffer and was truncated."},
        {10041, "WSAEPROTOTYPE: protocol wrong type for this socket"},
        {10042, "WSAENOPROTOOPT: The option is unknown or unsupported for the specified provider or socket "
                "(see SO_GROUP_PRIORITY limitations)."},
        {10043, "WSAEPROTONOSUPPORT: specified protocol not supported"},
        {10044, "WSAESOCKTNOSUPPORT: socket type not supported for address family"},
        {10045, "WSAEOPNOTSUPP: MSG_OOB was specified, but socket not SOCK_STREAM, or the socket is "
                "unidirectional and supports only send operations."},
        {10047, "WSAEAFNOSUPPORT: address family not supported"},
        {10048, "WSAEADDRINUSE: address already in use"},
        {10049, "WSAEADDRNOTAVAIL: address not available"},
        {10050, "WSAENETDOWN: Network subsystem failed"},
        {10051, "WSAENETUNREACH: network unreachable"},
        {10052, "WSAENETRESET: The connection has been broken due to the remote host resetting."},
        {10053, "WSAECONNABORTED: connection aborted"},
        {10054, "WSAECONNRESET: connection reset"},
        {10055, "WSAENOBUFS: no buffer space available"},
        {10056, "WSAEISCONN: The socket is already connected."},
        {10057, "WSAENOTCONN: not connected"},
        {10058, "WSAESHUTDOWN: The socket has been shut down; it is not possible to recv on a socket after "
                "shutdown has been invoked with how set to SD_RECEIVE or SD_BOTH."},
        {10060, "WSAETIMEDOUT: connection timed out"},
        {10061, "WSAECONNREFUSED: connection refused"},
        {10064, "WSAEHOSTDOWN: host down"},
        {10065, "WSAEHOSTUNREACH: host unreachable"},
        {10091, "WSASYSNOTREADY: WinSock not present or not responding"},
        {10092, "WSAVERNOTSUPPORTED: version of WinSock not supported"},
        {10093, "WSANOTINITIALISED: WSA Startup not initialized"},
        {11001, "WSAHOST_NOT_FOUND: Authoritive: Host not found"},
        {11002, "WSATRY_AGAIN: Non-authoritive: host not found or server failure"},
        {11003, "WSANO_RECOVERY: Non-recoverable: refused or not implemented"},
        {11004, "WSANO_DATA: Valid name, no data record for type"},
    };
    for (const Name& name : names)
    {
        if (name.code == code)
        {
            return name.text;
        }
    }
    return "NOTINTABLE: Undefined error.";
}

}
