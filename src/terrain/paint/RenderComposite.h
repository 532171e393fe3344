#pragma once

#include "kits/vault/KeptChunks.h"
#include "terrain/paint/CompositeSettings.h"
#include "terrain/paint/RenderCompositeTiles.h"
#include "terrain/paint/RenderTargets.h"

namespace Dirt::TT
{
/// Paints the ground into targets, chunk by chunk, layer on layer: what each kind of layer has on a chunk
/// goes on top of the ones before. Tiles are the lowest.
class RenderComposite
{
public:
    RenderComposite(const GroundGrid& grid, const CompositeSettings& settings);

    RenderCompositeTiles& GetTileCompositor() { return mTiles; }
    const RenderCompositeTiles& GetTileCompositor() const { return mTiles; }

    /// A chunk inside a job, to be painted into the pair that the job lies in.
    struct Work
    {
        const RenderTargetPair* target;
        CompositeJob job;
        int column, row;
    };

    /// In the order of the list, all colours before all gloss. False when a target can't be drawn into: the
    /// work is as good as not begun.
    bool Render(const std::vector<Work>& work, float texelsPerUnit);

    /// Draws a job once more from where it was painted before to a place of the same size.
    bool Copy(const RenderTargetPair& fromTarget, const CompositeJob& from, const RenderTargetPair& toTarget,
              const CompositeJob& to);

    /// Kept free at the borders of jobs, in texels of the first pass.
    float GetMargin() const;

    /// Throw Chunky::Exception for a damaged file. Layers that nobody here paints stay in the file.
    void Load(Chunky& in);
    void Save(Chunky& out) const;

private:
    static bool BeginTarget(const RenderTargetPair& target, int pass);
    int GetPassCount() const { return mSettings.specular ? 2 : 1; }

    GroundGrid mGrid;
    CompositeSettings mSettings;
    RenderCompositeTiles mTiles;
    KeptChunks mOtherLayers;
};
}
