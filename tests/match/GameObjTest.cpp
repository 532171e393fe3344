/*
 * Plays whole matches without a screen and watches how they load, run, end and clean up. DemoMatch
 * holds the setup, the game and what the program was told; a test goes through Start, Load and
 * Play, whose checksums stand for the state of the world in its frames. Equal checksums are the
 * proof that a replay, a saved game or another rounding mode leads to the same world. PeerMatch
 * adds a second human on another station, with NotedPeers as a network that the test controls
 * through shared notes.
 */
#include "DemoMatch.h"

#include "kits/calc/Hash.h"
#include "kits/pack/SimInterface.h"
#include "kits/vault/FilePath.h"
#include "match/AppData.h"
#include "match/replay/PlaybackSynchronization.h"
#include "tests/support/Mutator.h"
#include "tests/support/NullAppServices.h"
#include "world/SimInterfaceImp.h"

#include <gtest/gtest.h>

#include <malloc.h>
#include <xmmintrin.h>

namespace
{
/// The last match again, from its recording.
void ExpectReplay(const std::vector<uint32_t>& checksums)
{
    DemoMatch replay;
    // Fills in replay.info from the recording and returns its number of frames. The mod setup and
    // the Playback type have to follow, since they build on that info.
    ASSERT_EQ(replay.recorder.OpenPlayback("playback:temp.rec", replay.info), checksums.size());
    replay.FillModSetup();
    replay.info.gameType = GameInfo::Playback;
    replay.game.StartGameObj(std::make_unique<PlaybackSynchronization>(replay.recorder));
    replay.Load();
    // Asks for one frame more than was recorded, so a replay that ran on past the end would return
    // a checksum too many.
    EXPECT_EQ(replay.Play(int(checksums.size()) + 1), checksums);
    EXPECT_TRUE(replay.game.IsMatchOver());
}
}

TEST(GameObj, PlaysASkirmishFromSetupToWinnerAndReplaysIt)
{
    std::vector<uint32_t> checksums;
    {
        DemoMatch demo;
        demo.Start();
        EXPECT_EQ(demo.Load(), 35);
        ASSERT_TRUE(demo.game.SwitchLocalPlayerToAI());
        checksums = demo.Play(50000);
        ASSERT_TRUE(demo.game.IsMatchOver());
        EXPECT_EQ(demo.end.reason, MatchEnd::GameOver);
        // ExpectReplay reads the recording in a match of its own, so this one is shut down and
        // destroyed first.
        demo.game.ShutdownGameObj(false);
    }
    ExpectReplay(checksums);
}

TEST(GameObj, GoesOnFromASavedGame)
{
    ScenarioDesc save;
    std::vector<uint32_t> checksums;
    {
        DemoMatch demo;
        demo.Start();
        demo.Load();
        demo.Play(400);
        ASSERT_TRUE(demo.Save(save));
        checksums = demo.Play(300);
    }

    DemoMatch demo;
    // Fills in demo.info, so it must come before Start. The match then goes on at frame 400, and
    // its next 300 frames must repeat those played after saving.
    ASSERT_EQ(AppData::LoadScenarioRecord(save, demo.info), AppData::Loaded);
    EXPECT_EQ(demo.info.gameType, GameInfo::Skirmish);
    demo.Start();
    demo.Load();
    EXPECT_EQ(demo.game.GetCurrentFrame(), 400u);
    EXPECT_EQ(demo.Play(300), checksums);
}

