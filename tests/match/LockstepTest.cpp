#include "LocalMatch.h"
#include "kits/fault/TestLog.h"
#include "kits/host/TestHost.h"
#include "match/SessionLink.h"
#include "match/lockstep/P2PNetworkSynchronization.h"
#include "net/core/MemoryNetwork.h"
#include "net/session/SessionManager.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>

namespace
{
/// One machine with its own world.
class Station
{
public:
    Station(std::unique_ptr<Net::Wire> wire, int index)
        : index(index), address(wire->GetLocalAddress()),
          manager(std::move(wire), Net::SessionManager::Ticks::ByCaller), link(manager, messages, "test")
    {}

    void StartMatch(const GameInfo& info)
    {
        auto lockstep = std::make_unique<P2PNetworkSynchronization>(link);
        for (const StationId station : link.GetStations())
            lockstep->RegisterPeer(station, station == link.GetLocalStation());
        match = std::make_unique<LocalMatch>(info, nullptr, std::move(lockstep));
    }

    /// What the station orders depends on its own view of the time, as with people.
    void Update(float seconds)
    {
        manager.PollOnce(); // receives
        manager.PollOnce(); // works
        if (isHanging)
            return;
        link.Update();
        if (!match)
            return;
        World::SetCurrent(match->match.world);
        const std::uint32_t frame = match->GetFrame();
        match->controller.Update(seconds);
        if (match->GetFrame() != frame)
        {
            checksums.push_back(match->match.GetChecksum());
            if (index < 2 && match->GetFrame() % 8 == unsigned(index))
                match->Order(index);
        }
    }

    const int index;
    const Net::Address address;
    Net::SessionManager manager;
    Net::MessageInternal messages;
    SessionLink link;
    std::unique_ptr<LocalMatch> match;
    std::vector<std::uint32_t> checksums;   // [0] belongs to frame 1
    bool isAlive = true, isHanging = false; // hanging: only its network thread still works
};

/// Two players and some who watch, over a bad network. The first one hosts.
class LanMatch
{
public:
    explicit LanMatch(int count)
    {
        Plat::Time::SetClock(&mClock);
        network.conditions = {.delay = 30, .jitter = 40, .loss = 0.05, .repeats = 0.02};
        for (int i = 0; i < count; ++i)
        {
            stations.push_back(std::make_unique<Station>(network.AddMachine(), i));
            if (i == 0)
                EXPECT_TRUE(At(0).link.Host(SessionId));
            else
                EXPECT_TRUE(At(i).link.Join(SessionId, At(0).address.ToString()));
            Run(2);
        }
        Run(3);
        GameInfo info = MakeSkirmish();
        info.gameType = GameInfo::Multiplayer;
        for (std::size_t i = 0; i < 2; ++i)
        {
            info.players[i].type = i == 0 ? GameInfo::LocalHuman : GameInfo::RemoteHuman;
            info.players[i].stationId = At(int(i)).link.GetLocalStation();
        }
        for (const auto& station : stations)
        {
            EXPECT_EQ(station->link.GetStations().size(), std::size_t(count));
            station->StartMatch(info);
        }
    }
    ~LanMatch()
    {
        stations.clear();
        Plat::Time::SetClock(nullptr);
    }

    Station& At(int index) { return *stations[std::size_t(index)]; }
    std::uint32_t Frame(int index) { return At(index).match->GetFrame(); }
    SynchronizationInterface& Lockstep(int index) { return At(index).match->controller.GetSynchronization(); }

    void Run(float seconds)
    {
        constexpr int step = 20; // milliseconds
        for (int left = int(seconds * 1000); left > 0; left -= step)
        {
            mClock.Sleep(step);
            for (const auto& station : stations)
            {
                if (station->isAlive)
                    station->Update(step / 1000.0f);
            }
        }
    }

    /// No goodbye: the machine just falls silent.
    void Kill(int index)
    {
        At(index).isAlive = false;
        for (int i = 0; i < int(stations.size()); ++i)
            network.SetConnected(At(i).address, At(index).address, false);
    }

    /// All frames that two stations have simulated led to the same worlds.
    void ExpectSameWorlds(int a, int b)
    {
        const std::vector<std::uint32_t>&x = At(a).checksums, &y = At(b).checksums;
        const std::size_t count = std::min(x.size(), y.size());
        EXPECT_TRUE(std::equal(x.begin(), x.begin() + std::ptrdiff_t(count), y.begin()))
            << "stations " << a << " and " << b;
    }

    Net::MemoryNetwork network;
    std::vector<std::unique_ptr<Station>> stations;

private:
    static constexpr std::uint64_t SessionId = 0x77;

    Plat::FakeClock mClock;
};
}

TEST(Lockstep, GoesOnWithoutAHostThatVanished)
{
    LanMatch match(4);
    match.Run(10);
    EXPECT_GT(match.Frame(0), 60u);
    EXPECT_GT(match.At(0).messages.GetCounters().messagesSent, 60u); // for the statistics
    EXPECT_GT(match.At(0).messages.GetCounters().messagesReceived, 3 * 60u);

    match.Kill(0);
    match.Run(40);
    const std::uint32_t silence = match.Frame(1);
    match.Run(10);
    for (int i = 1; i < 4; ++i)
    {
        EXPECT_GT(match.Frame(i), silence + 60);
        EXPECT_EQ(match.Lockstep(i).GetPeerCount(), 3u);
        match.ExpectSameWorlds(0, i);
        match.ExpectSameWorlds(1, i);

        // His players leave the simulation in the same frame everywhere.
        ASSERT_EQ(match.At(i).match->dropped.size(), 1u);
        EXPECT_EQ(match.At(i).match->dropped[0].station, StationId(1));
        EXPECT_EQ(match.At(i).match->dropped[0].frame, match.At(1).match->dropped[0].frame);
    }
    EXPECT_TRUE(match.At(1).link.IsHost() || match.At(2).link.IsHost() || match.At(3).link.IsHost());
}

