/*
 * Plays a session of three over real sockets on one computer, each machine with its own network
 * thread, and checks that such a thread ends with its manager. Events wait inside a session until
 * WaitFor moves them to the machine's list. Count and the conditions read only that list, so
 * nothing new is seen unless WaitFor is running.
 */
#include "net/session/SessionManager.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "kits/fault/TestLog.h"
#include "net/core/WinTransport.h"
#include "net/session/Session.h"

using namespace Net;
using State = Session::State;

/// A machine with real sockets and its own network thread.
struct Machine
{
    SessionManager manager{std::make_unique<WinTransport>(0)};
    Session session{manager};
    std::vector<SessionEvent> events;

    std::string GetAddress()
    {
        Address address = manager.GetTransport().GetLocalAddress();
        // Only the ip is replaced, by the loopback one. The port stays the one the transport got,
        // and port 1 in the text is dropped.
        address.ip = static_cast<sock::Address>(Address::Parse("WINaddr:127.0.0.1:1;")).ip;
        return address.ToString();
    }

    template<class Event> int Count() const
    {
        return int(std::count_if(events.begin(), events.end(), [](const SessionEvent& event) {
            return std::holds_alternative<Event>(event);
        }));
    }
};

/// As the main threads of several games would do it, for a minute at most.
template<class Condition>
static bool WaitFor(std::vector<std::unique_ptr<Machine>>& machines, Condition isMet)
{
    for (int i = 0; i < 12'000 && !isMet(); ++i)
    {
        for (const auto& machine : machines)
        {
            while (std::optional<SessionEvent> event = machine->session.GetEvent())
            {
                machine->events.push_back(std::move(*event));
            }
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    // Asked once more, since the events of the last round may have met the condition.
    return isMet();
}

TEST(SessionManagers, PlayOverRealSockets)
{
    // Declared before the machines, so it is still there when their network threads end.
    Fault::TestLog log;
    std::vector<std::unique_ptr<Machine>> machines;
    for (int i = 0; i < 3; ++i)
    {
        machines.push_back(std::make_unique<Machine>());
    }
    Session& host = machines[0]->session;
    ASSERT_TRUE(host.Host(5, "", {}));
    for (int i = 1; i < 3; ++i)
    {
        ASSERT_TRUE(machines[i]->session.Connect(5, machines[0]->GetAddress(), {}, {}));
    }
    ASSERT_TRUE(WaitFor(machines, [&] {
        return std::all_of(machines.begin(), machines.end(), [](const auto& machine) {
            // Each machine is told of all three members, itself included.
            return machine->session.GetState() == State::Connected &&
                   machine->template Count<NewPeerAcceptedEventEx>() == 3;
        });
    }));

    for (int i = 0; i < 100; ++i)
    {
        for (const auto& machine : machines)
        {
            EXPECT_TRUE(machine->session.SendData(SendMode::ReliableSequenced, 0, 1, ByteVector(3000)));
        }
    }
    EXPECT_TRUE(WaitFor(machines, [&] {
        return std::all_of(machines.begin(), machines.end(), [](const auto& machine) {
            // A message to all doesn't come back to its sender, so 100 from each of the two others
            // make 200.
            return machine->template Count<GameDataReceivedEvent>() == 200;
        });
    }));

    host.Disconnect({0, ""});
    EXPECT_TRUE(WaitFor(machines, [&] {
        return machines[1]->Count<PeerHostMigrationEvent>() == 1 &&
               machines[2]->Count<PeerHostMigrationEvent>() == 1;
    }));
}

TEST(SessionManagers, EndAtOnce)
{
    Fault::TestLog log;
    // The temporary dies at the semicolon, so the log can hold this text in the next line only if
    // the destructor waits for the thread.
    SessionManager(std::make_unique<WinTransport>(0));
    EXPECT_TRUE(log.Contains("Returning from the network thread function"));
}
