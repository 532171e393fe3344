#pragma once
// The real game without window and sound, and a folder for what a test writes.

#include <gtest/gtest.h>

#include "FollowingAnimator.h"
#include "kits/fault/TestLog.h"
#include "kits/pack/AIInterface.h"
#include "kits/pack/HostInterfaces.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "mods/halvorn/Library.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/support/Folders.h"
#include "world/FlatGround.h"
#include "world/GEWorld.h"
#include "world/SimInterfaceImp.h"
#include "world/WorldManager.h"

/// A world with two computer players, whose commands take effect at once.
class Match : private CommandInterface
{
public:
    /// The mod has made a simulation.
    Match()
    {
        for (int i = 0; i < 2; ++i)
        {
            mComputers.emplace_back(ModInterface::i()->AIInterface()->CreateAI(this));
        }
    }

    bool Load(const ScenarioDesc& scenario)
    {
        const bool isSave = scenario.kind == ScenarioDesc::SavedGame;
        WorldManager::WorldBlock state;
        if (isSave)
        {
            state = [this](Chunky& in, GEWorld& world) { LoadState(in, world); };
        }
        scene = WorldManager::Get()->LoadWorld(scenario, {}, state);
        if (scene)
        {
            Start(isSave);
        }
        return scene != nullptr;
    }

    /// The checksum after each frame.
    std::vector<uint32_t> Play(int frames)
    {
        std::vector<uint32_t> checksums;
        for (int i = 0; i < frames; ++i)
        {
            for (const std::unique_ptr<GameAI>& computer : mComputers)
            {
                computer->Update(float(GetWorld().GetCurrentFrame()) * World::FrameSeconds);
            }
            GetWorld().SimulateFrame();
            checksums.push_back(GetWorld().ComputeChecksum());
        }
        return checksums;
    }

    /// What the program adds to a saved game.
    void SaveState(Chunky& out)
    {
        out.WriteFolderChunk(dbChannel("TEST"), 1);
        for (const std::unique_ptr<GameAI>& computer : mComputers)
        {
            computer->Save(out);
        }
        GetWorld().GetSimManager().GetVesk()->Save(out);
        out.PopChunk();
    }

    World& GetWorld() { return *scene->GetWorld(); }

    std::unique_ptr<GEWorld> scene;

private:
    void Start(bool isSave)
    {
        DLLSimInterface& mod = *ModInterface::i()->SimInterface();
        if (!isSave)
        {
            mod.PreparePlayers();
        }
        for (uint32_t i = 0; i < 2; ++i)
        {
            if (!isSave)
            {
                mod.CreatePlayer(i);
            }
            mComputers[i]->Start(this, Player::Base_PlayerID + i, GameAI::SetupAI, 1);
        }
        GetWorld().SimulatePre();
    }

    void LoadState(Chunky& in, GEWorld& world)
    {
        in.ReadFolderChunk(dbChannel("TEST"), 1);
        for (const std::unique_ptr<GameAI>& computer : mComputers)
        {
            computer->Load(in);
        }
        world.GetWorld()->GetSimManager().GetVesk()->Load(in);
        in.PopChunk();
    }

    void QueueCommand(WorldCommand* command) override
    {
        const std::unique_ptr<WorldCommand> owned(command);
        GetWorld().ExecuteCommand(*command);
    }

    std::vector<std::unique_ptr<GameAI>> mComputers;
};

class Game : public testing::Test
{
protected:
    Game()
    {
        for (const char* folder :
             {"Attrib", "Mods", "Scripts", "Text"}) // the game's scenarios would be in the way
        {
            std::filesystem::copy(WrittenDataFolder() + "/" + folder, files.path + "/" + folder,
                                  std::filesystem::copy_options::recursive);
        }
        std::filesystem::current_path(files.path); // the mod adds the data of the folder where the game runs
        RegisterModLibrary("OstraHvn", &CreateHalvornLibrary);
        ModInterface::Create(u"english");
        EXPECT_TRUE(ModInterface::i()->Initialize(u"OstraHvn", {}, false));
        SimInterfaceImp::Instance().CreateFactories();
        SimInterfaceImp::Instance().SetAnimatorFactory(&animators);
    }
    ~Game() override
    {
        WorldManager::Destroy();
        ModInterface::Release();
        SimInterfaceImp::Instance().SetAnimatorFactory(nullptr);
        SimInterfaceImp::Instance().DestroyFactories();
        std::filesystem::current_path(mOldFolder);
    }

