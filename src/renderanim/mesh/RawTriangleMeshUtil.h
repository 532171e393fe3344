#pragma once

#include <cstdint>
#include <memory>
#include <string>

class BoundVolume;
namespace sp
{
class IndexSet;
class VertexSet;
}

namespace ra
{
class RawTriangleMesh;
class VertexCache;

/// The steps from raw geometry to what the device draws, in the order in which they are taken. Each changes
/// the mesh in place, and expects it to be valid.
namespace RawTriangleMeshUtil
{
enum NormalsResult
{
    NormalsComputed,
    NormalsKept,    // the mesh had some
    NormalsDoubtful // computed, but the faces around some corner cancel each other
};

/// By smoothing groups. Drops triangles without area.
NormalsResult ComputeNormals(RawTriangleMesh& mesh);

/// Tangents follow the set's first coordinate, binormals its second. False, with the first problem in
/// `error`, when some triangle got none; such corners get vectors that are next to nothing.
bool ComputeTangentFrames(std::string& error, RawTriangleMesh& mesh, int texCoordSet, bool honourBillboards);

/// Makes one of the elements of an array that are equal bit for bit.
void WeldAttributes(RawTriangleMesh& mesh);

/// Those that name a position twice.
void RemoveCollapsedTriangles(RawTriangleMesh& mesh);

// Drop what no triangle uses.
void CompactBones(RawTriangleMesh& mesh);
void CompactMorphTargets(RawTriangleMesh& mesh);

/// One vertex for each distinct corner. Afterwards the mesh has a position and a list of morph deltas for
/// each vertex, and its triangles name vertices. Null, and nothing changed, for more than 65536.
std::unique_ptr<sp::VertexSet> BuildVertexSet(RawTriangleMesh& mesh);

// After BuildVertexSet.
std::unique_ptr<sp::IndexSet> BuildIndexSet(const RawTriangleMesh& mesh);
void BuildBoneBounds(const RawTriangleMesh& mesh, uint32_t bone, BoundVolume& bounds);
std::unique_ptr<VertexCache> BuildMorphFrames(const RawTriangleMesh& mesh); // null without morph deltas
}
}
