#pragma once

#include "kits/physics/Callbacks.h"
#include "physics/world/CollisionGroupTable.h"

namespace HavokPhy
{
/// Groups first. Between two entities that those allow, in this order: the ground touches everything; joined
/// bodies don't touch; nor do those whose physics is off; nor those of one blueprint and one tag.
class CollisionFilter final : public hkReferencedObject,
                              public hkCollidableCollidableFilter,
                              public hkShapeCollectionFilter,
                              public hkRayShapeCollectionFilter,
                              public hkRayCollidableFilter
{
public:
    /// The table outlives it.
    explicit CollisionFilter(const Phy::CollisionGroupTable& groups) : mGroups(groups) {}

    bool MayCollide(const PhysKit::Collidable& a, const PhysKit::Collidable& b) const override;
    bool MayHit(uint32_t rayFilterInfo, const PhysKit::CompoundShape& shape, int child) const override;
    bool MayHit(uint32_t rayFilterInfo, const PhysKit::Collidable& collidable) const override;

private:
    const Phy::CollisionGroupTable& mGroups;
};
}
