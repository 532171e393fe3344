// The steps of RawTriangleMeshUtil that make what a TriangleMesh holds.
#include "renderanim/mesh/RawTriangleMeshUtil.h"

#include <algorithm>
#include <map>

#include "kits/fault/Fault.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/mesh/RawTriangleMesh.h"
#include "renderanim/mesh/VertexCache.h"
#include "renderanim/mesh/VertexView.h"
#include "renderanim/mesh/WeldElements.h"

namespace ra::RawTriangleMeshUtil
{
namespace
{
constexpr size_t MaxMeshVertices = 65536; // indices have 16 bits
constexpr auto FirstMorphComponent = sp::VertexComponent(14);
constexpr auto SecondMorphComponent = sp::VertexComponent(15);

/// What makes a corner a vertex of its own. Vertices come in the order of these bytes.
struct CornerKey
{
    static constexpr size_t FieldCount = 16;

    uint16_t low[FieldCount];
    uint16_t high[FieldCount]; // all 0, unless an array has more than 65536 elements
};

CornerKey MakeCornerKey(const RawGeometry& mesh, const RawGeometry::Triangle& triangle, size_t k)
{
    const auto of = [k](const RawGeometry::Corners& corners, const auto& elements) {
        return elements.empty() ? 0 : corners[k];
    };
    const auto texCoord = [&](int set) { return of(triangle.texCoord[set], mesh.texCoords[set]); };
    const uint32_t morph = of(triangle.morphDeltas, mesh.morphDeltas);
    // clang-format off
    const uint32_t fields[CornerKey::FieldCount] = {
        triangle.position[k], 0,
        of(triangle.influence, mesh.influences), texCoord(0),
        texCoord(1), texCoord(2),
        texCoord(3), texCoord(4),
        texCoord(5), of(triangle.normal, mesh.normals),
        of(triangle.colour0, mesh.colours0), 0,
        of(triangle.tangent, mesh.tangents), of(triangle.binormal, mesh.binormals),
        morph, morph};
    // clang-format on
    CornerKey key;
    for (size_t i = 0; i < CornerKey::FieldCount; ++i)
    {
        key.low[i] = uint16_t(fields[i]);
        key.high[i] = uint16_t(fields[i] >> 16);
    }
    return key;
}

sp::VertexComponent GetTexCoordComponent(int set)
{
    return sp::VertexComponent(sp::ComponentTexCoord0 + set);
}

sp::VertexSet::ComponentList ListComponents(const RawGeometry& mesh)
{
    sp::VertexSet::ComponentList list;
    const auto add = [&](sp::VertexComponent component, sp::DataType type, const auto& elements) {
        if (!elements.empty())
        {
            list.Add(component, type);
        }
    };
    list.Add(sp::ComponentPosition, sp::TypeFloat3);
    add(sp::ComponentBlendIndices, sp::TypeByte4, mesh.influences);
    add(sp::ComponentBlendWeights, sp::TypeByte4, mesh.influences);
    add(sp::ComponentNormal, sp::TypeFloat3, mesh.normals);
    add(sp::ComponentTangent, sp::TypeFloat3, mesh.tangents);
    add(sp::ComponentBinormal, sp::TypeFloat3, mesh.binormals);
    add(sp::ComponentDiffuse, sp::TypeByte4, mesh.colours0);
    for (int set = 0; set < RawGeometry::TexCoordSetCount; ++set)
    {
        add(GetTexCoordComponent(set), sp::TypeFloat2, mesh.texCoords[set]);
    }
    add(FirstMorphComponent, sp::TypeFloat4, mesh.morphDeltas);
    add(SecondMorphComponent, sp::TypeFloat4, mesh.morphDeltas);
    return list;
}

void WriteBlendData(sp::VertexSet& set, int vertex, Influence influence)
{
    NormalizeInfluence(influence);
    uint8_t bones[4];
    for (int k = 0; k < 4; ++k)
    {
        bones[k] = influence.bone[k] == Influence::Unused ? 0 : uint8_t(influence.bone[k]);
    }
    const MathPrim::PackedColour weights = MeshLoadUtil::QuantizeBlendWeights(influence.weight);
    set.WriteArray(sp::ComponentBlendIndices, bones, vertex, 1);
    set.WriteArray(sp::ComponentBlendWeights, &weights, vertex, 1);
}

/// The first two, for shaders that morph by themselves.
void WriteMorphDeltas(sp::VertexSet& set, int vertex, const std::vector<RawGeometry::MorphDelta>& deltas)
{
    for (size_t i = 0; i < 2; ++i)
    {
        Math::Vector4f value{};
        if (i < deltas.size())
        {
            value = {deltas[i].offset.x, deltas[i].offset.y, deltas[i].offset.z, float(deltas[i].target)};
        }
        set.WriteArray(i == 0 ? FirstMorphComponent : SecondMorphComponent, &value, vertex, 1);
    }
}

void WriteCorner(sp::VertexSet& set, int vertex, const RawGeometry& mesh,
                 const RawGeometry::Triangle& triangle, size_t k)
{
    const auto write = [&](sp::VertexComponent component, const RawGeometry::Corners& corners,
                           const auto& elements) {
        if (!elements.empty())
        {
            set.WriteArray(component, &elements[corners[k]], vertex, 1);
        }
    };
    write(sp::ComponentPosition, triangle.position, mesh.positions);
    write(sp::ComponentNormal, triangle.normal, mesh.normals);
    write(sp::ComponentTangent, triangle.tangent, mesh.tangents);
    write(sp::ComponentBinormal, triangle.binormal, mesh.binormals);
    write(sp::ComponentDiffuse, triangle.colour0, mesh.colours0);
    for (int i = 0; i < RawGeometry::TexCoordSetCount; ++i)
    {
        write(GetTexCoordComponent(i), triangle.texCoord[i], mesh.texCoords[i]);
    }
    if (!mesh.influences.empty())
    {
        WriteBlendData(set, vertex, mesh.influences[triangle.influence[k]]);
    }
    if (!mesh.morphDeltas.empty())
    {
        WriteMorphDeltas(set, vertex, mesh.morphDeltas[triangle.morphDeltas[k]]);
    }
}

std::string MakeSetName(const RawTriangleMesh& mesh)
{
    return std::string("RawTriangleMesh:") + (mesh.GetName() ? mesh.GetName() : "");
}
}

std::unique_ptr<sp::VertexSet> BuildVertexSet(RawTriangleMesh& mesh)
{
    std::vector<CornerKey> keys;
    keys.reserve(mesh.triangles.size() * 3);
    for (const RawGeometry::Triangle& triangle : mesh.triangles)
    {
        for (size_t k = 0; k < 3; ++k)
        {
            keys.push_back(MakeCornerKey(mesh, triangle, k));
        }
    }
    std::vector<uint32_t> vertexOfCorner;
    WeldElements(keys, vertexOfCorner);
    if (keys.size() > MaxMeshVertices)
    {
        return nullptr;
    }

    auto set = std::make_unique<sp::VertexSet>();
    if (!set->Create(ListComponents(mesh), sp::UsageStatic, int(keys.size())))
    {
        dbErrorfAux("Unable to allocate vertex set for geometry.");
        return nullptr;
    }
    set->SetName(MakeSetName(mesh).c_str());

    const bool morphs = !mesh.morphDeltas.empty();
    std::vector<Math::Vector3f> positions(keys.size());
    std::vector<std::vector<RawGeometry::MorphDelta>> morphDeltas(morphs ? keys.size() : 0);
    std::vector<bool> isWritten(keys.size());
    for (size_t corner = 0; corner < vertexOfCorner.size(); ++corner)
    {
        RawGeometry::Triangle& triangle = mesh.triangles[corner / 3];
        const size_t k = corner % 3;
        const uint32_t vertex = vertexOfCorner[corner];
        if (!isWritten[vertex])
        {
            isWritten[vertex] = true;
            WriteCorner(*set, int(vertex), mesh, triangle, k);
            positions[vertex] = mesh.positions[triangle.position[k]];
            if (morphs)
            {
                morphDeltas[vertex] = mesh.morphDeltas[triangle.morphDeltas[k]];
            }
        }
        triangle.position[k] = vertex;
        triangle.morphDeltas[k] = morphs ? vertex : 0;
    }
    mesh.positions = std::move(positions);
    mesh.morphDeltas = std::move(morphDeltas);
    return set;
}

std::unique_ptr<sp::IndexSet> BuildIndexSet(const RawTriangleMesh& mesh)
{
    std::vector<uint16_t> indices;
    for (const RawGeometry::Triangle& triangle : mesh.triangles)
    {
        if (std::ranges::max(triangle.position) < MaxMeshVertices)
        {
            indices.insert(indices.end(), triangle.position.begin(), triangle.position.end());
        }
    }
    auto set = std::make_unique<sp::IndexSet>();
    set->Create(sp::UsageStatic, int(indices.size()));
    set->SetPrimitive(sp::DrawTriangles);
    set->SetIndecies(0, int(indices.size()), indices.data());
    set->SetName(MakeSetName(mesh).c_str());
    return set;
}

void BuildBoneBounds(const RawTriangleMesh& mesh, uint32_t bone, BoundVolume& bounds)
{
    std::vector<Math::Vector3f> points;
    for (size_t corner = 0; corner < mesh.triangles.size() * 3 && !mesh.influences.empty(); ++corner)
    {
        const RawGeometry::Triangle& triangle = mesh.triangles[corner / 3];
        if (std::ranges::count(mesh.influences[triangle.influence[corner % 3]].bone, bone) > 0)
        {
            points.push_back(mesh.positions[triangle.position[corner % 3]]);
        }
    }
    bounds.Build(points.data(), points.size());
}

std::unique_ptr<VertexCache> BuildMorphFrames(const RawTriangleMesh& mesh)
{
    if (mesh.morphDeltas.empty())
    {
        return nullptr;
    }
    std::map<uint32_t, MorphFrame> frames; // by target
    for (size_t vertex = 0; vertex < mesh.morphDeltas.size(); ++vertex)
    {
        for (const RawGeometry::MorphDelta& delta : mesh.morphDeltas[vertex])
        {
            frames[delta.target].AddOffset(delta.offset, int32_t(vertex));
        }
    }
    auto cache = std::make_unique<VertexCache>();
    for (auto& [target, frame] : frames)
    {
        frame.name = KeyOf(mesh.morphTargets[target].name);
        frame.defaultWeight = mesh.morphTargets[target].defaultWeight;
        cache->AddFrame(std::move(frame));
    }
    return cache;
}
}
