#pragma once

#include <memory>
#include <span>

namespace ra
{
class MergedMesh;
class TriangleMesh;

/// Derives from the vertices and the parts' indices what current files store and old ones lack.
namespace MergedMeshBuilder
{
void ComputeVertexRanges(MergedMesh& mesh);

/// Of the mesh, the parts and the bones, and the bones' influences. Nothing without a material.
void ComputeBounds(MergedMesh& mesh);
void ComputePartBones(MergedMesh& mesh);
void ComputeBoneTriangles(MergedMesh& mesh);

/// For tools: a part for each mesh, under its name. Null unless all are without bones, have one material and
/// one kind of vertices, and at most 65536 of them together.
std::unique_ptr<MergedMesh> Merge(std::span<const TriangleMesh* const> meshes);
}
}
