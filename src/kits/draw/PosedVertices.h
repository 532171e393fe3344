#pragma once

#include "kits/core/RunTimeStruct.h"
#include "kits/draw/VertexSet.h"

namespace sp
{
/// Moves vertices on the processor as a shader would: each follows up to four matrices of the parameter
/// "blendMatrix" by its weights, or only the first one. Without matrices they stay where they are.
/// False when the set has no positions, or fewer than `count`.
bool PosePositions(const VertexSet&, const RunTimeStruct::Buffer&, bool singleBone, Math::Vector3f* out,
                   int count);

/// The same for whole vertices, normals and tangents too. The destination needs the same layout and room for
/// all.
bool PoseVertices(const VertexSet&, const RunTimeStruct::Buffer&, bool singleBone, VertexSet& destination);
}
