/*
 * Runs several machines in one process over a simulated network, each with a whole world of its
 * own, and checks that the lock-step keeps these worlds equal while stations leave, hang, die or
 * diverge. LanMatch lets them meet in a lobby, builds a Station for each and then advances network
 * and simulations in small steps. A Station keeps a checksum of each new frame. The tests disturb
 * such a run, let time pass and compare checksums, frame counts and the peers that remain. State
 * that belongs to a machine is selected by index, so stations are reached through At.
 */
#include "LocalMatch.h"
#include "kits/fault/TestLog.h"
#include "match/lockstep/P2PNetworkSynchronization.h"
#include "match/peers/LobbyLink.h"
#include "net/features/MessageInterface.h"
#include "tests/net/Lan.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>

namespace
{
/// One machine with its own world.
class Station
{
public:
    Station(Net::NetworkManager& network, int index, const std::vector<StationId>& stations,
            const GameInfo& info)
        : index(index), messages(*network.GetMessageInterface()), link(network, stations)
    {
        auto lockstep = std::make_unique<P2PNetworkSynchronization>(link);
        for (const StationId station : stations)
        {
            // Each station of the lobby is registered, the own one too, before the lock-step is
            // handed over to the match.
            lockstep->RegisterPeer(station, station == link.GetLocalStation());
        }
        match = std::make_unique<LocalMatch>(info, nullptr, std::move(lockstep));
    }

    /// What the station orders depends on its own view of the time, as with people.
    void Update(float seconds)
    {
        // The stations share one process and so one current world, which must be set before each
        // update.
        World::SetCurrent(match->match.world);
        const uint32_t frame = match->GetFrame();
        match->controller.Update(seconds);
        if (match->GetFrame() != frame)
        {
            checksums.push_back(match->match.GetChecksum());
            // Only the first two stations play, the others watch. Station 0 orders at frames 8, 16
            // and so on, station 1 at 1, 9, 17. As this is asked only after a new frame, waiting
            // doesn't repeat an order.
            if (index < 2 && match->GetFrame() % 8 == unsigned(index))
            {
                match->Order(index);
            }
        }
    }

    const int index;
    const Net::MessageInterface& messages;
    // Declared before match, whose lock-step uses it, so that it is destroyed later.
    LobbyLink link;
    std::unique_ptr<LocalMatch> match;
    std::vector<uint32_t> checksums; // [0] belongs to frame 1
};

/// Two players and some who watch, over a bad network. They have met in a lobby that the first one hosts.
class LanMatch : public Net::Lan
{
public:
    /// `deserter`: leaves the lobby just before the others begin.
    explicit LanMatch(int count, std::optional<int> deserter = {})
    {
        network.conditions = {.delay = 30, .jitter = 40, .loss = 0.05, .repeats = 0.02};
        Meet(count, 8);
        std::vector<StationId> ids;
        for (const Net::StationInfo& station : Match(0).stations)
        {
            ids.push_back(station.id);
        }
        EXPECT_EQ(ids.size(), size_t(count));
        // The ids were gathered before he leaves, so the others still register him as a peer and
        // their lock-step has to find out that he is gone.
        if (deserter)
        {
            Lobby(*deserter).Disconnect();
            Lan::Run(15);
        }
        GameInfo info = MakeSkirmish();
        info.gameType = GameInfo::Multiplayer;
        for (size_t i = 0; i < 2; ++i)
        {
            info.players[i].type = i == 0 ? GameInfo::LocalHuman : GameInfo::RemoteHuman;
            // at() throws if the lobby didn't come together, since the expectation above doesn't
            // end the test.
            info.players[i].stationId = ids.at(i);
        }
        for (int i = 0; i < count; ++i)
        {
            // The deserter keeps an empty place, so that an index in stations stays the number of
            // the machine. At must not be called for him.
            stations.push_back(i == deserter ? nullptr : std::make_unique<Station>(Lan::At(i), i, ids, info));
        }
    }

    Station& At(int index)
    {
        // Must come before anything is done with the station, as the machines take turns in one
        // process.
        Net::SelectMachine(index);
        return *stations[size_t(index)];
    }
    bool IsHost(int index) { return Lobby(index).IsHost(); }
    uint32_t Frame(int index) { return At(index).match->GetFrame(); }
    SynchronizationInterface& Lockstep(int index) { return At(index).match->controller.GetSynchronization(); }

