#include "fx/FXMatch.h"

#include "fx/FXManager.h"
#include "fx/render/FXDisplacementPass.h"
#include "kits/calc/Camera.h"
#include "kits/calc/Vector.h"
#include "kits/world/SimTerrain.h"
#include "kits/world/World.h"
#include "viz/Manager.h"

namespace
{
int ToQuery(FXCollisionSurface::Kind flags)
{
    return (flags & FXCollisionSurface::Land ? CollisionSystem::Ground : 0) |
           (flags & FXCollisionSurface::Water ? CollisionSystem::WaterSurface : 0);
}
}

bool GEFXSpawnFilter::Test(const FXType&, const Math::Matrix43f& transform, float scale, float length)
{
    constexpr float usualReach = 5;
    const float reach = usualReach * std::max(std::abs(scale), std::abs(length));
    const bool isWorthIt = !mIsEnabled || mGetCamera().frustum.IntersectsSphere({transform.row[3], reach});
    mRejected += !isWorthIt;
    return isWorthIt;
}

FXVizObserver::FXVizObserver()
{
    if (Viz::Manager* views = Viz::Manager::Get())
    {
        views->AddObserver(this);
    }
}

void FXVizObserver::Update(float seconds)
{
    if (FXDisplacementPass* air = FXDisplacementPass::Instance())
    {
        air->Advance(seconds);
    }
    if (const FXManager* effects = FXManager::Instance())
    {
        effects->CallEnvironments();
    }
}

FXTerrainSurface::FXTerrainSurface(const SimTerrain& terrain, const CollisionSystem& collisions)
    : mCollisions(collisions)
{
    SimTerrainBounds bounds;
    terrain.GetBounds(bounds);
    mFloor = bounds.minY - 5;
}

bool FXTerrainSurface::IsBelow(const Math::Vector3f& point, Kind flags) const
{
    return point.y < mCollisions.QueryTerrainHeight(point.x, point.z, ToQuery(flags));
}

void FXTerrainSurface::GetHeight(const Math::Vector3f& point, Hit& out, Kind flags) const
{
    out = {};
    const float ground =
        mCollisions.QueryTerrainHeightNormal(point.x, point.z, CollisionSystem::Ground, out.normal);
    const float top = flags & Water
                          ? mCollisions.QueryTerrainHeight(point.x, point.z, CollisionSystem::GroundAndWater)
                          : ground;
    out.point = {point.x, std::max(ground, top), point.z};
    if (top > ground)
    {
        out.normal = {0, 1, 0};
        out.kind = Water;
    }
}

bool FXTerrainSurface::RayHit(const MathPrim::Segmentf& segment, Hit& out, Kind flags) const
{
    out = {};
    if (IsBelow(segment.origin, flags))
    {
        out.point = segment.origin;
        mCollisions.QueryTerrainNormal(segment.origin.x, segment.origin.z, ToQuery(flags), out.normal);
        return false;
    }
    CollisionSystem::Segment found{};
    if (!mCollisions.QueryTerrainSegment(segment.origin, segment.direction, ToQuery(flags), found))
    {
        return false;
    }
    const bool isWater = (found.flags & CollisionSystem::WaterSurface) && (flags & Water);
    const float fraction = Math::Length(found.point - segment.origin) / Math::Length(segment.direction);
    if (!(isWater || (found.flags & CollisionSystem::Ground)) || !(fraction <= 1))
    {
        return false;
    }
    out = {fraction, found.point, isWater ? Math::Vector3f{0, 1, 0} : found.normal, isWater ? Water : Land};
    return true;
}
