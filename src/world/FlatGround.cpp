#include "world/FlatGround.h"

#include <cfloat>

#include "kits/calc/Vector.h"

namespace
{
constexpr Math::Vector3f Up{0, 1, 0};
constexpr uint32_t Ground = 1;
}

float FlatGround::GetHeightNormal(float, float, Math::Vector3f& normal) const
{
    normal = Up;
    return 0;
}

float FlatGround::GetSurfaceHeightNormal(float, float, Math::Vector3f& normal, uint32_t& type) const
{
    normal = Up;
    type = Ground;
    return 0;
}

float FlatGround::GetSurfaceHeightNormal(float x, float z, Math::Vector3f& normal) const
{
    return GetHeightNormal(x, z, normal);
}

float FlatGround::GetSurfaceHeight(float, float, uint32_t& type) const
{
    type = Ground;
    return 0;
}

float FlatGround::GetWaterHeight(float, float) const
{
    return -FLT_MAX;
}

float FlatGround::QueryHeightNormal(float x, float z, Math::Vector3f& normal) const
{
    return GetHeightNormal(x, z, normal);
}

void FlatGround::GetBounds(SimTerrainBounds& out) const
{
    out = {-mSizeX / 2, 0, -mSizeZ / 2, mSizeX / 2, 0, mSizeZ / 2};
}

bool FlatGround::IntersectRay(const void*, Math::Vector3f&, float, uint32_t&, float, float) const
{
    return false;
}

SimTerrainHit FlatGround::IntersectRayResult(const void*, float, float, float) const
{
    return {};
}

bool FlatGround::TraceRay(const Math::Vector3f& from, const Math::Vector3f& direction, Math::Vector3f& hit,
                          Math::Vector3f& normal, uint32_t& type, bool, float maxDistSq) const
{
    if (!(from.y >= 0 && direction.y < 0))
    {
        return false;
    }
    const float reachSquared = maxDistSq > 0 ? maxDistSq : FLT_MAX; // 0: as far as it takes
    const Math::Vector3f way = direction * (from.y / -direction.y);
    if (!(Math::LengthSquared(way) <= reachSquared))
    {
        return false;
    }
    hit = {from.x + way.x, 0, from.z + way.z};
    normal = Up;
    type = Ground;
    return true;
}

SimTerrainHit FlatGround::TraceRayResult(const Math::Vector3f& from, const Math::Vector3f& direction,
                                         bool water, float maxDistSq) const
{
    SimTerrainHit result{};
    TraceRay(from, direction, result.hit, result.normal, result.type, water, maxDistSq);
    return result;
}
