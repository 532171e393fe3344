#include "mods/halvorn/Library.h"

#include "mods/halvorn/ComputerPlayerFactory.h"
#include "mods/halvorn/Hud.h"
#include "mods/halvorn/MatchReport.h"
#include "mods/halvorn/Services.h"
#include "mods/halvorn/Simulation.h"

namespace
{
using namespace Halvorn;

class Score final : public DLLScoreInterface
{
public:
    explicit Score(Simulation& simulation) : mSimulation(simulation) {}

    uint32_t GetRecordId() override
    {
        const World* world = mSimulation.GetWorld();
        return world ? world->GetCurrentFrame() / World::FramesPerSecond : 0;
    }
    int GetResult(uint32_t playerId) override
    {
        World* world = mSimulation.GetWorld();
        const Player* player = world ? world->GetPlayerManager().GetPlayerFromID(playerId) : nullptr;
        return int(player ? mSimulation.GetResult(*player) : PlayerResult::Disconnected);
    }

private:
    Simulation& mSimulation;
};

struct Match
{
    Match(SimEngineInterface* engine, const ModSetup& setup) : simulation(engine, setup)
    {
        InstallMatchReport(*simulation.GetWorld());
    }

    Simulation simulation;
    ComputerPlayerFactory computers{simulation};
    Services services;
    Hud hud{simulation, services};
    Score score{simulation};
};

class Library final : public ModLibrary
{
public:
    bool CreateGame(SimEngineInterface* engine, const ModSetup& setup, const std::u16string&) override
    {
        mMatch = std::make_unique<Match>(engine, setup);
        return true;
    }
    void DestroyGame() override { mMatch.reset(); }

    DLLSimInterface* Sim() override { return &mMatch->simulation; }
    DLLAIInterface* AI() override { return &mMatch->computers; }
    DLLGuiInterface* Gui() override { return &mMatch->hud; }
    DLLScoreInterface* Score() override { return &mMatch->score; }
    DLLSimVisInterface* SimVis() override { return &mMatch->services; }
    DLLNISEngineInterface* NISEngine() override { return &mMatch->services; }
    DLLSplineInterface* Spline() override { return &mMatch->services; }
    DLLWaypointInterface* Waypoint() override { return &mMatch->services; }
    DLLAtmosphereInterface* Atmosphere() override { return &mMatch->services; }
    DLLWeatherInterface* Weather() override { return &mMatch->services; }
    DLLTerrainInterface* Terrain() override { return &mMatch->services; }
    DLLDCAInterface* DCA() override { return &mMatch->services; }

private:
    std::unique_ptr<Match> mMatch;
};
}

std::unique_ptr<ModLibrary> CreateHalvornLibrary()
{
    return std::make_unique<Library>();
}