    /// step: milliseconds from one frame of the application to the next.
    void Run(float seconds, int step = 20)
    {
        // Counted in whole milliseconds, so that no rounding adds up: 0.3 seconds in steps of 20
        // make 15 rounds.
        for (int left = int(seconds * 1000); left > 0; left -= step)
        {
            Lan::Run(step / 1000.0f);
            for (int i = 0; i < int(stations.size()); ++i)
            {
                // Time goes on for the network even when a station is missing or not working; such
                // a station just gets no update.
                if (stations[size_t(i)] && IsWorking(i))
                {
                    At(i).Update(step / 1000.0f);
                }
            }
        }
    }

    /// All frames that two stations have simulated led to the same worlds.
    void ExpectSameWorlds(int a, int b)
    {
        const std::vector<uint32_t>&x = At(a).checksums, &y = At(b).checksums;
        // Stations may be some frames apart, and one that is gone has stopped early, so only the
        // common beginning counts: with 60 and 63 checksums the first 60. An empty list would
        // pass, which is why tests look at the frame counts too.
        const size_t count = std::min(x.size(), y.size());
        EXPECT_TRUE(std::equal(x.begin(), x.begin() + ptrdiff_t(count), y.begin()))
            << "stations " << a << " and " << b;
    }

    std::vector<std::unique_ptr<Station>> stations;
};
}

/// On a quick network the others' orders of the next frame are often there before the own ones.
TEST(Lockstep, GoesAtTheSamePaceOnAQuickNetwork)
{
    LanMatch match(4);
    // Sets the other conditions back to their defaults too, so the losses and jitter of the lobby
    // end here.
    match.network.conditions = {.delay = 1};
    for (int i = 0; i < 4; ++i)
    {
        // The four begin 0, 1/4, 1/2 and 3/4 of a frame ahead.
        match.At(i).Update(World::FrameSeconds * float(i) / 4); // no two begin at the same moment
    }
    match.Run(5, 4);
    // Measured only after five seconds, so that the start doesn't count. Over the next 30 the pace
    // may be off by 4 frames at most.
    const uint32_t frame = match.Frame(0);
    match.Run(30, 4);
    EXPECT_NEAR(match.Frame(0) - frame, 30 * World::FramesPerSecond, 4);
}

TEST(Lockstep, GoesOnWithoutAHostThatVanished)
{
    LanMatch match(4);
    match.Run(10);
    EXPECT_GT(match.Frame(0), 60u);
    EXPECT_GT(match.At(0).messages.GetCounters().messagesSent, 60u); // for the statistics
    // Three others send to him, each about as much as he does himself.
    EXPECT_GT(match.At(0).messages.GetCounters().messagesReceived, 3 * 60u);

    match.Kill(0);
    match.Run(40);
    // Taken 40 seconds after the death, when the others must have got over it. The frames counted
    // from here show that they really go on and don't just use up what had already arrived.
    const uint32_t silence = match.Frame(1);
    match.Run(10);
    for (int i = 1; i < 4; ++i)
    {
        EXPECT_GT(match.Frame(i), silence + 60);
        EXPECT_EQ(match.Lockstep(i).GetPeerCount(), 3u);
        // The dead station's checksums are still there, so what he simulated before his end is
        // compared as well.
        match.ExpectSameWorlds(0, i);
        match.ExpectSameWorlds(1, i);

        // His players leave the simulation in the same frame everywhere.
        ASSERT_EQ(match.At(i).match->dropped.size(), 1u);
        EXPECT_EQ(match.At(i).match->dropped[0].station, StationId(1));
        EXPECT_EQ(match.At(i).match->dropped[0].frame, match.At(1).match->dropped[0].frame);
    }
    // Which of them takes over is left open.
    EXPECT_TRUE(match.IsHost(1) || match.IsHost(2) || match.IsHost(3));
}

TEST(Lockstep, GoesOnWithoutAHostThatLeft)
{
    LanMatch match(3);
    match.Run(5);
    match.At(0).match->controller.Stop();
    match.At(0).link.Disconnect();
    match.Run(10);
    EXPECT_FALSE(match.At(0).link.IsConnected());
    // His own count stands where he stopped, so the others must have come at least 60 frames
    // further.
    EXPECT_GT(match.Frame(1), match.Frame(0) + 60);
    match.ExpectSameWorlds(1, 2);
    ASSERT_EQ(match.At(1).match->dropped.size(), 1u);
    EXPECT_EQ(match.At(1).match->dropped[0].frame, match.At(2).match->dropped.at(0).frame);
}

