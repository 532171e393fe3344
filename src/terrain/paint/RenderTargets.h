#pragma once

#include <memory>
#include <vector>

#include "kits/draw/Texture.h"
#include "terrain/paint/CompositeSettings.h"

namespace Dirt::TT
{
/// Width and height of the two targets of a set, for one level of quality.
struct CompositorSizeEntry
{
    int width[2], height[2]; // of the primary and the secondary target
};

/// The list "Compositor" of "data:terrain.lua", best first. Built-in sizes without that file.
///
///   Compositor = { { primary = { 2048, 2048 }, secondary = { 1024, 1024 } }, ... }
std::vector<CompositorSizeEntry> LoadCompositorSizes();

/// Textures that the ground is painted into: one for each pass.
class RenderTargetPair
{
public:
    /// Sizes are those of the first pass. False, and no texture is there, when the device refuses.
    bool Create(int width, int height, const CompositeSettings& settings);

    /// Null when the pass has none.
    sp::Texture* GetTexture(int pass) const { return mTextures[pass].get(); }

    int GetWidth() const { return mTextures[0] ? mTextures[0]->GetWidth() : 0; }
    int GetHeight() const { return mTextures[0] ? mTextures[0]->GetHeight() : 0; }

    /// True once after the device has lost what was painted.
    bool ContentsLost() const;

private:
    std::unique_ptr<sp::Texture> mTextures[CompositeSettings::PassCount];
};

/// Makes the primary and the secondary target of a set in the best sizes that the device accepts, from the
/// settings' quality downwards. False when it refuses all.
bool CreateTargets(RenderTargetPair (&targets)[2], const std::vector<CompositorSizeEntry>& sizes,
                   const CompositeSettings& settings);
}
