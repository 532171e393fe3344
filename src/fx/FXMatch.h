#pragma once

#include <functional>

#include "fx/data/FXCollisionSurface.h"
#include "fx/data/FXObjectManagerInterface.h"
#include "viz/Observer.h"

class CollisionSystem;
class SimTerrain;

// What ties the effects to a running match.

/// Refuses effects that the player would not see.
class GEFXSpawnFilter : public FXObjectManagerInterface::SpawnFilterInterface
{
public:
    /// Asked for each effect: a cinematic may have lent the view another camera.
    explicit GEFXSpawnFilter(std::function<const MathPrim::Camera&()> getCamera)
        : mGetCamera(std::move(getCamera))
    {}

    void SetEnabled(bool isEnabled) override { mIsEnabled = isEnabled; }
    void NewFrame() override {}
    uint32_t GetRejectCount() const override { return mRejected; }
    bool Test(const FXType& type, const Math::Matrix43f& transform, float scale, float length) override;

private:
    std::function<const MathPrim::Camera&()> mGetCamera;
    bool mIsEnabled = true;
    uint32_t mRejected = 0;
};

/// While it lives, the environments that the effect manager knows are called once a frame.
class FXVizObserver : public Viz::Observer
{
public:
    FXVizObserver();

    void OnObjectAdded(Viz::Object&) override {}
    void OnObjectRemoved(Viz::Object&) override {}
    void Update(float seconds) override;
};

/// Ground and water of a match. It only asks, so the simulation never notices.
class FXTerrainSurface : public FXCollisionSurface
{
public:
    /// The collision system outlives it.
    FXTerrainSurface(const SimTerrain& terrain, const CollisionSystem& collisions);

    bool IsBelow(const Math::Vector3f& point, Kind flags) const override;
    void GetHeight(const Math::Vector3f& point, Hit& out, Kind flags) const override;

    /// A segment that starts below hits nothing.
    bool RayHit(const MathPrim::Segmentf& segment, Hit& out, Kind flags) const override;
    bool IsAboveFloor(const MathPrim::BoundingBox& box) const override { return box.max.y >= mFloor; }

private:
    const CollisionSystem& mCollisions;
    float mFloor; // well below the lowest ground and any crater
};
