#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/structures/ChunkLists.h"
#include "renderanim/structures/DestructibleBuildingMesh.h"
#include "renderanim/structures/MangledName.h"
#include "renderanim/structures/StructureLoaders.h"

namespace ra
{
namespace
{
constexpr uint32_t BuildingNodeId = dbChannel("NODE"), SubstancesId = dbChannel("RIBS");
constexpr uint32_t BuildingVersion = 4, BuildingDataVersion = 4, BuildingNodeVersion = 3,
                   SubstancesVersion = 3;

[[noreturn]] void RefuseSubstance()
{
    throw std::runtime_error("Unable to load substance Ribbons.");
}

/// Null when the model has no sub-mesh whose mesh has that name.
const MeshGroup::SubMesh* FindSubstanceRibbon(const RenderModel& model, std::string_view name)
{
    const MeshGroup* root = model.GetRootMesh();
    for (uint32_t i = 0; root && i < root->GetSubMeshCount(); ++i)
    {
        if (GetNameOrEmpty(root->GetSubMesh(i).mesh) == name)
        {
            return &root->GetSubMesh(i);
        }
    }
    return nullptr;
}

void FetchSubstanceRibbon(DestructibleBuildingMesh& building, const std::string& substance,
                          const std::string& name, SubstanceRibbonSet::Entry& entry)
{
    const std::string modelName =
        DestructibleBuildingMeshLoad::GetSubstanceModelName(building.folderName, substance);
    Inv::ResourceRef model;
    if (!FetchRenderModel(modelName.c_str(), model) || model.Data<RenderModel>()->IsPlaceholder())
    {
        dbTracef("RENDER ANIM ZO2 -- Can't get substance ribbons [%s].", modelName);
        RefuseSubstance();
    }
    const MeshGroup::SubMesh* ribbon = FindSubstanceRibbon(*model.Data<RenderModel>(), name);
    if (!ribbon)
    {
        dbTracef("RENDER ANIM ZO2 -- Can't get ribbon [%s] from [%s].", name, modelName);
        RefuseSubstance();
    }
    entry.mesh = ribbon->mesh;
    entry.transform = ribbon->offset;
    if (std::ranges::count(building.substanceModels, model) == 0)
    {
        building.substanceModels.push_back(model);
    }
}

void ReadSubstances(Chunky& file, const ObjectBag& bag, DestructibleBuildingMesh& building)
{
    constexpr size_t smallestSet = (1 + VariationCount * HoleShapeCount) * ShortestText;
    const uint32_t version = file.ReadDataChunk(SubstancesId, SubstancesVersion).GetVersion();
    building.substances.assign(GetRibbonSetting() == 1 ? file.ReadCount(smallestSet) : 0, {});
    for (SubstanceRibbonSet& set : building.substances)
    {
        const std::string substance = ToLowerAscii(ReadMeshText(file));
        set.substance = KeyOf(substance);
        for (uint32_t i = 0; i < set.entries.size(); ++i)
        {
            const std::string name = ReadMeshText(file);
            if (name.empty())
            {
                dbTracef("RENDER ANIM ZO2 -- Substance [%s], variation [%i], hole shape [%i] is missing.\n",
                         substance, i / HoleShapeCount, i % HoleShapeCount);
                RefuseSubstance();
            }
            if (version >= 2)
            {
                ReadList(file, set.entries[i].indices);
            }
            if (version >= 3)
            {
                FetchSubstanceRibbon(building, substance, name, set.entries[i]);
            }
            else
            {
                set.entries[i].mesh = bag.meshes.Find(name);
            }
        }
    }
    file.PopChunk();
}

void ReadBuildingNode(Chunky& file, DestructibleBuildingMesh& building)
{
    if (file.ReadDataChunk(BuildingNodeId, BuildingNodeVersion).GetVersion() < BuildingNodeVersion)
    {
        throw std::runtime_error("Old mesh version no longer supported.  Please reburn.");
    }
    if (file.ReadU32() != building.nodes.size())
    {
        RefuseMesh(building, "has its nodes out of order");
    }
    PanelNode& node = building.nodes.emplace_back();
    const std::string name = ReadMeshText(file);
    node.name = name.empty() ? Dictionary::Key::INVALID : KeyOf(name);
    node.inverseTransform = Matrix43::InvertAffine(MeshLoadUtil::ReadMatrix(file));
    node.accessoryPrefixes.resize(file.ReadCount(ShortestText));
    for (std::string& prefix : node.accessoryPrefixes)
    {
        prefix = ReadMeshText(file);
    }
    file.ReadArray(&node.pieceScale.x, 3);
    file.ReadArray(&node.textureFrom.x, 2);
    file.ReadArray(&node.textureTo.x, 2);
    if (!IsValidFloatArray(&node.pieceScale.x, 3, FloatCheckFinite))
    {
        RefuseMesh(building, "has a node whose size is no number");
    }
    for (PanelNode::Part* part : {&node.panelA, &node.panelB, &node.ribbon})
    {
        part->group = file.ReadU32();
        part->number = file.ReadU32();
    }
    if (GetRibbonSetting() == 0)
    {
        node.ribbon = {};
    }
    file.PopChunk();
}

void WriteBuildingNode(Chunky& file, uint32_t index, const PanelNode& node)
{
    file.WriteDataChunk(BuildingNodeId, BuildingNodeVersion);
    file.WriteU32(index);
    WriteKeyText(file, node.name);
    MeshLoadUtil::WriteMatrix(file, Matrix43::InvertAffine(node.inverseTransform));
    file.WriteU32(uint32_t(node.accessoryPrefixes.size()));
    for (const std::string& prefix : node.accessoryPrefixes)
    {
        file.WriteString(prefix);
    }
    file.WriteArray(&node.pieceScale.x, 3);
    file.WriteArray(&node.textureFrom.x, 2);
    file.WriteArray(&node.textureTo.x, 2);
    for (const PanelNode::Part& part : {node.panelA, node.panelB, node.ribbon})
    {
        file.WriteU32(part.group);
        file.WriteU32(part.number);
    }
    file.PopChunk();
}

/// Those that are not wanted are passed over.
template<class Group>
std::vector<Group*> ReadGroupNames(Chunky& file, const ObjectBag& bag, bool areWanted, const char* error)
{
    std::vector<Group*> groups;
    for (uint32_t left = file.ReadCount(ShortestText); left > 0; --left)
    {
        const std::string name = ReadMeshText(file);
        if (areWanted && !groups.emplace_back(dynamic_cast<Group*>(bag.meshes.Find(name))))
        {
            throw std::runtime_error(error);
        }
    }
    return groups;
}

template<class Group> void WriteGroupNames(Chunky& file, const std::vector<Group*>& groups)
{
    file.WriteU32(uint32_t(groups.size()));
    for (const Group* group : groups)
    {
        file.WriteString(GetNameOrEmpty(group));
    }
}

void ReadBuildingData(Chunky& file, const ObjectBag& bag, DestructibleBuildingMesh& building)
{
    const uint32_t version = file.ReadDataChunk(DataChunkId, BuildingDataVersion).GetVersion();
    building.panelGroups = ReadGroupNames<PanelMeshGroup>(file, bag, true, "Could not find panel mesh group");
    if (version >= 3)
    {
        building.ribbonGroups = ReadGroupNames<RibbonMeshGroup>(file, bag, GetRibbonSetting() != 0,
                                                                "Could not find ribbon mesh group");
    }
    if (version >= 4)
    {
        building.folderName = ReadMeshText(file);
    }
    file.PopChunk();
}
}

std::string DestructibleBuildingMeshLoad::GetSubstanceModelName(std::string_view buildingFolder,
                                                                std::string_view substance)
{
    return Fault::Format("data:art/models/environment/art_ambient/buildings/%s/substance_ribbons/%s",
                         buildingFolder, substance)
        .substr(0, 259);
}

std::unique_ptr<DestructibleBuildingMesh> DestructibleBuildingMeshLoad::Load(Chunky& file, ObjectBag& bag)
{
    auto building = std::make_unique<DestructibleBuildingMesh>();
    building->SetName(file.ReadFolderChunk(ChunkId, BuildingVersion).GetName());
    BoundVolumeIO::Load(file, building->bounds);
    for (Chunky::ChunkHeader child; file.PeekNextChunk(child, true);)
    {
        switch (child.GetID())
        {
        case BuildingNodeId:
            ReadBuildingNode(file, *building);
            break;
        case SubstancesId:
            ReadSubstances(file, bag, *building);
            break;
        case DataChunkId:
            ReadBuildingData(file, bag, *building);
            break;
        default:
            if (auto mesh = bag.meshes.Find(child.GetName()) ? nullptr : MeshLoaders::Load(file, bag))
            {
                bag.meshes.Add(std::move(mesh));
            }
        }
    }
    file.PopChunk();
    return building;
}

void DestructibleBuildingMeshLoad::Save(Chunky& file, const DestructibleBuildingMesh& building)
{
    file.WriteFolderChunkName(ChunkId, BuildingVersion, GetNameOrEmpty(&building));
    BoundVolumeIO::Save(file, building.bounds);
    for (const PanelMeshGroup* group : building.panelGroups)
    {
        for (const PanelMesh* panel : group->panels)
        {
            MeshLoaders::Save(*panel, file);
        }
        MeshLoaders::Save(*group, file);
    }
    for (const RibbonMeshGroup* group : building.ribbonGroups)
    {
        MeshLoaders::Save(*group, file);
    }

    file.WriteDataChunk(DataChunkId, BuildingDataVersion);
    WriteGroupNames(file, building.panelGroups);
    WriteGroupNames(file, building.ribbonGroups);
    file.WriteString(building.folderName);
    file.PopChunk();
    for (uint32_t i = 0; i < building.nodes.size(); ++i)
    {
        WriteBuildingNode(file, i, building.nodes[i]);
    }

    file.WriteDataChunk(SubstancesId, SubstancesVersion);
    file.WriteU32(uint32_t(building.substances.size()));
    for (const SubstanceRibbonSet& set : building.substances)
    {
        WriteKeyText(file, set.substance);
        for (const SubstanceRibbonSet::Entry& entry : set.entries)
        {
            file.WriteString(GetNameOrEmpty(entry.mesh));
            WriteList(file, entry.indices);
        }
    }
    file.PopChunk();
    file.PopChunk();
}
}
