#include "kits/host/Sockets.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <charconv>
#include <csignal>

#include <arpa/inet.h>
#include <fcntl.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

namespace sock
{

namespace
{
constexpr int kInvalid = 10022;
constexpr int kWouldBlock = 10035;
constexpr int kNotSocket = 10038;
constexpr int kTooLong = 10040;
constexpr int kReset = 10054;

thread_local int tLastError = 0;

/// Remembers the reason and answers -1.
int Fail(int code)
{
    tLastError = code;
    return -1;
}

int FailByErrno()
{
    return Fail(CodeFromErrno(errno));
}

bool Check(int result)
{
    return result >= 0 || FailByErrno() >= 0;
}

sockaddr_in ToSystem(const Address& address)
{
    sockaddr_in result{};
    result.sin_family = AF_INET;
    result.sin_addr.s_addr = address.ip;
    result.sin_port = htons(address.port);
    return result;
}

Address FromSystem(const sockaddr_in& address)
{
    return {address.sin_addr.s_addr, ntohs(address.sin_port)};
}

sockaddr* Raw(sockaddr_in& address)
{
    return reinterpret_cast<sockaddr*>(&address);
}

/// Routers may cut datagrams that are too long for the next line. By default Linux forbids them to, and where
/// their complaints don't come back, long datagrams never arrive. Besides, a burst of them should find room
/// here.
void PrepareForDatagrams(int socket)
{
    const int never = IP_PMTUDISC_DONT, room = 1 << 20; // the system gives what it allows
    setsockopt(socket, IPPROTO_IP, IP_MTU_DISCOVER, &never, sizeof never);
    setsockopt(socket, SOL_SOCKET, SO_RCVBUF, &room, sizeof room);
}

bool SetOption(Socket socket, int option)
{
    const int on = 1;
    return Check(setsockopt(socket, SOL_SOCKET, option, &on, sizeof on));
}

bool IsTcp(Socket socket)
{
    int type = 0;
    socklen_t size = sizeof type;
    return getsockopt(socket, SOL_SOCKET, SO_TYPE, &type, &size) == 0 && type == SOCK_STREAM;
}

/// From one of this machine's addresses, which decides over which adapter a broadcast leaves.
bool BroadcastFrom(uint32_t ip, Socket socket, const void* data, int size, const Address& to)
{
    sockaddr_in address = ToSystem(to);
    iovec place{const_cast<void*>(data), size_t(std::max(size, 0))};
    alignas(cmsghdr) std::array<char, CMSG_SPACE(sizeof(in_pktinfo))> control{};
    msghdr message{};
    message.msg_name = &address;
    message.msg_namelen = sizeof address;
    message.msg_iov = &place;
    message.msg_iovlen = 1;
    message.msg_control = control.data();
    message.msg_controllen = control.size();
    cmsghdr* source = CMSG_FIRSTHDR(&message);
    source->cmsg_level = IPPROTO_IP;
    source->cmsg_type = IP_PKTINFO;
    source->cmsg_len = CMSG_LEN(sizeof(in_pktinfo));
    reinterpret_cast<in_pktinfo*>(CMSG_DATA(source))->ipi_spec_dst.s_addr = ip;
    return sendmsg(socket, &message, MSG_NOSIGNAL) == size;
}

/// By itself the system uses the adapter that leads to the router, and none where there is no router.
bool BroadcastEverywhere(Socket socket, const void* data, int size, const Address& to)
{
    std::vector<Interface> interfaces;
    ListInterfaces(interfaces);
    bool isSent = false;
    for (const Interface& one : interfaces)
    {
        if ((one.flags & 7) == 3) // up, broadcasts, no loopback
        {
            isSent |= BroadcastFrom(one.ip, socket, data, size, to);
        }
    }
    return isSent;
}

bool ResolveOurselves(const std::string& name, HostInfo& info)
{
    std::vector<Interface> interfaces;
    if (!ListInterfaces(interfaces))
    {
        return false;
    }
    info = {name, {}, AF_INET, 4, {}};
    for (const Interface& one : interfaces)
    {
        if ((one.flags & 5) == 1) // up and no loopback
        {
            info.addresses.push_back(one.ip);
        }
    }
    if (info.addresses.empty())
    {
        info.addresses.push_back(htonl(INADDR_LOOPBACK));
    }
    return true;
}
}

int Startup(int& versionLow, int& versionHigh)
{
    std::signal(SIGPIPE, SIG_IGN);
    versionLow = versionHigh = 2;
    return 0;
}

int LastError()
{
    return tLastError;
}

int CodeFromErrno(int error)
{
    switch (error)
    {
    case 0:
        return 0;
    case EINTR:
        return 10004;
    case EACCES:
    case EPERM: // a firewall
        return 10013;
    case EFAULT:
        return 10014;
    case EMFILE:
    case ENFILE:
        return 10024;
    case EWOULDBLOCK:
        return kWouldBlock;
    case EINPROGRESS:
        return 10036;
    case EALREADY:
        return 10037;
    case ENOTSOCK:
    case EBADF:
        return kNotSocket;
    case EDESTADDRREQ:
        return 10039;
    case EMSGSIZE:
        return kTooLong;
    case EPROTOTYPE:
        return 10041;
    case ENOPROTOOPT:
        return 10042;
    case EPROTONOSUPPORT:
        return 10043;
    case ESOCKTNOSUPPORT:
        return 10044;
    case EOPNOTSUPP:
        return 10045;
    case EPFNOSUPPORT:
        return 10046;
    case EAFNOSUPPORT:
        return 10047;
    case EADDRINUSE:
        return 10048;
    case EADDRNOTAVAIL:
        return 10049;
    case ENETDOWN:
        return 10050;
    case ENETUNREACH:
        return 10051;
    case ENETRESET:
        return 10052;
    case ECONNABORTED:
        return 10053;
    case ECONNRESET:
    case EPIPE:
        return kReset;
    case ENOBUFS:
    case ENOMEM:
        return 10055;
    case EISCONN:
        return 10056;
    case ENOTCONN:
        return 10057;
    case ESHUTDOWN:
        return 10058;
    case ETIMEDOUT:
        return 10060;
    case ECONNREFUSED:
        return 10061;
    case EHOSTDOWN:
        return 10064;
    case EHOSTUNREACH:
        return 10065;
    default:
        return kInvalid;
    }
}

int TakePendingError(Socket socket)
{
    int error = 0;
    socklen_t size = sizeof error;
    if (getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size) != 0)
    {
        error = errno;
    }
    return CodeFromErrno(error);
}

