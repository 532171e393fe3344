/*
 * Derives what a merged mesh needs beyond its vertices and its parts' index lists: vertex ranges,
 * bounding volumes, the bones that move each part and the triangles of each bone. Each Compute
 * function reads only vertices, indices, bones and, for the bounds, the material, and none uses
 * another's results, so their order is free once that input is in place. Merge creates such a mesh
 * from separate ones without bones, joining their vertices in one buffer, and then runs the two
 * steps that still apply.
 */
#include "renderanim/structures/MergedMeshBuilder.h"

#include <algorithm>
#include <set>

#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "renderanim/Material.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/TriangleMesh.h"
#include "renderanim/mesh/VertexView.h"
#include "renderanim/structures/MergedMesh.h"

namespace ra::MergedMeshBuilder
{
namespace
{
/// Empty when the vertices have none.
std::vector<VertexBlend> ReadBlendData(sp::VertexSet& vertices)
{
    const VertexView<const uint32_t> indices(vertices, sp::ComponentBlendIndices);
    const VertexView<const uint32_t> weights(vertices, sp::ComponentBlendWeights);
    std::vector<VertexBlend> blends;
    // The test of weights sits in the loop condition, so vertices with indices but no weights also
    // give the empty list that callers take as no blend data.
    for (uint32_t i = 0; weights && i < indices.size(); ++i)
    {
        blends.push_back({indices[i], weights[i]});
    }
    return blends;
}

// A bone index counts only with a weight above 0, since unused slots hold an index too. With
// indices 4, 0, 0, 0 and weight in the first slot alone, bone 4 moves the vertex and bone 0 does
// not.
bool IsMovedBy(const VertexBlend& vertex, uint32_t bone)
{
    for (int k = 0; k < 4; ++k)
    {
        if (sp::BlendIndex(vertex.indices, k) == bone && sp::BlendWeight(vertex.weights, k) > 0)
        {
            return true;
        }
    }
    return false;
}

/// The corners of billboards lie off their positions by their second texture coordinates, if those have
/// three components.
std::vector<Math::Vector3f> ReadCorners(const MergedMesh& mesh)
{
    const VertexView<const Math::Vector3f> positions(*mesh.vertices, sp::ComponentPosition);
    const VertexView<const Math::Vector3f> offsets(*mesh.vertices, SecondTexCoordComponent);
    const bool hasOffsets = offsets && mesh.material->IsBillboard();
    std::vector<Math::Vector3f> corners;
    for (uint32_t i = 0; i < positions.size(); ++i)
    {
        corners.push_back(hasOffsets ? positions[i] + offsets[i] : positions[i]);
    }
    return corners;
}

BoundVolume Enclose(const std::vector<Math::Vector3f>& points)
{
    BoundVolume volume;
    volume.Build(points.data(), points.size());
    return volume;
}
}

void ComputeVertexRanges(MergedMesh& mesh)
{
    for (MergedMeshPart& part : mesh.parts)
    {
        // An empty part gets the inverted range 0xFFFF to 0, which changes nothing when ranges are
        // joined by minimum and maximum. Indices 7, 3, 9 give 3 to 9.
        part.firstVertex = part.indices.empty() ? uint16_t(0xFFFF) : std::ranges::min(part.indices);
        part.lastVertex = part.indices.empty() ? uint16_t(0) : std::ranges::max(part.indices);
    }
}

void ComputeBounds(MergedMesh& mesh)
{
    // ReadCorners asks the material about billboards, so without one the earlier bounds stay as
    // they are.
    if (!mesh.material)
    {
        return;
    }
    const std::vector<Math::Vector3f> corners = ReadCorners(mesh);
    const auto gather = [&](const MergedMeshPart& part, const auto& counts) {
        std::vector<Math::Vector3f> points;
        for (const uint16_t vertex : part.indices)
        {
            if (counts(vertex))
            {
                points.push_back(corners[vertex]);
            }
        }
        return points;
    };
    // Takes in every vertex, even those that no part refers to.
    mesh.bounds = Enclose(corners);
    for (MergedMeshPart& part : mesh.parts)
    {
        part.bounds = Enclose(gather(part, [](uint16_t) { return true; }));
    }

    const std::vector<VertexBlend> blends = ReadBlendData(*mesh.vertices);
    for (uint32_t bone = 0; bone < mesh.bones.size(); ++bone)
    {
        std::vector<Math::Vector3f> all;
        // Cleared first, or a second run would append every influence again. Parts are visited in
        // order, so the list ends up ascending by part.
        mesh.bones[bone].influences.clear();
        for (uint32_t part = 0; part < mesh.parts.size(); ++part)
        {
            // without blend data the device takes the first bone
            const std::vector<Math::Vector3f> points = gather(mesh.parts[part], [&](uint16_t vertex) {
                // A vertex with weight on bones 2 and 5 counts in full for both, whatever the
                // share of each.
                return blends.empty() ? bone == 0 : IsMovedBy(blends[vertex], bone);
            });
            if (!points.empty())
            {
                mesh.bones[bone].influences.push_back({part, Enclose(points)});
                all.insert(all.end(), points.begin(), points.end());
            }
        }
        // A bone that moves nothing gets a single point at the origin, so its volume is never
        // built from an empty list.
        all.resize(std::max(all.size(), size_t(1)), {0, 0, 0});
        mesh.bones[bone].bounds = Enclose(all);
    }
}

void ComputePartBones(MergedMesh& mesh)
{
    const std::vector<VertexBlend> blends = ReadBlendData(*mesh.vertices);
    if (blends.empty())
    {
        return;
    }
    for (MergedMeshPart& part : mesh.parts)
    {
        // The set removes duplicates and sorts: vertices on bones 5, 2 and 2 again give 2, 5.
        std::set<uint32_t> bones;
        for (const uint16_t vertex : part.indices)
        {
            for (int k = 0; k < 4; ++k)
            {
                if (sp::BlendWeight(blends[vertex].weights, k) > 0)
                {
                    bones.insert(sp::BlendIndex(blends[vertex].indices, k));
                }
            }
        }
        part.bones.assign(bones.begin(), bones.end());
    }
}

void ComputeBoneTriangles(MergedMesh& mesh)
{
    // Every bone gets a list, even if it stays empty for lack of blend data.
    mesh.boneTriangles.assign(mesh.bones.size(), {});
    const std::vector<VertexBlend> blends = ReadBlendData(*mesh.vertices);
    for (uint32_t bone = 0; blends.empty() && bone < mesh.bones.size(); ++bone)
    {
        dbTracef("MergedMeshBuilder -- Could not compute bone index list for bone %d.", bone);
    }
    for (const MergedMeshPart& part : mesh.parts)
    {
        // Adding 2 to i, instead of subtracting it from the unsigned size, keeps an empty list
        // from wrapping around, and drops an incomplete last triangle.
        for (size_t i = 0; !blends.empty() && i + 2 < part.indices.size(); i += 3)
        {
            const uint16_t* corners = &part.indices[i];
            const uint8_t bone =
                FindTriangleBone({blends[corners[0]], blends[corners[1]], blends[corners[2]]});
            // A triangle goes to one bone at most; a result beyond the bones is left out, as it
            // would index past the lists.
            if (bone < mesh.bones.size())
            {
                mesh.boneTriangles[bone].insert(mesh.boneTriangles[bone].end(), corners, corners + 3);
            }
        }
    }
}

std::unique_ptr<MergedMesh> Merge(std::span<const TriangleMesh* const> meshes)
{
    auto merged = std::make_unique<MergedMesh>();
    std::vector<uint8_t> bytes;
    int count = 0;
    for (const TriangleMesh* mesh : meshes)
    {
        sp::VertexSet& own = *mesh->GetVertexSet();
        // The parts' indices have 16 bits. Exactly 65536 vertices still fit, as the last one is
        // number 65535.
        if (mesh->GetBoneCount() > 0 || mesh->GetMaterial(0) != meshes[0]->GetMaterial(0) ||
            own.GetComponentList() != meshes[0]->GetVertexSet()->GetComponentList() ||
            count + own.GetVertexCount() > 65536)
        {
            return nullptr;
        }
        MergedMeshPart part{{}, GetNameOrEmpty(mesh)};
        const TriangleView triangles(*mesh->GetIndexSet());
        for (const uint16_t index : triangles.GetIndices())
        {
            // Moves the index past the vertices of earlier meshes: after a first mesh of 100
            // vertices, index 5 of the second becomes 105.
            part.indices.push_back(uint16_t(index + count));
        }
        merged->parts.push_back(std::move(part));
        if (const auto* first = static_cast<const uint8_t*>(own.Lock(sp::LockRead)))
        {
            bytes.insert(bytes.end(), first, first + own.GetVertexCount() * own.GetByteStride());
            own.Unlock();
        }
        count += own.GetVertexCount();
    }
    if (meshes.empty() ||
        !merged->vertices->Create(meshes[0]->GetVertexSet()->GetComponentList(), sp::UsageStatic, count) ||
        !merged->vertices->CopyBuffer(bytes.data(), int(bytes.size())))
    {
        return nullptr;
    }
    merged->material = meshes[0]->GetMaterial(0);
    // A new MergedMesh starts with one bone, which these meshes lack. It has to go, and the
    // material has to be set, before ComputeBounds, which would otherwise fill that bone or do
    // nothing at all.
    merged->bones.clear();
    ComputeVertexRanges(*merged);
    ComputeBounds(*merged);
    return merged;
}
}
