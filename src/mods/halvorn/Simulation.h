#pragma once

#include <set>

#include "kits/pack/ModSetup.h"
#include "kits/pack/SimInterface.h"
#include "mods/halvorn/Cinematics.h"
#include "mods/halvorn/ScriptLibraries.h"

namespace Halvorn
{
/// The rules of one match, and its world.
class Simulation final : public DLLSimInterface
{
public:
    Simulation(SimEngineInterface*, const ModSetup&);
    ~Simulation() override;

    const ModSetup& GetSetup() const { return mSetup; }
    bool IsCampaign() const { return mSetup.GetGameMode() == ModSetup::Campaign; }

    /// What the set-up says about a player; null for an unknown one.
    const ModSetup::Player* FindSetup(uint32_t playerId) const;

    /// Who has played against people has won when the last of them has left, also while a computer fights on,
    /// and whatever becomes of that.
    PlayerResult GetResult(const Player&) const;
    /// Whether he has, once `leavers` are gone, too; by id.
    bool HasOutstayedOpponents(const Player&, const std::set<uint32_t>& leavers = {}) const;
    /// The team mate who gets the forces of a player who leaves. Null without one, or when nobody gets them.
    Player* FindHeir(const Player& leaver) const;

    void RegisterLibraries(LuaConfig&) override;
    void UnregisterLibraries(LuaConfig&) override;
    void AttachScriptState(LuaConfig&) override;
    void StartScriptState(LuaConfig&) override {}
    void DetachScriptState(LuaConfig&) override;

    void PreparePlayers() override;
    uint32_t CreatePlayer(uint32_t ordinal) override;
    void KillPlayer(uint32_t id, int reason) override;
    void SetPlayerDropBehavior(int behavior) override;
    int GetPlayerDropBehavior() override { return mDropBehavior; }

    Entity* CreateEntity(uint32_t id, PropertyBagGroup*) override;
    EntityController* CreateEntityController(Entity*) override;
    EntityActor* CreateEntityActor(Entity*, int flag) override;
    Squad* CreateSquad(uint32_t id, PropertyBagGroup*) override;
    SquadController* CreateSquadController(Squad*) override;

    bool HasPlayerWon(uint32_t id) override;
    bool ArePlayersAllied(uint32_t other, uint32_t local) override;
    bool ArePlayersEnemies(uint32_t other, uint32_t local) override;

    World* GetWorld() override { return mWorld; }
    Player* CreatePlayerObject(uint32_t id) override;

    void SaveGame(Chunky&) override;
    void LoadGame(Chunky&) override;
    void LoadWorldState(Chunky&) override {} // scenarios hold nothing of ours

    void ComputeDataCRC(CRCBlock&) override;
    void OnMatchAbandoned() override;
    RemainCreation* GetRemainCreation() override { return &mStayingActors; }
    SimTriggerHandler* GetTriggerHandler() override { return &mCinematicCommands; }

    /// What the mission's script has told the HUD and the computer players. Not in the checksum: each machine
    /// acts on it by commands alone.
    Direction& GetDirection() { return mDirection; }
    const Direction& GetDirection() const { return mDirection; }

private:
    std::vector<Player*> GetPlayers() const; // by id, as the set-up counts them
    Player* FindPlayer(uint32_t id) const;
    void RemovePlayer(Player&);
    void KeepEarlyVictories();

    ModSetup mSetup;
    World* mWorld;
    int mDropBehavior;
    std::set<uint32_t> mEarlyWinners; // by id; nothing simulated depends on them
    std::vector<Math::Vector2f> mStartPlaces;
    StayingActors mStayingActors;
    CinematicCommands mCinematicCommands;
    Direction mDirection;
    MissionLibrary mMissionLibrary{*this, mDirection};
};
}
