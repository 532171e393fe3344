/*
 * Sends messages between two games, each with its message channels on top of a session. A sent
 * message crosses the session, comes out as an event at the other end, and is passed on from there
 * to the listeners of its channel. Nothing is delivered unless the events are taken regularly. The
 * first test does this over a simulated network with a fake clock, the last one over real sockets
 * in real time.
 */
#include "net/features/MessageInternal.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/fault/TestLog.h"
#include "kits/host/Options.h"
#include "kits/host/TestHost.h"
#include "kits/host/Window.h"
#include "net/StandardFeatures.h"
#include "net/core/Clock.h"
#include "net/core/Listener.h"
#include "net/core/Lock.h"
#include "net/core/NetworkManager.h"
#include "net/core/WinTransport.h"
#include "net/session/Session.h"
#include "net/session/SessionManager.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/net/MemoryNetwork.h"

using namespace Net;

// Players create Sync and Mod but not Chat, which thus serves as the unknown channel.
static constexpr uint32_t Sync = dbChannel("SYNC"), Mod = dbChannel("MODM"), Chat = dbChannel("GMCC");

static ByteVector Bytes(std::string_view text)
{
    return {text.begin(), text.end()};
}

/// A game's end of a match: its messages and the session that carries them.
struct Player
{
    MessageInternal messages;
    Session session;
    // Set once a peer other than the player itself has been accepted.
    bool isIn = false;

    // The messages get the address of the session beside them, so a Player must stay where it was
    // built.
    explicit Player(SessionManager& manager) : session(manager)
    {
        messages.SetMatchSession(&session);
        messages.CreateChannel(Sync, true, true);
        messages.CreateChannel(Mod, true, false);
    }

    // Takes events until none is left and hands game data to the channels. Other events, apart
    // from accepted peers, are dropped.
    void TakeEvents()
    {
        while (const auto event = session.GetEvent())
        {
            if (const auto* data = std::get_if<GameDataReceivedEvent>(&*event))
            {
                messages.Deliver(*data);
            }
            else if (const auto* peer = std::get_if<NewPeerAcceptedEventEx>(&*event))
            {
                isIn |= !peer->peer.isLocal;
            }
        }
    }
};

/// Notes "sender:text" of the messages on its channels.
struct Notes : MessageListener
{
    using MessageListener::MessageListener;
    std::vector<std::string> lines;

    void OnMessageEvent(const MessageEvent& event) override
    {
        lines.push_back(std::to_string(uint64_t(event.sender)) + ":" +
                        std::string(event.payload.begin(), event.payload.end()));
    }
};

TEST(Messages, ReachTheListenersOfTheirChannel)
{
    Fault::TestLog log;
    Plat::FakeClock clock;
    Plat::Time::SetClock(&clock);
    // The network clock is restarted whenever its source changes, here and at the end. The inner
    // block makes sure that the sessions are gone before the fake clock is taken away.
    RestartNetworkClock();
    {
        MemoryNetwork network;
        SessionManager first(network.AddMachine(), SessionManager::Ticks::ByCaller),
            second(network.AddMachine(), SessionManager::Ticks::ByCaller);
        Player host(first), guest(second);
        Notes sync(Sync), rest({Mod, Chat});
        // Advances time in steps of 10 milliseconds. Both managers are polled by the caller, so
        // nothing happens between these steps.
        const auto run = [&](int milliseconds) {
            for (; milliseconds > 0; milliseconds -= 10)
            {
                clock.Sleep(10);
                first.PollOnce();
                second.PollOnce();
                host.TakeEvents();
                guest.TakeEvents();
            }
        };

        // With nobody there, sending to all succeeds but reaches no one, while a named receiver is
        // an error. The text is not kept for later either, as the lines at the end show.
        EXPECT_TRUE(host.messages.SendToAll(Sync, Bytes("alone")));
        EXPECT_FALSE(host.messages.SendToPeer(Sync, Bytes("nobody"), StationId(1)));
        EXPECT_FALSE(guest.messages.SendToHost(Sync, Bytes("nobody")));

        ASSERT_TRUE(host.session.Host(5, "", {}));
        ASSERT_TRUE(guest.session.Connect(5, first.GetTransport().GetLocalAddress().ToString(), {}, {}));
        run(3000);
        ASSERT_TRUE(host.isIn && guest.isIn);

        // Sending does not check the channel. The complaint comes later and names it in hex: 47 4d
        // 43 43 is GMCC.
        EXPECT_TRUE(host.messages.SendToPeer(Chat, Bytes("no such channel"), StationId(2)));
        run(100);
        EXPECT_TRUE(log.Contains("unknown channel 474d4343"));

        // Set only after both have joined. Delays between messages vary and a fifth of the packets
        // is lost, yet the letters must arrive once each and in order.
        network.conditions = {.delay = 20, .jitter = 40, .loss = 0.2};
        std::vector<std::string> expected;
        for (char letter = 'a'; letter <= 'z'; ++letter)
        {
            EXPECT_TRUE(host.messages.SendToAll(Sync, Bytes({&letter, 1})));
            expected.push_back(std::string("1:") + letter);
        }
        EXPECT_TRUE(guest.messages.SendToHost(Mod, Bytes("to the host")));
        EXPECT_FALSE(host.messages.SendToPeer(Sync, Bytes("nobody"), StationId(9)));
        // 258 is 0x102, so an id cut to one byte would become 2 and reach the guest.
        EXPECT_FALSE(host.messages.SendToPeer(Sync, Bytes("nobody"), StationId(258)));
        EXPECT_FALSE(host.messages.SendToAll(Sync, ByteVector(65536)));
        run(10000);

        EXPECT_EQ(sync.lines, expected);
        EXPECT_EQ(rest.lines, std::vector<std::string>{"2:to the host"});
        EXPECT_EQ(guest.messages.GetCounters().messagesReceived, 26u);
        // Each message counts its channel's four bytes too: 1 + 4 per letter, and 11 + 4 for the
        // guest's text. The message on the unknown channel is not counted.
        EXPECT_EQ(guest.messages.GetCounters().bytesReceived, 26u * 5);
        EXPECT_EQ(guest.messages.GetCounters().bytesSent, 11u + 4);
    }
    Plat::Time::SetClock(nullptr);
    RestartNetworkClock();
}

