/*
 * Sets up, runs and takes down matches inside a test program. BareMatch fills in the mod's setup
 * from SkirmishOptions and drives the frames, and Skirmish adds the game, the ground and what
 * stands on it. The order is constructor, then Begin or the loading of a saved game, then Run.
 * Orders go from a computer's Update into Commands, wait there, and reach the world at the start
 * of a later frame.
 */
#pragma once
// A match of the real mod on a small map: two headquarters in opposite corners, a river with one ford between
// them, five supply points and some rocks. What the program does around it is as short as it can be.

#include <deque>
#include <memory>

#include "kits/pack/AIInterface.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/HostInterfaces.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/pack/SmallInterfaces.h"
#include "mods/halvorn/Library.h"
#include "tests/kits/world/TestGround.h"
#include "tests/kits/world/TestMatch.h"
#include "tests/support/Folders.h"

namespace Halvorn
{
/// Commands take a while and travel by ids, as they do between peers: meanwhile a receiver may die.
class Commands : public CommandInterface
{
public:
    static constexpr uint32_t Delay = 3; // frames

    void QueueCommand(WorldCommand* given) override
    {
        // Takes ownership, so the given command is deleted on return. What waits is a copy of it,
        // with its receivers noted by kind and id in place of pointers.
        const std::unique_ptr<WorldCommand> command(given);
        Waiting waiting{World::Current()->GetCurrentFrame() + Delay, *command, {}};
        for (uint32_t i = 0; i < command->GetReceiverCount(); ++i)
        {
            waiting.receivers.emplace_back(command->GetReceiver(i)->GetReceiverKind(),
                                           command->GetReceiver(i)->GetReceiverID());
        }
        mWaiting.push_back(std::move(waiting));
    }
    void Execute(World& world)
    {
        // The delay is the same for all, so the queue is in order of frames and looking at the
        // front is enough: an order from frame 10 runs at 13. It is removed after the body, which
        // keeps the reference valid, and push_back on a deque wouldn't harm it either.
        for (; !mWaiting.empty() && mWaiting.front().frame <= world.GetCurrentFrame(); mWaiting.pop_front())
        {
            const Waiting& waiting = mWaiting.front();
            std::vector<WorldCommandReceiver*> receivers;
            for (const auto& [kind, id] : waiting.receivers)
            {
                // Who has died in the meantime is no longer found and is left out. The command is
                // executed even if nobody remains.
                if (WorldCommandReceiver* receiver = world.GetCommandManager().GetReceiverFromID(kind, id))
                {
                    receivers.push_back(receiver);
                }
            }
            WorldCommand command(waiting.command.GetType(), waiting.command.GetFlag(),
                                 waiting.command.GetSender(), receivers);
            const std::vector<uint8_t>& data = waiting.command.GetCustomData();
            command.SetCustomDataRaw(waiting.command.GetCustomDataType(), data.data(), uint32_t(data.size()));
            command.SetTrusted(false);
            world.ExecuteCommand(command);
            ++executed;
        }
    }

    bool IsEmpty() const { return mWaiting.empty(); }

    // Counts what was carried out, not what was queued; tests tell from it whether computers are
    // acting.
    size_t executed = 0;

private:
    struct Waiting
    {
        uint32_t frame;
        WorldCommand command; // its receivers are not looked at
        std::vector<std::pair<uint32_t, uint32_t>> receivers;
    };
    std::deque<Waiting> mWaiting;
};

struct SkirmishOptions
{
    int32_t seed = 1;
    // By side, not by player: indices 0 and 2 share the first value, 1 and 3 the second.
    uint32_t difficulties[2] = {1, 1};
    bool hasVictoryPoints = true;
    bool hasComputers = true;
    uint32_t playerCount = 2;
    std::vector<std::string> items = {}; // of the first player
    bool isAutomatch = false;
    uint32_t humanCount = 0; // they are the first players
    bool hasHighSupplies = false;
    bool isMission = false;
};

/// The mod, opened once for all matches of a test program.
inline ModInterface& OpenMod()
{
    // A static local is initialised once, however many matches ask for it. The data alias and the
    // library must be known before Initialize looks for the mod by name.
    static const bool isOpen = [] {
        FilePath::AddAlias("data", "repository", 1,
                           FilePathHD::Create(WrittenDataFolder().c_str(), StreamRead, false, false));
        RegisterModLibrary("OstraHvn", &CreateHalvornLibrary);
        ModInterface::Create(u"english");
        return ModInterface::i()->Initialize(u"OstraHvn", {}, false);
    }();
    if (!isOpen)
    {
        dbFatalfAux("the mod can't be opened");
    }
    return *ModInterface::i();
}

/// A match between players of two sides, who sit in turns. Who derives from it makes the world.
class BareMatch
{
public:
    BareMatch(ModInterface& opened, const SkirmishOptions& options)
        : mod(opened), mPlayerCount(options.playerCount), mHasComputers(options.hasComputers)
    {
        FillSetup(options);
    }

