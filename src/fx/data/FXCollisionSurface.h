#pragma once

#include <cstdint>

#include "kits/calc/Types.h"

/// The ground that particles bounce on and effects lie on.
class FXCollisionSurface
{
public:
    /// What a question is about, as bits, and what was hit.
    enum Kind : uint32_t
    {
        Land = 1,
        Water = 2,
        LandAndWater = 3
    };

    struct Hit
    {
        float fraction = 0; // of a segment
        Math::Vector3f point{0, 0, 0}, normal{0, 1, 0};
        Kind kind = Land;
    };

    virtual ~FXCollisionSurface() = default;

    virtual bool IsBelow(const Math::Vector3f& point, Kind flags) const = 0;

    /// Above or below the point.
    virtual void GetHeight(const Math::Vector3f& point, Hit& out, Kind flags) const = 0;
    virtual bool RayHit(const MathPrim::Segmentf& segment, Hit& out, Kind flags) const = 0;

    /// False: all of it has fallen out of the world.
    virtual bool IsAboveFloor(const MathPrim::BoundingBox& box) const = 0;

    /// The one that all effects use. Not owned; null brings a level plane back.
    static void SetCurrent(const FXCollisionSurface* surface);
    static const FXCollisionSurface& GetCurrent();
};

/// Land without end, where normal.p + d is 0.
class FXPlanarSurface : public FXCollisionSurface
{
public:
    FXPlanarSurface(const Math::Vector3f& normal, float d, float floor)
        : mNormal(normal), mD(d), mFloor(floor)
    {}

    bool IsBelow(const Math::Vector3f& point, Kind flags) const override;
    void GetHeight(const Math::Vector3f& point, Hit& out, Kind flags) const override;
    bool RayHit(const MathPrim::Segmentf& segment, Hit& out, Kind flags) const override;
    bool IsAboveFloor(const MathPrim::BoundingBox& box) const override { return box.max.y >= mFloor; }

private:
    Math::Vector3f mNormal;
    float mD, mFloor;
};
