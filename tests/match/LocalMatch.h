/*
 * Provides the data, the game description and the running match that tests build on. TestGame
 * prepares folders, mod and map once per process, MakeSkirmish describes a game for two on that
 * map, and LocalMatch plays it with a SimulationController whose client it is itself. Orders go
 * through Give into the controller, and Step advances the simulation and keeps a checksum of each
 * new frame, so that runs can be compared. What the controller reports back is only noted in
 * public fields for the test to read.
 */
#pragma once
// A small battle in which every order goes through the lock-step.

#include "kits/fault/Crash.h"
#include "kits/world/CRCBlockManager.h"
#include "match/SimulationController.h"
#include "match/lockstep/EchoSynchronization.h"
#include "match/replay/GameRecorder.h"
#include "match/replay/PlaybackSynchronization.h"
#include "match/setup/GameInfo.h"
#include "mods/halvorn/Library.h"
#include "terrain/TerrainIO.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/kits/world/TestMatch.h"
#include "tests/support/Folders.h"
#include "world/WorldManager.h"

/// The game's data and its mod, a folder for replays, and the file of one map.
struct TestGame
{
    // Built at the first call and kept until the process ends, so the tests share one set of data
    // and one folder.
    static const TestGame& Get()
    {
        static const TestGame game;
        return game;
    }

    // Must stay declared before the aliases: members are initialised in the order of declaration,
    // and several aliases read its path.
    TempFolder files;

private:
    TestGame()
    {
        // The aliases are members and so already in place when this body runs; the mod is loaded
        // through them.
        dbCrashSetFolder(files.path + "/crash"); // saved games that don't load are reported
        RegisterModLibrary("OstraHvn", &CreateHalvornLibrary);
        Dirt::TerrainIO::Register();
        ModInterface::Create(u"english");
        if (!ModInterface::i()->Initialize(u"OstraHvn", {}, false))
        {
            dbFatalfAux("no test mod");
        }
        // The map that MakeSkirmish names as its scenario, there without the ending. The alias
        // mMap makes it reachable under data.
        files.Write("data/scenarios/mp/field.sgb", "field");
        WorldManager::Create();
    }
    ~TestGame()
    {
        // Torn down in the reverse order of creation.
        WorldManager::Destroy();
        ModInterface::Release();
    }

    TempAlias mData{"data", "repository", WrittenDataFolder(), 1, StreamRead};
    TempAlias mDemo{"data", "demo", DemoDataFolder(), 2, StreamRead}; // with the files that are made
    TempAlias mPlayback{"playback", "test", files.path + "/playback"};
    TempAlias mSave{"save", "matches", files.path + "/save"};
    TempAlias mMap{"data", "test", files.path + "/data"};
};

/// A human against a computer, as the front end sets it up.
inline GameInfo MakeSkirmish()
{
    // Whoever makes a match needs a GameInfo first, so this is where the game's data gets loaded.
    TestGame::Get();
    GameInfo info;
    info.gameType = GameInfo::Skirmish;
    info.scenario.SetPath("data:scenarios\\mp\\field");
    info.scenario.kind = ScenarioDesc::ScenarioFile;
    info.scenario.scenarioType = ScenarioDesc::Multiplayer;
    info.scenario.maxPlayers = 2;
    info.scenario.exists = true;
    info.randomSeed = 7;
    info.SetMatchName(u"Skirmish");
    info.SetPlayerCount(2);
    for (uint32_t i = 0; i < 2; ++i)
    {
        GameInfo::PlayerSlot& slot = info.players[i];
        slot.type = i == 0 ? GameInfo::LocalHuman : GameInfo::LocalComputer;
        slot.name = i == 0 ? u"Änne" : u"Computer 1";
        slot.raceName = i == 0 ? "allies" : "axis";
        slot.team = i;
        // Slot 0 gets Base_PlayerID, the same id that LocalMatch reports as the local player's.
        slot.simPlayerId = Player::Base_PlayerID + i;
        slot.ready = true;
    }
    return info;
}

