/*
 * Drives a SimulationController from outside and checks how it paces frames, passes orders on and
 * treats what comes back. A plain LocalMatch advances by itself. With ScriptedPeers the controller
 * receives only what a test has put into incoming, and what it sends is kept in sent, so a
 * networked frame is simulated only when the test delivers it under the next number. The outcome
 * is read from checksums, the goals of squads, cancelled commands and the log. The queue of
 * EchoSynchronization is tested alone first.
 */
#include "LocalMatch.h"

#include "kits/fault/TestLog.h"
#include "match/lockstep/CommandCodec.h"

#include <gtest/gtest.h>

namespace
{
using Bytes = std::vector<uint8_t>;

/// A networked match whose peers do what the test says.
class ScriptedPeers : public SynchronizationInterface
{
public:
    ScriptedPeers() : SynchronizationInterface(Network) {}

    bool GetOutOfSyncReports(std::vector<OutOfSyncReport>& out) override
    {
        // The reports are copied and stay until ClearOutOfSyncReports, so a caller that doesn't
        // clear them gets them again. Dropped peers work the same way.
        out = reports;
        return !out.empty();
    }
    void ClearOutOfSyncReports() override { reports.clear(); }
    Result GetSyncCommand(SyncCommand& out) override
    {
        if (incoming.empty())
        {
            return Waiting;
        }
        out = incoming.front();
        incoming.pop_front();
        return Ready;
    }
    bool GetRecordedGameObjCommands(std::vector<RecordedGameObjCommand>&) override { return false; }
    void SubmitChecksum(uint32_t checksum) override { checksums.push_back(checksum); }
    bool SendSyncCommand(SyncCommand& command) override
    {
        // A refusal keeps nothing. An accepted command is only noted and doesn't come back through
        // incoming.
        if (accepts)
        {
            sent.push_back(command);
        }
        return accepts;
    }
    bool RegisterPeer(StationId, bool) override { return true; }
    uint32_t GetPeerCount() const override { return 2; }
    uint32_t GetMaxRemoteQueueLength() const override { return remoteQueue; }
    uint32_t GetMinRemoteQueueLength() const override { return remoteQueue; }
    uint32_t GetLocalQueueLength() const override { return 1; }
    void OnPause(bool) override {}
    bool GetDroppedPeers(std::vector<DroppedPeer>& out) override
    {
        out = dropped;
        return !out.empty();
    }
    void ClearDroppedPeers() override { dropped.clear(); }
    void Stop() override {}
    float ComputeSimPeriod(float nominalPeriod, float) override { return nominalPeriod; }

    std::deque<SyncCommand> incoming;
    std::vector<SyncCommand> sent;
    std::vector<uint32_t> checksums;
    std::vector<OutOfSyncReport> reports;
    std::vector<DroppedPeer> dropped;
    uint32_t remoteQueue = 1;
    bool accepts = true;
};

GameInfo MakeNetworkMatch()
{
    GameInfo info = MakeSkirmish();
    info.gameType = GameInfo::Multiplayer;
    info.players[1].type = GameInfo::RemoteHuman;
    info.players[0].stationId = StationId(1);
    info.players[1].stationId = StationId(2);
    return info;
}

struct NetworkMatch
{
    NetworkMatch() : NetworkMatch(std::make_unique<ScriptedPeers>()) {}
    explicit NetworkMatch(std::unique_ptr<ScriptedPeers> scripted)
        : peers(*scripted), match(MakeNetworkMatch(), nullptr, std::move(scripted))
    {}

