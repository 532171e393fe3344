#pragma once

#include <vector>

#include "terrain/paint/pages/CompositeJob.h"

namespace sp
{
class Texture;
}

namespace Dirt
{
/// Gives pieces of ground their textures. What a source doesn't have is null or false.
class TextureInterface
{
public:
    enum Layer : int
    {
        Diffuse = 0,
        Specular = 1
    };

    using UVTransform = TT::UVTransform;

    virtual ~TextureInterface() = default;
    virtual bool HasSpecular() const = 0;
    virtual int GetDetailShift() const = 0; // mip levels left out

    virtual sp::Texture* GetAreaTexture(const ChunkQuadtreeNode& area, int layer) const = 0;
    virtual sp::Texture* GetCellTexture(int column, int row, int layer) const = 0;
    virtual bool GetAreaUV(const ChunkQuadtreeNode& area, UVTransform& out) const = 0;
    virtual bool GetCellUV(int column, int row, UVTransform& out) const = 0;

    /// Replace the list: the materials of a chunk (second pass: for gloss and bumps) and how they mix.
    virtual void CollectCellTextures(int column, int row, bool secondPass,
                                     std::vector<sp::Texture*>& out) const = 0;
    virtual void CollectCellMasks(int column, int row, std::vector<sp::Texture*>& out) const = 0;
};
}
