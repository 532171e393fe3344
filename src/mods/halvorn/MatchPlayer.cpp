#include "mods/halvorn/MatchPlayer.h"

#include "kits/fault/Fault.h"
#include "kits/world/World.h"

namespace Halvorn
{
namespace
{
constexpr uint32_t DataChunk = dbChannel("HVNP");
}

void MatchPlayer::Update(World& world)
{
    Player::Update(world);
    if (HasForces())
    {
        mWasArmed = true;
    }
    else if (!mWasArmed || GetResult() == int(PlayerResult::Won)) // whose mission still shows how it ends
    {
        return;
    }
    else if (Player* ally = FindArmedAlly(world))
    {
        GiveAll(*this, *ally); // his supply points
    }
    else
    {
        Kill(uint32_t(PlayerResult::Killed));
    }
}

Player* MatchPlayer::FindArmedAlly(World& world) const
{
    PlayerManager& players = world.GetPlayerManager();
    for (uint32_t i = 0; i < players.GetPlayerCount(); ++i)
    {
        Player* other = players.GetPlayerAt(i);
        if (other != this && other->GetTeam() == GetTeam() && !other->IsPlayerDead() && other->HasForces())
        {
            return other;
        }
    }
    return nullptr;
}

bool MatchPlayer::HasLeft(const Player& player)
{
    return player.IsPlayerDead() && player.GetResult() != int(PlayerResult::Killed);
}

void MatchPlayer::GiveAll(Player& from, Player& to)
{
    const std::vector<Squad*> squads = from.GetSquads();
    for (Squad* squad : squads)
    {
        to.AddSquad(squad);
    }
    const std::vector<Entity*> entities = from.GetEntities();
    for (Entity* entity : entities)
    {
        to.AddEntity(entity);
    }
    const float supplies = from.GetResource(Supplies);
    from.AddResource(Supplies, -supplies);
    to.AddResource(Supplies, supplies);
}

void MatchPlayer::SaveExtra(Chunky& out)
{
    Player::SaveExtra(out);
    out.WriteDataChunk(DataChunk, 1);
    out.WriteBool(mWasArmed);
    out.PopChunk();
}

void MatchPlayer::LoadExtra(Chunky& in)
{
    Player::LoadExtra(in);
    in.ReadDataChunk(DataChunk, 1);
    mWasArmed = in.ReadBool();
    in.PopChunk();
}
}
