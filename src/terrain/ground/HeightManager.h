#pragma once

#include "kits/calc/Types.h"
#include "terrain/ground/ChunkHeightBounds.h"
#include "terrain/ground/HeightGrid.h"
#include "terrain/ground/TerrainLayout.h"
#include "terrain/ground/WaterMap.h"

namespace Dirt
{
/// The shape of ground and water, and what the simulation asks about it. Answers are the same bits on every
/// machine.
///
/// Each cell between four vertices is two triangles, split from its lowest x and z to its highest. Beyond the
/// ground the height is 0 and the normal points up.
class HeightManager
{
public:
    enum Surface : uint32_t
    {
        Nothing = 0,
        Ground = 1,
        Water = 2
    };

    struct Hit
    {
        Surface surface = Nothing;
        Math::Vector3f point{0, 0, 0}, normal{0, 1, 0};
    };

    /// Level ground at height 0, without water. Layout and bounds must outlive the manager.
    HeightManager(const TerrainLayout& layout, const ChunkHeightBounds& bounds);

    float GetHeight(float x, float z) const;
    float GetHeightNormal(float x, float z, Math::Vector3f& normal) const;

    /// Of the nearest vertex before the place, without anything in between; 0 without water.
    float GetWaterHeight(float x, float z) const;

    /// Above the ground, water or not. False beyond its border.
    bool IsAbove(const Math::Vector3f& point) const;

    /// The first place where the ray, which has no end, goes down through a surface. Ground wins where both
    /// are as near. The chunks' height bounds must be up to date.
    Hit IntersectRayFrom(const MathPrim::Rayf& ray, bool withWater) const;

    HeightGrid grid;
    WaterMap water;

private:
    /// A place on one of the triangles.
    struct Slope
    {
        float GetHeight() const { return low + (riseX * x + riseZ * z) / spacing; }

        float x, z;         // from the lowest corner of the cell
        float low;          // height of that corner
        float riseX, riseZ; // across the cell
        float spacing;
    };
    bool FindSlope(float x, float z, Slope& slope) const;

    const TerrainLayout& mLayout;
    const ChunkHeightBounds& mBounds;
};
}
