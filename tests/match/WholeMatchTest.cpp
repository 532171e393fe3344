/*
 * Plays 1000 frames between two computer players through the interfaces of the mod, records them
 * and replays the file without those players. Equal checksums after each frame show that the
 * recorded orders are enough to make the match again. WriteScenario builds and saves the map
 * first; GameMatch loads it, creates the players and steps the world through its
 * SimulationController. MakeWorld replaces the simulation of the mod, so one match has to be gone
 * before the next is made.
 */
#include "LocalMatch.h"

#include "kits/fault/TestLog.h"
#include "kits/pack/AIInterface.h"
#include "kits/pack/SetupInterface.h"
#include "kits/pack/SimInterface.h"
#include "tests/world/FollowingAnimator.h"
#include "world/FlatGround.h"
#include "world/GEWorld.h"
#include "world/SimInterfaceImp.h"

#include <gtest/gtest.h>

namespace
{
/// A match of the game itself: from the setup record over the mod and a scenario's file to the last frame.
class GameMatch : public LockstepClient
{
public:
    GameMatch(const GameInfo& setup, GameRecorder* recorder,
              std::unique_ptr<SynchronizationInterface> synchronization, bool withComputers)
        : mInfo(setup), mController(std::move(synchronization), recorder, mInfo, *this)
    {
        MakeWorld(mInfo);
        mScene = WorldManager::Get()->LoadWorld(mInfo.scenario, {}, {});
        CRCBlockManager::Initialize();
        DLLSimInterface& mod = *ModInterface::i()->SimInterface();
        mod.PreparePlayers();
        for (uint32_t i = 0; i < 2; ++i)
        {
            mInfo.players[i].simPlayerId = mod.CreatePlayer(i);
            if (withComputers)
            {
                mComputers.emplace_back(ModInterface::i()->AIInterface()->CreateAI(&mController));
                mComputers.back()->Start(&mController, mInfo.players[i].simPlayerId, GameAI::SetupAI, 1);
            }
        }
        GetWorld().SimulatePre();
    }
    ~GameMatch() override
    {
        // The computers play in this world, so they have to go before it is shut down. Left to the
        // member's own destructor, they would go after it.
        mComputers.clear();
        mScene->Shutdown();
        CRCBlockManager::Shutdown();
    }

    /// The mod makes a simulation for this setup. What an earlier match left is gone.
    static World& MakeWorld(GameInfo& info)
    {
        // The setup is applied between SetupBegin and SetupEnd, and the factories are in place
        // before CreateGame receives the interface.
        ModInterface::i()->SetupBegin(true);
        info.ApplyToModSetup();
        ModInterface::i()->SetupEnd();
        SimInterfaceImp::Instance().CreateFactories();
        SimInterfaceImp::Instance().SetAnimatorFactory(&sAnimators);
        ModInterface::i()->CreateGame(&SimInterfaceImp::Instance(), u"");
        return *ModInterface::i()->SimInterface()->GetWorld();
    }

    /// The checksum after each frame.
    std::vector<uint32_t> Play(int frames)
    {
        std::vector<uint32_t> checksums;
        while (int(checksums.size()) < frames)
        {
            const uint32_t frame = GetWorld().GetCurrentFrame();
            // The computers come before the controller, so that their orders are there when it
            // updates. Their time is counted in frames and not read from a clock, so the speed of
            // the machine doesn't matter.
            for (const std::unique_ptr<GameAI>& computer : mComputers)
            {
                computer->Update(float(frame) * World::FrameSeconds);
            }
            mController.Update(World::FrameSeconds);
            // If the update has simulated nothing, the loop ends. Fewer checksums than asked for
            // come back, and the caller can tell by their number.
            if (GetWorld().GetCurrentFrame() == frame)
            {
                break;
            }
            checksums.push_back(GetWorld().ComputeChecksum());
        }
        return checksums;
    }