TEST(GameObj, AnAlteredSavedGameIsListedButNotStarted)
{
    ScenarioDesc save;
    DemoMatch demo;
    demo.Start();
    demo.Load();
    demo.Play(8);
    ASSERT_TRUE(demo.Save(save));
    std::string path = WorldManager::GetScenarioFilePath(save);
    ASSERT_TRUE(FilePath::ConvertFromAlias(path));
    const auto size = std::filesystem::file_size(path);
    // An fstream opened like this doesn't truncate, so seven bytes in the middle change and the
    // size stays. The temporary closes the file at the end of the statement, before it is read
    // again. The path had to be converted because the standard library knows no aliases.
    std::fstream(path).seekp(std::streamoff(size / 2)) << "altered";

    const Fault::TestLog log;
    GameInfo info;
    EXPECT_EQ(AppData::LoadScenarioRecord(save, info, AppData::Purpose::Listing), AppData::Loaded);
    EXPECT_EQ(AppData::LoadScenarioRecord(save, info), AppData::Unreadable);

    // With half of the file gone, even the listing, which accepted the altered bytes, has to
    // refuse it.
    std::filesystem::resize_file(path, size / 2);
    EXPECT_EQ(AppData::LoadScenarioRecord(save, info, AppData::Purpose::Listing), AppData::Unreadable);
}

/// Changed bytes under a good seal, in what the program and the mod keep beside the world.
TEST(GameObj, MutatedSavedGamesWithAFittingSealDoNoHarm)
{
    constexpr size_t sealSize = 24;
    ScenarioDesc save;
    DemoMatch demo;
    demo.Start();
    demo.Load();
    demo.Play(200);
    ASSERT_TRUE(demo.Save(save));
    const std::string path = WorldManager::GetScenarioFilePath(save);
    std::vector<uint8_t> whole;
    {
        const auto file = FilePath::OpenStream(path, StreamRead);
        whole.resize(size_t(file->GetLength()));
        ASSERT_EQ(file->Read(whole.data(), whole.size()), whole.size());
    }
    constexpr uint8_t computers[] = {'G', 'A', 'I', 'L'}; // the scripts' state follows them
    const size_t end = whole.size() - sealSize;
    const auto begin = std::search(whole.begin(), whole.end(), std::begin(computers), std::end(computers));
    ASSERT_NE(begin, whole.end());

    const Fault::TestLog log;
    Mutator mutator;
    int loaded = 0;
    for (int i = 0; i < Mutator::Rounds(60); ++i)
    {
        // Three rounds out of four change bytes from the computers' chunk onwards, every fourth
        // from the fixed offset. The seal at the end is left out of the range.
        const size_t from = i % 4 ? size_t(begin - whole.begin()) : 8232;
        std::vector<uint8_t> forged = mutator.Overwrite(whole, from, end);
        // The checksum covers what lies before the 24 bytes of the seal and is stored in the last
        // 4 of them. Without it the load would refuse the file before it looked at the changed
        // bytes.
        const uint32_t crc = Crc32Update(0, forged.data(), end);
        std::memcpy(&forged[whole.size() - sizeof crc], &crc, sizeof crc);
        FilePath::OpenStream(path, StreamWrite)->Write(forged.data(), forged.size());

        demo.game.ShutdownGameObj(false);
        demo.SetUp();
        // A forged file may still be refused for its contents. The count at the end makes sure
        // that not every round stops here, which would leave the test without meaning.
        if (AppData::LoadScenarioRecord(save, demo.info) != AppData::Loaded)
        {
            continue;
        }
        demo.Start();
        for (int frame = 0; frame < 60 && !demo.game.IsMatchOver(); ++frame)
        {
            demo.game.Update(true, DemoMatch::Frame);
        }
        loaded += !demo.game.IsMatchOver();
    }
    EXPECT_GT(loaded, 0);
}