    // Has to stay above match: members are initialized in the order of their declaration, and the
    // reference must be taken before the pointer is moved into the match, which owns the peers
    // from then on.
    ScriptedPeers& peers;
    LocalMatch match;
};

Bytes Write(const WorldCommand& command)
{
    Bytes bytes;
    SerializeWorldCommand(command, bytes);
    return bytes;
}

std::unique_ptr<WorldCommand> MoveTo(LocalMatch& match, int player, float x)
{
    Player* sender = match.match.GetPlayer(player);
    return MakeCommand(StandardCommand::Move, sender, {sender->GetSquads().front()},
                       TestMatch::Bytes(x, 0.0f));
}

// A squad without an order answers the origin, so the tests send squads to places whose x isn't 0.
Flat::Vec GetGoal(LocalMatch& match, int player)
{
    const Squad* squad = match.match.GetPlayer(player)->GetSquads().front();
    const Order* order = squad->GetController()->GetOrders().GetCurrent();
    return order ? order->place : Flat::Vec{};
}
}

TEST(EchoSynchronization, HoldsTwelveFramesBack)
{
    EchoSynchronization echo;
    SyncCommand command, back;
    EXPECT_FALSE(echo.SendSyncCommand(command));
    EXPECT_EQ(echo.GetSyncCommand(back), SynchronizationInterface::Waiting);

    // The first checksum makes room for twelve frames. The loop leaves command.frame at 13, so the
    // frame that is refused after it is the same one that goes through once the second checksum is
    // there.
    echo.SubmitChecksum(100);
    for (command.frame = 1; command.frame <= 12; ++command.frame)
    {
        EXPECT_TRUE(echo.SendSyncCommand(command));
    }
    EXPECT_FALSE(echo.SendSyncCommand(command));
    echo.SubmitChecksum(101);
    EXPECT_TRUE(echo.SendSyncCommand(command));

    for (uint32_t frame = 1; frame <= 13; ++frame)
    {
        ASSERT_EQ(echo.GetSyncCommand(back), SynchronizationInterface::Ready);
        EXPECT_EQ(back.frame, frame);
        // A command carries the checksum that was the latest when it was sent, not when it is
        // fetched.
        EXPECT_EQ(back.checksum, frame <= 12 ? 100u : 101u);
    }
}

TEST(SimulationController, SimulatesOneFramePerPeriod)
{
    LocalMatch match(MakeSkirmish());
    int frames = 0;
    for (int i = 0; i < 40; ++i) // two seconds in short steps
    {
        const uint32_t before = match.GetFrame();
        match.controller.Update(0.05f);
        EXPECT_LE(match.GetFrame(), before + 1);
        frames += match.GetFrame() != before;
    }
    // Two seconds at eight frames a second make 16. The tolerance takes up the rounding of the
    // steps and where the first period begins.
    EXPECT_NEAR(frames, 16, 1);

    match.controller.Pause(true);
    EXPECT_FALSE(match.controller.Update(1));
    match.controller.Pause(false);
    match.controller.Update(10); // a machine that stood still owes one more frame, not eighty
    const uint32_t late = match.GetFrame();
    // Neither update brings time, so they can only work off what is owed: together they may add
    // one frame and no more.
    match.controller.Update(0);
    match.controller.Update(0);
    EXPECT_EQ(match.GetFrame(), late + 1);

    // A rate of 0 is ignored, and the 8 from before stays.
    match.controller.SetSimRate(0);
    EXPECT_EQ(match.controller.GetSimRate(), 8);
    match.controller.Stop();
    match.controller.Update(1);
    EXPECT_EQ(match.GetFrame(), late + 1);
}

TEST(SimulationController, OrdersReachTheWorldAndNewOnesReplaceWaitingOnes)
{
    LocalMatch match(MakeSkirmish());
    std::vector<uint32_t> cancelled;
    match.match.world->GetCommandManager().SetOnCancel(
        [&](const WorldCommand& command) { cancelled.push_back(command.GetType()); });

    Player* me = match.match.GetPlayer(0);
    // Three of the four orders go to the same squad with no step between them, so they meet while
    // still waiting. Two are cancelled and two are sent, and the squad goes to 7 and not to 5.
    match.Give(MoveTo(match, 0, 5));
    match.Give(MakeCommand(StandardCommand::Produce, me, {me->GetEntities().front()}, {0}));
    match.Give(MakeCommand(StandardCommand::Stop, me, {me->GetSquads().front()}));
    match.Give(MoveTo(match, 0, 7));
    EXPECT_EQ(cancelled, std::vector<uint32_t>({1, 2}));
    match.Step();
    EXPECT_EQ(match.controller.GetCommandsSent(), 2u);
    EXPECT_EQ(GetGoal(match, 0).x, 7);
}

