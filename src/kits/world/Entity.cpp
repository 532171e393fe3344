#include "kits/world/Entity.h"

#include <algorithm>

#include "kits/vault/Chunky.h"
#include "kits/world/Appearance.h"
#include "kits/world/BuildingExt.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/World.h"

const uint32_t Entity::Base_EntityID = 1;
const uint32_t Entity::Invalid_Entity = 0;

namespace
{
constexpr uint32_t OrdersChunk = dbChannel("ORDR");
}

Entity::Entity(uint32_t id, PropertyBagGroup* blueprint)
    : mID(id), mBlueprint(blueprint), mWorld(World::Current())
{
    ReadBlueprint();
    mHealth = mMaxHealth;
    if (mWorld)
    {
        mWorld->Enter(this);
    }
}

Entity::~Entity()
{
    Announce();
    if (mSquad)
    {
        mSquad->RemoveEntity(this);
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

void Entity::ReadBlueprint()
{
    const HealthBag* health = mBlueprint ? mBlueprint->FindBag<HealthBag>() : nullptr;
    const SimTemplateBag* simulation = mBlueprint ? mBlueprint->FindBag<SimTemplateBag>() : nullptr;
    const EntityExtInfo* looks = mBlueprint ? mBlueprint->FindBag<EntityExtInfo>() : nullptr;
    mMaxHealth = health ? health->health : 0;
    mArmour = health ? health->armour : 0;
    mHasSolidCorpse = health && health->solidCorpse;
    mRadius = std::max(0.0f, simulation ? simulation->radius : SimTemplateBag().radius);
    mCanMove = mBlueprint && mBlueprint->FindBag<MoveBag>();
    mCanFight = mBlueprint && mBlueprint->FindBag<CombatBag>();
    if (looks)
    {
        mScale = looks->scale;
    }
}

void Entity::SetBlueprint(PropertyBagGroup* blueprint)
{
    const float share = mMaxHealth > 0 ? mHealth / mMaxHealth : 1;
    if (mWorld)
    {
        mWorld->SetBlocking(*this, false);
    }
    mBlueprint = blueprint;
    ReadBlueprint();
    if (!mDead)
    {
        mHealth = mMaxHealth * share;
    }
    if (mWorld)
    {
        mWorld->SetBlocking(*this, true);
    }
}

void Entity::SetTransform(const Math::Matrix43f& transform, bool interpolate, float duration)
{
    if (mWorld && !mCanMove)
    {
        mWorld->SetBlocking(*this, false);
    }
    mTransform = transform;
    if (mWorld && !mCanMove)
    {
        mWorld->SetBlocking(*this, true);
    }
    if (mActor)
    {
        mActor->SetTransform(mTransform, interpolate, duration);
    }
}

void Entity::SetScale(const Math::Vector3f& scale)
{
    mScale = scale;
}

void Entity::SetController(EntityController* controller)
{
    mController = controller;
}

EntityAnimator* Entity::GetAnimator() const
{
    return mActor ? mActor->GetAnimator() : nullptr;
}

Appearance* Entity::GetAppearance() const
{
    return mActor ? mActor->GetAppearance() : nullptr;
}

void Entity::SetHealth(float health)
{
    if (mDead || mMaxHealth <= 0 || !(health == health))
    {
        return;
    }
    if (health <= 0)
    {
        return Kill();
    }
    mHealth = std::min(health, mMaxHealth);
    if (Appearance* appearance = GetAppearance())
    {
        appearance->ShowHealth();
    }
}

void Entity::Damage(float amount, Entity* by)
{
    if (mWorld && mWorld->mInFrame)
    {
        mWorld->mHits.push_back({mID, by ? by->GetID() : 0, amount});
    }
    else
    {
        TakeDamage(amount, by);
    }
}

void Entity::TakeDamage(float amount, Entity* by)
{
    if (mDead || mMaxHealth <= 0 || !(amount > 0))
    {
        return;
    }
    Squad* squad = mSquad; // answers also for a member that falls
    SetHealth(mHealth - (by ? std::max(1.0f, amount - mArmour) : amount));
    if (!by)
    {
        return;
    }
    bool hasAnswered = false;
    if (squad && squad->GetController())
    {
        hasAnswered = squad->GetController()->GetOrders().OnAttacked(*this, *by);
    }
    else if (!squad && !mDead && mController)
    {
        hasAnswered = mController->GetOrders().OnAttacked(*this, *by);
    }
    if (mWorld && (hasAnswered || !CanFight()))
    {
        mWorld->CallForHelp(*this, *by);
    }
}

void Entity::Kill()
{
    if (mDead)
    {
        return;
    }
    mDead = true;
    mHealth = 0;
    if (mSquad)
    {
        mSquad->RemoveEntity(this);
    }
    if (mOwner)
    {
        mOwner->Forget(this); // the body keeps his colour
    }
    if (mWorld)
    {
        mWorld->OnDeath(*this);
    }
    if (mActor)
    {
        mActor->OnDeath();
    }
    Announce();
}

void Entity::Announce()
{
    if (mAnnounced)
    {
        return;
    }
    mAnnounced = true;
    Notify(&IEntityObserver::OnEntityDestroyed, this);
}

void Entity::SaveState(Chunky& chunky)
{
    chunky.WriteDataChunk(DataChunkId, 1);
    chunky.WriteF32(mScale.x);
    chunky.WriteF32(mScale.y);
    chunky.WriteF32(mScale.z);
    chunky.WriteF32(mHealth);
    chunky.PopChunk();
}

void Entity::LoadState(Chunky& chunky)
{
    if (!chunky.ScanNextChunk(Chunky::DataChunk, DataChunkId))
    {
        return; // a scenario from a tool that knows no state
    }
    chunky.ReadDataChunk(DataChunkId, 1);
    mScale.x = chunky.ReadF32();
    mScale.y = chunky.ReadF32();
    mScale.z = chunky.ReadF32();
    const float health = chunky.ReadF32();
    if (health > 0)
    {
        mHealth = std::min(health, mMaxHealth);
    }
    chunky.PopChunk();
}

void Entity::SaveExtra(Chunky& chunky)
{
    chunky.WriteDataChunk(DataChunkId, 1);
    chunky.WriteBool(mDead);
    chunky.WriteU32(mRemoveFrame);
    chunky.WriteU32(mOwner ? mOwner->GetID() : Player::InvalidID);
    chunky.PopChunk();
}

void Entity::LoadExtra(Chunky& chunky)
{
    chunky.ReadDataChunk(DataChunkId, 1);
    const bool dead = chunky.ReadBool();
    mRemoveFrame = chunky.ReadU32();
    mSavedOwner = chunky.ReadU32();
    chunky.PopChunk();
    if (!dead || mDead)
    {
        return;
    }
    mDead = mAnnounced = true;
    mHealth = 0;
    if (mWorld)
    {
        mWorld->SetBlocking(*this, false);
    }
}

Entity* EntityPointer::Get() const
{
    const World* world = World::Current();
    return world && mID ? world->FindEntity(mID) : nullptr;
}

void SaveEntity(ByteStreamAdapter& out, const Entity* entity)
{
    out.WriteU32(entity ? entity->GetID() : Entity::Invalid_Entity);
}

Entity* LoadEntity(ByteStreamAdapter& in, World* world)
{
    const uint32_t id = in.ReadU32();
    return world ? world->FindEntity(id) : nullptr;
}

// The abilities -------------------------------------------------------------------------------------------

EntityController::EntityController(Entity* entity) : mEntity(entity) {}

EntityController::~EntityController() = default;

void EntityController::AddExtension(std::unique_ptr<EntityExtension> extension)
{
    mExtensions.push_back(std::move(extension));
}

void EntityController::DestroyExtensionsAndStates()
{
    mExtensions.clear();
    mOrders = OrderQueue();
}

void EntityController::Update(World& world)
{
    if (mExtensions.empty())
    {
        return;
    }
    if (!mEntity->GetSquad() && (mEntity->CanMove() || mEntity->CanFight()))
    {
        mOrders.Update(world, {&mEntity, 1});
    }
    for (const auto& extension : mExtensions)
    {
        extension->Update(world, *mEntity);
    }
}

void EntityController::SaveState(Chunky& chunky)
{
    chunky.WriteDataChunk(OrdersChunk, OrderQueue::StateVersion);
    mOrders.SaveState(chunky);
    chunky.PopChunk();
    for (const auto& extension : mExtensions)
    {
        chunky.WriteDataChunk(extension->GetKindID(), 1);
        extension->SaveState(chunky);
        chunky.PopChunk();
    }
}

void EntityController::LoadState(Chunky& chunky)
{
    const uint32_t version = chunky.ReadDataChunk(OrdersChunk, OrderQueue::StateVersion).GetVersion();
    mOrders.LoadState(chunky, version);
    chunky.PopChunk();
    for (const auto& extension : mExtensions)
    {
        if (!chunky.ScanNextChunk(Chunky::DataChunk, extension->GetKindID()))
        {
            throw Chunky::Exception("an entity has other abilities than its saved state",
                                    Chunky::Exception::BadData);
        }
        chunky.ReadDataChunk(extension->GetKindID(), 1);
        extension->LoadState(chunky);
        chunky.PopChunk();
    }
}

EntityController* CreateStandardController(Entity* entity)
{
    auto* controller = new EntityController(entity);
    const PropertyBagGroup* blueprint = entity->GetBlueprint();
    if (!blueprint)
    {
        return controller;
    }
    if (const MoveBag* bag = blueprint->FindBag<MoveBag>())
    {
        controller->AddExtension(std::make_unique<MoveExt>(*bag));
    }
    if (const CombatBag* bag = blueprint->FindBag<CombatBag>())
    {
        controller->AddExtension(std::make_unique<CombatExt>(*bag));
    }
    if (const ProducerBag* bag = blueprint->FindBag<ProducerBag>())
    {
        controller->AddExtension(std::make_unique<ProducerExt>(*bag));
    }
    if (const CaptureBag* bag = blueprint->FindBag<CaptureBag>())
    {
        controller->AddExtension(std::make_unique<CaptureExt>(*bag));
    }
    if (const BuildingBag* bag = blueprint->FindBag<BuildingBag>())
    {
        controller->AddExtension(std::make_unique<BuildingExt>(*bag));
    }
    return controller;
}