TEST(GameObj, NothingIsLeftOfFiftyMatches)
{
    DemoMatch demo;
    const auto getMemory = [] { return mallinfo2().uordblks; };
    size_t afterSome = 0; // lists and pools have their size
    for (int i = 0; i < 50; ++i)
    {
        demo.SetUp();
        demo.Start();
        if (i % 5 == 0) // given up while it loads, at another place each time
        {
            // Round 0 is shut down right after Start, round 5 after five updates, and so on.
            for (int step = 0; step < i; ++step)
            {
                demo.game.Update(true, DemoMatch::Frame);
            }
        }
        else
        {
            demo.Load();
            demo.Play(20);
            EXPECT_EQ(demo.game.GetCurrentFrame(), 20u);
            demo.game.SetSimulationEnabled(false); // left in the middle of a cinematic
        }
        demo.game.ShutdownGameObj(false);
        EXPECT_FALSE(World::Current());
        EXPECT_FALSE(CRCBlockManager::Instance());
        EXPECT_FALSE(SimInterfaceImp::Instance().GetEntityFactory());
        if (i == 10)
        {
            // Taken after eleven matches, three of them given up early. The 39 that follow may add
            // less than 50000 bytes together, so a leak of 1300 bytes in each, 50700 in all, would
            // be noticed.
            afterSome = getMemory();
        }
    }
    constexpr size_t leftOverLogLines = 50000; // bytes
    EXPECT_LT(getMemory(), afterSome + leftOverLogLines);
}

// Ends ----------------------------------------------------------------------------------------------------

namespace
{
/// Until the match is over or the patience is.
void PlayToEnd(DemoMatch& demo)
{
    demo.Play(10000);
    EXPECT_TRUE(demo.game.IsMatchOver());
}
}

TEST(GameObj, LeavingIsASurrenderAndTheWishFollowsTheEnd)
{
    struct Case
    {
        GameObj::LeaveKind kind;
        std::vector<int> transitions;
        int quits;
    };
    for (const Case& expected : {Case{GameObj::QuitProgram, {}, 1}, Case{GameObj::StopGame, {}, 0},
                                 Case{GameObj::RestartGame, {AppServices::RestartGame}, 0}})
    {
        DemoMatch demo;
        demo.Start();
        demo.Load();
        demo.Play(5);
        // Leaving must work even though the simulation stands still. The match isn't over right
        // after LeaveGame; the surrender takes effect in the one frame that Play then runs.
        demo.game.SetSimulationEnabled(false); // a cinematic shows
        demo.game.LeaveGame(expected.kind);
        EXPECT_FALSE(demo.game.IsMatchOver());
        demo.Play(1);
        EXPECT_TRUE(demo.game.IsMatchOver());
        EXPECT_TRUE(demo.game.GetLocalPlayer()->IsPlayerDead());
        EXPECT_EQ(demo.end.reason, MatchEnd::GameOver);
        EXPECT_FALSE(demo.end.won);
        // Quitting and restarting reach the program once the match is over. With StopGame nothing
        // has been asked of it yet, and the second LeaveGame below brings that transition without
        // another frame.
        EXPECT_EQ(demo.app.transitions, expected.transitions);
        EXPECT_EQ(demo.app.quits, expected.quits);

        // Now nothing holds him.
        demo.game.LeaveGame(GameObj::StopGame);
        EXPECT_EQ(demo.app.transitions.back(), AppServices::StopGame);
    }
}

TEST(GameObj, VictoryIsTold)
{
    DemoMatch demo;
    demo.Start();
    demo.Load();
    demo.Play(5);
    demo.game.KillSimPlayer(GameObj::Surrender, demo.info.GetPlayer(1).simPlayerId);
    PlayToEnd(demo);
    EXPECT_TRUE(demo.end.won);
    demo.game.ShutdownGameObj(false);
    demo.SetUp();
    demo.Start();
    EXPECT_FALSE(demo.end.won); // of the next match
}

TEST(GameObj, UnreadableMapEndsTheLoad)
{
    DemoMatch demo;
    demo.info.scenario.SetPath("data:scenarios\\mp\\field"); // holds no map
    demo.Start();
    for (int i = 0; i < 50; ++i)
    {
        demo.game.Update(true, DemoMatch::Frame);
    }
    // A failed load never counts as finished, so the game still says that it is loading. Of the
    // fifty updates just one may report the failure, hence the single transition below.
    EXPECT_TRUE(demo.game.IsLoading());
    EXPECT_EQ(demo.end.reason, MatchEnd::LoadingFailed);
    EXPECT_EQ(demo.app.transitions, std::vector<int>{AppServices::StopGame});
    demo.game.ShutdownGameObj(false);

    demo.SetUp();
    demo.Start();
    demo.Load();
    EXPECT_EQ(demo.Play(5).size(), 5u);
}