inline std::unique_ptr<WorldCommand> MakeCommand(StandardCommand type, Player* sender,
                                                 std::vector<WorldCommandReceiver*> receivers,
                                                 std::vector<uint8_t> data = {}, bool append = false)
{
    auto command = std::make_unique<WorldCommand>(uint32_t(type), append, sender, std::move(receivers));
    if (!data.empty())
    {
        command->SetCustomDataRaw(1, data.data(), uint32_t(data.size()));
    }
    return command;
}

class LocalMatch : public LockstepClient
{
public:
    // The controller is given the member info and not the parameter, which may end before the
    // match does. Without a synchronization of the caller's, an EchoSynchronization is used.
    explicit LocalMatch(const GameInfo& info, GameRecorder* recorder = nullptr,
                        std::unique_ptr<SynchronizationInterface> synchronization = nullptr,
                        bool withArmies = true)
        : info(info), match(nullptr, uint32_t(info.randomSeed)),
          controller(synchronization ? std::move(synchronization) : std::make_unique<EchoSynchronization>(),
                     recorder, this->info, *this)
    {
        CRCBlockManager::Initialize();
        if (withArmies)
        {
            TestMatch::SetUpBattle(match, 60);
        }
    }
    ~LocalMatch() override { CRCBlockManager::Shutdown(); }

    /// One period of the simulation. True when a frame was simulated.
    bool Step()
    {
        // The current world is shared by the whole process, and a test may run several matches, so
        // it is chosen anew before each update.
        World::SetCurrent(match.world);
        const uint32_t frame = GetFrame();
        controller.Update(World::FrameSeconds);
        // The lock-step may have to wait, and then no frame passes. A checksum is added only for a
        // new frame, which keeps checksums[4] the one of frame 5.
        if (GetFrame() == frame)
        {
            return false;
        }
        checksums.push_back(match.GetChecksum());
        return true;
    }

    /// Both sides send all they have against each other and go on building.
    void Fight(int frames)
    {
        for (int i = 0; i < frames; ++i)
        {
            // Counts calls of Step, not frames. If none of them has to wait, 20 calls from frame 0
            // give orders at frames 0, 8 and 16.
            if (GetFrame() % 8 == 0)
            {
                Order(0);
                Order(1);
            }
            Step();
        }
    }

    void Order(int side)
    {
        Player* me = match.GetPlayer(side);
        // Side 0 heads for (50, 50) and side 1 for (-50, -50), so the armies move in opposite
        // directions.
        const float goal = side ? -50.0f : 50.0f;
        for (Squad* squad : me->GetSquads())
        {
            Give(MakeCommand(StandardCommand::AttackMove, me, {squad}, TestMatch::Bytes(goal, goal)));
        }
        // The first entity does the building; a side that has lost all of them only attacks.
        if (!me->GetEntities().empty())
        {
            Give(MakeCommand(StandardCommand::Produce, me, {me->GetEntities().front()},
                             TestMatch::Bytes(uint8_t(0))));
        }
    }
    // release() gives up ownership, so the command is the controller's from here on.
    void Give(std::unique_ptr<WorldCommand> command) { controller.QueueCommand(command.release()); }
    uint32_t GetFrame() const { return match.world->GetCurrentFrame(); }

    uint32_t GetLocalPlayerId() const override { return Player::Base_PlayerID; }
    void ReplayRecordedCommand(const RecordedGameObjCommand& command) override
    {
        replayed.push_back(command);
    }
    void SchedulePeerForDestruction(StationId station, uint32_t frame) override
    {
        // Nothing is destroyed here. Tests compare the noted frames between stations.
        dropped.push_back({station, frame});
    }
    void OnPlaybackOver() override { isPlaybackOver = true; }
    void OnSyncError(uint32_t frame, StationId) override { syncErrors.push_back(frame); }

    // The order of these three matters: the controller is built from info after the match exists,
    // and it is destroyed before both.
    GameInfo info;
    TestMatch::Match match;
    SimulationController controller;
    std::vector<uint32_t> checksums; // [0] belongs to frame 1
    std::vector<RecordedGameObjCommand> replayed;
    std::vector<DroppedPeer> dropped;
    std::vector<uint32_t> syncErrors;
    bool isPlaybackOver = false;
};