Socket Create(bool tcp)
{
    const int made = socket(AF_INET, (tcp ? SOCK_STREAM : SOCK_DGRAM) | SOCK_CLOEXEC, 0);
    if (made < 0)
    {
        return FailByErrno();
    }
    if (!tcp)
    {
        PrepareForDatagrams(made);
    }
    return made;
}

void Close(Socket& socket)
{
    if (socket == kNone)
    {
        return;
    }
    shutdown(socket, SHUT_RDWR);
    close(socket);
    socket = kNone;
}

bool Bind(Socket socket, uint16_t port, bool shared)
{
    const bool tcp = IsTcp(socket);
    if (shared && !SetReuse(socket))
    {
        return false;
    }

    // The newest socket on a port gets everything sent to one of the machine's addresses. One that is bound
    // to the broadcast address gets broadcasts only.
    sockaddr_in address = ToSystem({shared && !tcp ? INADDR_BROADCAST : INADDR_ANY, port});
    if (!Check(bind(socket, Raw(address), sizeof address)))
    {
        return false;
    }

    // Set only now: taking the port was exclusive, and from here on others may share it.
    return tcp || shared || SetReuse(socket);
}

bool SetNonBlocking(Socket socket)
{
    const int flags = fcntl(socket, F_GETFL);
    return Check(flags) && Check(fcntl(socket, F_SETFL, flags | O_NONBLOCK));
}

bool SetBroadcast(Socket socket)
{
    return SetOption(socket, SO_BROADCAST);
}

bool SetReuse(Socket socket)
{
    return SetOption(socket, SO_REUSEADDR);
}

bool GetLocal(Socket socket, Address& address)
{
    sockaddr_in local{};
    socklen_t size = sizeof local;
    if (!Check(getsockname(socket, Raw(local), &size)))
    {
        return false;
    }
    address = FromSystem(local);
    return true;
}

