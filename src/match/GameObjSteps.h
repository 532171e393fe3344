#pragma once

#include "match/GameObj.h"

struct ScenarioDesc;

/// The game object's own work in the steps of its load lists. Each that answers with a bool answers false
/// when the match can't be loaded.
class GameObjSteps
{
public:
    GameObjSteps(GameObj& match, GameObj::Data& data) : mGame(&match), mData(&data) {}

    bool StartSyncChecking();
    void StopSyncChecking();
    bool CreateFactories();
    void DestroyFactories();
    bool CreateModGame();
    void DestroyModGame();
    bool CreateComputers();
    void DestroyComputers();
    bool PrecacheBlueprints();
    bool PrecacheScenario();
    bool CreateWorld();
    void DestroyWorld();
    bool CreatePlayers();
    void ForgetPlayers();
    bool LoadMissionScripts();
    bool StartSimulation();
    void StopSimulation();
    bool StartInterface();
    void StopInterface();
    bool AddConsoleLibraries();
    void RemoveConsoleLibraries();
    bool AddMissionLibraries();
    void RemoveMissionLibraries();
    bool StartComputers();
    void StopComputers();
    bool StartMissionScript();
    bool LoadAmbientAudio();
    void StopAmbientAudio();

    // A counterattack goes on in the same world.
    bool ShowLoadScreen();
    bool PrepareCounterattack();
    bool ResetInterface();
    bool PrepareCounterattackScript();
    bool SaveCounterattack();

    /// After a won mission of a campaign whose successor begins in this world: saves that beginning.
    void SaveFollowUp();

    // The scripts that the command line names, and the developers' own.
    void RunStartScripts();
    static void RunEndScripts();

private:
    World& GetWorld() const; // from CreateWorld on
    void LoadScriptsOf(const ScenarioDesc& scenario, const std::string& path);
    void SetDropBehavior();

    GameObj* mGame;
    GameObj::Data* mData;
};
