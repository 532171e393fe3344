#include <benchmark/benchmark.h>
#include <enet/enet.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstring>
#include <deque>
#include <map>
#include <random>
#include <thread>

#include <time.h>

#include <sys/socket.h>

#include "kits/fault/Fault.h"
#include "net/core/WinTransport.h"
#include "net/session/Session.h"
#include "net/session/SessionManager.h"

// Eight peers, each of which tells all others 200 bytes ten times a second, reliably and in order, over a
// line that delays by 25 ms and loses 5 %: our sessions and ENet, both over real sockets, every peer polled
// every 20 ms.
//
//   p50, p99, max   delay of a message, in ms
//   core%           processor time that all eight take together, without that of sleeping and waking up;
//                   where each has its network thread, as in the game, that of the threads alone, with
//                   everything

namespace
{
constexpr int Peers = 8;
constexpr int MessageSize = 200;
constexpr int Seconds = 30;
constexpr int64_t Delay = 25'000; // microseconds
constexpr double Loss = 0.05;

int64_t Now()
{
    return std::chrono::duration_cast<std::chrono::microseconds>(
               std::chrono::steady_clock::now().time_since_epoch())
        .count();
}

/// Of this thread or of the process, in nanoseconds.
int64_t ProcessorTime(clockid_t clock = CLOCK_THREAD_CPUTIME_ID)
{
    timespec time;
    clock_gettime(clock, &time);
    return time.tv_sec * 1'000'000'000LL + time.tv_nsec;
}

/// Makes a perfect line bad: it stands between a socket and who reads it.
template<class From> class BadLine
{
public:
    /// `receive` takes one datagram off the socket and answers whether there was one.
    template<class Receive> bool Take(From& from, ByteVector& datagram, Receive&& receive)
    {
        const int64_t now = Now();
        Arrived arrived;
        // Once for each poll: the reader asks again after every datagram.
        while (now > mLastLook + 1000 && receive(arrived.from, arrived.datagram))
        {
            mBytes += mIsBad ? arrived.datagram.size() : 0;
            if (mIsBad && std::uniform_real_distribution<>()(mRandom) < Loss)
            {
                continue;
            }
            arrived.due = now + Delay;
            mArrived.push_back(std::move(arrived));
        }
        mLastLook = std::max(mLastLook, now > mLastLook + 1000 ? now : 0);
        if (mArrived.empty() || mArrived.front().due > now)
        {
            return false;
        }
        from = mArrived.front().from;
        datagram = std::move(mArrived.front().datagram);
        mArrived.pop_front();
        return true;
    }

    inline static std::atomic<bool> mIsBad = false; // while peers connect the line only delays
    inline static std::atomic<size_t> mBytes = 0;   // of all datagrams while it is bad, lost ones included

private:
    struct Arrived
    {
        int64_t due = 0;
        From from;
        ByteVector datagram;
    };
    std::deque<Arrived> mArrived;
    int64_t mLastLook = 0;
    std::minstd_rand mRandom;
};

class Delays
{
public:
    /// A message that carries its time.
    ByteVector MakeMessage()
    {
        ByteVector message(MessageSize);
        std::generate(message.begin(), message.end(), std::ref(mRandom));
        const int64_t now = Now();
        std::memcpy(message.data(), &now, sizeof now);
        return message;
    }

    void Take(const uint8_t* message)
    {
        int64_t sent;
        std::memcpy(&sent, message, sizeof sent);
        mDelays.push_back(double(Now() - sent) / 1000);
    }

    void Report(benchmark::State& state, int64_t processorTime)
    {
        std::sort(mDelays.begin(), mDelays.end());
        const auto share = [&](double part) { return mDelays.at(size_t((mDelays.size() - 1) * part)); };
        state.counters["messages"] = double(mDelays.size());
        state.counters["bytes"] =
            double(BadLine<Net::Address>::mBytes.exchange(0) + BadLine<ENetAddress>::mBytes.exchange(0));
        state.counters["p50"] = share(0.5);
        state.counters["p99"] = share(0.99);
        state.counters["max"] = mDelays.back();
        state.counters["core%"] = double(processorTime) / (Seconds * 1e7);
    }

private:
    std::vector<double> mDelays;
    std::minstd_rand mRandom;
};

/// Calls `send(peer)` ten times a second for each and `poll()` every 20 ms; answers the processor time.
template<class Send, class Poll> int64_t Play(Send&& send, Poll&& poll)
{
    int64_t processorTime = 0;
    auto next = std::chrono::steady_clock::now();
    for (int tick = 0; tick < Seconds * 50; ++tick)
    {
        const int64_t start = ProcessorTime();
        for (int peer = 0; peer < Peers; ++peer)
        {
            if ((tick + peer) % 5 == 0)
            {
                send(peer);
            }
        }
        poll();
        processorTime += ProcessorTime() - start;
        next += std::chrono::milliseconds(20);
        std::this_thread::sleep_until(next);
    }
    return processorTime;
}

class BadWire : public Net::WinTransport
{
public:
    BadWire() : WinTransport(0) {}