int SendTo(Socket socket, const void* data, int size, const Address& to)
{
    if (to.ip == INADDR_BROADCAST && BroadcastEverywhere(socket, data, size, to))
    {
        return size;
    }
    sockaddr_in address = ToSystem(to);
    const ssize_t sent =
        sendto(socket, data, size_t(std::max(size, 0)), MSG_NOSIGNAL, Raw(address), sizeof address);
    return sent >= 0 ? int(sent) : FailByErrno();
}

int ReceiveFrom(Socket socket, void* data, int size, Address& from)
{
    sockaddr_in address{};
    socklen_t addressSize = sizeof address;
    // With this flag the result is the datagram's own length.
    const ssize_t length =
        recvfrom(socket, data, size_t(std::max(size, 0)), MSG_TRUNC, Raw(address), &addressSize);
    if (length < 0)
    {
        return errno == ECONNREFUSED ? Fail(kReset) : FailByErrno();
    }
    from = FromSystem(address);
    return length <= size ? int(length) : Fail(kTooLong);
}

/// Several datagrams as the system wants them described.
struct Batch
{
    static constexpr size_t MaxCount = 16;
    std::array<mmsghdr, MaxCount> headers;
    std::array<iovec, MaxCount> places;
    std::array<sockaddr_in, MaxCount> addresses;

    void Set(size_t index, const void* data, size_t size)
    {
        places[index] = {const_cast<void*>(data), size};
        headers[index] = {};
        msghdr& header = headers[index].msg_hdr;
        header.msg_name = &addresses[index];
        header.msg_namelen = sizeof addresses[index];
        header.msg_iov = &places[index];
        header.msg_iovlen = 1;
    }
};

int SendMany(Socket socket, std::span<const Departure> departures)
{
    Batch batch;
    const size_t size = std::min(departures.size(), Batch::MaxCount);
    for (size_t i = 0; i < size; ++i)
    {
        batch.Set(i, departures[i].datagram.data(), departures[i].datagram.size());
        batch.addresses[i] = ToSystem(departures[i].to);
    }
    const int count = sendmmsg(socket, batch.headers.data(), unsigned(size), MSG_NOSIGNAL);
    return count >= 0 ? count : FailByErrno();
}

int ReceiveMany(Socket socket, void* buffers, int size, std::span<Arrival> arrivals)
{
    Batch batch;
    const size_t room = std::min(arrivals.size(), Batch::MaxCount);
    for (size_t i = 0; i < room; ++i)
    {
        const size_t stride = size_t(size);
        batch.Set(i, static_cast<char*>(buffers) + i * stride, stride);
    }
    const int count = recvmmsg(socket, batch.headers.data(), unsigned(room), MSG_DONTWAIT, nullptr);
    if (count < 0)
    {
        return errno == ECONNREFUSED ? Fail(kReset) : FailByErrno();
    }
    for (int i = 0; i < count; ++i)
    {
        const bool isWhole = !(batch.headers[i].msg_hdr.msg_flags & MSG_TRUNC);
        arrivals[i] = {FromSystem(batch.addresses[i]), isWhole ? int(batch.headers[i].msg_len) : -1};
    }
    return count;
}

int Connect(Socket socket, const Address& to)
{
    sockaddr_in address = ToSystem(to);
    if (connect(socket, Raw(address), sizeof address) == 0)
    {
        return 0;
    }
    return errno == EINPROGRESS ? Fail(kWouldBlock) : FailByErrno();
}

int Send(Socket socket, const void* data, int size)
{
    const ssize_t sent = send(socket, data, size_t(std::max(size, 0)), MSG_NOSIGNAL);
    return sent >= 0 ? int(sent) : FailByErrno();
}

int Receive(Socket socket, void* data, int size)
{
    const ssize_t got = recv(socket, data, size_t(std::max(size, 0)), 0);
    return got >= 0 ? int(got) : FailByErrno();
}

bool Listen(Socket socket, int backlog)
{
    return Check(listen(socket, backlog));
}

Socket Accept(Socket socket, Address& from)
{
    sockaddr_in address{};
    socklen_t size = sizeof address;
    const int inherited = fcntl(socket, F_GETFL) & O_NONBLOCK ? SOCK_NONBLOCK : 0;
    const int accepted = accept4(socket, Raw(address), &size, SOCK_CLOEXEC | inherited);
    if (accepted < 0)
    {
        return FailByErrno();
    }
    from = FromSystem(address);
    return accepted;
}

