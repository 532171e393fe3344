#pragma once

#include <memory>
#include <set>
#include <span>
#include <vector>

#include "kits/calc/Camera.h"
#include "kits/core/StatGraph.h"
#include "terrain/paint/RenderComposite.h"
#include "terrain/paint/pages/Packer.h"

namespace Dirt
{
class TChunkManager;
}

namespace Dirt::TT
{
/// The paint of the ground. Each area in sight has a place in a render target, of a size that follows its
/// distance, and is painted there from the layers when it is new, has moved or has changed.
///
/// Without a device nothing is painted; the layers can be changed, loaded and saved all the same. Main
/// thread.
class TerrainTexture
{
public:
    explicit TerrainTexture(const SplatContext& context);
    ~TerrainTexture();

    RenderComposite& GetComposite() { return mComposite; }
    const RenderComposite& GetComposite() const { return mComposite; }
    const CompositeSettings& GetSettings() const { return mSettings; }

    /// Of the height field, which lies around the origin.
    void SetTerrainSize(uint32_t vertsX, uint32_t vertsY, float spacing);
    void SetChunkCount(uint32_t columns, uint32_t rows);

    /// Texels a world unit at full detail.
    void SetTexelDensity(float texelsPerUnit);
    float GetTexelDensity() const { return mTexelsPerUnit; }

    /// The layers of a chunk have changed.
    void MarkChunkDirty(int column, int row);
    void MarkRectDirty(const MathPrim::Rect2f& rect); // in the world

    /// Before the first frame, while others wait anyway.
    void LoadMaterials() { mComposite.GetTileCompositor().LoadMaterials(); }

    /// Each frame, with all areas in sight. advanceSet: take the next set of targets, where the device wants
    /// several.
    void Update(const MathPrim::Camera& camera, const MathPrim::Frustum& frustum, float viewportHeight,
                const TChunkManager& chunks, std::span<const VisibleArea> areas, bool advanceSet);

    /// False when the device gave no targets.
    bool HasTargets() const { return mSets[mCurrentSet].targets.GetPairCount() > 0; }

    // Null or false for an area that has no place in the current set. Layer 0: colours, 1: bumps and gloss.
    const CompositeJob* FindJob(const ChunkQuadtreeNode& area) const;
    bool GetChunkUV(const ChunkQuadtreeNode& area, UVTransform& out) const;
    sp::Texture* GetChunkTexture(const ChunkQuadtreeNode& area, int layer) const;

    // Of the water in sight at the last update; the height is that of its first chunk, 0 without any.
    float GetWaterHeight() const { return mWaterHeight; }
    const MathPrim::BoundingBox& GetWaterBounds() const { return mWaterBounds; }
    const std::vector<MathPrim::BoundingBox>& GetWaterBoxes() const { return mWaterBoxes; }

    // What the last update drew.
    const PaintCounts& GetCounts() const { return mCounts; }
    uint32_t GetRenderCalls() const { return mRenderCalls; }
    uint32_t GetLastRenderCalls() const { return mLastRenderCalls; } // of the last one that drew at all

    // For developers ---

    struct Switches
    {
        bool clearBeforeComposite = false;
        bool enabled = true;
        bool forceFullRecomposite = false;
        bool recompositeAllOnChange = false;
        MathPrim::PackedColour clearColour = 0xFFFF00FF;
    };
    Switches switches;

    void ClearTargets();
    void SetCompositorSize(uint32_t index, uint32_t width, uint32_t height);

    /// After the ground was drawn. showTargets: puts them and the tiles' masks on the screen.
    void DebugAfterRender(bool showTargets);

private:
    struct TargetSet
    {
        RenderTargetList targets;
        Packer packer;
        CompositeJobList placed; // what the targets hold
        std::set<std::pair<int, int>> dirtyChunks;
        bool mustRedraw = false; // the last painting was left undone
    };

    void ComputeTextureSize();
    void UpdateWaterBounds(const TChunkManager& chunks, const AreaRequestList& requests,
                           const MathPrim::Frustum& frustum);
    void RedrawAllKept();
    void RedrawDirty(TargetSet& set);
    void Composite(TargetSet& set);
    void MapJob(CompositeJob& job, const RenderTargetList& targets) const;
    void SaveTargets() const;
    void DrawTargets();

    uint32_t mVertsX = 0, mVertsY = 0;
    float mSpacing = 0;
    MathPrim::Rect2f mWorldBounds = MathPrim::Rect2f::Empty();
    CompositeSettings mSettings;
    float mTexelsPerUnit = 32;
    uint32_t mTextureWidth = 0, mTextureHeight = 0; // of all the ground at full detail
    uint32_t mColumns = 0, mRows = 0;
    std::vector<TargetSet> mSets;
    size_t mCurrentSet = 0;
    std::unique_ptr<sp::Texture> mCheckerboard; // shown for a target that is missing
    CompositeJobList mToDraw, mKept;            // during an update
    RenderComposite mComposite;
    PerfBlock mTimer{"terraintexture_update"};
    PaintCounts mCounts;
    uint32_t mRenderCalls = 0, mLastRenderCalls = 0;
    float mWaterHeight = 0;
    MathPrim::BoundingBox mWaterBounds = MathPrim::BoundingBox::Empty();
    std::vector<MathPrim::BoundingBox> mWaterBoxes;
};
}
