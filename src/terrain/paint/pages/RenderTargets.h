#pragma once

#include <array>
#include <memory>
#include <vector>

#include "kits/draw/Texture.h"
#include "terrain/paint/pages/CompositeSettings.h"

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

/// The textures that the ground is painted into: pairs with one texture for each pass.
class RenderTargetList
{
public:
    /// Sizes are multiplied by the passes' scales. The index of the new pair; -1 when the device refuses.
    int AddTargetPair(int width, int height);

    /// A texture that the device refuses is missing afterwards. Nothing happens for an index out of range.
    void RecreateTargetPair(int index, int width, int height);

    int GetPairCount() const { return int(mPairs.size()); }

    // Null or 0 for what is not there. Sizes are those of the first pass.
    sp::Texture* GetTargetTexture(int index, int pass) const;
    int GetWidth(int index) const;
    int GetHeight(int index) const;

    /// Draws into that texture from now on.
    bool Bind(int index, int pass) const;

    /// True once after a texture was made, or the device has lost what was painted.
    bool ContentsLost() const;

    float passScale[CompositeSettings::PassCount] = {1, 0.5f};
    bool secondPass = true;

private:
    using RenderTargetPair = std::array<std::unique_ptr<sp::Texture>, CompositeSettings::PassCount>;
    RenderTargetPair CreatePair(int width, int height) const;

    std::vector<RenderTargetPair> mPairs;
};

/// Adds the primary and the secondary pair in the best sizes that the device accepts, from the settings'
/// quality downwards. False when it refuses all.
bool CreateTargets(RenderTargetList& targets, const std::vector<CompositorSizeEntry>& sizes,
                   const CompositeSettings& settings);
}