int Poll(Socket socket, bool& readable, bool& writable, bool& error)
{
    readable = writable = error = false;
    if (socket < 0)
    {
        return Fail(kNotSocket);
    }
    pollfd entry{socket, POLLIN | POLLOUT, 0};
    if (poll(&entry, 1, 0) < 0)
    {
        return FailByErrno();
    }
    if (entry.revents & POLLNVAL)
    {
        return Fail(kNotSocket);
    }

    error = entry.revents & POLLERR;
    writable = !error && (entry.revents & POLLOUT);
    readable = entry.revents & POLLIN;
    if (error && readable)
    {
        int waiting = 0; // what had arrived before the connection broke
        readable = ioctl(socket, FIONREAD, &waiting) == 0 && waiting > 0;
    }
    return readable + writable + error;
}

bool GetHostName(std::string& name)
{
    char host[256] = {};
    if (!Check(gethostname(host, sizeof host - 1)))
    {
        return false;
    }
    name = host;
    return true;
}

bool Resolve(const std::string& name, HostInfo& info)
{
    // The system's own table often calls this machine 127.0.1.1, which is of no use to others.
    if (std::string ours; GetHostName(ours) && name == ours)
    {
        return ResolveOurselves(name, info);
    }

    std::vector<char> memory(8192);
    hostent entry{};
    hostent* found = nullptr;
    int error = 0;
    int result;
    while ((result = gethostbyname_r(name.c_str(), &entry, memory.data(), memory.size(), &found, &error)) ==
           ERANGE)
    {
        memory.resize(memory.size() * 2);
    }
    if (result != 0 || !found)
    {
        Fail(error >= HOST_NOT_FOUND && error <= NO_DATA ? 11000 + error : 11003);
        return false;
    }

    info = {found->h_name, {}, found->h_addrtype, found->h_length, {}};
    for (char** alias = found->h_aliases; *alias; ++alias)
    {
        info.aliases.push_back(*alias);
    }
    for (char** address = found->h_addr_list; *address; ++address)
    {
        uint32_t ip;
        std::copy_n(*address, sizeof ip, reinterpret_cast<char*>(&ip));
        info.addresses.push_back(ip);
    }
    return true;
}

bool ListInterfaces(std::vector<Interface>& interfaces)
{
    ifaddrs* first = nullptr;
    if (!Check(getifaddrs(&first)))
    {
        return false;
    }
    interfaces.clear();
    const auto ipOf = [](const sockaddr* address) {
        return address ? reinterpret_cast<const sockaddr_in*>(address)->sin_addr.s_addr : 0;
    };
    for (const ifaddrs* one = first; one; one = one->ifa_next)
    {
        if (!one->ifa_addr || one->ifa_addr->sa_family != AF_INET)
        {
            continue;
        }
        const unsigned flags = one->ifa_flags;
        const bool broadcasts = flags & IFF_BROADCAST;
        interfaces.push_back({ipOf(one->ifa_addr), broadcasts ? ipOf(one->ifa_broadaddr) : 0,
                              (flags & IFF_UP ? 1 : 0) | (broadcasts ? 2 : 0) |
                                  (flags & IFF_LOOPBACK ? 4 : 0) | (flags & IFF_POINTOPOINT ? 8 : 0) |
                                  (flags & IFF_MULTICAST ? 16 : 0)});
    }
    freeifaddrs(first);
    return true;
}

bool ParseAddress(const std::string& text, Address& address)
{
    const size_t colon = text.find(':');
    Address result;
    bool good = inet_pton(AF_INET, text.substr(0, colon).c_str(), &result.ip) == 1;
    if (good && colon != text.npos)
    {
        const char* end = text.data() + text.size();
        const auto [stop, error] = std::from_chars(text.data() + colon + 1, end, result.port);
        good = error == std::errc() && stop == end;
    }
    if (good)
    {
        address = result;
    }
    else
    {
        Fail(kInvalid);
    }
    return good;
}

std::string ToText(uint32_t ip)
{
    char text[INET_ADDRSTRLEN] = {};
    inet_ntop(AF_INET, &ip, text, sizeof text);
    return text;
}

}
