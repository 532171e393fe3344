// Plays whole matches on the game's maps, without the rest of the program: see docs/opponents.md.
// usage: matches <folder with Data> <map> <player> <player> [first seed [last seed [high]]]
// A player is a computer player's level, or one of those who stand in for humans: "rush" sends four squads to
// the enemy's headquarters as soon as he can, "flood" sends all that he can buy after them; "patient" takes
// supply points, gathers, and attacks with 5 to 15 squads at once, which differs with the seed; "-" does
// nothing. "high" gives more supplies.

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "terrain/TerrainIO.h"
#include "tests/mods/halvorn/TestSkirmish.h"
#include "tools/duels/People.h"
#include "world/GEWorld.h"
#include "world/SimInterfaceImp.h"
#include "world/WorldManager.h"

using namespace Halvorn;

namespace
{
constexpr float LongestMatch = 3600; // seconds

bool IsLevel(const std::string& player)
{
    return player.size() == 1 && player[0] >= '0' && player[0] <= '3';
}

struct Result
{
    int winner; // -1 without one
    float seconds;
    float health[2]; // of the headquarters, in percent
};

class WholeMatch : public BareMatch
{
public:
    WholeMatch(const ScenarioDesc& scenario, const std::string (&players)[2], const SkirmishOptions& options)
        : BareMatch(*ModInterface::i(), options)
    {
        SimInterfaceImp::Instance().CreateFactories();
        mod.CreateGame(&SimInterfaceImp::Instance(), u"");
        mod.ScoreCreate();
        mScene = WorldManager::Get()->LoadWorld(scenario, {}, {});
        if (!mScene)
        {
            dbFatalfAux("the map can't be loaded");
        }
        world = mScene->GetWorld();
        CreatePlayers();
        StartComputers();
        for (uint32_t i = 0; i < mPlayerCount; ++i)
        {
            if (!IsLevel(players[i % 2]))
            {
                computers[i]->Stop();
            }
            if (auto person = Person::Create(players[i % 2], options.seed))
            {
                person->Begin(commands, *GetPlayer(int(i)), PlaceOf(FindHeadquarters(int(i ^ 1))));
                mPeople.push_back(std::move(person));
            }
        }
    }
    ~WholeMatch()
    {
        computers.clear();
        mod.ScoreDestroy();
        mScene.reset();
    }

    Result Play()
    {
        while (!world->IsHalted() && GetSeconds() < LongestMatch)
        {
            RunSeconds(1);
            for (const auto& person : mPeople)
            {
                person->Think(*world);
            }
        }
        return {GetWinner(), GetSeconds(), {GetHealth(0), GetHealth(1)}};
    }

private:
    /// Null when he has lost it.
    const Entity* FindHeadquarters(int player)
    {
        const Outlook outlook(*world, *GetPlayer(player));
        return outlook.headquarters.empty() ? nullptr : outlook.headquarters.front();
    }

    float GetHealth(int player)
    {
        const Entity* home = FindHeadquarters(player);
        return home ? 100 * home->GetHealth() / home->GetMaxHealth() : 0;
    }

    std::unique_ptr<GEWorld> mScene;
    std::vector<std::unique_ptr<Person>> mPeople;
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
        const SkirmishOptions options{.seed = seed,
                                      .difficulties = {uint32_t(std::atoi(players[0].c_str())),
                                                       uint32_t(std::atoi(players[1].c_str()))},
                                      .playerCount = scenario.maxPlayers,
                                      .hasHighSupplies = isHigh};
        const Result result = WholeMatch(scenario, players, options).Play();
        std::printf("%s%s %s:%s %s %.0f %.0f %d\n", argv[2], isHigh ? "+" : "", argv[3], argv[4],
                    result.winner < 0       ? "undecided"
                    : result.winner == seat ? "won"
                                            : "lost",
                    double(result.seconds), double(result.health[seat]), seed);
        std::fflush(stdout);
    }
    WorldManager::Destroy();
    ModInterface::Release();
    return 0;
}