// Time ----------------------------------------------------------------------------------------------------

TEST(GameObj, ADriverThatRoundsOtherwiseChangesNoWorld)
{
    const auto play = [](unsigned rounding) {
        DemoMatch demo;
        demo.Start();
        demo.Load();
        std::vector<uint32_t> checksums;
        for (int i = 0; i < 80; ++i)
        {
            // The mode belongs to the thread and would change how the next frame rounds. The
            // checksums can only agree if the game sets its own mode before it calculates.
            _MM_SET_ROUNDING_MODE(rounding); // between two frames
            checksums.push_back(demo.Play(1).at(0));
        }
        return checksums;
    };
    EXPECT_EQ(play(_MM_ROUND_UP), play(_MM_ROUND_NEAREST));
}

TEST(GameObj, PausedMatchStandsStill)
{
    DemoMatch demo;
    demo.Start();
    demo.Load();
    demo.Play(3);
    demo.game.RequestPause(true, true);
    EXPECT_TRUE(demo.Play(10).empty());
    demo.game.RequestPause(false, true);
    EXPECT_EQ(demo.Play(10).size(), 10u);

    EXPECT_EQ(demo.game.Update(false, DemoMatch::Frame), 0); // the player looks elsewhere
    demo.game.SetSimulationEnabled(false);
    EXPECT_TRUE(demo.Play(10).empty());
    // Three frames before the pause and ten after it. The paused calls, the update without focus
    // and the disabled simulation add none.
    EXPECT_EQ(demo.game.GetCurrentFrame(), 13u);
}

// Players -------------------------------------------------------------------------------------------------

TEST(GameObj, LocalPlayerChangesPlacesWithAComputer)
{
    DemoMatch demo;
    demo.Start();
    demo.Load();
    const uint32_t first = demo.info.GetPlayer(0).simPlayerId, second = demo.info.GetPlayer(1).simPlayerId;
    // No player has this id, so the switch is refused and the local player stays who he was.
    EXPECT_FALSE(demo.game.SwitchLocalPlayer(second + 1));
    EXPECT_EQ(demo.game.GetLocalPlayerId(), first);
    ASSERT_TRUE(demo.game.SwitchLocalPlayer(second));
    EXPECT_EQ(demo.game.GetLocalPlayerId(), second);
    EXPECT_EQ(demo.info.GetPlayer(0).type, GameInfo::LocalComputer);
    EXPECT_EQ(demo.info.GetPlayer(1).type, GameInfo::LocalHuman);
    // The first id belongs to the computer by now, so its surrender is a victory for the local
    // player.
    demo.game.KillSimPlayer(GameObj::Surrender, first);
    PlayToEnd(demo);
    EXPECT_TRUE(demo.end.won);
}

/// The computer that plays for him is as good as the others, and as quick.
TEST(GameObj, AMatchOfComputersGoesTheSameWhereverTheLocalPlayerSits)
{
    std::vector<uint32_t> checksums[2];
    for (uint32_t seat = 0; seat < 2; ++seat)
    {
        DemoMatch demo;
        demo.Start();
        demo.Load();
        // For seat 0 this is the player he already has, which must succeed as well. Both switches
        // come before the first frame, so the two matches can be compared from the start.
        ASSERT_TRUE(demo.game.SwitchLocalPlayer(demo.info.GetPlayer(seat).simPlayerId));
        ASSERT_TRUE(demo.game.SwitchLocalPlayerToAI());
        checksums[seat] = demo.Play(2000);
    }
    EXPECT_EQ(checksums[0], checksums[1]);
}

