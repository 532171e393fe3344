#include "kits/world/Player.h"

#include <algorithm>
#include <cmath>

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/world/Appearance.h"
#include "kits/world/World.h"

const uint32_t Player::Base_PlayerID = 1000;
const uint32_t Player::InvalidID = 0;

namespace
{
constexpr int MaxResources = 16;
}

Player::Player(uint32_t id) : mID(id) {}

Player::~Player()
{
    for (Squad* squad : mSquads)
    {
        squad->mOwner = nullptr;
    }
    for (Entity* entity : mEntities)
    {
        entity->mOwner = nullptr;
    }
    if (World* world = World::Current()) // the dead are in no list
    {
        for (Entity* entity : world->GetEntities())
        {
            if (entity->mOwner == this)
            {
                entity->mOwner = nullptr;
            }
        }
    }
}

void Player::Update(World&) {}

int Player::QueryCinematicAnswer(Dictionary::Key)
{
    return 0;
}

void Player::SetName(const LocString& name)
{
    mName = name.str();
}

void Player::AddEntity(Entity* entity)
{
    if (!entity || entity->mOwner == this || !entity->IsAlive())
    {
        return;
    }
    if (entity->mOwner)
    {
        entity->mOwner->Forget(entity);
    }
    entity->mOwner = this;
    mEntities.push_back(entity);
    if (Appearance* appearance = entity->GetAppearance())
    {
        appearance->ShowOwner();
    }
}

void Player::AddSquad(Squad* squad)
{
    if (!squad)
    {
        return;
    }
    if (squad->mOwner != this)
    {
        if (squad->mOwner)
        {
            squad->mOwner->Forget(squad);
        }
        squad->mOwner = this;
        mSquads.push_back(squad);
    }
    for (Entity* entity : squad->GetEntities())
    {
        AddEntity(entity);
    }
}

void Player::Forget(Entity* entity)
{
    std::erase(mEntities, entity);
}

void Player::Forget(Squad* squad)
{
    std::erase(mSquads, squad);
}

void Player::PrepareRestore()
{
    for (Entity* entity : mEntities)
    {
        entity->mOwner = nullptr;
    }
    for (Squad* squad : mSquads)
    {
        squad->mOwner = nullptr;
    }
    mEntities.clear();
    mSquads.clear();
}

void Player::Kill(uint32_t reason)
{
    if (mDead)
    {
        return;
    }
    mDead = true;
    mResult = reason < uint32_t(PlayerResult::Won) ? PlayerResult(reason) : PlayerResult::Killed;
    const std::vector<Entity*> entities = mEntities;
    for (Entity* entity : entities)
    {
        if (entity->GetMaxHealth() > 0)
        {
            entity->Kill();
        }
        else
        {
            entity->mOwner = nullptr;
        }
    }
    mEntities.clear();
}

float Player::GetResource(int index) const
{
    return index >= 0 && index < int(mResources.size()) ? mResources[size_t(index)] : 0;
}

void Player::AddResource(int index, float amount)
{
    if (index < 0 || index >= MaxResources || !std::isfinite(amount))
    {
        return;
    }
    if (index >= int(mResources.size()))
    {
        mResources.resize(size_t(index) + 1, 0);
    }
    mResources[size_t(index)] = std::max(0.0f, mResources[size_t(index)] + amount);
}

bool Player::HasForces() const
{
    return std::any_of(mEntities.begin(), mEntities.end(),
                       [](const Entity* entity) { return entity->GetMaxHealth() > 0; });
}

void Player::SaveExtra(Chunky& chunky)
{
    chunky.WriteDataChunk(DataChunkId, 1);
    chunky.WriteI32(mTeam);
    chunky.WriteI32(mRace);
    chunky.WriteBool(mDead);
    chunky.WriteI32(int(mResult));
    chunky.WriteU32(uint32_t(mResources.size()));
    chunky.WriteArray(mResources.data(), mResources.size());
    chunky.PopChunk();
}

void Player::LoadExtra(Chunky& chunky)
{
    chunky.ReadDataChunk(DataChunkId, 1);
    mTeam = chunky.ReadI32();
    mRace = chunky.ReadI32();
    mDead = chunky.ReadBool();
    const int32_t result = chunky.ReadI32();
    mResult =
        result >= 0 && result <= int(PlayerResult::Playing) ? PlayerResult(result) : PlayerResult::Playing;
    mResources.resize(chunky.ReadCount(sizeof(float)));
    chunky.ReadArray(mResources.data(), mResources.size());
    chunky.PopChunk();
}
