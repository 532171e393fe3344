#include <algorithm>

#include "kits/calc/Text.h"
#include "renderanim/Material.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/structures/ChunkLists.h"
#include "renderanim/structures/MangledName.h"
#include "renderanim/structures/RibbonMesh.h"
#include "renderanim/structures/RibbonMeshGroup.h"
#include "renderanim/structures/StructureLoaders.h"

namespace ra
{
namespace
{
constexpr uint32_t RibbonVersion = 2, RibbonGroupVersion = 1, RibbonGroupDataVersion = 6;
constexpr size_t SmallestRibbon = 12 * sizeof(uint32_t); // its texts and counts

/// Files have them mirrored in x.
std::vector<Math::Vector4f> MirrorPlanes(std::vector<Math::Vector4f> planes)
{
    for (Math::Vector4f& plane : planes)
    {
        plane.x = -plane.x;
    }
    return planes;
}

void ReadRibbonGeometry(Chunky& file, uint32_t version, Ribbon& ribbon)
{
    file.ReadString(ribbon.name);
    ribbon.substance = KeyOf(ToLowerAscii(ReadCutText<256>(file)));
    ReadList(file, ribbon.indices);
    for (auto* list : {&ribbon.positions, &ribbon.normals, &ribbon.tangents, &ribbon.binormals})
    {
        ReadList(file, *list);
    }
    ReadList(file, ribbon.texCoords);
    ReadList(file, ribbon.secondTexCoords);
    ReadVectorList(file, version > 2, -1, ribbon.damageCoords);
    file.ReadU32();
    ReadList(file, ribbon.cutPlanes);
    ribbon.cutPlanes = MirrorPlanes(ribbon.cutPlanes);
    ribbon.transform = version > 1 ? MeshLoadUtil::ReadMatrix(file) : Math::Identity43;
}

void WriteRibbonGeometry(Chunky& file, const Ribbon& ribbon)
{
    file.WriteString(ribbon.name);
    file.WriteString(ToLowerAscii(Dictionary::Instance().GetString(ribbon.substance)));
    WriteList(file, ribbon.indices);
    for (const auto* list : {&ribbon.positions, &ribbon.normals, &ribbon.tangents, &ribbon.binormals})
    {
        WriteList(file, *list);
    }
    WriteList(file, ribbon.texCoords);
    WriteList(file, ribbon.secondTexCoords);
    WriteList(file, ribbon.damageCoords);
    file.WriteU32(0);
    WriteList(file, MirrorPlanes(ribbon.cutPlanes));
    MeshLoadUtil::WriteMatrix(file, ribbon.transform);
}

void ReadRibbonBlending(Chunky& file, uint32_t version, Ribbon& ribbon)
{
    ReadList(file, ribbon.blendIndices);
    ReadBlendWeights(file, version >= 6, ribbon.blendWeights);
    ribbon.boneRemap.resize(file.ReadCount(sizeof(int32_t)));
    for (uint8_t& bone : ribbon.boneRemap)
    {
        bone = uint8_t(file.ReadI32());
    }
    ribbon.boneNames.resize(file.ReadCount(ShortestText));
    for (Dictionary::Key& name : ribbon.boneNames)
    {
        name = KeyOf(ReadCutText<260>(file));
    }
}

void WriteRibbonBlending(Chunky& file, const Ribbon& ribbon)
{
    WriteList(file, ribbon.blendIndices);
    WriteList(file, ribbon.blendWeights);
    WriteList(file, std::vector<int32_t>(ribbon.boneRemap.begin(), ribbon.boneRemap.end()));
    file.WriteU32(uint32_t(ribbon.boneNames.size()));
    for (const Dictionary::Key name : ribbon.boneNames)
    {
        WriteKeyText(file, name);
    }
}

void ReadRibbonGroupData(Chunky& file, uint32_t version, RibbonMeshGroup& group)
{
    file.ReadString(group.setName);
    group.setName = ToLowerAscii(group.setName);
    group.ribbons.resize(file.ReadCount(SmallestRibbon));
    for (Ribbon& ribbon : group.ribbons)
    {
        ReadRibbonGeometry(file, version, ribbon);
    }
    group.bones.assign(ReadBoneCount(file, group), {.keys = {}});
    for (StructureBone& bone : group.bones)
    {
        ReadBone(file, bone);
    }
    for (size_t i = 0; i < group.ribbons.size(); ++i)
    {
        group.boneLists.push_back({file.ReadU32()}); // newer files have whole lists below
    }
    CustomAttributes::Read(file, group.GetCustomAttributes());
    if (version < 5)
    {
        return;
    }
    for (std::vector<uint32_t>& list : group.boneLists)
    {
        ReadList(file, list);
    }
    for (Ribbon& ribbon : group.ribbons)
    {
        ReadRibbonBlending(file, version, ribbon);
    }
    group.flag = file.ReadU8();
}
}

std::unique_ptr<RibbonMeshGroup> RibbonMeshGroupLoad::Load(Chunky& file, ObjectBag& bag)
{
    const Chunky::ChunkHeader folder = file.ReadFolderChunk(ChunkId, RibbonGroupVersion);
    if (GetRibbonSetting() == 0)
    {
        file.PopChunk();
        return nullptr;
    }
    auto group = std::make_unique<RibbonMeshGroup>();
    group->SetName(folder.GetName());
    const uint32_t version = file.ReadDataChunk(DataChunkId, RibbonGroupDataVersion).GetVersion();
    group->material = bag.materials.Find(ReadCutText<256>(file));
    if (!group->material)
    {
        throw std::runtime_error("unable to find material.");
    }
    ReadRibbonGroupData(file, version, *group);
    file.PopChunk();

    for (size_t i = 0; i < group->bones.size(); ++i)
    {
        BoundVolume unused;
        BoundVolumeIO::Load(file, unused);
    }
    for (size_t i = 0; i < group->ribbons.size(); ++i)
    {
        Ribbon& ribbon = group->ribbons[i];
        BoundVolumeIO::Load(file, ribbon.bounds);
        std::vector<uint32_t> usedBones = group->boneLists[i];
        usedBones.insert(usedBones.end(), ribbon.boneRemap.begin(), ribbon.boneRemap.end());
        CheckPiece(*group, ribbon, ribbon.texCoords.size());
        CheckPieceBones(*group, ribbon, usedBones);
    }
    file.PopChunk();
    return group;
}

void RibbonMeshGroupLoad::Save(Chunky& file, const RibbonMeshGroup& group)
{
    file.WriteFolderChunkName(ChunkId, RibbonGroupVersion, GetNameOrEmpty(&group));
    file.WriteDataChunk(DataChunkId, RibbonGroupDataVersion);
    file.WriteString(GetNameOrEmpty(group.material));
    file.WriteString(ToLowerAscii(group.setName));
    file.WriteU32(group.GetPartCount());
    for (const Ribbon& ribbon : group.ribbons)
    {
        WriteRibbonGeometry(file, ribbon);
    }
    file.WriteU32(group.GetBoneCount());
    for (const StructureBone& bone : group.bones)
    {
        WriteBone(file, bone);
    }
    for (size_t i = 0; i < group.ribbons.size(); ++i)
    {
        file.WriteU32(0);
    }
    CustomAttributes::Write(file, group.GetCustomAttributes());
    for (size_t i = 0; i < group.ribbons.size(); ++i)
    {
        WriteList(file, i < group.boneLists.size() ? group.boneLists[i] : std::vector<uint32_t>());
    }
    for (const Ribbon& ribbon : group.ribbons)
    {
        WriteRibbonBlending(file, ribbon);
    }
    file.WriteU8(group.flag);
    file.PopChunk();

    for (size_t i = 0; i < group.bones.size(); ++i)
    {
        BoundVolumeIO::Save(file, {});
    }
    for (const Ribbon& ribbon : group.ribbons)
    {
        BoundVolumeIO::Save(file, ribbon.bounds);
    }
    file.PopChunk();
}

std::unique_ptr<RibbonMesh> RibbonMeshLoad::Load(Chunky& file, ObjectBag& bag)
{
    auto ribbon = std::make_unique<RibbonMesh>();
    const Chunky::ChunkHeader folder = file.ReadFolderChunk(ChunkId, RibbonVersion);
    ribbon->SetName(folder.GetName());
    file.ReadDataChunk(DataChunkId, RibbonVersion);
    ribbon->SetSubstanceName(ReadMeshText(file));
    std::unique_ptr<sp::VertexSet> vertices = MeshLoadUtil::ReadVertexSet(file, folder.GetVersion() >= 2);
    std::unique_ptr<sp::IndexSet> indices = MeshLoadUtil::ReadIndexSet(file);
    CheckPositions(*ribbon, *vertices);
    CheckBlendIndices(*ribbon, *vertices);
    CheckIndices(*ribbon, *indices, size_t(vertices->GetVertexCount()));
    ribbon->SetGeometry(std::move(vertices), std::move(indices));
    ribbon->material = ReadMaterialName(file, bag);
    CustomAttributes::Read(file, ribbon->GetCustomAttributes());
    file.PopChunk();
    file.PopChunk();
    return ribbon;
}

void RibbonMeshLoad::Save(Chunky& file, const RibbonMesh& ribbon)
{
    file.WriteFolderChunkName(ChunkId, RibbonVersion, GetNameOrEmpty(&ribbon));
    file.WriteDataChunk(DataChunkId, RibbonVersion);
    file.WriteString(ribbon.GetSubstanceName());
    MeshLoadUtil::WriteVertexSet(file, ribbon.GetVertexSet());
    MeshLoadUtil::WriteIndexSet(file, ribbon.GetIndexSet());
    file.WriteString(GetNameOrEmpty(ribbon.material));
    CustomAttributes::Write(file, ribbon.GetCustomAttributes());
    file.PopChunk();
    file.PopChunk();
}
}