TEST(Lockstep, BeginsWithoutAStationThatLeftTheLobbyAtTheLastMoment)
{
    LanMatch match(3, 1);
    match.Run(10);
    EXPECT_GT(match.Frame(0), 40u);
    match.ExpectSameWorlds(0, 2);
    ASSERT_EQ(match.At(0).match->dropped.size(), 1u);
    // Only the first list is known to have an entry; at() throws if station 2 dropped nobody.
    EXPECT_EQ(match.At(0).match->dropped[0].frame, match.At(2).match->dropped.at(0).frame);

    // On a perfect network a failed join can only mean that he was refused, not that a message was
    // lost.
    match.network.conditions = {};
    EXPECT_EQ(match.Join(1), Net::JoinEvent::R_NotJoinable);
}

TEST(Lockstep, GoesOnWithoutAHostWhoHangs)
{
    LanMatch match(4);
    match.Run(5);
    match.SetHanging(0, true);
    match.Run(30);
    const uint32_t frame = match.Frame(1);
    // After 30 seconds of hanging he is still on the list: it takes the votes below to remove him.
    EXPECT_TRUE(match.At(1).link.HasStation(StationId(1)));
    for (int i = 1; i < 4; ++i)
    {
        match.At(i).link.Kick(StationId(1), "voted out");
    }
    match.Run(10);
    EXPECT_GT(match.Frame(1), frame + 60);
    EXPECT_FALSE(match.At(1).link.HasStation(StationId(1)));

    match.SetHanging(0, false); // what he sends now comes too late
    match.Run(5);
    match.At(0).link.Disconnect();
    match.Run(5);
    // Another ten seconds have passed since the last look. Neither his late messages nor his
    // leaving may stop the others.
    EXPECT_GT(match.Frame(1), frame + 140);
    for (int i = 1; i < 4; ++i)
    {
        EXPECT_EQ(match.Lockstep(i).GetPeerCount(), 3u);
        match.ExpectSameWorlds(1, i);
    }
    EXPECT_TRUE(match.IsHost(1) || match.IsHost(2) || match.IsHost(3));
}

TEST(Lockstep, WhoStoodStillKnowsWhetherTheOthersHaveGoneOn)
{
    struct Case
    {
        std::vector<int> sleepers;
        float seconds;
        bool isLeftBehind;
    };
    // Whoever sleeps for 14 seconds or more while others are awake is left behind, host or not; 9
    // seconds are forgiven. When all three sleep, nobody has gone on without the others, so even
    // 30 seconds do no harm.
    for (const auto& [sleepers, seconds, isLeftBehind] :
         {Case{{0}, 14, true}, Case{{1}, 14, true}, Case{{1}, 60, true}, Case{{0}, 9, false},
          Case{{1}, 9, false}, Case{{0, 1, 2}, 30, false}})
    {
        SCOPED_TRACE(testing::PrintToString(sleepers) + " for " + std::to_string(seconds));
        LanMatch match(3);
        match.Run(3);
        for (const int sleeper : sleepers)
        {
            match.SetStopped(sleeper, true);
        }
        match.Run(seconds);
        for (const int sleeper : sleepers)
        {
            match.SetStopped(sleeper, false);
        }
        match.Run(15);
        for (int i = 0; i < 3; ++i)
        {
            // Once separated, the sleeper sees only himself and the other two see each other.
            EXPECT_EQ(match.At(i).link.GetStations().size(), !isLeftBehind ? 3u : i == sleepers[0] ? 1u : 2u);
        }
        // Looks once before and once after station 2 dies, so that a later death is seen not to
        // change the answer. Station 2 itself is left out for that reason.
        for (int deaths = 0; deaths < 2; ++deaths)
        {
            for (int i = 0; i < 2; ++i)
            {
                EXPECT_EQ(match.At(i).link.WasLeftBehind(), isLeftBehind && i == sleepers[0]) << i;
            }
            match.Kill(2); // who really leaves now leaves nobody behind
            match.Run(15);
        }
    }
}