namespace
{
/// Three stations, of which the test lets go.
class NotedPeers : public MatchPeers
{
public:
    // Kept outside the class because the game owns the NotedPeers object. The test changes the
    // flags and reads the rest here while the match runs.
    struct Notes
    {
        bool isAnyLoading = true, isConnected = true;
        std::vector<DropReason> departures;
        uint32_t dataChecksum = 0;
    };

    explicit NotedPeers(Notes& notes) : mNotes(notes) {}
    void ReportLocalProgress(float) override {}
    void SetLocalLoadingDone(uint32_t dataChecksum) override { mNotes.dataChecksum = dataChecksum; }
    void ResendLoadingDone() override {}
    bool IsAnyPeerLoading() const override { return mNotes.isAnyLoading; }
    std::optional<float> GetPeerProgress(uint64_t) const override { return {}; }
    void Update(float) override {}
    int GetLagVoteState(StationId) const override { return 0; }
    int CountKickVotes(StationId) const override { return 0; }
    void VoteToKick(StationId, bool) override {}
    bool IsConnected() const override { return mNotes.isConnected; }
    void SendDepartureNotice(DropReason reason) override { mNotes.departures.push_back(reason); }
    void TellTeam(TeamMateAnswer) override {}
    PeerLink* GetLink() override { return nullptr; }
    void Disconnect() override { mNotes.isConnected = false; }
    void PingTeamMate(uint64_t) override {}
    MessageInterface* GetMessages() override { return nullptr; }

private:
    Notes& mNotes;
};

/// The local player on station 1, a human on station 2 and none on station 3.
class PeerMatch : public DemoMatch
{
public:
    PeerMatch()
    {
        info.gameType = GameInfo::Multiplayer;
        info.localStationId = info.GetPlayer(0).stationId = StationId(1);
        info.GetPlayer(1).type = GameInfo::RemoteHuman;
        info.GetPlayer(1).stationId = StationId(2);
        // Comes after the changes to info, as the setup is made from it, and before the start,
        // which needs both. The notes already exist here, being a member.
        FillModSetup();
        game.StartGameObj(std::make_unique<EchoSynchronization>(), std::make_unique<NotedPeers>(notes));
    }

    ~PeerMatch() { game.ShutdownGameObj(false); } // while there are notes to take

    void Begin()
    {
        // The load can't finish while a peer is reported as loading, so the flag goes first.
        notes.isAnyLoading = false;
        Load();
    }

    NotedPeers::Notes notes;
};
}

TEST(GameObj, NetworkedMatchWaitsForItsPeers)
{
    PeerMatch match;
    for (int i = 0; i < 50; ++i)
    {
        match.game.Update(true, DemoMatch::Frame);
    }
    EXPECT_TRUE(match.game.IsLoading());
    // The station's own loading is done and reported; what keeps the match waiting is the flag in
    // the notes alone.
    EXPECT_NE(match.notes.dataChecksum, 0u);
    match.notes.isAnyLoading = false;
    match.game.Update(true, DemoMatch::Frame);
    EXPECT_FALSE(match.game.IsLoading());
    match.game.RequestPause(true, true); // people don't wait for each other
    // The update has no focus and a pause was requested, yet frames are played, unlike in a
    // skirmish.
    EXPECT_GT(match.game.Update(false, DemoMatch::Frame), 0);

    match.notes.isConnected = false;
    match.Play(1);
    EXPECT_TRUE(match.game.IsMatchOver());
    EXPECT_EQ(match.end.reason, MatchEnd::ConnectionLost);
}