    uint32_t GetLocalPlayerId() const override { return mInfo.players[0].simPlayerId; }
    void ReplayRecordedCommand(const RecordedGameObjCommand&) override {}
    void SchedulePeerForDestruction(StationId, uint32_t) override {}
    void OnPlaybackOver() override {}
    void OnSyncError(uint32_t, StationId) override { ++syncErrors; }

    SimulationController& GetController() { return mController; }
    int syncErrors = 0;

private:
    World& GetWorld() { return *mScene->GetWorld(); }

    // Static, because the simulation keeps getting it from matches that come and go.
    inline static FollowingAnimatorFactory sAnimators;

    // Has to stay above mController, which is built with it. The ids of the players are filled in
    // later, when the mod has created them.
    GameInfo mInfo;
    SimulationController mController;
    std::unique_ptr<GEWorld> mScene;
    std::vector<std::unique_ptr<GameAI>> mComputers;
};

/// Two corners to start from and points between them.
ScenarioDesc WriteScenario(GameInfo info)
{
    World& world = GameMatch::MakeWorld(info);
    GEWorld scene(&world, {256, 256});
    scene.SetTerrain(std::make_unique<FlatGround>(256.0f, 256.0f));
    for (uint32_t i = 0; i < 2; ++i)
    {
        world.GetPlayerManager().AddPlayer(
            ModInterface::i()->SimInterface()->CreatePlayerObject(Player::Base_PlayerID + i));
        // Player 0 starts at (-90, -90) and player 1 at (90, 90).
        const float side = i ? 90.0f : -90.0f;
        world.GetSimManager().GetVesk()->GetMarkerManager()->AddMarker(i ? "start_2" : "start_1",
                                                                       {side, 0, side}, 5);
    }
    PropertyBagGroup* point = PropertyBagGroupManager::Instance()->GetGroup("ebps\\halvorn\\point");
    // The five points run from (-80, 80) to (80, -80) along the other diagonal, so each is equally
    // far from both starts.
    for (int i = -2; i <= 2; ++i)
    {
        world.SpawnEntity(point, nullptr, {float(i) * 40, float(i) * -40});
    }
    ScenarioDesc scenario;
    scenario.SetPath("data:scenarios\\mp\\battle");
    scenario.scenarioType = ScenarioDesc::Multiplayer;
    scenario.kind = ScenarioDesc::ScenarioFile;
    scenario.maxPlayers = 2;
    EXPECT_TRUE(WorldManager::Get()->SaveScenario(scenario, scene));
    scene.Shutdown();
    // Set by hand, as the description is handed on without being read back from the file.
    scenario.exists = true;
    return scenario;
}
}

TEST(WholeMatch, OfTwoComputerPlayersIsReplayedWithoutThem)
{
    Fault::TestLog log;
    GameInfo info = MakeSkirmish();
    info.scenario = WriteScenario(info);
    constexpr int Frames = 1000;

    std::vector<uint32_t> checksums;
    {
        // The block makes sure that the recorded match is destroyed before the replay builds its
        // world.
        GameRecorder recorder;
        GameMatch match(info, &recorder, std::make_unique<EchoSynchronization>(), true);
        ASSERT_TRUE(recorder.StartRecording(info));
        checksums = match.Play(Frames);
        // If the computers gave no orders, a replay that lost them all would pass as well.
        EXPECT_GT(match.GetController().GetCommandsSent(), 10u);
        ASSERT_TRUE(recorder.WriteRecordingFile());
    }
    ASSERT_EQ(int(checksums.size()), Frames);

    GameRecorder recorder;
    GameInfo replayed;
    ASSERT_EQ(recorder.OpenPlayback("playback:temp.rec", replayed), uint32_t(Frames));
    GameMatch match(replayed, nullptr, std::make_unique<PlaybackSynchronization>(recorder), false);
    EXPECT_EQ(match.Play(Frames), checksums);
    EXPECT_EQ(match.syncErrors, 0);
}