TEST(Messages, ChannelsExistOnce)
{
    Fault::TestLog log;
    MessageInternal messages;
    EXPECT_TRUE(messages.CreateChannel(Sync, true, true));
    // A second creation fails even when its flags differ.
    EXPECT_FALSE(messages.CreateChannel(Sync, false, false));
    EXPECT_TRUE(messages.DestroyChannel(Sync));
    EXPECT_FALSE(messages.DestroyChannel(Sync));
}

// The whole way as in the game, beside another game on the same machine: real sockets, the network's own
// thread, alone or together with the updates.
class Loopback : public testing::TestWithParam<const char*>
{};

TEST_P(Loopback, CarriesMessagesBetweenTwoGames)
{
    Fault::TestLog log;
    const TempFolder folder;
    // Has to be set before the manager is created, so that it is in force from the start.
    Plat::Options::Set(GetParam());
    NetworkManager::Settings settings;
    settings.cacheFolder = folder.path + "/";
    NetworkManager* manager = NetworkManager::Create(settings, std::make_unique<StandardFeatures>());
    {
        SessionManager other(std::make_unique<WinTransport>(0));
        Player host(*manager->GetSessionManager()), guest(other);
        Notes notes(Sync);
        const auto runUntil = [&](const auto& isDone) {
            // Waits at most 12,000 times 5 milliseconds, about a minute, so a lost message fails
            // the test instead of hanging it.
            for (int tries = 0; tries < 12'000 && !isDone(); ++tries)
            {
                Plat::Window::Sleep(5);
                manager->Update();
                host.TakeEvents();
                guest.TakeEvents();
            }
            return isDone();
        };
        // The network's thread may be using the transport, so it is read under the lock. The
        // lambda limits the lock to this one statement.
        const std::string address = [&] {
            const ScopedLock lock;
            return manager->GetSessionManager()->GetTransport().GetLocalAddress().ToString();
        }();

        ASSERT_TRUE(host.session.Host(5, "", {}));
        ASSERT_TRUE(guest.session.Connect(5, address, {}, {}));
        ASSERT_TRUE(runUntil([&] { return host.isIn && guest.isIn; }));

        // Far larger than a usual network packet, but it must arrive as a single message.
        const std::string large(60000, 'x');
        EXPECT_TRUE(guest.messages.SendToHost(Sync, Bytes(large)));
        EXPECT_TRUE(runUntil([&] { return notes.lines.size() == 1; }));
        EXPECT_EQ(notes.lines, std::vector<std::string>{"2:" + large});
    }
    NetworkManager::Destroy();
    Plat::Options::Remove(GetParam());
}

INSTANTIATE_TEST_SUITE_P(Threads, Loopback, testing::Values("sessionthread", "nosessionthread"));
