#include <algorithm>

#include "renderanim/Material.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/structures/ChunkLists.h"
#include "renderanim/structures/MergedMesh.h"
#include "renderanim/structures/MergedMeshBuilder.h"
#include "renderanim/structures/StructureLoaders.h"

namespace ra
{
namespace
{
constexpr uint32_t BoneTrianglesId = dbChannel("BIMP"), IndexListId = dbChannel("IDXL");
constexpr uint32_t MergedVersion = 3, MergedDataVersion = 7, BoneTrianglesVersion = 1000;

void ReadMergedGeometry(Chunky& file, uint32_t version, const ObjectBag& bag, MergedMesh& mesh)
{
    constexpr size_t unusedBytes = 3 * sizeof(float) + 1; // the centre of a part's sphere, and a marker
    mesh.sortsParts = file.ReadBool();
    mesh.parts.resize(file.ReadCount(sizeof(uint32_t) + unusedBytes + ShortestText));
    for (MergedMeshPart& part : mesh.parts)
    {
        uint8_t unused[unusedBytes];
        ReadList(file, part.indices);
        file.ReadArray(unused, unusedBytes);
        part.name = ReadMeshText(file);
        part.indices.resize(part.indices.size() / 3 * 3); // or the next part's triangles would shift
    }
    mesh.vertices = MeshLoadUtil::ReadVertexSet(file, version > 4);
    mesh.vertices->SetName(GetNameOrEmpty(&mesh));
    mesh.indexSetKind =
        version >= 7 ? file.ReadU32() : uint32_t(MeshLoadUtil::ReadIndexSet(file)->GetPrimitive());
    mesh.material = ReadMaterialName(file, bag);
    mesh.bones.resize(ReadBoneCount(file, mesh), {{.keys = {}}});
    for (MergedMeshBone& bone : mesh.bones)
    {
        ReadBone(file, bone);
    }
    file.ReadU32();
    mesh.usesSingleBone = version >= 3 && file.ReadBool();

    if (mesh.indexSetKind > sp::DrawDefault)
    {
        RefuseMesh(mesh, "has indices of an unknown kind");
    }
    CheckPositions(mesh, *mesh.vertices);
    CheckBlendIndices(mesh, *mesh.vertices);
    for (const MergedMeshPart& part : mesh.parts)
    {
        CheckIndices(mesh, part.indices, size_t(mesh.vertices->GetVertexCount()));
    }
}

void WriteMergedGeometry(Chunky& file, const MergedMesh& mesh)
{
    file.WriteBool(mesh.sortsParts);
    file.WriteU32(mesh.GetPartCount());
    for (const MergedMeshPart& part : mesh.parts)
    {
        WriteList(file, part.indices);
        file.WriteArray(&part.bounds.GetSphere().centre.x, 3);
        file.WriteU8(1);
        file.WriteString(part.name);
    }
    MeshLoadUtil::WriteVertexSet(file, *mesh.vertices);
    file.WriteU32(mesh.indexSetKind);
    file.WriteString(GetNameOrEmpty(mesh.material));
    file.WriteU32(mesh.GetBoneCount());
    for (const MergedMeshBone& bone : mesh.bones)
    {
        WriteBone(file, bone);
    }
    file.WriteU32(0);
    file.WriteBool(mesh.usesSingleBone);
}

void ReadMergedBounds(Chunky& file, MergedMesh& mesh)
{
    BoundVolumeIO::Load(file, mesh.bounds);
    for (uint32_t i = 0; i < mesh.bones.size(); ++i)
    {
        BoundVolumeIO::Load(file, mesh.bones[i].bounds);
        if (!mesh.bones[i].bounds.IsValid())
        {
            dbWarningfAux(ArtChannel,
                          "INVALID BVOL -- Bone %d (%s) of mesh %s has an invalid bound volume. This object "
                          "should be reburnt.",
                          i, Dictionary::Instance().GetString(mesh.GetBoneName(i)), GetNameOrEmpty(&mesh));
        }
    }
}

void ReadPartDetails(Chunky& file, MergedMesh& mesh)
{
    const uint32_t version = file.ReadDataChunk(DataChunkId, MergedDataVersion).GetVersion();
    for (MergedMeshPart& part : mesh.parts)
    {
        part.firstVertex = file.ReadU16();
        part.lastVertex = file.ReadU16();
    }
    for (MergedMeshBone& bone : mesh.bones)
    {
        bone.influences.resize(file.ReadCount(sizeof(uint32_t)));
        for (MergedMeshBone::Influence& influence : bone.influences)
        {
            influence.part = file.ReadU32();
            if (influence.part >= mesh.parts.size())
            {
                RefuseMesh(mesh, "has a bone that moves a part that it doesn't have");
            }
        }
    }
    if (version < 6)
    {
        MergedMeshBuilder::ComputePartBones(mesh);
    }
    for (size_t i = 0; version >= 6 && i < mesh.parts.size(); ++i)
    {
        ReadList(file, mesh.parts[i].bones);
        CheckBoneList(mesh, mesh.parts[i].bones);
    }
    file.PopChunk();

    for (MergedMeshPart& part : mesh.parts)
    {
        BoundVolumeIO::Load(file, part.bounds);
    }
    for (MergedMeshBone& bone : mesh.bones)
    {
        for (MergedMeshBone::Influence& influence : bone.influences)
        {
            BoundVolumeIO::Load(file, influence.bounds);
        }
    }
}

void WritePartDetails(Chunky& file, const MergedMesh& mesh)
{
    file.WriteDataChunk(DataChunkId, MergedDataVersion);
    for (const MergedMeshPart& part : mesh.parts)
    {
        file.WriteU16(part.firstVertex);
        file.WriteU16(part.lastVertex);
    }
    for (const MergedMeshBone& bone : mesh.bones)
    {
        file.WriteU32(uint32_t(bone.influences.size()));
        for (const MergedMeshBone::Influence& influence : bone.influences)
        {
            file.WriteU32(influence.part);
        }
    }
    for (const MergedMeshPart& part : mesh.parts)
    {
        WriteList(file, part.bones);
    }
    file.PopChunk();

    for (const MergedMeshPart& part : mesh.parts)
    {
        BoundVolumeIO::Save(file, part.bounds);
    }
    for (const MergedMeshBone& bone : mesh.bones)
    {
        for (const MergedMeshBone::Influence& influence : bone.influences)
        {
            BoundVolumeIO::Save(file, influence.bounds);
        }
    }
}

void ReadBoneTriangles(Chunky& file, MergedMesh& mesh)
{
    file.ReadFolderChunk(BoneTrianglesId, BoneTrianglesVersion);
    mesh.boneTriangles.resize(mesh.bones.size());
    for (std::vector<uint16_t>& triangles : mesh.boneTriangles)
    {
        file.ReadDataChunk(IndexListId, BoneTrianglesVersion);
        ReadList(file, triangles);
        CheckIndices(mesh, triangles, size_t(mesh.vertices->GetVertexCount()));
        file.PopChunk();
    }
    file.PopChunk();
}
}

std::unique_ptr<MergedMesh> MergedMeshLoad::Load(Chunky& file, ObjectBag& bag)
{
    auto mesh = std::make_unique<MergedMesh>();
    const Chunky::ChunkHeader folder = file.ReadFolderChunk(ChunkId, MergedVersion);
    mesh->SetName(folder.GetName());
    const uint32_t version = file.ReadDataChunk(DataChunkId, MergedDataVersion).GetVersion();
    ReadMergedGeometry(file, version, bag, *mesh);
    file.PopChunk();
    ReadMergedBounds(file, *mesh);

    mesh->morphFrames = folder.GetVersion() >= 2 ? ReadMorphFrames(file) : nullptr;
    if (mesh->morphFrames)
    {
        mesh->morphFrames->SetVertexSet(mesh->vertices.get());
    }
    if (version >= 4)
    {
        ReadPartDetails(file, *mesh);
    }
    else
    {
        MergedMeshBuilder::ComputeVertexRanges(*mesh);
        MergedMeshBuilder::ComputeBounds(*mesh);
    }
    if (folder.GetVersion() >= 3)
    {
        ReadBoneTriangles(file, *mesh);
    }
    else
    {
        dbWarningfAux(ArtChannel,
                      "MergedMesh '%s' has an outdated format is slowing down load times. Please reburn.",
                      folder.GetName());
        MergedMeshBuilder::ComputeBoneTriangles(*mesh);
    }
    file.PopChunk();
    return mesh;
}

void MergedMeshLoad::Save(Chunky& file, const MergedMesh& mesh)
{
    file.WriteFolderChunkName(ChunkId, MergedVersion, GetNameOrEmpty(&mesh));
    file.WriteDataChunk(DataChunkId, MergedDataVersion);
    WriteMergedGeometry(file, mesh);
    file.PopChunk();
    BoundVolumeIO::Save(file, mesh.bounds);
    for (const MergedMeshBone& bone : mesh.bones)
    {
        BoundVolumeIO::Save(file, bone.bounds);
    }
    WriteMorphFrames(file, mesh.morphFrames.get());
    WritePartDetails(file, mesh);

    file.WriteFolderChunk(BoneTrianglesId, BoneTrianglesVersion);
    for (size_t i = 0; i < mesh.bones.size(); ++i)
    {
        file.WriteDataChunk(IndexListId, BoneTrianglesVersion);
        WriteList(file, i < mesh.boneTriangles.size() ? mesh.boneTriangles[i] : std::vector<uint16_t>());
        file.PopChunk();
    }
    file.PopChunk();
    file.PopChunk();
}
}
