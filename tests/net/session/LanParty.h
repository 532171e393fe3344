/*
 * Runs several complete sessions in one process over an in-memory network, with a fake clock that
 * stands still until a test calls Run. Each machine has its own manager, session and list of
 * events, and a wire between manager and network through which a test can read or change what is
 * sent. Start hosts on machine 0 and lets the others join one after another. Join and Say only
 * begin something: it takes a later Run to carry it out and to gather the events.
 */
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "kits/host/TestHost.h"
#include "net/session/Session.h"
#include "net/session/SessionManager.h"
#include "tests/net/MemoryNetwork.h"

namespace Net
{

/// Lets a test change what a machine sends.
class TamperingWire : public Wire
{
public:
    explicit TamperingWire(std::unique_ptr<Wire> wire) : mWire(std::move(wire)) {}

    Address GetLocalAddress() const override { return mWire->GetLocalAddress(); }
    Address GetBroadcastAddress() const override { return mWire->GetBroadcastAddress(); }
    SendResult Send(const Address& to, std::span<const uint8_t> datagram) override
    {
        // The given bytes are const, and tamper may change their number as well, so it works on a
        // copy.
        ByteVector changed(datagram.begin(), datagram.end());
        if (tamper)
        {
            tamper(changed);
        }
        return mWire->Send(to, changed);
    }
    bool Receive(Address& from, ByteVector& datagram) override { return mWire->Receive(from, datagram); }

    std::function<void(ByteVector& datagram)> tamper;

private:
    std::unique_ptr<Wire> mWire;
};

/// Machines on one network, with a clock that the test moves. The first one hosts.
class LanParty
{
public:
    static constexpr uint64_t SessionId = 0x1234567890;

    struct Machine : Session::ConnectionCallback
    {
        // The reference is taken before the pointer is moved away, which holds only while wire is
        // declared before manager. The wire object itself stays where it is.
        explicit Machine(std::unique_ptr<TamperingWire> tamperingWire)
            : wire(*tamperingWire), manager(std::move(tamperingWire), SessionManager::Ticks::ByCaller)
        {}

        bool ValidateCustomData(const ByteVector& customData, SessionOperationInfo& refusal) override
        {
            refusal = {110, "not you"};
            return customData != banned;
        }

        template<class Event> std::vector<Event> Events() const
        {
            std::vector<Event> result;
            for (const SessionEvent& event : events)
            {
                if (const auto* wanted = std::get_if<Event>(&event))
                {
                    result.push_back(*wanted);
                }
            }
            return result;
        }

        /// What one peer has sent, one character for each message.
        std::string Heard(PeerId from) const
        {
            std::string text;
            for (const auto& data : Events<GameDataReceivedEvent>())
            {
                if (data.sender.id == from)
                {
                    // Only the first byte of a payload counts, and an empty payload throws.
                    text += char(data.payload.at(0));
                }
            }
            return text;
        }

        TamperingWire& wire;
        SessionManager manager;
        Session session{manager, this};
        std::vector<SessionEvent> events;
        // Join sends index + 1, so {0} matches none of the machines that join with it.
        ByteVector banned = {0};
        bool isAlive = true;
    };

    explicit LanParty(int count)
    {
        Plat::Time::SetClock(&clock);
        for (int i = 0; i < count; ++i)
        {
            machines.push_back(
                std::make_unique<Machine>(std::make_unique<TamperingWire>(network.AddMachine())));
        }
    }
    ~LanParty()
    {
        // The machines have to go first, while the clock they ran on is still installed.
        machines.clear();
        Plat::Time::SetClock(nullptr);
    }

    Session& operator[](int index) { return machines[index]->session; }
    Machine& At(int index) { return *machines[index]; }
    Address GetAddress(int index) const { return machines[index]->wire.GetLocalAddress(); }

    void Run(int milliseconds)
    {
        // Time moves in steps of 10, so Run(15) takes 20. In each step the living machines are
        // polled once, in order, and their events drained. What machine 2 sends can therefore
        // reach machine 0 in the next step at the earliest.
        for (; milliseconds > 0; milliseconds -= 10)
        {
            clock.Sleep(10);
            for (const auto& machine : machines)
            {
                if (!machine->isAlive)
                {
                    continue;
                }
                machine->manager.PollOnce();
                while (std::optional<SessionEvent> event = machine->session.GetEvent())
                {
                    machine->events.push_back(std::move(*event));
                }
            }
        }
    }

    void Host()
    {
        EXPECT_TRUE((*this)[0].Host(SessionId, "", {1}));
        Run(40);
    }

    void Join(int index)
    {
        EXPECT_TRUE((*this)[index].Connect(SessionId, GetAddress(0).ToString(), {}, {uint8_t(index + 1)}));
    }

    /// All are in, ids in the order of the machines, with direct lines where there can be some.
    void Start()
    {
        Host();
        for (int i = 1; i < int(machines.size()); ++i)
        {
            Join(i);
            // The second between two joiners is what gives machine i the id i + 1; if they asked
            // together, they could be admitted in another order.
            Run(1000);
        }
        Run(3000);
    }

    /// No goodbye: the machine just falls silent.
    void Kill(int index)
    {
        // The objects remain, but Run passes this machine over from now on, so its state and
        // events stay as they were.
        machines[index]->isAlive = false;
        for (int i = 0; i < int(machines.size()); ++i)
        {
            network.SetConnected(GetAddress(i), GetAddress(index), false);
        }
    }

    void Say(int from, const std::string& text, PeerId to = 0, SendMode mode = SendMode::ReliableSequenced)
    {
        // Each character is a message of its own, so that loss, repeats and order show in what
        // Heard returns.
        for (const char character : text)
        {
            (*this)[from].SendData(mode, to, 7, ByteVector{uint8_t(character)});
        }
    }

    Plat::FakeClock clock;
    MemoryNetwork network;
    std::vector<std::unique_ptr<Machine>> machines;
};

}
