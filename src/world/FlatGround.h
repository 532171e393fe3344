#pragma once

#include "kits/world/SimTerrain.h"

/// Level ground at height 0, without water: what a world stands on that brings no terrain of its own.
class FlatGround : public SimTerrain
{
public:
    FlatGround(float sizeX, float sizeZ) : mSizeX(sizeX), mSizeZ(sizeZ) {}

    SimTerrainDeformationInterface* GetDeformationInterface() override { return nullptr; }
    void PrepareChunks() override {}

    float GetHeightNormal(float x, float z, Math::Vector3f& normal) const override;
    float GetHeight(float, float) const override { return 0; }
    float GetSurfaceHeightNormal(float x, float z, Math::Vector3f& normal, uint32_t& type) const override;
    float GetSurfaceHeightNormal(float x, float z, Math::Vector3f& normal) const override;
    float GetSurfaceHeight(float x, float z, uint32_t& type) const override;
    float GetSurfaceHeight(float, float) const override { return 0; }
    float GetCentreHeight() const override { return 0; }
    float GetWaterHeight(float, float) const override;
    const void* GetHeightField() const override { return nullptr; }

    float GetWorldSizeX() const override { return mSizeX; }
    float GetWorldSizeZ() const override { return mSizeZ; }
    uint32_t GetMapSizeX() const override { return uint32_t(mSizeX); }
    uint32_t GetMapSizeZ() const override { return uint32_t(mSizeZ); }
    float QueryHeightNormal(float x, float z, Math::Vector3f& normal) const override;
    void GetBounds(SimTerrainBounds& out) const override;
    uint32_t GetSurfaceType(float, float) const override { return 1; }
    bool TestPosition(float, float) const override { return true; }
    float GetCellSize() const override { return 1; }

    bool IntersectRay(const void*, Math::Vector3f&, float, uint32_t&, float, float) const override;
    SimTerrainHit IntersectRayResult(const void*, float, float, float) const override;
    bool TraceRay(const Math::Vector3f& from, const Math::Vector3f& direction, Math::Vector3f& hit,
                  Math::Vector3f& normal, uint32_t& type, bool water, float maxDistSq) const override;
    SimTerrainHit TraceRayResult(const Math::Vector3f& from, const Math::Vector3f& direction, bool water,
                                 float maxDistSq) const override;
    bool IsAboveGround(const Math::Vector3f& point) const override { return point.y >= 0; }
    void IgnorePosition(const Math::Vector3f&) override {}
    bool IsReady() const override { return true; }

private:
    float mSizeX, mSizeZ;
};
