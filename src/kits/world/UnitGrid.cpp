#include "kits/world/UnitGrid.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/Player.h"

void UnitGrid::SetSize(float sizeX, float sizeZ)
{
    mHalfX = sizeX / 2;
    mHalfZ = sizeZ / 2;
    mWidth = std::max(1, int(std::ceil(sizeX / SquareSize)));
    mHeight = std::max(1, int(std::ceil(sizeZ / SquareSize)));
    mUnits.clear();
    mStart.assign(size_t(mWidth) * size_t(mHeight) + 1, 0);
}

void UnitGrid::Rebuild(const std::vector<Entity*>& entities)
{
    mUnsorted.clear();
    mSquares.clear();
    mLargestRadius = 0;
    std::fill(mStart.begin(), mStart.end(), 0u);
    for (Entity* entity : entities)
    {
        if (!entity->IsSolid())
        {
            continue;
        }
        const Player* owner = entity->GetOwner();
        const bool isAlive = entity->IsAlive();
        const bool moves = isAlive && entity->CanMove();
        const bool canBeHurt = isAlive && entity->GetMaxHealth() > 0;
        if (!moves && !canBeHurt && entity->GetRadius() <= 0)
        {
            continue; // in no unit's way, and never searched for
        }
        const Flat::Vec place = Flat::Of(entity->GetTransform().row[3]);
        const float radius = entity->GetRadius();
        const uint32_t square =
            uint32_t(Index(place.y, mHalfZ, mHeight) * mWidth + Index(place.x, mHalfX, mWidth));
        mUnsorted.push_back({entity, owner, place, radius, owner ? owner->GetTeam() : 0, entity->GetID(),
                             moves, isAlive && entity->CanFight(), canBeHurt});
        mSquares.push_back(square);
        ++mStart[square + 1];
        mLargestRadius = std::max(mLargestRadius, radius);
    }
    for (size_t i = 1; i < mStart.size(); ++i)
    {
        mStart[i] += mStart[i - 1];
    }

    // Counting sort: mStart moves on while the squares fill and is one square behind afterwards.
    mUnits.resize(mUnsorted.size());
    for (size_t i = 0; i < mUnsorted.size(); ++i)
    {
        mUnits[mStart[mSquares[i]]++] = mUnsorted[i];
    }
    for (size_t i = mStart.size() - 1; i > 0; --i)
    {
        mStart[i] = mStart[i - 1];
    }
    mStart[0] = 0;
}

uint32_t UnitGrid::FindEnemy(const Player* owner, Math::Vector2f centre, float range,
                             std::span<const uint32_t> except,
                             const std::function<int(uint32_t enemy)>& countRivals) const
{
    if (!owner)
    {
        return 0;
    }
    const int32_t team = owner->GetTeam();
    uint32_t best = 0;
    bool bestFights = false;
    float bestDistance = FLT_MAX;
    ForEachNear(centre, range + mLargestRadius, [&](const Unit& unit) {
        if (!unit.owner || unit.team == team || !unit.canBeHurt || unit.fights < bestFights)
        {
            return;
        }
        const float reach = range + unit.radius;
        float distance = Flat::Distance(unit.place, centre);
        if (distance > reach)
        {
            return;
        }
        distance += Crowding * float(countRivals(unit.id));
        const bool better = unit.fights > bestFights || distance < bestDistance ||
                            (distance == bestDistance && unit.id < best);
        if (!better || std::find(except.begin(), except.end(), unit.id) != except.end())
        {
            return;
        }
        best = unit.id;
        bestFights = unit.fights;
        bestDistance = distance;
    });
    return best;
}
