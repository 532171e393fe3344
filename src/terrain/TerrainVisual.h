#pragma once

#include <string>

#include "viz/Factory.h"
#include "viz/Object.h"

namespace Viz
{
class Manager;
}

namespace Dirt
{
class Terrain;

/// Ground or water of the present world among the things that views draw.
class TerrainVisual : public Viz::Object
{
public:
    TerrainVisual(int index, Terrain& terrain, const char* name, bool isWater);

    void Init() override;
    void Render(const Viz::View& view) override;
    bool IsInFrustum(const MathPrim::Frustum&) const override { return true; }
    bool TestPoint(const MathPrim::Spheref& place) const override;
    bool IntersectRayDistance(const MathPrim::Segmentf& segment, float& distance,
                              bool precise) const override;
    const char* GetName() const override { return mName.c_str(); }
    int GetLayer(int) const override { return mIsWater ? 6 : 5; }

private:
    Terrain& mTerrain;
    std::string mName;
    bool mIsWater;
};

/// Makes visuals of its name for the terrain of the present world.
class TerrainVisualFactory : public Viz::Factory
{
public:
    TerrainVisualFactory(const char* name, uint32_t chunkId, bool isWater);

    Viz::Object* CreateObject(const char* name, int index, int flag,
                              const Math::Matrix43f& transform) override;
    void DestroyObject(Viz::Object* object) override { delete object; }
    uint32_t GetChunkId() const override { return mChunkId; }
    Viz::Object* LoadObject(Chunky& in, int index) override;
    void SaveObject(Chunky& out, Viz::Object& object) override;
    bool IsSaved() const override { return true; }

private:
    std::string mName;
    uint32_t mChunkId;
    bool mIsWater;
};
}

/// The visuals are called "[terrain]" and "[water]".
void RegisterTerrainVisualFactories(Viz::Manager& manager);
