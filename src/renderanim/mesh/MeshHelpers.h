#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"
#include "renderanim/mesh/SplashSeed.h"

class Chunky;
namespace Inv
{
class NamedResource;
}
namespace sp
{
class DrawItem;
class IndexSet;
class VertexSet;
}

// What several kinds of meshes, and their loaders, do alike.
namespace ra
{
class Material;
class Mesh;
class ObjectBag;

/// The packed blend data of one vertex.
struct VertexBlend
{
    /// Ties go to the lower influence.
    uint8_t GetDominantBone() const;

    /// That of the first influence that names the bone.
    int GetWeight(uint8_t bone) const;

    uint32_t indices, weights;
};

/// Of the dominant bones of the corners, the one with most weight in all three. Ties go to the first corner.
uint8_t FindTriangleBone(const VertexBlend (&corners)[3]);

/// The point itself when it lies inside.
Math::Vector3f FindNearestPointOfBox(const MathPrim::OBBf& box, const Math::Vector3f& point);

void SubmitWithLights(sp::DrawItem& item);

/// Offers a triangle to BuildSplashSeedsUtil. Gives its area, 0 unless it faces up.
float AddSplashCandidate(const Math::Vector3f& a, const Math::Vector3f& b, const Math::Vector3f& c,
                         float density, int32_t bone = -1);
SplashSeed TransformSeed(const SplashSeed& seed, const Math::Matrix43f& transform);

// For loaders. What refuses throws std::runtime_error.

const char* GetNameOrEmpty(const Inv::NamedResource* object);
std::string ReadMeshText(Chunky& file);
void WriteKeyText(Chunky& file, Dictionary::Key key);
Material* ReadMaterialName(Chunky& file, const ObjectBag& bag);

[[noreturn]] void RefuseMesh(const Mesh& mesh, const char* reason);
void CheckPositions(const Mesh& mesh, sp::VertexSet& vertices);
void CheckIndices(const Mesh& mesh, std::span<const uint16_t> indices, size_t vertexCount);
void CheckIndices(const Mesh& mesh, const sp::IndexSet& indices, size_t vertexCount);

/// The device reads the matrix of every influence, so those without weight are turned to bone 0 when the mesh
/// lacks theirs. The weights may be null.
void CheckBlendIndices(const Mesh& mesh, uint32_t& indices, const uint32_t* weights);
void CheckBlendIndices(const Mesh& mesh, sp::VertexSet& vertices);
}