TEST(Lockstep, WhoStoodStillForAShortTimeIsNotLeftBehindByOneWhoDies)
{
    struct Losses : PeerLink::Listener
    {
        using Listener::Listener;
        void OnPeerMessage(uint32_t, StationId, PeerLink::Payload) override {}
        void OnStationLeft(StationId, bool, PeerLink::Cause) override
        {
            // Asked at the moment of the notice, since what counts is how the loss looks to a
            // listener just then.
            ++(mLink.WasLeftBehind() ? deserted : lost);
        }

        int lost = 0, deserted = 0;
    };
    LanMatch match(4);
    match.Run(3);
    // Declared after match, so it is gone before the link it listens to.
    Losses losses(match.At(1).link);
    match.Kill(3);
    match.SetStopped(1, true);
    // Station 3 dies just as he falls asleep, so he wakes up with a silence on his side that has
    // two causes. The only loss he may report is that of station 3, and not as if he had been
    // deserted.
    match.Run(10.5f);
    match.SetStopped(1, false);
    match.Run(15);
    EXPECT_EQ(match.At(0).link.GetStations().size(), 3u) << "the others have waited for him";
    EXPECT_EQ(losses.lost, 1);
    EXPECT_EQ(losses.deserted, 0);
}

TEST(Lockstep, FindsWhoseWorldDiffersAndRemovesHim)
{
    LanMatch match(4);
    match.Run(5);
    const Fault::TestLog log;
    const uint32_t frame = match.Frame(2);
    // Another seed makes his world drift away from the others' with the next random number, while
    // his connection stays intact.
    match.At(2).match->match.world->GetSimManager().GetRandom().SetSeed(99);
    match.Run(10);

    EXPECT_FALSE(match.At(2).link.IsConnected());
    // Three agree against one, so all three must blame the same station and keep each other.
    for (const int i : {0, 1, 3})
    {
        EXPECT_EQ(match.Lockstep(i).GetPeerCount(), 3u);
        EXPECT_GT(match.Frame(i), frame + 60);
        match.ExpectSameWorlds(0, i);
        ASSERT_EQ(match.At(i).match->syncErrors.size(), 1u);
        EXPECT_GT(match.At(i).match->syncErrors[0], frame);
        // The difference must be noticed within 30 frames.
        EXPECT_LE(match.At(i).match->syncErrors[0], frame + 30);
    }
    EXPECT_TRUE(log.Contains("Network - Sync Error Detected - Frame="));
    // Ids count from 1, so index 2 is the station with id 3.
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
    // Stops at the first seed that fails, and the trace names it. All choices come from the seed,
    // so a run can be repeated.
    for (unsigned seed = 1; seed <= 25 && !HasFailure(); ++seed)
    {
        std::minstd_rand random(seed * 7919);
        const int count = 3 + int(random() % 3);
        SCOPED_TRACE("seed " + std::to_string(seed));
        LanMatch match(count);
        match.network.conditions.loss = double(random() % 15) / 100;
        match.Run(2);
        std::vector<int> left(size_t(count), 0);
        std::iota(left.begin(), left.end(), 0);
        // Between 1 and count - 1 go, so at least one is left: of four stations, one to three.
        for (int deaths = 1 + int(random() % unsigned(count - 1)); deaths > 0; --deaths)
        {
            const auto who = left.begin() + ptrdiff_t(random() % left.size());
            // Read before the erase, which makes the iterator invalid.
            const int index = *who;
            left.erase(who);
            // He is already out of left, so Differs needs two others who agree. With only one
            // other it ends in the last branch, and he is killed instead.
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
                match.SetHanging(index, true);
                // The votes are cast five times, 8 seconds apart, since messages may get lost and
                // the host may be the one who hangs.
                for (int i = 0; i < 5; ++i)
                {
                    for (const int voter : left)
                    {
                        match.At(voter).link.Kick(StationId(index + 1), "voted out");
                    }
                    match.Run(8);
                }
            }
            else
            {
                match.Kill(index);
            }
            // After 0.3 seconds the next one goes while the others are still busy with this loss;
            // after 6 they have had more time for it.
            match.Run(random() % 2 ? 0.3f : 6);
        }
        match.Run(40);
        const uint32_t frame = match.Frame(left[0]);
        match.Run(10);
        // A halted world need not advance, so it counts as well.
        EXPECT_TRUE(match.Frame(left[0]) > frame + 50 || match.At(left[0]).match->match.world->IsHalted());
        for (const int i : left)
        {
            EXPECT_EQ(match.Lockstep(i).GetPeerCount(), left.size());
            match.ExpectSameWorlds(left[0], i);
        }
    }
}
