// Plays whole matches on the game's maps, without the rest of the program: see docs/opponents.md.
// usage: matches <folder with Data> <map> <player> <player> [first seed [last seed [high]]]
// A player is a computer player's level, or one of those who stand in for humans: "rush" sends four squads to
// the enemy's headquarters as soon as he can, "flood" sends all that he can buy after them, "-" does nothing.
// "high" gives more supplies.

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "kits/world/Extensions.h"
#include "mods/halvorn/MatchPlayer.h"
#include "mods/halvorn/Outlook.h"
#include "mods/halvorn/PlayerOrders.h"
#include "terrain/TerrainIO.h"
#include "tests/mods/halvorn/TestSkirmish.h"
#include "world/GEWorld.h"
#include "world/SimInterfaceImp.h"
#include "world/WorldManager.h"

using namespace Halvorn;

namespace
{
constexpr float LongestMatch = 3600; // seconds

/// Buys four squads of riflemen at once and sends them together to the enemy's headquarters. The squad that
/// he begins with takes supply points on his half of the map meanwhile.
class Rush
{
public:
    Rush(CommandInterface& commands, Player& me, const Entity& target, bool goesOn)
        : mOrders(commands, me), mMe(me), mTarget(PlaceOf(&target)), mGoesOn(goesOn)
    {}

    /// Once a second.
    void Think(World& world)
    {
        const Outlook outlook(world, mMe);
        if (outlook.headquarters.empty() || outlook.squads.empty())
        {
            return;
        }
        Entity& home = *outlook.headquarters.front();
        const ProducerExt& producer = *home.GetController()->Get<ProducerExt>();
        const size_t coming = producer.GetQueue().size();
        if (mHasBegun ? mGoesOn && coming < 2 : outlook.squads.size() + coming <= ArmySquads)
        {
            mOrders.Produce(home, 0);
        }
        mCollector = mCollector ? mCollector : outlook.squads.front()->GetID();
        std::vector<Squad*> army;
        for (Squad* squad : outlook.squads)
        {
            if (!squad->GetController()->GetOrders().IsIdle())
            {
                continue;
            }
            if (squad->GetID() != mCollector)
            {
                army.push_back(squad);
            }
            else if (const Entity* point = FindPoint(outlook, PlaceOf(&home)))
            {
                mOrders.AttackMove({squad}, PlaceOf(point));
            }
        }
        mHasBegun = mHasBegun || army.size() >= ArmySquads;
        if (mHasBegun)
        {
            mOrders.AttackMove(army, mTarget);
        }
    }

private:
    static constexpr size_t ArmySquads = 4;

    /// The nearest that isn't his, on his half of the way.
    const Entity* FindPoint(const Outlook& outlook, Flat::Vec home) const
    {
        const Entity* nearest = nullptr;
        for (const Entity* point : outlook.targets)
        {
            const float distance = Flat::Distance(PlaceOf(point), home);
            if (distance < Flat::Distance(PlaceOf(point), mTarget) &&
                (!nearest || distance < Flat::Distance(PlaceOf(nearest), home)))
            {
                nearest = point;
            }
        }
        return nearest;
    }

    PlayerOrders mOrders;
    Player& mMe;
    Flat::Vec mTarget;
    bool mGoesOn;
    uint32_t mCollector = 0;
    bool mHasBegun = false;
};

struct Result
{
    int winner; // -1 without one
    float seconds;
    float health[2]; // of the headquarters, in percent
};

class WholeMatch
{
public:
    WholeMatch(const ScenarioDesc& scenario, const std::string (&players)[2], int32_t seed, bool isHigh)
        : mMod(*ModInterface::i()), mPlayerCount(scenario.maxPlayers)
    {
        FillSetup(players, seed, isHigh);
        SimInterfaceImp::Instance().CreateFactories();
        mMod.CreateGame(&SimInterfaceImp::Instance(), u"");
        mMod.ScoreCreate();
        mScene = WorldManager::Get()->LoadWorld(scenario, {}, {});
        if (!mScene)
        {
            dbFatalfAux("the map can't be loaded");
        }
        World& world = *mScene->GetWorld();
        DLLSimInterface& simulation = *mMod.SimInterface();
        simulation.PreparePlayers();
        for (uint32_t i = 0; i < mPlayerCount; ++i)
        {
            simulation.CreatePlayer(i);
        }
        world.SimulatePre();
        for (uint32_t i = 0; i < mPlayerCount; ++i)
        {
            const std::string& player = players[i % 2];
            if (player == "rush" || player == "flood")
            {
                mRushes.emplace_back(mCommands, GetPlayer(i), GetHeadquarters(i ^ 1), player == "flood");
            }
            else if (player != "-")
            {
                mComputers.emplace_back(mMod.AIInterface()->CreateAI(&mCommands));
                mComputers.back()->Start(&mCommands, Player::Base_PlayerID + i, GameAI::SetupAI, 1);
            }
        }
    }
    ~WholeMatch()
    {
        mComputers.clear();
        mMod.ScoreDestroy();
        mScene.reset();
    }

