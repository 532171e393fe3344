#pragma once

#include "terrain/paint/RenderCompositeSplats.h"
#include "terrain/paint/RenderCompositeStrips.h"
#include "terrain/paint/RenderCompositeTiles.h"
#include "terrain/paint/pages/RenderTargets.h"

namespace Dirt::TT
{
/// The pages of the texture packs: colours, gloss and bumps of the splats, then those of the strips.
using PackSizes = std::array<PageSizeList, 2 * MaterialPackSet::ChannelCount>;

/// Paints areas of the ground into targets, layer on layer: tiles, strips, splats.
class RenderComposite
{
public:
    /// The settings must outlive it.
    RenderComposite(const CompositeSettings& settings, const SplatContext& context);

    RenderCompositeTiles& GetTileCompositor() { return mTiles; }
    const RenderCompositeTiles& GetTileCompositor() const { return mTiles; }
    RenderCompositeSplats& GetSplatCompositor() { return mSplats; }
    RenderCompositeStrips& GetStripCompositor() { return mStrips; }

    const PackSizes& GetPackSizes() const { return mPackSizes; }
    void SetPackSizes(const PackSizes& sizes) { mPackSizes = sizes; }

    /// Makes the packs anew; the splats and strips that there are get their textures again.
    void ApplyPackSizes();

    /// For a new ground: packs of the default size, and the tile that FillCell lays.
    void Reset(std::string defaultTileName);

    void Resize(int columns, int rows);
    void SetAreaGrid(ChunkQuadtree& areas) { mSplats.SetAreaGrid(areas); }
    void FillCell(int column, int row);
    void SetWorldBounds(const MathPrim::Rect2f& bounds);

    /// Of all the ground.
    struct Measures
    {
        Math::Vector2f textureSize; // texels
        Math::Vector2f worldSize;
    };

    /// Jobs sorted by target. False when one can't be drawn into: the rest is left undone, and nothing is
    /// counted.
    bool Render(const Measures& measures, std::span<const CompositeJob> jobs, const RenderTargetList& targets,
                PaintCounts& counts);

    /// Into a composite that has its size and its area grid. Throws Chunky::Exception for a damaged file.
    void Load(Chunky& in);
    void Save(Chunky& out) const;

private:
    void DrawTiles(const CompositeJob& job, const Math::Vector2f& textureSize,
                   const Math::Vector2f& targetSize, int pass);
    void ResetPackSizes();
    void LoadPackSizes(Chunky& in);

    const CompositeSettings& mSettings;
    RenderCompositeTiles mTiles;
    RenderCompositeSplats mSplats;
    RenderCompositeStrips mStrips;
    PackSizes mPackSizes;
};
}