    // Computers that are already there, as after loading, are started and not replaced; missing
    // ones are created. Without computers the world is still prepared by SimulatePre.
    void StartComputers()
    {
        world->SimulatePre();
        for (uint32_t i = 0; mHasComputers && i < mPlayerCount; ++i)
        {
            if (computers.size() <= i)
            {
                computers.emplace_back(mod.AIInterface()->CreateAI(&commands));
            }
            computers[i]->Start(&commands, Player::Base_PlayerID + i, GameAI::SetupAI, 1);
        }
    }

    /// Until it is over, for at most so many frames.
    void Run(uint32_t frames)
    {
        // Orders that are due come first, then the world moves, then the computers look at the new
        // state. Their answers wait in commands for a later frame. A halt ends the loop early, so
        // callers can't count on the full number of frames.
        for (uint32_t i = 0; i < frames && !world->IsHalted(); ++i)
        {
            commands.Execute(*world);
            world->SimulateFrame();
            for (const auto& computer : computers)
            {
                computer->Update(GetSeconds());
            }
        }
    }
    // Rounds down to whole frames, so less than one frame's worth of seconds runs nothing.
    void RunSeconds(float seconds) { Run(uint32_t(seconds * World::FramesPerSecond)); }
    float GetSeconds() const { return float(world->GetCurrentFrame()) / float(World::FramesPerSecond); }

    Player* GetPlayer(int index) { return world->GetPlayerManager().GetPlayerAt(uint32_t(index)); }
    int GetScore(int index) { return mod.ScoreGet()->GetResult(Player::Base_PlayerID + uint32_t(index)); }

    /// Index of the winner, -1 without one.
    int GetWinner()
    {
        // The lowest index is reported, so when a whole team has won it is the first of its
        // players.
        for (int i = 0; i < int(mPlayerCount); ++i)
        {
            if (mod.SimInterface()->HasPlayerWon(Player::Base_PlayerID + uint32_t(i)))
            {
                return i;
            }
        }
        return -1;
    }

    ModInterface& mod;
    // Null until the deriving class sets it, and Run uses it without a check. It comes from the
    // mod and isn't deleted here.
    World* world = nullptr;
    Commands commands;
    std::vector<std::unique_ptr<GameAI>> computers;

protected:
    void CreatePlayers()
    {
        DLLSimInterface& simulation = *mod.SimInterface();
        // The players are prepared once, before the first is created by his index in the setup.
        simulation.PreparePlayers();
        for (uint32_t i = 0; i < mPlayerCount; ++i)
        {
            simulation.CreatePlayer(i);
        }
    }

