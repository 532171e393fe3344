#pragma once

#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/RunTimeStruct.h"

// What meshes know of the scars that they carry.

namespace sp
{
class IndexSet;
class VertexSet;
}

namespace ra
{
class Mesh;
class MeshInstance;
struct ScarHit;

/// Triangles that a scar may fall on.
struct ScarTarget
{
    Mesh* mesh = nullptr;
    MeshInstance* instance = nullptr;
    sp::IndexSet* indices = nullptr;
    sp::VertexSet* vertices = nullptr;
    std::vector<Math::Vector3f> positions; // posed, in the model's space
};

/// Keeps the scars of one model instance.
class ScarReceiver
{
public:
    /// The instance of the mesh can carry scars on these vertices.
    virtual void CreateMeshScarData(Mesh& mesh, sp::VertexSet& vertices, MeshInstance& instance) = 0;

    /// A scar has reached the target.
    virtual void AddScarInstance(const ScarHit& hit, const ScarTarget& target) = 0;

protected:
    ~ScarReceiver() = default;
};

/// What the second draw of a mesh needs besides the first one's.
struct ScarPass
{
    sp::VertexSet& stream; // the scars' coordinates for each vertex
    const RunTimeStruct::Buffer& parameters;
    const RunTimeStruct::Copier& copier; // from these to the draw's
};
}
