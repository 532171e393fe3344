#include "renderanim/mesh/MeshLoaders.h"

#include <algorithm>
#include <set>
#include <stdexcept>

#include "kits/calc/Vector.h"
#include "renderanim/Material.h"
#include "renderanim/mesh/MeshGroup.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/mesh/RawTriangleMesh.h"
#include "renderanim/mesh/TriangleMesh.h"
#include "renderanim/mesh/VertexCache.h"
#include "renderanim/mesh/VertexView.h"

namespace ra
{
namespace
{
constexpr uint32_t GroupNodeId = dbChannel("NODE");

constexpr uint32_t TriangleMeshVersion = 5;
constexpr uint32_t RawMeshVersion = 4;
constexpr uint32_t GroupVersion = 1;
constexpr uint32_t GroupNodeVersion = 1;

// The first versions with ...
constexpr uint32_t OldAttributesVersion = 2, AttributesVersion = 3; // of both kinds of meshes
constexpr uint32_t MorphFramesVersion = 3, InterleavedVersion = 5;  // of triangle meshes
constexpr uint32_t SixTexCoordSetsVersion = 4;                      // of raw meshes
constexpr int OldTexCoordSetCount = 4;

constexpr size_t EmptyTextBytes = 4;

/// Groups may name each other's meshes again and again, and each use becomes an instance.
constexpr uint32_t MaxMeshUsesOfGroup = 4096;

void ReadMeshAttributes(Chunky& file, uint32_t version, Mesh& mesh)
{
    if (version >= AttributesVersion)
    {
        CustomAttributes::Read(file, mesh.GetCustomAttributes());
    }
    else if (version == OldAttributesVersion)
    {
        CustomAttributes::ReadOldBlock(file, mesh.GetCustomAttributes());
    }
}

// Triangle meshes -------------------------------------------------------------------------------------------

std::vector<TriangleMesh::Bone> ReadMeshBones(Chunky& file, const TriangleMesh& mesh)
{
    std::vector<TriangleMesh::Bone> bones(file.ReadCount(2 * sizeof(Math::Matrix43f) + EmptyTextBytes));
    if (bones.size() > TriangleMesh::MaxBones)
    {
        RefuseMesh(mesh, "has too many bones");
    }
    for (TriangleMesh::Bone& bone : bones)
    {
        bone.bind = MeshLoadUtil::ReadMatrix(file);
        bone.offset = MeshLoadUtil::ReadMatrix(file);
        bone.keys = BoneKeys::FromName(ReadMeshText(file));
    }
    return bones;
}

void WriteUnmorphedVertices(Chunky& file, const TriangleMesh& mesh)
{
    const sp::VertexSet& vertices = *mesh.GetVertexSet();
    if (!mesh.GetMorphFrames())
    {
        MeshLoadUtil::WriteVertexSet(file, vertices);
        return;
    }
    const std::span<const Math::Vector3f> positions = mesh.GetMorphFrames()->GetBasePositions();
    sp::VertexSet atRest;
    atRest.Create(vertices.GetComponentList(), sp::UsageMemory, vertices.GetVertexCount());
    vertices.CopyBuffer(atRest);
    atRest.WriteArray(sp::ComponentPosition, positions.data(), 0, int(positions.size()));
    MeshLoadUtil::WriteVertexSet(file, atRest);
}

// Raw meshes ------------------------------------------------------------------------------------------------

static_assert(sizeof(RawGeometry::Triangle) == 43 * 4 && sizeof(Influence) == 32 &&
                  sizeof(RawGeometry::MorphDelta) == 16,
              "files hold these as they lie in memory");

template<class T> void ReadRawArray(Chunky& file, std::vector<T>& elements)
{
    elements.resize(file.ReadCount(sizeof(T)));
    file.ReadGenericStruct(elements.data(), elements.size() * sizeof(T));
}

template<class T> void WriteRawArray(Chunky& file, const std::vector<T>& elements)
{
    file.WriteU32(uint32_t(elements.size()));
    file.WriteGenericStruct(elements.data(), elements.size() * sizeof(T));
}

/// They end after the fourth set of texture coordinates, with the smoothing groups.
void ReadOldRawTriangles(Chunky& file, std::vector<RawGeometry::Triangle>& triangles)
{
    constexpr size_t cornerBytes = 36 * sizeof(uint32_t);
    triangles.resize(file.ReadCount(cornerBytes + sizeof(uint32_t)));
    for (RawGeometry::Triangle& triangle : triangles)
    {
        file.ReadGenericStruct(&triangle, cornerBytes);
        triangle.smoothingGroups = file.ReadU32();
    }
}

void ReadRawArrays(Chunky& file, uint32_t version, RawGeometry& raw)
{
    const bool hasSixSets = version >= SixTexCoordSetsVersion;
    if (hasSixSets)
    {
        ReadRawArray(file, raw.triangles);
    }
    else
    {
        ReadOldRawTriangles(file, raw.triangles);
    }
    ReadRawArray(file, raw.positions);
    ReadRawArray(file, raw.influences);
    raw.morphDeltas.resize(file.ReadCount(sizeof(uint32_t)));
    for (std::vector<RawGeometry::MorphDelta>& deltas : raw.morphDeltas)
    {
        ReadRawArray(file, deltas);
    }
    ReadRawArray(file, raw.normals);
    ReadRawArray(file, raw.binormals);
    ReadRawArray(file, raw.tangents);
    ReadRawArray(file, raw.colours0);
    ReadRawArray(file, raw.colours1);
    for (int set = 0; set < (hasSixSets ? RawGeometry::TexCoordSetCount : OldTexCoordSetCount); ++set)
    {
        ReadRawArray(file, raw.texCoords[set]);
    }
}

// Groups ----------------------------------------------------------------------------------------------------

uint32_t CountMeshUses(Mesh& mesh)
{
    struct Counter : MeshVisitor
    {
        void Visit(Mesh&) override { ++count; }
        uint32_t count = 0;
    } counter;
    mesh.Accept(counter);
    return counter.count;
}

/// Without a mesh when the bag has none of that name.
MeshGroup::SubMeshDescription ReadGroupNode(Chunky& file, const ObjectBag& bag)
{
    MeshGroup::SubMeshDescription node;
    file.ReadDataChunk(GroupNodeId, GroupNodeVersion);
    file.ReadString(node.name);
    node.mesh = bag.meshes.Find(ReadMeshText(file));
    node.bone = BoneKeys::FromName(ReadMeshText(file));
    node.transform = MeshLoadUtil::ReadMatrix(file);
    file.PopChunk();
    return node;
}
}

void RegisterMeshLoaders()
{
    MeshLoaders::RegisterLoader(std::make_unique<StubMeshLoader<TriangleMeshLoad>>());
    MeshLoaders::RegisterLoader(std::make_unique<StubMeshLoader<RawTriangleMeshLoad>>());
    MeshLoaders::RegisterLoader(std::make_unique<StubMeshLoader<MeshGroupLoad>>());
}

std::unique_ptr<TriangleMesh> TriangleMeshLoad::Load(Chunky& file, ObjectBag& bag)
{
    auto mesh = std::make_unique<TriangleMesh>();
    const Chunky::ChunkHeader folder = file.ReadFolderChunk(ChunkId, TriangleMeshVersion);
    const uint32_t version = folder.GetVersion();
    mesh->SetName(folder.GetName());

    file.ReadDataChunk(DataChunkId, TriangleMeshVersion);
    std::unique_ptr<sp::VertexSet> vertices =
        MeshLoadUtil::ReadVertexSet(file, version >= InterleavedVersion);
    std::unique_ptr<sp::IndexSet> indices = MeshLoadUtil::ReadIndexSet(file);
    vertices->SetName(folder.GetName());
    indices->SetName(folder.GetName());
    mesh->SetGeometry(std::move(vertices), std::move(indices));
    CheckPositions(*mesh, *mesh->GetVertexSet());
    CheckIndices(*mesh, *mesh->GetIndexSet(), size_t(mesh->GetVertexSet()->GetVertexCount()));
    mesh->SetMaterial(0, ReadMaterialName(file, bag));
    std::vector<TriangleMesh::Bone> bones = ReadMeshBones(file, *mesh);
    file.ReadU32();
    ReadMeshAttributes(file, version, *mesh);
    file.PopChunk();

    BoundVolume bounds;
    BoundVolumeIO::Load(file, bounds);
    mesh->SetBounds(bounds);
    for (TriangleMesh::Bone& bone : bones)
    {
        BoundVolumeIO::Load(file, bone.bounds);
    }
    mesh->SetBones(std::move(bones));
    if (version >= MorphFramesVersion)
    {
        mesh->SetMorphFrames(ReadMorphFrames(file));
    }
    file.PopChunk();

    CheckBlendIndices(*mesh, *mesh->GetVertexSet());
    mesh->BuildBoneTriangleLists();
    return mesh;
}

void TriangleMeshLoad::Save(Chunky& file, const TriangleMesh& mesh)
{
    if (!mesh.GetVertexSet() || !mesh.GetIndexSet())
    {
        RefuseMesh(mesh, "has no geometry to write");
    }
    file.WriteFolderChunkName(ChunkId, TriangleMeshVersion, GetNameOrEmpty(&mesh));
    file.WriteDataChunk(DataChunkId, TriangleMeshVersion);
    WriteUnmorphedVertices(file, mesh);
    MeshLoadUtil::WriteIndexSet(file, *mesh.GetIndexSet());
    file.WriteString(GetNameOrEmpty(mesh.GetMaterial(0)));
    file.WriteU32(mesh.GetBoneCount());
    for (const TriangleMesh::Bone& bone : mesh.GetBones())
    {
        MeshLoadUtil::WriteMatrix(file, bone.bind);
        MeshLoadUtil::WriteMatrix(file, bone.offset);
        WriteKeyText(file, bone.keys.name);
    }
    file.WriteU32(0);
    CustomAttributes::Write(file, mesh.GetCustomAttributes());
    file.PopChunk();

    BoundVolumeIO::Save(file, mesh.GetBounds());
    for (const TriangleMesh::Bone& bone : mesh.GetBones())
    {
        BoundVolumeIO::Save(file, bone.bounds);
    }
    WriteMorphFrames(file, mesh.GetMorphFrames());
    file.PopChunk();
}

std::unique_ptr<RawTriangleMesh> RawTriangleMeshLoad::Load(Chunky& file, ObjectBag& bag)
{
    auto mesh = std::make_unique<RawTriangleMesh>();
    const Chunky::ChunkHeader folder = file.ReadFolderChunk(ChunkId, RawMeshVersion);
    mesh->SetName(folder.GetName());

    file.ReadDataChunk(DataChunkId, RawMeshVersion);
    mesh->bones.resize(file.ReadCount(EmptyTextBytes + sizeof(Math::Matrix43f)));
    for (RawGeometry::Bone& bone : mesh->bones)
    {
        bone.keys = BoneKeys::FromName(ReadMeshText(file));
        bone.bind = MeshLoadUtil::ReadMatrix(file);
    }
    mesh->morphTargets.resize(file.ReadCount(EmptyTextBytes + sizeof(float)));
    for (RawGeometry::MorphTarget& target : mesh->morphTargets)
    {
        target.name = ReadMeshText(file);
        target.defaultWeight = file.ReadF32();
    }
    mesh->material = ReadMaterialName(file, bag);
    ReadRawArrays(file, folder.GetVersion(), *mesh);
    ReadMeshAttributes(file, folder.GetVersion(), *mesh);
    file.PopChunk();

    BoundVolumeIO::Load(file, mesh->bounds);
    file.PopChunk();
    if (!mesh->IsValid())
    {
        RefuseMesh(*mesh, "has an index outside its array, or a value that is no number");
    }
    return mesh;
}

void RawTriangleMeshLoad::Save(Chunky& file, const RawTriangleMesh& mesh)
{
    file.WriteFolderChunkName(ChunkId, RawMeshVersion, GetNameOrEmpty(&mesh));
    file.WriteDataChunk(DataChunkId, RawMeshVersion);
    file.WriteU32(uint32_t(mesh.bones.size()));
    for (const RawGeometry::Bone& bone : mesh.bones)
    {
        WriteKeyText(file, bone.keys.name);
        MeshLoadUtil::WriteMatrix(file, bone.bind);
    }
    file.WriteU32(uint32_t(mesh.morphTargets.size()));
    for (const RawGeometry::MorphTarget& target : mesh.morphTargets)
    {
        file.WriteString(target.name);
        file.WriteF32(target.defaultWeight);
    }
    file.WriteString(GetNameOrEmpty(mesh.material));
    WriteRawArray(file, mesh.triangles);
    WriteRawArray(file, mesh.positions);
    WriteRawArray(file, mesh.influences);
    file.WriteU32(uint32_t(mesh.morphDeltas.size()));
    for (const std::vector<RawGeometry::MorphDelta>& deltas : mesh.morphDeltas)
    {
        WriteRawArray(file, deltas);
    }
    WriteRawArray(file, mesh.normals);
    WriteRawArray(file, mesh.binormals);
    WriteRawArray(file, mesh.tangents);
    WriteRawArray(file, mesh.colours0);
    WriteRawArray(file, mesh.colours1);
    for (const std::vector<Math::Vector2f>& set : mesh.texCoords)
    {
        WriteRawArray(file, set);
    }
    CustomAttributes::Write(file, mesh.GetCustomAttributes());
    file.PopChunk();

    BoundVolumeIO::Save(file, mesh.bounds);
    file.PopChunk();
}

std::unique_ptr<MeshGroup> MeshGroupLoad::Load(Chunky& file, ObjectBag& bag)
{
    auto group = std::make_unique<MeshGroup>();
    group->SetName(file.ReadFolderChunk(ChunkId, GroupVersion).GetName());
    uint32_t uses = 0;
    for (Chunky::ChunkHeader child; file.PeekNextChunk(child, true);)
    {
        if (child.GetID() == GroupNodeId)
        {
            const MeshGroup::SubMeshDescription node = ReadGroupNode(file, bag);
            uses += group->AddSubMesh(node) ? CountMeshUses(*node.mesh) : 0;
            if (uses > MaxMeshUsesOfGroup)
            {
                RefuseMesh(*group, "has too many sub-meshes");
            }
        }
        else if (!bag.meshes.Find(child.GetName()))
        {
            if (std::unique_ptr<Mesh> mesh = MeshLoaders::Load(file, bag))
            {
                bag.meshes.Add(std::move(mesh));
            }
        }
    }
    file.PopChunk();
    return group;
}

void MeshGroupLoad::Save(Chunky& file, const MeshGroup& group)
{
    file.WriteFolderChunkName(ChunkId, GroupVersion, GetNameOrEmpty(&group));
    std::set<const Mesh*> written;
    for (uint32_t i = 0; i < group.GetSubMeshCount(); ++i)
    {
        if (const Mesh* mesh = group.GetSubMesh(i).mesh; written.insert(mesh).second)
        {
            MeshLoaders::Save(*mesh, file);
        }
    }
    for (uint32_t i = 0; i < group.GetSubMeshCount(); ++i)
    {
        const MeshGroup::SubMesh& subMesh = group.GetSubMesh(i);
        file.WriteDataChunk(GroupNodeId, GroupNodeVersion);
        file.WriteString(subMesh.name);
        file.WriteString(GetNameOrEmpty(subMesh.mesh));
        WriteKeyText(file, subMesh.bone.name);
        MeshLoadUtil::WriteMatrix(file, subMesh.transform);
        file.PopChunk();
    }
    file.PopChunk();
}
}
