#pragma once

#include <bitset>
#include <cstdint>

namespace Phy
{
enum CollisionGroup : uint32_t
{
    NoGroup, // collides with everything, as do numbers beyond the last
    GroundGroup,
    FixedGroup, // phantoms too
    KeyframedGroup,
    DynamicGroup,
    CollisionGroupCount
};

/// Which groups collide. At first: dynamic bodies with everything, and no others.
class CollisionGroupTable
{
public:
    CollisionGroupTable();

    bool ShouldCollide(uint32_t a, uint32_t b) const;

    /// In both orders.
    void SetPair(CollisionGroup a, CollisionGroup b, bool collide);
    void DisablePair(CollisionGroup a, CollisionGroup b) { SetPair(a, b, false); }
    void EnableWithDynamic(CollisionGroup group) { SetPair(group, DynamicGroup, true); }

private:
    std::bitset<CollisionGroupCount * CollisionGroupCount> mMatrix;
};
}
