#pragma once

#include "kits/calc/SmallArray.h"
#include "kits/calc/Types.h"

namespace Dirt
{
struct ChunkQuadtreeNode;
}

namespace Dirt::TT
{
/// A piece of ground in sight that is painted as one.
struct AreaRequest
{
    const ChunkQuadtreeNode* area;
    float weight;           // share of the screen, 0 to 1
    float distance;         // from the camera
    uint32_t width, height; // texels: what its paint should have
};
using AreaRequestList = SmallArray<AreaRequest, 20>;

/// Where a piece lies in its texture: offset + scale * its own coordinates, which go from 0 to 1.
struct UVTransform
{
    float offsetU = 0, offsetV = 0, scaleU = 1, scaleV = 1;
};

/// Where in a target the paint of an area lies.
struct CompositeJob
{
    const ChunkQuadtreeNode* area = nullptr;
    int target = 0;       // the pair of the set: 0 primary, 1 secondary
    float placedSize = 0; // texels
    float distance = 0;
    MathPrim::Rect2f placed = MathPrim::Rect2f::Empty();  // fractions of the target
    MathPrim::Rect2f covered = MathPrim::Rect2f::Empty(); // fractions of the whole ground
    UVTransform transform;
};
using CompositeJobList = SmallArray<CompositeJob, 20>;

/// What a job paints, in the world, around whose origin the ground lies.
MathPrim::Rect2f GetWorldWindow(const CompositeJob& job, const Math::Vector2f& worldSize);

/// Adding x and y and then multiplying by z and w carries the window to clip space.
Math::Vector4f GetWindowOffsetScale(const MathPrim::Rect2f& window);

/// The part of a rectangle that one chunk of the area takes.
MathPrim::Rect2f GetChunkPart(const MathPrim::Rect2f& whole, const MathPrim::Rect2i& area, int column,
                              int row);

/// What one update has drawn. Pairs are by pass.
struct PaintCounts
{
    struct Layer
    {
        uint32_t calls = 0, triangles = 0;
        uint32_t pieces[2]{}, batches[2]{};
    };
    uint32_t tileCalls = 0;
    Layer strips, splats;
};
}
