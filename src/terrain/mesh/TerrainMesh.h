#pragma once

#include <memory>

#include "kits/calc/Types.h"

namespace sp
{
class Device;
class IndexSet;
class VertexSet;
}

namespace Dirt
{
class BuilderMesh;
class TerrainLayout;

/// A piece of ground or water as the device draws it. Bounds are there without a device, too.
class TerrainMesh
{
public:
    TerrainMesh();
    ~TerrainMesh();

    /// Takes the builder's triangles over. The rectangle is the part of the world that the piece covers:
    /// texture coordinates go from 0 to 1 across it. Buffers of the right size are used again.
    void Build(const BuilderMesh& builder, const TerrainLayout& layout, const MathPrim::Rect2f& rect);

    /// Null without a device.
    sp::VertexSet* GetVertexSet() const { return mVertices.get(); }
    sp::IndexSet* GetIndexSet() const { return mIndices.get(); }

    const MathPrim::BoundingBox& GetBounds() const { return mBounds; }

    /// How many of the indices draw the surface; the rest hangs down from its border and hides gaps.
    int GetSurfaceIndexCount() const { return mSurfaceIndexCount; }

private:
    void FillVertices(const BuilderMesh& builder, const TerrainLayout& layout, const MathPrim::Rect2f& rect,
                      sp::Device& device);
    void FillIndices(const BuilderMesh& builder, sp::Device& device);

    std::unique_ptr<sp::VertexSet> mVertices;
    std::unique_ptr<sp::IndexSet> mIndices;
    MathPrim::BoundingBox mBounds = MathPrim::BoundingBox::Empty();
    int mSurfaceIndexCount = 0;
};
}
