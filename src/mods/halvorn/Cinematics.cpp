#include "mods/halvorn/Cinematics.h"

#include "kits/world/Flat.h"

namespace Halvorn
{
namespace
{
enum CommandKind : int32_t
{
    KillCommand = 1,
    StateCommand = 2,
    DamageCommand = 3
};

float GetNumber(const NIS::Command& command, const char* name, float missing)
{
    for (const NIS::CommandProperty& property : command.properties)
    {
        if (property.name != name)
        {
            continue;
        }
        if (const float* number = std::any_cast<float>(&property.value))
        {
            return *number;
        }
        if (const int32_t* number = std::any_cast<int32_t>(&property.value))
        {
            return float(*number);
        }
    }
    return missing;
}

void Execute(Entity& entity, const NIS::Command& command)
{
    switch (command.kind)
    {
    case KillCommand:
        entity.Kill();
        break;
    case StateCommand:
        if (EntityAnimator* animator = entity.GetAnimator())
        {
            animator->SetState(dca::GetKey(command.primaryName), dca::GetKey(command.secondaryName), 0);
        }
        break;
    case DamageCommand:
        entity.Damage(GetNumber(command, "amount", 0), nullptr);
        break;
    default:
        break;
    }
}

SimEngineInterface* GetEngine()
{
    return World::Current() ? World::Current()->GetEngine() : nullptr;
}
}

Entity* StayingActors::CreateEntity(const RemainEntity& actor, const Math::Matrix43f& place)
{
    EntityFactory* factory = GetEngine() ? GetEngine()->GetEntityFactory() : nullptr;
    PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(actor.ebpName);
    if (!factory || !group || group->GetKind() != EntityGroupKind || !group->IsUsable())
    {
        return nullptr;
    }
    Math::Matrix43f grounded = place; // an actor's own height need not be that of the ground
    if (const CollisionSystem* ground = World::Current()->GetCollisionSystem())
    {
        grounded.row[3].y =
            ground->QueryTerrainHeight(place.row[3].x, place.row[3].z, CollisionSystem::Ground);
    }
    Entity* entity = factory->Create(group, grounded, 0);
    if (!entity)
    {
        return nullptr;
    }
    if (actor.animator && entity->GetActor())
    {
        // It may have been stopped in the middle of its part; an entity begins at rest.
        actor.animator->SetTransform(&grounded, false, 1);
        actor.animator->SetVariable(dca::GetKey("Speed"), 0, false);
        actor.animator->SetState(dca::GetKey("Posture"), dca::GetKey("idle"), 0);
        actor.animator->SetState(dca::GetKey("Firing"), dca::GetKey("False"), 0);
        entity->GetActor()->SetAnimator(actor.animator);
    }
    if (actor.owner)
    {
        actor.owner->AddEntity(entity);
    }
    return entity;
}

Squad* StayingActors::CreateSquad(PropertyBagGroup* group)
{
    SquadFactory* factory = GetEngine() ? GetEngine()->GetSquadFactory() : nullptr;
    return factory && group && group->IsUsable() ? factory->Create(group) : nullptr;
}

bool StayingActors::SettleSquad(Squad* squad)
{
    if (squad && !squad->Empty())
    {
        return true;
    }
    if (squad && GetEngine() && GetEngine()->GetSquadFactory())
    {
        GetEngine()->GetSquadFactory()->Destroy(squad);
    }
    return false;
}

void CinematicCommands::TriggerEntity(uint32_t id, const NIS::CommandList& commands)
{
    for (const NIS::Command& command : commands)
    {
        if (Entity* entity = World::Current() ? World::Current()->FindEntity(id) : nullptr)
        {
            Execute(*entity, command);
        }
    }
}

void CinematicCommands::TriggerAt(const Math::Matrix43f& place, const NIS::CommandList& commands)
{
    if (!World::Current())
    {
        return;
    }
    for (const NIS::Command& command : commands)
    {
        const float radius = GetNumber(command, "radius", 5);
        const std::vector<Entity*> entities = World::Current()->GetEntities();
        for (Entity* entity : entities)
        {
            if (Flat::Distance(Flat::Of(entity->GetPosition()), Flat::Of(place.row[3])) <= radius)
            {
                Execute(*entity, command);
            }
        }
    }
}
}
