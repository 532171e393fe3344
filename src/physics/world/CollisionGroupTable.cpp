#include "physics/world/CollisionGroupTable.h"

namespace Phy
{
CollisionGroupTable::CollisionGroupTable()
{
    for (const CollisionGroup group : {GroundGroup, FixedGroup, KeyframedGroup, DynamicGroup})
    {
        EnableWithDynamic(group);
    }
}

bool CollisionGroupTable::ShouldCollide(uint32_t a, uint32_t b) const
{
    const auto isInTable = [](uint32_t group) { return group != NoGroup && group < CollisionGroupCount; };
    return !isInTable(a) || !isInTable(b) || mMatrix[a + CollisionGroupCount * b];
}

void CollisionGroupTable::SetPair(CollisionGroup a, CollisionGroup b, bool collide)
{
    mMatrix.set(a + CollisionGroupCount * b, collide);
    mMatrix.set(b + CollisionGroupCount * a, collide);
}
}