TEST(SimulationController, SendsWhatFitsAndReportsTheRest)
{
    Fault::TestLog log;
    NetworkMatch net;
    int cancelled = 0;
    net.match.match.world->GetCommandManager().SetOnCancel([&](const WorldCommand&) { ++cancelled; });
    const Bytes data(87); // 100 bytes a command
    for (int i = 0; i < 8; ++i)
    {
        net.match.Give(MakeCommand(StandardCommand::Surrender, nullptr, {}, data));
    }

    net.peers.accepts = false;
    // The refused frame uses up neither the orders nor its number: the next try still has all
    // eight and is frame 1 again.
    net.match.Step();
    EXPECT_EQ(cancelled, 0); // all are offered again
    net.peers.accepts = true;
    net.match.Step();
    ASSERT_EQ(net.peers.sent.size(), 1u);
    EXPECT_EQ(net.peers.sent[0].frame, 1u);
    EXPECT_LE(net.peers.sent[0].stations[0].data.size(), SimulationController::MaxCommandBytes);
    // Six commands are sent and two cancelled. Together they must make the eight that were given,
    // so that none is lost without a report.
    EXPECT_EQ(net.match.controller.GetCommandsSent() + uint32_t(cancelled), 8u);
    EXPECT_TRUE(log.Contains("couldn't send all commands, 2 binned."));
    net.match.Step();
    // The two binned commands aren't carried over. A frame without orders is sent all the same.
    EXPECT_TRUE(net.peers.sent[1].stations.empty());
}

TEST(SimulationController, HurriesWhenOthersAreAheadByMoreThanAFrame)
{
    // The local queue is always 1 long here. A remote queue of 2 is one frame ahead and leaves the
    // pace at 8 a second, while 3 is two ahead and raises it to about 10. ComputeSimPeriod returns
    // the nominal period, so the hurry comes from the controller. Nothing is delivered, which is
    // why sent frames are counted.
    for (const uint32_t remoteQueue : {2u, 3u})
    {
        NetworkMatch net;
        net.peers.remoteQueue = remoteQueue;
        for (int i = 0; i < 100; ++i)
        {
            net.match.controller.Update(0.01f);
        }
        EXPECT_NEAR(double(net.peers.sent.size()), remoteQueue == 2 ? 8 : 10, 1);
    }
}

TEST(SimulationController, OrdersInAnothersNameAreNotCarriedOut)
{
    Fault::TestLog log;
    NetworkMatch net;
    const Bytes mine = Write(*MoveTo(net.match, 0, 5)), his = Write(*MoveTo(net.match, 1, 6));
    const auto deliver = [&](StationId station, const Bytes& data) {
        // The number has to be that of the next frame, since a gap is a fatal error.
        net.peers.incoming.push_back({net.match.GetFrame() + 1, 0, {{station, data}}});
        ASSERT_TRUE(net.match.Step());
    };

    deliver(StationId(2), mine);
    EXPECT_EQ(GetGoal(net.match, 0).x, 0);
    EXPECT_TRUE(log.Contains("Detected spoofed world command (1001 sent as 1000), not executing it"));
    deliver(StationId(9), mine); // of a station without a player
    EXPECT_EQ(GetGoal(net.match, 0).x, 0);
    // The same bytes now work, so it was the station that was refused before and not the order.
    deliver(StationId(1), mine);
    EXPECT_EQ(GetGoal(net.match, 0).x, 5);

    net.match.info.players[1].type = GameInfo::RemoteComputer;
    deliver(StationId(1), his);
    EXPECT_EQ(GetGoal(net.match, 1).x, 0) << "station 2 runs that computer player";
    deliver(StationId(2), his);
    EXPECT_EQ(GetGoal(net.match, 1).x, 6);
}