TEST(Lockstep, GoesOnWithoutAHostThatLeft)
{
    LanMatch match(3);
    match.Run(5);
    match.At(0).match->controller.Stop();
    match.At(0).link.Disconnect();
    match.Run(10);
    EXPECT_FALSE(match.At(0).link.IsConnected());
    EXPECT_GT(match.Frame(1), match.Frame(0) + 60);
    match.ExpectSameWorlds(1, 2);
    ASSERT_EQ(match.At(1).match->dropped.size(), 1u);
    EXPECT_EQ(match.At(1).match->dropped[0].frame, match.At(2).match->dropped.at(0).frame);
}

TEST(Lockstep, GoesOnWithoutAHostWhoHangs)
{
    LanMatch match(4);
    match.Run(5);
    match.At(0).isHanging = true;
    match.Run(30);
    const std::uint32_t frame = match.Frame(1);
    EXPECT_TRUE(match.At(1).link.HasStation(StationId(1)));
    for (int i = 1; i < 4; ++i)
        match.At(i).link.Kick(StationId(1), "voted out");
    match.Run(10);
    EXPECT_GT(match.Frame(1), frame + 60);
    EXPECT_FALSE(match.At(1).link.HasStation(StationId(1)));

    match.At(0).isHanging = false; // what he sends now comes too late
    match.Run(5);
    match.At(0).link.Disconnect();
    match.Run(5);
    EXPECT_GT(match.Frame(1), frame + 140);
    for (int i = 1; i < 4; ++i)
    {
        EXPECT_EQ(match.Lockstep(i).GetPeerCount(), 3u);
        match.ExpectSameWorlds(1, i);
    }
    EXPECT_TRUE(match.At(1).link.IsHost() || match.At(2).link.IsHost() || match.At(3).link.IsHost());
}

TEST(Lockstep, FindsWhoseWorldDiffersAndRemovesHim)
{
    LanMatch match(4);
    match.Run(5);
    const Fault::TestLog log;
    const std::uint32_t frame = match.Frame(2);
    match.At(2).match->match.world->GetSimManager().GetRandom().SetSeed(99);
    match.Run(10);

    EXPECT_FALSE(match.At(2).link.IsConnected());
    for (const int i : {0, 1, 3})
    {
        EXPECT_EQ(match.Lockstep(i).GetPeerCount(), 3u);
        EXPECT_GT(match.Frame(i), frame + 60);
        match.ExpectSameWorlds(0, i);
        ASSERT_EQ(match.At(i).match->syncErrors.size(), 1u);
        EXPECT_GT(match.At(i).match->syncErrors[0], frame);
        EXPECT_LE(match.At(i).match->syncErrors[0], frame + 30);
    }
    EXPECT_TRUE(log.Contains("Network - Sync Error Detected - Frame="));
    EXPECT_TRUE(log.Contains("Checksum: usi=3 ("));
}

/// Stations go one after the other, in all the ways there are. Whoever is left plays on in the same world.
TEST(Lockstep, GoesOnWhateverHappensToOthers)
{
    enum Fate
    {
        Killed,
        Leaves,
        Differs,
        Hangs
    };
    for (unsigned seed = 1; seed <= 25 && !HasFailure(); ++seed)
    {
        std::minstd_rand random(seed * 7919);
        const int count = 3 + int(random() % 3);
        SCOPED_TRACE("seed " + std::to_string(seed));
        LanMatch match(count);
        match.network.conditions.loss = double(random() % 15) / 100;
        match.Run(2);
        std::vector<int> left(std::size_t(count), 0);
        std::iota(left.begin(), left.end(), 0);
        for (int deaths = 1 + int(random() % unsigned(count - 1)); deaths > 0; --deaths)
        {
            const auto who = left.begin() + std::ptrdiff_t(random() % left.size());
            const int index = *who;
            left.erase(who);
            const Fate fate = Fate(random() % 4);
            if (fate == Leaves)
            {
                match.At(index).match->controller.Stop();
                match.At(index).link.Disconnect();
            }
            else if (fate == Differs && left.size() > 1) // of two, nobody knows who is right
            {
                match.At(index).match->match.world->GetSimManager().GetRandom().SetSeed(99);
                match.Run(20);
            }
            else if (fate == Hangs)
            {
                match.At(index).isHanging = true;
                for (int i = 0; i < 5; ++i)
                {
                    for (const int voter : left)
                        match.At(voter).link.Kick(StationId(index + 1), "voted out");
                    match.Run(8);
                }
            }
            else
            {
                match.Kill(index);
            }
            match.Run(random() % 2 ? 0.3f : 6);
        }
        match.Run(40);
        const std::uint32_t frame = match.Frame(left[0]);
        match.Run(10);
        EXPECT_TRUE(match.Frame(left[0]) > frame + 50 || match.At(left[0]).match->match.world->IsHalted());
        for (const int i : left)
        {
            EXPECT_EQ(match.Lockstep(i).GetPeerCount(), left.size());
            match.ExpectSameWorlds(left[0], i);
        }
    }
}
