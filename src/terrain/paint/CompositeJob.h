#pragma once

#include <vector>

#include "terrain/ground/GroundGrid.h"

namespace Dirt::TT
{
/// A piece of ground in sight that is drawn with one picture.
struct AreaRequest
{
    MathPrim::Rect2i chunks;   // may reach beyond the ground
    float weight;              // share of the screen, 0 to 1
    float distance;            // from the camera
    int width = 0, height = 0; // texels: what the picture should have
};

/// Where in a target the picture of an area lies.
struct CompositeJob
{
    /// Maps the area, 0 to 1, to texture coordinates of the target. The border stays half a texel of the
    /// coarsest pass away from its neighbours, so that filtering doesn't mix them.
    struct Transform
    {
        float offsetU, offsetV, scaleU, scaleV;
    };
    Transform GetTransform(int targetWidth, int targetHeight, float margin) const;

    /// Does the area cover all chunks of the other one that lie on the ground?
    bool Covers(const MathPrim::Rect2i& other, const GroundGrid& grid) const;

    MathPrim::Rect2i chunks;
    int target = 0;                          // 0 primary, 1 secondary
    int x = 0, y = 0, width = 0, height = 0; // texels of the first pass
    int wantedWidth = 0;                     // what the request asked for
};

/// One chunk inside a job: the texels that it takes in the target of a pass, and the part of the chunk that
/// lies there. That is all of it, 0 to 1, and at the border of the job half a texel more.
struct CompositePatch
{
    MathPrim::Rect2i texels; // xmax and ymax are the first ones outside
    float u0, u1, v0, v1;

    bool IsEmpty() const { return texels.xmin >= texels.xmax || texels.ymin >= texels.ymax; }
};

/// passScale: size of the pass's target by that of the first one. margin: as for GetTransform.
CompositePatch FindPatch(const CompositeJob& job, int column, int row, const GroundGrid& grid,
                         float passScale, float margin);
}
