#pragma once

#include "viz/Factory.h"
#include "viz/Object.h"

class SimTerrain;

namespace Dirt
{
class Terrain;
}

namespace Viz
{
class Manager;
}

/// One layer of the terrain among the things that views draw. The ground's also runs the actions of the
/// terrain animator.
class TerrainVisual final : public Viz::Object
{
public:
    enum Kind
    {
        Ground,
        Water,
        Shells
    };

    TerrainVisual(int index, Dirt::Terrain& terrain, Kind kind);

    void Init() override;
    void Update(float seconds) override { mStep = seconds; }
    void UpdateMarkers() override;
    void Render(const Viz::View& view) override;
    bool IsInFrustum(const MathPrim::Frustum&) const override { return true; }
    bool TestPoint(const MathPrim::Spheref& place) const override;
    bool IntersectRayDistance(const MathPrim::Segmentf& segment, float& distance,
                              bool precise) const override;

    /// "[terrain]", "[water]" or "[terrainshells]".
    const char* GetName() const override;
    int GetLayer(int viewClass) const override;
    void SetRainSplashes(ra::RainSplashesIntersectionInterface* splashes) override;

private:
    Dirt::Terrain& mTerrain;
    Kind mKind;
    float mStep = 0; // seconds of the present update
};

/// Makes the one visual of its kind.
class TerrainVisualFactory final : public Viz::Factory
{
public:
    /// Nothing without a manager.
    static void RegisterTerrainVisualFactories(Viz::Manager* manager);

    /// Makes those of the three that a saved game has not brought along.
    static void EnsureTerrainVisuals(Viz::Manager* manager);

    /// For the visuals made from now on. Ground that doesn't draw itself, and null, get none.
    static void SetSimTerrain(SimTerrain* terrain);

    explicit TerrainVisualFactory(TerrainVisual::Kind kind) : mKind(kind) {}

    /// The one that there is, when there is one.
    Viz::Object* CreateObject(const char* name, int index, int flag,
                              const Math::Matrix43f& transform) override;
    void DestroyObject(Viz::Object* object) override;
    uint32_t GetChunkId() const override;
    Viz::Object* LoadObject(Chunky& in, int index) override;
    void SaveObject(Chunky& out, Viz::Object& object) override;
    bool IsSaved() const override { return mKind != TerrainVisual::Shells; }

private:
    TerrainVisual::Kind mKind;
    TerrainVisual* mVisual = nullptr;
};
