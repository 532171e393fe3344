/*
 * Stands in for a real terrain with a height function and one water level. Heights, surfaces and
 * surface types are worked out from these two on each call, so nothing has to be prepared or kept
 * up to date. The rest gives fixed answers: rays hit nothing, positions pass, and the terrain is
 * ready at once.
 */
#pragma once

#include <algorithm>

#include "kits/world/SimTerrain.h"

namespace TestMatch
{
/// A terrain with the given heights; water lies at `water` everywhere.
class Ground : public SimTerrain
{
public:
    using Height = float (*)(float x, float z);
    // Height is a plain function pointer, so a lambda given here must not capture anything.
    // Without one the ground is flat at 0, far above the default water.
    explicit Ground(float size = 512, Height height = nullptr, float water = -100)
        : mSize(size), mHeight(height), mWater(water)
    {}
    SimTerrainDeformationInterface* GetDeformationInterface() override { return nullptr; }
    void PrepareChunks() override {}
    float GetHeight(float x, float z) const override { return mHeight ? mHeight(x, z) : 0; }
    float GetHeightNormal(float x, float z, Math::Vector3f& n) const override
    {
        // Straight up even on a slope, so steepness has to be found from heights.
        n = {0, 1, 0};
        return GetHeight(x, z);
    }
    float GetSurfaceHeightNormal(float x, float z, Math::Vector3f& n, uint32_t& type) const override
    {
        n = {0, 1, 0};
        return GetSurfaceHeight(x, z, type);
    }
    float GetSurfaceHeightNormal(float x, float z, Math::Vector3f& n) const override
    {
        // Needed just to reach the other overload; the type is dropped.
        uint32_t type;
        return GetSurfaceHeightNormal(x, z, n, type);
    }
    float GetSurfaceHeight(float x, float z, uint32_t& type) const override
    {
        // 2 stands for water and 1 for ground. With water at 0, a height of -3 gives type 2 and
        // surface 0, while a height of exactly 0 counts as ground.
        type = mWater > GetHeight(x, z) ? 2 : 1;
        return std::max(mWater, GetHeight(x, z));
    }
    float GetSurfaceHeight(float x, float z) const override { return std::max(mWater, GetHeight(x, z)); }
    float GetCentreHeight() const override { return GetHeight(0, 0); }
    // The level is the same where the ground rises above it.
    float GetWaterHeight(float, float) const override { return mWater; }
    const void* GetHeightField() const override { return nullptr; }
    float GetWorldSizeX() const override { return mSize; }
    float GetWorldSizeZ() const override { return mSize; }
    // Matches a cell size of 1: 512 units are 512 cells, and a fraction is cut off.
    uint32_t GetMapSizeX() const override { return uint32_t(mSize); }
    uint32_t GetMapSizeZ() const override { return uint32_t(mSize); }
    float QueryHeightNormal(float x, float z, Math::Vector3f& n) const override
    {
        return GetHeightNormal(x, z, n);
    }
    void GetBounds(SimTerrainBounds& out) const override { out = {}; }
    // The same rule as in GetSurfaceHeight; the two must change together.
    uint32_t GetSurfaceType(float x, float z) const override { return mWater > GetHeight(x, z) ? 2 : 1; }
    // True beyond the terrain's size as well.
    bool TestPosition(float, float) const override { return true; }
    float GetCellSize() const override { return 1; }
    // The output arguments stay untouched.
    bool IntersectRay(const void*, Math::Vector3f&, float, uint32_t&, float, float) const override
    {
        return false;
    }
    SimTerrainHit IntersectRayResult(const void*, float, float, float) const override { return {}; }
    bool TraceRay(const Math::Vector3f&, const Math::Vector3f&, Math::Vector3f&, Math::Vector3f&, uint32_t&,
                  bool, float) const override
    {
        return false;
    }
    SimTerrainHit TraceRayResult(const Math::Vector3f&, const Math::Vector3f&, bool, float) const override
    {
        return {};
    }
    bool IsAboveGround(const Math::Vector3f&) const override { return true; }
    void IgnorePosition(const Math::Vector3f&) override {}
    bool IsReady() const override { return true; }

private:
    float mSize;
    Height mHeight;
    float mWater;
};
}
