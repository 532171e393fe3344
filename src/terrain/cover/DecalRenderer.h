#pragma once

#include <memory>
#include <span>
#include <vector>

#include "kits/calc/Camera.h"
#include "terrain/cover/LitShader.h"

namespace Dirt
{
class DecalManager;
struct DecalRecord;

/// Draws the pieces of ground under each decal once more.
class DecalRenderer
{
public:
    DecalRenderer();
    ~DecalRenderer();

    /// ground: the very pieces that were drawn, for any other mesh would dip below them.
    void Render(const DecalManager& decals, const MathPrim::Frustum& frustum,
                std::span<ChunkRenderRecord* const> ground);

private:
    void Draw(const DecalRecord& decal, ChunkRenderRecord& ground);

    LitShader mShader;
    std::unique_ptr<sp::Texture> mBorder;
    std::vector<const DecalRecord*> mVisible; // kept for its memory
};
}
