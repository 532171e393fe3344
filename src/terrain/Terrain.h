#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "kits/world/TerrainVis.h"
#include "terrain/DeformationImp.h"
#include "terrain/TerrainDeformer.h"
#include "terrain/TerrainParts.h"
#include "terrain/VisibleAreas.h"
#include "terrain/cover/OverlayTexture.h"
#include "viz/Ground.h"

namespace ra
{
class RainSplashesIntersectionInterface;
}

namespace Dirt
{
class TerrainActionManager;
class TerrainRenderer;
class TerrainTextureInterface;
class TextureInterface;
class WaterRenderer;

/// The ground of a map: answers the simulation, draws itself. TerrainIO makes it from a file. Main thread
/// only.
class Terrain : public TerrainVis, public Viz::Ground
{
public:
    Terrain();
    ~Terrain() override;

    /// Level and dry ground in chunks of their own size. Null for measures that make no ground.
    static std::unique_ptr<Terrain> Create(uint32_t vertsX, uint32_t vertsY, float spacing, uint32_t chunksX,
                                           uint32_t chunksY);

    /// Once, after the parts have been filled: makes what is missing and measures the heights.
    void Init();

    /// After heights or water were written: works out the shores, the levels and the meshes anew.
    void Rebuild();

    TerrainParts& GetParts() { return mParts; }
    const TerrainParts& GetParts() const { return mParts; }

    DeformationImp* GetDeformationInterface() override { return &mDeformation; }
    const DeformationImp& GetDeformation() const { return mDeformation; }
    TerrainActionManager& GetActions() const { return *mActions; }

    // Null for ground that is not painted.
    TT::RenderCompositeTiles* GetTileCompositor();
    TT::RenderCompositeStrips* GetStripCompositor();
    TT::RenderCompositeSplats* GetSplatCompositor();

    // Of the water that the last BuildChunks found in sight; 0 and empty without any.
    float GetWaterLevel() const;
    MathPrim::BoundingBox GetWaterBounds() const;
    std::span<const MathPrim::BoundingBox> GetWaterBoxes() const;

    TerrainDecalInterface* GetDecalManager() override;
    TerrainGrassInterface* GetGrassManager() override;
    TerrainOverlayInterface* GetTerrainOverlay() override { return &mOverlay; }
    TerrainActionInterface* GetTerrainActionManager() override;

    void PrepareChunks() override;

    float GetHeightNormal(float x, float z, Math::Vector3f& normal) const override;
    float GetHeight(float x, float z) const override;
    float GetSurfaceHeightNormal(float x, float z, Math::Vector3f& normal, uint32_t& type) const override;
    float GetSurfaceHeightNormal(float x, float z, Math::Vector3f& normal) const override;
    float GetSurfaceHeight(float x, float z, uint32_t& type) const override;
    float GetSurfaceHeight(float x, float z) const override;
    float GetCentreHeight() const override;
    float GetWaterHeight(float x, float z) const override;
    const void* GetHeightField() const override;
    float GetWorldSizeX() const override;
    float GetWorldSizeZ() const override;
    uint32_t GetMapSizeX() const override;
    uint32_t GetMapSizeZ() const override;
    float QueryHeightNormal(float x, float z, Math::Vector3f& normal) const override;
    void GetBounds(SimTerrainBounds& out) const override;
    uint32_t GetSurfaceType(float x, float z) const override;
    bool TestPosition(float, float) const override { return true; }
    float GetCellSize() const override;
    bool IntersectRay(const void*, Math::Vector3f& hit, float, uint32_t& type, float, float) const override;
    SimTerrainHit IntersectRayResult(const void*, float, float, float) const override;
    bool TraceRay(const Math::Vector3f& from, const Math::Vector3f& direction, Math::Vector3f& hit,
                  Math::Vector3f& normal, uint32_t& type, bool water, float maxDistSq) const override;
    SimTerrainHit TraceRayResult(const Math::Vector3f& from, const Math::Vector3f& direction, bool water,
                                 float maxDistSq) const override;
    bool IsAboveGround(const Math::Vector3f& point) const override;
    void IgnorePosition(const Math::Vector3f&) override {}
    bool IsReady() const override { return true; }

    void BuildChunks(const Viz::View& view, float viewportHeight) override;
    float GetLowestVisibleHeight(const MathPrim::Frustum& frustum) const override;
    bool FindWater(const MathPrim::Camera& camera, WaterInSight& out) const override;

    // Draw what BuildChunks has chosen.
    void Render(const Viz::View& view);
    void RenderSecondPass(const Viz::View& view);
    void RenderShells(const Viz::View& view);

    void UpdatePendingVisible(const std::function<bool(const MathPrim::Rect2f&)>& isVisible) override;

    /// Before it is drawn, the terrain lifts those of them that lie below it onto its surface, and tells them
    /// what that is made of. Not owned; may be null.
    void SetSurfaceClients(ra::RainSplashesIntersectionInterface* clients) { mSurfaceClients = clients; }

    /// As of the last BuildChunks.
    const std::vector<VisibleArea>& GetVisibleAreas() const { return mVisibleAreas; }

    bool forceFullDetail = false; // draw single chunks at any distance
    int renderMode = 0;           // 1: neither overlay nor decals
    bool visualFlag = false;      // kept for the files

private:
    void MeasureChunks();
    void ReportUnlitChunks() const;
    void InitOverlay();
    void InitCover();
    const TextureInterface* GetPaint();
    void RenderMarks(const Viz::View& view);
    void LiftSurfaceClients() const;

    TerrainParts mParts;
    DeformationImp mDeformation{mParts};
    TerrainDeformer mDeformer;
    OverlayTexture mOverlay;
    std::optional<int> mStampListener;              // hears when splats change the materials
    std::unique_ptr<TerrainActionManager> mActions; // after the parts: its actions hold splats and decals
    ra::RainSplashesIntersectionInterface* mSurfaceClients = nullptr;
    std::vector<VisibleArea> mVisibleAreas;
    std::unique_ptr<TerrainRenderer> mRenderer;      // from the first frame on
    std::unique_ptr<TerrainTextureInterface> mPaint; // as above, when the ground is painted
    std::unique_ptr<WaterRenderer> mWaterRenderer;   // as above
};
}