    bool Receive(Net::Address& from, ByteVector& datagram) override
    {
        return mLine.Take(from, datagram, [this](Net::Address& sender, ByteVector& bytes) {
            return WinTransport::Receive(sender, bytes);
        });
    }

private:
    BadLine<Net::Address> mLine;
};

void Sessions(benchmark::State& state, Net::SessionManager::Ticks ticks)
{
    dbSetStderr(false);
    const bool hasThreads = ticks == Net::SessionManager::Ticks::OnOwnThread;
    struct Member
    {
        explicit Member(Net::SessionManager::Ticks drive) : manager(std::make_unique<BadWire>(), drive) {}
        Net::SessionManager manager;
        Net::Session session{manager};
    };
    std::vector<std::unique_ptr<Member>> members;
    Delays delays;
    const auto poll = [&] {
        for (const auto& member : members)
        {
            if (!hasThreads)
            {
                member->manager.PollOnce(); // receives
                member->manager.PollOnce(); // works
            }
            while (const auto event = member->session.GetEvent())
            {
                if (const auto* data = std::get_if<Net::GameDataReceivedEvent>(&*event))
                {
                    delays.Take(data->payload.data());
                }
            }
        }
    };
    for (int i = 0; i < Peers; ++i)
    {
        members.push_back(std::make_unique<Member>(ticks));
    }
    members[0]->session.Host(1, "", {});
    for (int i = 1; i < Peers; ++i)
    {
        members[i]->session.Connect(1, members[0]->manager.GetTransport().GetLocalAddress().ToString(), {},
                                    {});
        for (int tick = 0; tick < 30; ++tick)
        {
            poll();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    }
    for (int tick = 0; tick < 300; ++tick)
    {
        poll();
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }

    BadLine<Net::Address>::mIsBad = true;
    for (auto _ : state)
    {
        const auto getThreadsTime = [] { return ProcessorTime(CLOCK_PROCESS_CPUTIME_ID) - ProcessorTime(); };
        const int64_t threadsTime = getThreadsTime();
        const int64_t processorTime = Play(
            [&](int peer) {
                members[peer]->session.SendData(Net::SendMode::ReliableSequenced, 0, 1, delays.MakeMessage());
            },
            poll);
        delays.Report(state, hasThreads ? getThreadsTime() - threadsTime : processorTime);
    }
    BadLine<Net::Address>::mIsBad = false;
}

void ENet(benchmark::State& state)
{
    enet_initialize();
    std::vector<ENetHost*> hosts;
    Delays delays;
    const auto poll = [&] {
        for (ENetHost* host : hosts)
        {
            for (ENetEvent event; enet_host_service(host, &event, 0) > 0;)
            {
                if (event.type == ENET_EVENT_TYPE_RECEIVE)
                {
                    delays.Take(event.packet->data);
                    enet_packet_destroy(event.packet);
                }
            }
        }
    };
    for (int i = 0; i < Peers; ++i)
    {
        ENetAddress any{ENET_HOST_ANY, 0};
        hosts.push_back(enet_host_create(&any, Peers, 1, 0, 0));
        for (int other = 0; other < i; ++other)
        {
            ENetAddress address = hosts[other]->address;
            enet_address_set_host(&address, "127.0.0.1");
            enet_host_connect(hosts[i], &address, 1, 0);
        }
    }
    for (int tick = 0; tick < 300; ++tick)
    {
        poll();
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }

    BadLine<ENetAddress>::mIsBad = true;
    for (auto _ : state)
    {
        const int64_t processorTime = Play(
            [&](int peer) {
                const ByteVector message = delays.MakeMessage();
                enet_host_broadcast(
                    hosts[peer], 0,
                    enet_packet_create(message.data(), message.size(), ENET_PACKET_FLAG_RELIABLE));
            },
            poll);
        delays.Report(state, processorTime);
    }
    BadLine<ENetAddress>::mIsBad = false;
    std::for_each(hosts.begin(), hosts.end(), enet_host_destroy);
}

BENCHMARK_CAPTURE(Sessions, OnOneThread, Net::SessionManager::Ticks::ByCaller)
    ->Iterations(1)
    ->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(Sessions, OnOwnThreads, Net::SessionManager::Ticks::OnOwnThread)
    ->Iterations(1)
    ->Unit(benchmark::kSecond);
BENCHMARK(ENet)->Iterations(1)->Unit(benchmark::kSecond);
}

/// Takes the place of the library's own, so that ENet reads from a line as bad as ours.
extern "C" int enet_socket_receive(ENetSocket socket, ENetAddress* address, ENetBuffer* buffers, size_t)
{
    static std::map<ENetSocket, BadLine<ENetAddress>> lines;
    ByteVector datagram;
    const auto receive = [&](ENetAddress& sender, ByteVector& bytes) {
        bytes.resize(buffers->dataLength);
        sockaddr_in from;
        socklen_t fromSize = sizeof from;
        const ssize_t size = recvfrom(socket, bytes.data(), bytes.size(), MSG_DONTWAIT,
                                      reinterpret_cast<sockaddr*>(&from), &fromSize);
        if (size < 0)
        {
            return false;
        }
        bytes.resize(size_t(size));
        sender = {from.sin_addr.s_addr, ntohs(from.sin_port)};
        return true;
    };
    if (!lines[socket].Take(*address, datagram, receive))
    {
        return 0;
    }
    std::memcpy(buffers->data, datagram.data(), datagram.size());
    return int(datagram.size());
}