TEST(SimulationController, HostileCommandsChangeNothing)
{
    Fault::TestLog log;
    NetworkMatch net;
    // Plays the same match without the attacks. If the checksums agree after each frame, the bytes
    // have changed nothing.
    LocalMatch calm(MakeSkirmish());
    World* world = net.match.match.world;
    Player* foe = net.match.match.GetPlayer(1);
    const float nan = std::numeric_limits<float>::quiet_NaN();
    Squad* own = foe->GetSquads().front();
    Squad* foreign = net.match.match.GetPlayer(0)->GetSquads().front();

    // The first three break the framing. The others are framed properly and have to fail on their
    // content, such as a coordinate that is no number, one coordinate instead of two, or a squad
    // of the other player.
    std::vector<Bytes> attacks = {
        {0, 0},           // a length that never ends
        {0xFF, 0xFF, 1},  // one beyond the end
        Bytes(600, 0xFF), //
        Write(*MakeCommand(StandardCommand::Move, foe, {own}, TestMatch::Bytes(nan, 0.0f))),
        Write(*MakeCommand(StandardCommand::Move, foe, {own}, TestMatch::Bytes(1.0f))),
        Write(*MakeCommand(StandardCommand::Move, foe, {foreign}, TestMatch::Bytes(1.0f, 1.0f))),
        Write(*MakeCommand(StandardCommand::Attack, foe, {own}, TestMatch::Bytes(0xFFFFFFFu))),
        Write(*MakeCommand(StandardCommand(200), foe, {own})),
        Write(*MakeCommand(StandardCommand::Surrender, nullptr, {own})),
    };
    // The order itself would be carried out. The added byte is counted in the length, so the
    // framing holds and only the content is one byte too long.
    Bytes longer = Write(*MoveTo(net.match, 1, 6));
    longer.push_back(0);
    ++longer[0];
    attacks.push_back(longer);

    for (const Bytes& data : attacks)
    {
        // Two worlds live side by side in this test, so the one to be stepped is made the current
        // one first.
        World::SetCurrent(world);
        net.peers.incoming.push_back({net.match.GetFrame() + 1, 0, {{StationId(2), data}}});
        ASSERT_TRUE(net.match.Step());
        calm.Step();
        EXPECT_EQ(net.match.checksums.back(), calm.checksums.back()) << &data - attacks.data();
    }
}

TEST(SimulationController, PassesOnWhatThePeersReport)
{
    Fault::TestLog log;
    NetworkMatch net;
    net.peers.reports = {{StationId(2), false, 30, "first"}, {StationId(3), false, 30, "second"}};
    net.peers.dropped = {{StationId(2), 33}};
    net.match.Step();
    EXPECT_EQ(net.match.syncErrors, std::vector<uint32_t>({30, 30}));
    EXPECT_TRUE(log.Contains("Network - Sync Error Detected - second"));
    ASSERT_EQ(net.match.dropped.size(), 1u);
    EXPECT_EQ(net.match.dropped[0].frame, 33u);
    // Both reports name frame 30 and both reach the client, but the dump of the frames before it
    // is requested just once.
    int dumps = 0;
    for (const std::string& line : log.Lines())
    {
        dumps += line.find("Requested CRC Block dump for frames [29] and [28]") != std::string::npos;
    }
    EXPECT_EQ(dumps, 1);

    // Nothing has been delivered so far, so frame 1 is due and 5 would leave a gap.
    net.peers.incoming.push_back({5, 0, {}});
    EXPECT_THROW(net.match.Step(), dbFatalError);
}
