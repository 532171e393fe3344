#include "tools/service/base/Poller.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <sys/epoll.h>
#include <unistd.h>

#include <system_error>

#include "kits/host/Time.h"

namespace Ostra
{

Descriptor& Descriptor::operator=(Descriptor&& other)
{
    std::swap(mDescriptor, other.mDescriptor);
    return *this;
}

Descriptor::~Descriptor()
{
    if (mDescriptor >= 0)
    {
        close(mDescriptor);
    }
}

std::string FindAddress(const std::string& host)
{
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    addrinfo* found = nullptr;
    if (const int error = getaddrinfo(host.c_str(), nullptr, &wanted, &found); error != 0)
    {
        throw std::runtime_error(host + ": " + gai_strerror(error));
    }
    char text[INET_ADDRSTRLEN];
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr, text, sizeof text);
    freeaddrinfo(found);
    return text;
}

Descriptor OpenPort(const std::string& address, uint16_t& port, bool isStream)
{
    sockaddr_in place{AF_INET, htons(port), {}, {}};
    if (inet_pton(AF_INET, address.c_str(), &place.sin_addr) != 1)
    {
        throw std::system_error(EINVAL, std::generic_category(), address);
    }
    Descriptor opened(
        socket(AF_INET, (isStream ? SOCK_STREAM : SOCK_DGRAM) | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));

    // Accepted sockets inherit these: a machine that has vanished is noticed within 25 seconds.
    constexpr int streamOptions[][3] = {
        {SOL_SOCKET, SO_REUSEADDR, 1},          {IPPROTO_TCP, TCP_NODELAY, 1},
        {SOL_SOCKET, SO_KEEPALIVE, 1},          {IPPROTO_TCP, TCP_KEEPIDLE, 10},
        {IPPROTO_TCP, TCP_KEEPINTVL, 5},        {IPPROTO_TCP, TCP_KEEPCNT, 3},
        {IPPROTO_TCP, TCP_USER_TIMEOUT, 25'000}};
    for (const auto& [level, name, value] : streamOptions)
    {
        if (isStream)
        {
            setsockopt(opened.Get(), level, name, &value, sizeof value);
        }
    }

    socklen_t size = sizeof place;
    auto* generic = reinterpret_cast<sockaddr*>(&place);
    if (!opened || bind(opened.Get(), generic, size) != 0 ||
        (isStream && listen(opened.Get(), SOMAXCONN) != 0) || getsockname(opened.Get(), generic, &size) != 0)
    {
        throw std::system_error(errno, std::generic_category(), address + ":" + std::to_string(port));
    }
    port = ntohs(place.sin_port);
    return opened;
}

Descriptor AcceptFrom(const Descriptor& listener)
{
    return Descriptor(accept4(listener.Get(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
}

int64_t Now()
{
    return Plat::Time::GetClock().MonotonicMicroseconds() / 1000;
}

Poller::Poller() : mPoll(epoll_create1(EPOLL_CLOEXEC)) {}

void Poller::Add(int descriptor, std::function<void()> onReady)
{
    mWatches[descriptor] = {std::move(onReady), EPOLLIN};
    epoll_event event{EPOLLIN, {.fd = descriptor}};
    epoll_ctl(mPoll.Get(), EPOLL_CTL_ADD, descriptor, &event);
}

void Poller::Want(int descriptor, bool reading, bool writing)
{
    epoll_event event{(reading ? EPOLLIN : 0u) | (writing ? EPOLLOUT : 0u), {.fd = descriptor}};
    if (std::exchange(mWatches.at(descriptor).events, +event.events) != event.events)
    {
        epoll_ctl(mPoll.Get(), EPOLL_CTL_MOD, descriptor, &event);
    }
}

void Poller::Remove(int descriptor)
{
    epoll_ctl(mPoll.Get(), EPOLL_CTL_DEL, descriptor, nullptr);
    mWatches.erase(descriptor);
}

void Poller::Wait(int milliseconds)
{
    epoll_event events[256];
    const int count = epoll_wait(mPoll.Get(), events, int(std::size(events)), milliseconds);
    for (int i = 0; i < count; ++i)
    {
        if (const auto watch = mWatches.find(+events[i].data.fd); watch != mWatches.end())
        {
            std::function(watch->second.onReady)();
        }
    }
}

}
