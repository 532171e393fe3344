#include "kits/world/Squad.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/world/World.h"

const uint32_t Squad::Base_SquadID = 1;
const uint32_t Squad::Invalid_Squad = 0;

Squad::Squad(uint32_t id, PropertyBagGroup* blueprint)
    : mID(id), mBlueprint(blueprint), mWorld(World::Current())
{
    if (mWorld)
    {
        mWorld->Enter(this);
    }
}

Squad::~Squad()
{
    for (Entity* entity : mEntities)
    {
        entity->mSquad = nullptr;
    }
    if (mOwner)
    {
        mOwner->Forget(this);
    }
    if (mWorld)
    {
        mWorld->Leave(this);
    }
}

void Squad::AddEntity(Entity* entity)
{
    if (!entity || entity->mSquad == this || !entity->IsAlive())
    {
        return;
    }
    if (entity->mSquad)
    {
        entity->mSquad->RemoveEntity(entity);
    }
    mEntities.push_back(entity);
    mHadMembers = true;
    entity->mSquad = this;
    if (mOwner && entity->GetOwner() != mOwner)
    {
        mOwner->AddEntity(entity);
    }
}

void Squad::RemoveEntity(Entity* entity)
{
    if (!entity || entity->mSquad != this)
    {
        return;
    }
    std::erase(mEntities, entity);
    entity->mSquad = nullptr;
}

// All that there is to know lies in the members, the owner and the controller.
void Squad::SaveExtra(Chunky& chunky)
{
    chunky.WriteDataChunk(DataChunkId, 1);
    chunky.PopChunk();
}

void Squad::LoadExtra(Chunky& chunky)
{
    chunky.ReadDataChunk(DataChunkId, 1);
    chunky.PopChunk();
}

SquadController::SquadController(Squad* squad) : mSquad(squad) {}

SquadController::~SquadController() = default;

void SquadController::DestroyExtensionsAndStates()
{
    mOrders = OrderQueue();
}

void SquadController::Update(World& world)
{
    mOrders.Update(world, mSquad->GetEntities());
}

void SquadController::SaveState(Chunky& chunky)
{
    chunky.WriteDataChunk(DataChunkId, OrderQueue::StateVersion);
    mOrders.SaveState(chunky);
    chunky.PopChunk();
}

void SquadController::LoadState(Chunky& chunky)
{
    const uint32_t version = chunky.ReadDataChunk(DataChunkId, OrderQueue::StateVersion).GetVersion();
    mOrders.LoadState(chunky, version);
    chunky.PopChunk();
}