    const uint32_t mPlayerCount;

private:
    void FillSetup(const SkirmishOptions& options)
    {
        mod.SetupBegin(true);
        DLLSetupInterface& setup = *mod.SetupGet();
        setup.SetGameMode(options.isMission ? DLLSetupInterface::Campaign : DLLSetupInterface::Skirmish);
        setup.SetAutomatch(options.isAutomatch);
        setup.SetRandomSeed(options.seed);
        setup.SetNumPlayers(mPlayerCount);
        for (uint32_t i = 0; i < mPlayerCount; ++i)
        {
            setup.SetPlayerComputer(i);
            setup.SetPlayerName(i, i % 2 ? u"Bert" : u"Anna");
            setup.SetPlayerRace(i, i % 2 ? "axis" : "allies");
            setup.SetPlayerTeam(i, i % 2);
            setup.SetPlayerAIDifficulty(i, options.difficulties[i % 2]);
        }
        // Overrides the computer's place given to everyone in the loop above.
        for (uint32_t i = 0; i < options.humanCount; ++i)
        {
            setup.SetPlayerHuman(i);
        }
        DLLSetupInterface::Keys items;
        for (const std::string& item : options.items)
        {
            items.push_back(Dictionary::Instance().GetKey(item));
        }
        setup.SetPlayerArmyItems(0, items);
        if (options.hasVictoryPoints)
        {
            setup.EnableWinCondition("victory_points");
        }
        setup.SetOptionValue(dbChannel("RSST"), options.hasHighSupplies);
        mod.SetupEnd();
    }

    const bool mHasComputers;
};

/// On a small map that needs no files.
class Skirmish : public BareMatch
{
public:
    explicit Skirmish(const SkirmishOptions& options = {})
        : BareMatch(OpenMod(), options), ground(256, &GetHeight, 0)
    {
        mod.CreateGame(&engine, u"");
        mod.ScoreCreate();
        world = mod.SimInterface()->GetWorld();
        world->SetTerrain(&ground);
    }
    ~Skirmish()
    {
        // Computers are released while the game they belong to still exists, then score and game
        // go in the reverse order of their creation.
        computers.clear();
        mod.ScoreDestroy();
        mod.DestroyGame();
    }

    /// As a scenario is loaded, and players are made.
    void Begin()
    {
        // The map has four seats however many play. CreatePlayers below fills as many as the setup
        // names.
        for (uint32_t i = 0; i < 4; ++i)
        {
            AddPlayer(Player::Base_PlayerID + i);
        }
        MarkerManager& markers = *world->GetSimManager().GetVesk()->GetMarkerManager();
        markers.AddMarker("start_1", {-100, 0, -100}, 5);
        markers.AddMarker("start_2", {100, 0, 100}, 5);
        // With two players these places are missing, so the lot falls between the two far corners.
        if (mPlayerCount > 2)
        {
            markers.AddMarker("start_3", {-50, 0, -110}, 5);
            markers.AddMarker("start_4", {50, 0, 110}, 5);
        }
        // The places mirror each other through the centre, {-70, 10} and {70, -10} for example, so
        // neither side is nearer to more of them. The middle one lies on the ford.
        for (const Flat::Vec place : {Flat::Vec{0, 0}, {-70, 10}, {10, -70}, {70, -10}, {-10, 70}})
        {
            world->SpawnEntity(TestMatch::Group("ebps\\halvorn\\point"), nullptr, place);
        }
        for (int i = 0; i < 30; ++i)
        {
            // Scattered by remainders, so the rocks are the same in each match and don't depend on
            // the seed. For i = 3 this gives {31, 74}, which stands; i = 2 gives {-6, 21}, whose
            // sum of 15 is too near the river, so it is left out.
            const Flat::Vec place{float((i * 37) % 160 - 80), float((i * 53) % 170 - 85)};
            if (std::abs(place.x + place.y) > 20)
            {
                world->SpawnEntity(TestMatch::Group("ebps\\halvorn\\rock"), nullptr, place);
            }
        }
        // Comes after the markers, since the headquarters are placed at them.
        CreatePlayers();
        StartComputers();
    }

    void AddPlayer(uint32_t id)
    {
        world->GetPlayerManager().AddPlayer(mod.SimInterface()->CreatePlayerObject(id));
    }

    TestMatch::Engine engine;
    TestMatch::Ground ground;

private:
    /// Flat, but for a river from corner to corner that is deep except in the middle.
    static float GetHeight(float x, float z)
    {
        // The river follows the line x = -z, 10 to either side in the sum, and so parts the
        // corners where the headquarters stand. At (5, -5) the difference is 10 and the ground
        // lies at -0.4, which is the ford; at (50, -50) it is 100 and the ground lies at -3.
        if (std::abs(x + z) > 10)
        {
            return 1;
        }
        return std::abs(x - z) < 24 ? -0.4f : -3;
    }
};
}
