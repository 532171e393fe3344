#include "physics/world/CollisionFilter.h"

#include "kits/physics/Constraint.h"
#include "physics/world/KitEntity.h"

namespace HavokPhy
{
namespace
{
bool AreJoined(const hkRigidBody& a, const hkRigidBody& b)
{
    for (const hkConstraintInstance* joint : a.GetConstraints())
    {
        const int type = joint->GetTemplate().setup.type;
        if ((joint->GetBodyA() == &b || joint->GetBodyB() == &b) &&
            (type <= PhysKit::CONSTRAINT_TYPE_WHEEL || type == PhysKit::CONSTRAINT_TYPE_POINTTOPLANE))
        {
            return true;
        }
    }
    return false;
}
}

bool CollisionFilter::MayCollide(const PhysKit::Collidable& first, const PhysKit::Collidable& second) const
{
    if (!mGroups.ShouldCollide(first.collisionFilterInfo, second.collisionFilterInfo))
    {
        return false;
    }
    const hkRigidBody *bodyA = first.AsBody(), *bodyB = second.AsBody();
    if (!bodyA || !bodyB)
    {
        return true;
    }
    if (!bodyA->GetWorld() || !bodyB->GetWorld())
    {
        return false;
    }
    const Entity *a = Entity::Of(*bodyA), *b = Entity::Of(*bodyB);
    if (!a || !b || a->HasFlag(Entity::TouchesAlways) || b->HasFlag(Entity::TouchesAlways))
    {
        return true;
    }
    if (AreJoined(*bodyA, *bodyB) || a->HasFlag(Entity::PassesThrough) || b->HasFlag(Entity::PassesThrough))
    {
        return false;
    }
    return !a->collisionTag || a->collisionTag != b->collisionTag || !Entity::SameBlueprint(*a, *b);
}

bool CollisionFilter::MayHit(uint32_t rayFilterInfo, const PhysKit::CompoundShape& shape, int child) const
{
    return mGroups.ShouldCollide(rayFilterInfo, shape.GetFilterInfo(child));
}

bool CollisionFilter::MayHit(uint32_t rayFilterInfo, const PhysKit::Collidable& collidable) const
{
    return mGroups.ShouldCollide(rayFilterInfo, collidable.collisionFilterInfo);
}
}
