#pragma once

#include <memory>
#include <vector>

#include "kits/calc/Camera.h"
#include "terrain/paint/Packer.h"
#include "terrain/paint/RenderComposite.h"

class Chunky;

namespace Dirt::TT
{
/// The picture of the ground: painted from layers once, piece by piece, in the detail that each piece needs
/// at its distance, and painted anew only where something changes.
///
/// Two sets of targets take turns. When the pieces in sight change, the next layout is painted into the set
/// that isn't shown, a limited number of texels each time; what the old layout has in the same size is
/// copied. Until a piece is ready it shows what there is: its old picture, its part of a larger piece, or of
/// the overview, which always covers all of the ground.
///
/// Without a device nothing is painted; the layers can be changed, loaded and saved all the same. Main
/// thread.
class TerrainTexture
{
public:
    explicit TerrainTexture(const GroundGrid& grid);
    ~TerrainTexture();

    RenderCompositeTiles& GetTileCompositor() { return mComposite.GetTileCompositor(); }
    const CompositeSettings& GetSettings() const { return mSettings; }

    /// Texels a world unit at full detail.
    void SetTexelDensity(float texelsPerUnit);
    float GetTexelDensity() const { return mTexelsPerUnit; }

    /// The layers of a chunk have changed.
    void MarkChunkDirty(int column, int row);
    void MarkRectDirty(const MathPrim::Rect2f& rect); // in the world

    /// Before the first picture, while others wait anyway.
    void LoadMaterials();

    /// Each frame, with all areas in sight. The first time everything is painted at once.
    void Update(const MathPrim::Camera& camera, float viewportWidth, std::vector<AreaRequest> areas);

    /// What to draw an area with; the texture coordinates of the area go from 0 to 1.
    struct Picture
    {
        sp::Texture *diffuse, *specular; // specular may be null
        float offsetU, offsetV, scaleU, scaleV;
    };
    /// From the first update on, if the device can paint.
    bool IsReady() const { return mOverviewArea.isReady; }

    /// False until then.
    bool FindPicture(const MathPrim::Rect2i& chunks, Picture& out) const;

    /// Throw Chunky::Exception for a damaged file.
    void Load(Chunky& in);
    void Save(Chunky& out) const;

    /// Or only a part of a larger one.
    bool HasOwnPicture(const MathPrim::Rect2i& chunks) const;

    /// For finding mistakes: all targets side by side on the screen, and as pictures in the log folder.
    void DrawTargets() const;
    void SaveTargets() const;

    struct Counts
    {
        uint64_t chunks = 0;    // painted, since the beginning
        uint64_t texels = 0;    // of the first pass
        uint64_t copies = 0;    // areas that moved from one set of targets to the other
        uint32_t drawCalls = 0; // of the last update
    };
    const Counts& GetCounts() const { return mCounts; }
    bool IsComplete() const; // nothing left to paint

private:
    struct Area
    {
        size_t GetIndex(int column, int row) const
        {
            return size_t(row - chunks.ymin) * size_t(chunks.xmax - chunks.xmin + 1) +
                   size_t(column - chunks.xmin);
        }

        CompositeJob job;
        MathPrim::Rect2i chunks{0, -1, 0, -1}; // the job's, as far as they lie on the ground
        std::vector<bool> gaps;                // chunks to be painted, row by row
        size_t gapCount = 0;
        bool isReady = false; // all has been painted at least once
    };
    struct TargetSet
    {
        RenderTargetPair targets[2];
        Packer packer;
        std::vector<Area> areas;
    };

    Area MakeArea(const CompositeJob& job) const;
    const Area* Find(int set, const MathPrim::Rect2i& chunks) const;
    void MarkChunkDirty(Area& area, int column, int row) const;
    void ForgetPictures();
    bool MakeTargets();
    bool IsServed(const std::vector<AreaRequest>& areas) const;
    void ChangeLayout(const std::vector<AreaRequest>& areas);
    void Paint(int64_t texels);
    bool CopyFromLastSet(Area& area);
    void Collect(const RenderTargetPair& target, Area& area, int64_t& texels);
    void PaintCollected();

    GroundGrid mGrid;
    CompositeSettings mSettings;
    float mTexelsPerUnit = 32;
    RenderComposite mComposite;
    TargetSet mSets[2];
    int mCurrent = 0; // the set with the newest layout
    RenderTargetPair mOverview;
    Area mOverviewArea;
    bool mHasTargets = false, mHasFailed = false;
    std::vector<RenderComposite::Work> mWork; // for one update
    std::vector<Area*> mWorkAreas;            // whose gaps the work closes, one for each
    Counts mCounts;
};
}
