#include "mods/halvorn/Simulation.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "mods/halvorn/MatchPlayer.h"
#include "mods/halvorn/StartingForces.h"
#include "mods/halvorn/VictoryRules.h"

namespace Halvorn
{
namespace
{
constexpr uint32_t DataChunk = dbChannel("HVNS");
constexpr uint32_t DataVersion = 5, FirstVersionWithDirection = 2;
constexpr uint32_t StartingPlaces = dbChannel("SLOC"), StartingSupplies = dbChannel("RSST"),
                   StartingPoints = dbChannel("VPTK");
constexpr int32_t RandomPlaces = 0;

PlayerResult ToResult(int reason)
{
    switch (DropReason(reason))
    {
    case DropReason::Surrendered:
        return PlayerResult::Aborted;
    case DropReason::Kicked:
        return PlayerResult::Kicked;
    case DropReason::OutOfSync:
        return PlayerResult::OutOfSync;
    default:
        return PlayerResult::Disconnected;
    }
}
}

Simulation::Simulation(SimEngineInterface* engine, const ModSetup& setup)
    : mSetup(setup), mWorld(new World(engine)),
      mDropBehavior(setup.GetModule().description.defaultDropBehavior)
{
    mWorld->SetOnDestroyed([this] { mWorld = nullptr; });
    mWorld->GetSimManager().SetVictoryRule([this](World& world) {
        KeepEarlyVictories();
        PayBaseIncome(world);
        ApplyVictoryRules(world, mSetup);
    });
}

Simulation::~Simulation()
{
    if (mWorld)
    {
        mWorld->Destroy();
    }
}

// Players -------------------------------------------------------------------------------------------------

std::vector<Player*> Simulation::GetPlayers() const
{
    std::vector<Player*> players;
    for (uint32_t i = 0; mWorld && i < mWorld->GetPlayerManager().GetPlayerCount(); ++i)
    {
        players.push_back(mWorld->GetPlayerManager().GetPlayerAt(i));
    }
    std::sort(players.begin(), players.end(),
              [](const Player* a, const Player* b) { return a->GetID() < b->GetID(); });
    return players;
}

Player* Simulation::FindPlayer(uint32_t id) const
{
    return mWorld ? mWorld->GetPlayerManager().GetPlayerFromID(id) : nullptr;
}

const ModSetup::Player* Simulation::FindSetup(uint32_t playerId) const
{
    const std::vector<Player*> players = GetPlayers();
    for (size_t i = 0; i < players.size() && i < mSetup.GetPlayers().size(); ++i)
    {
        if (players[i]->GetID() == playerId)
        {
            return &mSetup.GetPlayers()[i];
        }
    }
    return nullptr;
}

void Simulation::PreparePlayers()
{
    const std::vector<Player*> players = GetPlayers();
    for (size_t i = mSetup.GetPlayers().size(); i < players.size(); ++i)
    {
        RemovePlayer(*players[i]);
    }
}

/// Supply points stay in the world and can be captured.
void Simulation::RemovePlayer(Player& player)
{
    SimEngineInterface* engine = mWorld->GetEngine();
    const std::vector<Squad*> squads = player.GetSquads();
    for (Squad* squad : squads)
    {
        engine->GetSquadFactory()->Destroy(squad);
    }
    const std::vector<Entity*> entities = player.GetEntities();
    for (Entity* entity : entities)
    {
        if (entity->GetMaxHealth() > 0)
        {
            engine->GetEntityFactory()->Destroy(entity);
        }
    }
    mWorld->GetPlayerManager().RemovePlayer(&player);
}

uint32_t Simulation::CreatePlayer(uint32_t ordinal)
{
    const std::vector<Player*> players = GetPlayers();
    if (ordinal >= players.size() || ordinal >= mSetup.GetPlayers().size())
    {
        return Player::InvalidID;
    }
    const ModSetup::Player& setup = mSetup.GetPlayers()[ordinal];
    SimManager& manager = mWorld->GetSimManager();
    const World::RandomScope random(*mWorld);
    if (ordinal == 0)
    {
        manager.GetRandom().SetSeed(uint32_t(mSetup.GetRandomSeed()));
        const bool isCampaign = mSetup.GetGameMode() == ModSetup::Campaign;
        mStartPlaces = isCampaign ? FindStartPlaces(*mWorld)
                                  : DealStartPlaces(*mWorld, mSetup.GetPlayers(),
                                                    mSetup.GetOptionValue(StartingPlaces) == RandomPlaces);
    }

    // A campaign names neither race nor team: it is the first player against all others.
    Player& player = *players[ordinal];
    const uint32_t race = mSetup.GetRaceIndex(setup.race.c_str());
    const bool isNamed = race < mSetup.GetRaceCount();
    player.SetName(setup.name);
    player.SetRace(isNamed ? int(race) : ordinal == 0 ? 0 : 1);
    player.SetTeam(isNamed ? int(setup.team) : ordinal == 0 ? 0 : 1);
    player.AddResource(Supplies, float(mSetup.GetOptionAmount(StartingSupplies)));
    player.AddResource(VictoryPoints, float(mSetup.GetOptionAmount(StartingPoints)));

    const std::vector<ModuleFile::Race>& races = mSetup.GetModule().races;
    const RaceBag* bag =
        size_t(player.GetRace()) < races.size() ? races[size_t(player.GetRace())].bag : nullptr;
    if (ordinal >= mStartPlaces.size())
    {
        dbTimeStampedTracefAux("MOD -- The map has no marker 'start_%u'", ordinal + 1);
    }
    else if (bag && !player.HasForces())
    {
        PlaceStartingForces(*mWorld, player, *bag, setup, mStartPlaces[ordinal]);
    }
    return player.GetID();
}

/// Ranks are won against people: in an automatch no computer replaces a player who left.
void Simulation::SetPlayerDropBehavior(int behavior)
{
    const bool isRefused = mSetup.IsAutomatch() && behavior == int(DropBehavior::ComputerTakesOver);
    mDropBehavior = isRefused ? int(DropBehavior::GiveToTeamMate) : behavior;
}

void Simulation::KillPlayer(uint32_t id, int reason)
{
    Player* player = FindPlayer(id);
    if (!player || player->IsPlayerDead())
    {
        return;
    }
    if (Player* heir = FindHeir(*player))
    {
        MatchPlayer::GiveAll(*player, *heir);
    }
    KeepEarlyVictories();
    player->Kill(uint32_t(ToResult(reason)));
}

Player* Simulation::FindHeir(const Player& leaver) const
{
    const std::vector<Player*> players = GetPlayers();
    const auto mate = std::find_if(players.begin(), players.end(), [&](const Player* other) {
        return other != &leaver && other->GetTeam() == leaver.GetTeam() && !other->IsPlayerDead();
    });
    return mDropBehavior == int(DropBehavior::GiveToTeamMate) && mate != players.end() ? *mate : nullptr;
}

bool Simulation::HasOutstayedOpponents(const Player& player, const std::set<uint32_t>& leavers) const
{
    int opponents = 0, gone = 0;
    for (const Player* other : GetPlayers())
    {
        const ModSetup::Player* setup = FindSetup(other->GetID());
        if (setup && setup->isHuman && other->GetTeam() != player.GetTeam())
        {
            ++opponents;
            gone += leavers.contains(other->GetID()) || other->HasMigrated() || other->IsPlayerDead();
        }
    }
    return opponents > 0 && gone == opponents;
}

PlayerResult Simulation::GetResult(const Player& player) const
{
    const auto result = PlayerResult(player.GetResult());
    const bool isThere = result == PlayerResult::Playing && !player.HasMigrated();
    return mEarlyWinners.contains(player.GetID()) || (isThere && HasOutstayedOpponents(player))
               ? PlayerResult::Won
               : result;
}

void Simulation::KeepEarlyVictories()
{
    const std::vector<Player*> players = GetPlayers();
    if (std::ranges::none_of(players, &Player::HasMigrated))
    {
        return;
    }
    for (const Player* player : players)
    {
        if (player->GetResult() == int(PlayerResult::Playing) && GetResult(*player) == PlayerResult::Won)
        {
            mEarlyWinners.insert(player->GetID());
        }
    }
}

bool Simulation::HasPlayerWon(uint32_t id)
{
    const Player* player = FindPlayer(id);
    return player && GetResult(*player) == PlayerResult::Won;
}

bool Simulation::ArePlayersAllied(uint32_t other, uint32_t local)
{
    const Player *a = FindPlayer(other), *b = FindPlayer(local);
    return a && b && a->GetTeam() == b->GetTeam();
}

bool Simulation::ArePlayersEnemies(uint32_t other, uint32_t local)
{
    return mWorld && mWorld->AreEnemies(FindPlayer(other), FindPlayer(local));
}

void Simulation::OnMatchAbandoned()
{
    for (Player* player : GetPlayers())
    {
        if (player->GetResult() == int(PlayerResult::Playing))
        {
            player->SetResult(PlayerResult::Aborted);
        }
    }
}

// Objects of the world ------------------------------------------------------------------------------------

Entity* Simulation::CreateEntity(uint32_t id, PropertyBagGroup* group)
{
    return new Entity(id, group);
}

EntityController* Simulation::CreateEntityController(Entity* entity)
{
    return CreateStandardController(entity);
}

EntityActor* Simulation::CreateEntityActor(Entity* entity, int flag)
{
    return new EntityActor(entity, flag);
}

Squad* Simulation::CreateSquad(uint32_t id, PropertyBagGroup* group)
{
    return new Squad(id, group);
}

SquadController* Simulation::CreateSquadController(Squad* squad)
{
    return new SquadController(squad);
}

Player* Simulation::CreatePlayerObject(uint32_t id)
{
    return new MatchPlayer(id);
}

// Saved games and scripts ---------------------------------------------------------------------------------

void Simulation::SaveGame(Chunky& out)
{
    mSetup.Save(out);
    out.WriteDataChunk(DataChunk, DataVersion);
    out.WriteI32(mDropBehavior);
    mDirection.Save(out);
    out.PopChunk();
}

void Simulation::LoadGame(Chunky& in)
{
    mSetup.Load(in);
    const uint32_t version = in.ReadDataChunk(DataChunk, DataVersion).GetVersion();
    mDropBehavior = in.ReadI32();
    mDirection = {};
    if (version >= FirstVersionWithDirection)
    {
        mDirection.Load(in, version);
    }
    in.PopChunk();
}

void Simulation::ComputeDataCRC(CRCBlock& sum)
{
    const uint32_t checksum = mSetup.GetChecksum();
    sum.Add(&checksum, sizeof checksum);
}

void Simulation::RegisterLibraries(LuaConfig& console)
{
    mMissionLibrary.RegisterFunctions(console);
}

void Simulation::UnregisterLibraries(LuaConfig& console)
{
    mMissionLibrary.UnregisterFunctions(console);
}

void Simulation::AttachScriptState(LuaConfig& state)
{
    mMissionLibrary.RegisterFunctions(state);
    LuaConfigSave::LoadLua(state, "Data:Scripts\\mission.vesk");
}

void Simulation::DetachScriptState(LuaConfig& state)
{
    mMissionLibrary.UnregisterFunctions(state);
}
}
