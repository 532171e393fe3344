#pragma once

#include <memory>
#include <string>

namespace ra
{
class RawTriangleMesh;
class TriangleMesh;

/// Makes a mesh that can be drawn, with what the shader of its material reads. Doubtful texture coordinates
/// and missing components are warnings. Null for a mesh without positions, with indices outside its arrays,
/// or with more than 65536 distinct corners or 255 bones.
///
/// honourBillboards: meshes that turn to the eye get their tangents as seen from the front. splashDensity: 0
/// for no rain splashes.
std::unique_ptr<TriangleMesh> BuildTriangleMesh(const RawTriangleMesh* raw, bool honourBillboards = false,
                                                float splashDensity = 0);

/// Whether the vertices have all that the shader needs; else `error` says what they lack.
bool CheckVertexComponents(const TriangleMesh* mesh, std::string& error);
}
