#pragma once

#include <vector>

#include "kits/calc/Camera.h"
#include "kits/pack/HostInterfaces.h"

class World;

namespace Viz
{
class Object;
}

/// Finds out what the player points at. Places are fractions of the window, from the top left.
class CameraHitTestingImpl : public CameraHitTesting
{
public:
    /// Both live as long as this.
    CameraHitTestingImpl(const MathPrim::Camera& camera, World& world);

    /// The nearest object under the point, by its shape; null when there is none. What lies behind the ground
    /// can't be hit.
    Viz::Object* Pick(const Math::Vector2f& point, float& distance) const;

    /// Everything whose middle lies inside.
    void PickVisuals(const MathPrim::Rect2f& rect, std::vector<Viz::Object*>& out) const;

    /// What can be hurt is found through trees, wrecks and other scenery. Also when the point misses a small
    /// unit by a few pixels.
    Entity* PickEntity(float x, float y) override;
    void PickRect(const MathPrim::Rect2f& rect, EntityGroupTemp& out) override;
    bool PickGround(float x, float y, Math::Vector3f& out) override;

private:
    MathPrim::Segmentf GetSegment(const Math::Vector2f& point) const;
    template<class Filter>
    Viz::Object* PickAmong(const Math::Vector2f& point, float& distance, const Filter& filter) const;
    Entity* FindEntity(Viz::Object* object) const;
    Entity* PickNearby(const Math::Vector2f& point) const;

    const MathPrim::Camera& mCamera;
    World& mWorld;
};