    Result Play()
    {
        World& world = *mScene->GetWorld();
        const auto getSeconds = [&] { return float(world.GetCurrentFrame()) * World::FrameSeconds; };
        while (!world.IsHalted() && getSeconds() < LongestMatch)
        {
            mCommands.Execute(world);
            world.SimulateFrame();
            for (const auto& computer : mComputers)
            {
                computer->Update(getSeconds());
            }
            for (Rush& rush : mRushes)
            {
                if (world.GetCurrentFrame() % World::FramesPerSecond == 0)
                {
                    rush.Think(world);
                }
            }
        }
        const auto hasWon = [&](uint32_t player) {
            return mMod.SimInterface()->HasPlayerWon(Player::Base_PlayerID + player);
        };
        return {hasWon(0) ? 0 : hasWon(1) ? 1 : -1, getSeconds(), {GetHealth(0), GetHealth(1)}};
    }

private:
    void FillSetup(const std::string (&players)[2], int32_t seed, bool isHigh)
    {
        mMod.SetupBegin(true);
        DLLSetupInterface& setup = *mMod.SetupGet();
        setup.SetGameMode(DLLSetupInterface::Skirmish);
        setup.SetRandomSeed(seed);
        setup.SetNumPlayers(mPlayerCount);
        for (uint32_t i = 0; i < mPlayerCount; ++i)
        {
            setup.SetPlayerComputer(i);
            setup.SetPlayerName(i, i % 2 ? u"Bert" : u"Anna");
            setup.SetPlayerRace(i, i % 2 ? "axis" : "allies");
            setup.SetPlayerTeam(i, i % 2);
            setup.SetPlayerAIDifficulty(i, uint32_t(std::atoi(players[i % 2].c_str())));
        }
        setup.EnableWinCondition("victory_points");
        setup.SetOptionValue(dbChannel("RSST"), isHigh);
        mMod.SetupEnd();
    }

    Player& GetPlayer(uint32_t index)
    {
        return *mScene->GetWorld()->GetPlayerManager().GetPlayerFromID(Player::Base_PlayerID + index);
    }
    const Entity& GetHeadquarters(uint32_t player)
    {
        return *Outlook(*mScene->GetWorld(), GetPlayer(player)).headquarters.front();
    }

    float GetHealth(uint32_t player)
    {
        const Outlook outlook(*mScene->GetWorld(), GetPlayer(player));
        const Entity* home = outlook.headquarters.empty() ? nullptr : outlook.headquarters.front();
        return home ? 100 * home->GetHealth() / home->GetMaxHealth() : 0;
    }

    ModInterface& mMod;
    uint32_t mPlayerCount; // in turns of one side and of the other
    std::unique_ptr<GEWorld> mScene;
    Commands mCommands;
    std::vector<std::unique_ptr<GameAI>> mComputers;
    std::vector<Rush> mRushes;
};
}

int main(int argc, char** argv)
{
    if (argc < 5)
    {
        std::fprintf(stderr, "usage: matches <folder with Data> <map> <player> <player> "
                             "[first seed [last seed [high]]]\n");
        return 2;
    }
    dbSetStderr(false);
    std::filesystem::current_path(argv[1]);
    Dirt::TerrainIO::Register();
    RegisterModLibrary("OstraHvn", &CreateHalvornLibrary);
    ModInterface::Create(u"english");
    if (!ModInterface::i()->Initialize(u"OstraHvn", {}, false))
    {
        std::fprintf(stderr, "There is no game data in %s\n", argv[1]);
        return 1;
    }
    WorldManager::Create();
    const ScenarioDesc scenario = WorldManager::Get()->FindScenarioDesc(-1, argv[2]);
    if (scenario.IsNull())
    {
        std::fprintf(stderr, "There is no map %s\n", argv[2]);
        return 1;
    }
    const int first = argc > 5 ? std::atoi(argv[5]) : 1, last = argc > 6 ? std::atoi(argv[6]) : first;
    const bool isHigh = argc > 7 && argv[7] == std::string("high");
    for (int seed = first; seed <= last; ++seed)
    {
        // They change seats with each seed. Between equals, the first player's side counts.
        const int seat = argv[3] == std::string(argv[4]) ? 0 : seed % 2;
        const std::string players[2] = {argv[3 + seat], argv[4 - seat]};
        const Result result = WholeMatch(scenario, players, seed, isHigh).Play();
        std::printf("%s%s %s:%s %s %.0f %.0f\n", argv[2], isHigh ? "+" : "", argv[3], argv[4],
                    result.winner < 0       ? "undecided"
                    : result.winner == seat ? "won"
                                            : "lost",
                    double(result.seconds), double(result.health[seat]));
        std::fflush(stdout);
    }
    WorldManager::Destroy();
    ModInterface::Release();
    return 0;
}