    static PropertyBagGroup* Group(const char* name)
    {
        return PropertyBagGroupManager::Instance()->GetGroup(name);
    }

    static WorldManager& GetManager()
    {
        if (!WorldManager::Get())
        {
            WorldManager::Create();
        }
        return *WorldManager::Get();
    }

    /// The mod makes a simulation for two computer players. What an earlier match left is gone.
    static World& StartMatch(int mode = DLLSetupInterface::Skirmish)
    {
        DLLSetupInterface& setup = *ModInterface::i()->SetupGet();
        ModInterface::i()->SetupBegin(true);
        setup.SetGameMode(mode);
        setup.SetRandomSeed(7); // a long match
        setup.SetNumPlayers(2);
        for (uint32_t i = 0; i < 2; ++i)
        {
            setup.SetPlayerComputer(i);
            setup.SetPlayerName(i, i ? u"Berta" : u"Anton");
            setup.SetPlayerRace(i, i ? "axis" : "allies");
            setup.SetPlayerTeam(i, i);
            setup.SetPlayerAIDifficulty(i, mode != DLLSetupInterface::Campaign ? 1 : i ? 0 : 2);
        }
        ModInterface::i()->SetupEnd();
        SimInterfaceImp::Instance().CreateFactories();
        EXPECT_TRUE(ModInterface::i()->CreateGame(&SimInterfaceImp::Instance(), u""));
        return *ModInterface::i()->SimInterface()->GetWorld();
    }

    /// Null when it can't be loaded.
    static std::unique_ptr<Match> Load(const ScenarioDesc& scenario)
    {
        GetManager();
        StartMatch();
        auto match = std::make_unique<Match>();
        return match->Load(scenario) ? std::move(match) : nullptr;
    }

    /// A field with supply points and rocks, written as a scenario.
    ScenarioDesc WriteScenario(const std::string& name = "field")
    {
        files.Write("Scenarios/MP/" + name + ".info",
                    "HeaderInfo = { maxplayers = 2, mapsize = { 256, 256 }, scenarioname = '" + name + "' }");
        World& world = StartMatch();
        GEWorld scene(&world, {256, 256});
        scene.SetTerrain(std::make_unique<FlatGround>(256.0f, 256.0f));
        MarkerManager& markers = *world.GetSimManager().GetVesk()->GetMarkerManager();
        for (uint32_t i = 0; i < 2; ++i)
        {
            world.GetPlayerManager().AddPlayer(
                ModInterface::i()->SimInterface()->CreatePlayerObject(Player::Base_PlayerID + i));
            const float side = i ? 90.0f : -90.0f;
            markers.AddMarker(i ? "start_2" : "start_1", {side, 0, side}, 5);
        }
        for (int i = -2; i <= 2; ++i)
        {
            world.SpawnEntity(Group("ebps\\halvorn\\point"), nullptr, {float(i) * 40, float(i) * -40});
        }
        for (int i = 0; i < 20; ++i)
        {
            world.SpawnEntity(Group("ebps\\halvorn\\rock"), nullptr,
                              {float(i * 37 % 120 - 60), float(i * 53 % 130 - 65)});
        }
        ScenarioDesc scenario;
        scenario.SetPath("data:scenarios\\mp\\" + name + ".sgb");
        scenario.scenarioType = ScenarioDesc::Multiplayer;
        scenario.mapSize = {256, 256};
        EXPECT_TRUE(GetManager().SaveScenario(scenario, scene));
        scene.Shutdown();
        WorldManager::Destroy();
        return GetManager().FindScenarioDesc(-1, name);
    }

    TempFolder files;
    FollowingAnimatorFactory animators;

private:
    std::filesystem::path mOldFolder = std::filesystem::current_path();
    TempAlias mData{"data", "test", files.path};
    TempAlias mSave{"save", "test", files.path + "/saves"};
};