TEST(GameObj, WhoLosesTheConnectionIsAskedHowToGoOn)
{
    constexpr const char* question = "GameObj::DoGameOverPopup";
    for (const bool isLoading : {false, true})
    {
        // Made anew in each round, so the question logged in the first can't be taken for one of
        // the second.
        const Fault::TestLog log;
        PeerMatch match;
        if (!isLoading)
        {
            match.Begin();
        }
        match.game.DropLocalPlayer(GameObj::ConnectionLost);
        EXPECT_EQ(match.end.reason,
                  isLoading ? MatchEnd::ConnectionLostWhileLoading : MatchEnd::ConnectionLost);
        EXPECT_EQ(log.Contains(question), !isLoading);
        match.Begin(); // the question waits for the HUD
        EXPECT_TRUE(log.Contains(question));
    }
}

TEST(GameObj, PlayerOfAStationThatIsGoneLeavesOnItsFrame)
{
    struct Case
    {
        DropBehavior behavior;
        bool isDisconnectedFirst;
    };
    struct Reports : NullAppServices
    {
        void ReportStats() override { ++count; }
        int count = 0;
    };
    for (const Case& now : {Case{DropBehavior::Kill, true}, Case{DropBehavior::Kill, false},
                            Case{DropBehavior::ComputerTakesOver, true}})
    {
        PeerMatch match;
        const Reports reports;
        match.Begin();
        ModInterface::i()->SimInterface()->SetPlayerDropBehavior(int(now.behavior));
        constexpr int brokenConnection = 1;
        if (now.isDisconnectedFirst)
        {
            match.game.OnRemoteStationDisconnected(StationId(2), 0, brokenConnection);
        }
        // Sets the frame in which the player leaves: he is still there after nine frames and gone
        // with the tenth. The news of the broken connection may come before or after this call and
        // must make no difference.
        match.game.SchedulePeerForDestruction(StationId(2), 10);
        if (!now.isDisconnectedFirst)
        {
            match.game.OnRemoteStationDisconnected(StationId(2), 0, brokenConnection);
        }

        match.Play(9);
        EXPECT_FALSE(match.game.GetSimPlayer(1)->IsPlayerDead());
        EXPECT_EQ(match.info.GetPlayer(1).type, GameInfo::RemoteHuman);
        match.Play(1);
        const bool isTakenOver = now.behavior == DropBehavior::ComputerTakesOver;
        EXPECT_EQ(match.game.GetSimPlayer(1)->IsPlayerDead(), !isTakenOver);
        EXPECT_EQ(match.info.GetPlayer(1).type,
                  isTakenOver ? GameInfo::LocalComputer : GameInfo::RemoteHuman);
        // A computer that takes over runs on this machine, so its slot moves to the local station
        // 1.
        EXPECT_EQ(match.info.GetPlayer(1).stationId, isTakenOver ? StationId(1) : StationId(2));
        EXPECT_EQ(reports.count, int(isTakenOver)) << "nobody can take the victory away any more";
        match.Play(3);
        EXPECT_EQ(match.game.IsMatchOver(), !isTakenOver); // nobody is left to fight

        // Where the match still runs against the computer, this ends it at once, with no frame in
        // between. The local player is not killed, unlike one who surrenders.
        match.game.LeaveGame(GameObj::StopGame);
        EXPECT_TRUE(match.game.IsMatchOver());
        EXPECT_FALSE(match.game.GetLocalPlayer()->IsPlayerDead()) << "a winner's camp stands";
    }
}

TEST(GameObj, WorldThatDiffersFromItsPeersEndsTheMatch)
{
    PeerMatch match;
    match.Begin();
    match.Play(2);
    // The match ends within this call, without another frame. The peers get a single notice with
    // the reason, and the connection is closed.
    match.game.OnOutOfSync(2, StationId(2), false);
    EXPECT_TRUE(match.game.IsMatchOver());
    EXPECT_EQ(match.end.reason, MatchEnd::SyncError);
    EXPECT_EQ(match.notes.departures, std::vector<DropReason>{DropReason::OutOfSync});
    EXPECT_FALSE(match.notes.isConnected);
}
