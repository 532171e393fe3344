/*
 * Reads and writes the chunks of single panels and of the groups that place them on bones. Both
 * kinds are a folder with one data chunk followed by bounds, and each Save writes its fields in
 * the order in which Load reads them, so a change to one needs the same change in the other. The
 * loaders branch on the stored version to accept older layouts. A group stores only the names of
 * its panels and finds them in the bag, so these must be loaded before it.
 */
#include <algorithm>

#include "renderanim/Material.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/structures/ChunkLists.h"
#include "renderanim/structures/PanelMeshGroup.h"
#include "renderanim/structures/StructureLoaders.h"

namespace ra
{
namespace
{
constexpr uint32_t PanelVersion = 2, PanelDataVersion = 6, PanelGroupDataVersion = 3;

// Of a group's folder. The readers of the first pass over the lists of bones.
constexpr uint32_t PanelGroupVersion = 2, PanelBoneListsVersion = 3;

// Fields carry no tags, so each list must be read in exactly this place. Version 2 brought
// tangents and binormals, 3 another form of the two coordinate lists, 5 blend data and 6 another
// form of the weights.
void ReadPanelLists(Chunky& file, uint32_t version, PanelMesh& panel)
{
    ReadList(file, panel.indices);
    ReadList(file, panel.positions);
    ReadList(file, panel.normals);
    ReadVectorList(file, version >= 3, 1, panel.texCoords);
    ReadList(file, panel.secondTexCoords);
    ReadVectorList(file, version >= 3, -1, panel.damageCoords);
    panel.tangents = panel.binormals = panel.normals;
    if (version >= 2)
    {
        ReadList(file, panel.tangents);
        ReadList(file, panel.binormals);
    }
    CustomAttributes::Read(file, panel.GetCustomAttributes());
    if (version >= 5)
    {
        ReadList(file, panel.blendIndices);
        ReadBlendWeights(file, version >= 6, panel.blendWeights);
    }
}
}

std::unique_ptr<PanelMesh> PanelMeshLoad::Load(Chunky& file, ObjectBag& bag)
{
    auto panel = std::make_unique<PanelMesh>();
    panel->SetName(file.ReadFolderChunk(ChunkId, PanelVersion).GetName());
    const uint32_t version = file.ReadDataChunk(DataChunkId, PanelDataVersion).GetVersion();
    const std::string setName = std::string("Panel mesh:") + GetNameOrEmpty(panel.get());
    // Replaces the empty sets that the constructor made. The flag tells apart the vertex formats
    // before and from version 4.
    panel->vertexSet = MeshLoadUtil::ReadVertexSet(file, version >= 4);
    panel->vertexSet->SetName(setName.c_str());
    panel->indexSet = MeshLoadUtil::ReadIndexSet(file);
    panel->indexSet->SetName(setName.c_str());
    panel->material = ReadMaterialName(file, bag);
    ReadPanelLists(file, version, *panel);
    file.PopChunk();
    BoundVolumeIO::Load(file, panel->bounds);
    file.PopChunk();
    // Comes last because it needs all lists filled, among them the texture coordinates whose
    // number it is given.
    CheckPiece(*panel, *panel, panel->texCoords.size());
    return panel;
}

// Writes the newest data version throughout, so a panel from an old file is stored with the
// normals that stood in for its tangents and binormals.
void PanelMeshLoad::Save(Chunky& file, const PanelMesh& panel)
{
    file.WriteFolderChunkName(ChunkId, PanelVersion, GetNameOrEmpty(&panel));
    file.WriteDataChunk(DataChunkId, PanelDataVersion);
    MeshLoadUtil::WriteVertexSet(file, *panel.vertexSet);
    MeshLoadUtil::WriteIndexSet(file, *panel.indexSet);
    file.WriteString(GetNameOrEmpty(panel.material));
    WriteList(file, panel.indices);
    WriteList(file, panel.positions);
    WriteList(file, panel.normals);
    WriteList(file, panel.texCoords);
    WriteList(file, panel.secondTexCoords);
    WriteList(file, panel.damageCoords);
    WriteList(file, panel.tangents);
    WriteList(file, panel.binormals);
    CustomAttributes::Write(file, panel.GetCustomAttributes());
    WriteList(file, panel.blendIndices);
    WriteList(file, panel.blendWeights);
    file.PopChunk();
    BoundVolumeIO::Save(file, panel.bounds);
    file.PopChunk();
}

std::unique_ptr<PanelMeshGroup> PanelMeshGroupLoad::Load(Chunky& file, ObjectBag& bag)
{
    auto group = std::make_unique<PanelMeshGroup>();
    const Chunky::ChunkHeader folder = file.ReadFolderChunk(ChunkId, PanelBoneListsVersion);
    group->SetName(folder.GetName());
    file.ReadDataChunk(DataChunkId, PanelGroupDataVersion);
    group->material = ReadMaterialName(file, bag);
    group->panels.resize(file.ReadCount(ShortestText));
    for (PanelMesh*& panel : group->panels)
    {
        // A mesh of this name that is not a PanelMesh fails the cast and is refused like a missing
        // one. The group keeps plain pointers and does not own its panels.
        panel = dynamic_cast<PanelMesh*>(bag.meshes.Find(ReadCutText<512>(file)));
        if (!panel)
        {
            throw std::runtime_error("unable to load mesh.");
        }
    }
    group->bones.resize(ReadBoneCount(file, *group), {.keys = {}});
    for (StructureBone& bone : group->bones)
    {
        ReadBone(file, bone);
    }
    if (folder.GetVersion() < PanelGroupVersion)
    {
        throw std::runtime_error("Mesh needs to be reburnt");
    }

    const bool hasBoneLists = folder.GetVersion() >= PanelBoneListsVersion;
    // Version 2 has one number for each panel here, which is read only to reach the attributes
    // behind it. Version 3 has none.
    for (size_t i = 0; !hasBoneLists && i < group->panels.size(); ++i)
    {
        file.ReadU32();
    }
    CustomAttributes::Read(file, group->GetCustomAttributes());
    // Without stored lists each panel hangs on bone 0. With them, ReadList fills in the panel's
    // own.
    group->boneLists.assign(group->panels.size(), {0});
    for (size_t i = 0; i < group->panels.size(); ++i)
    {
        if (hasBoneLists)
        {
            ReadList(file, group->boneLists[i]);
        }
        // Needs the bones, the panel and its final list, so it runs after all three are known, for
        // the default list too.
        CheckPieceBones(*group, *group->panels[i], group->boneLists[i]);
    }
    file.PopChunk();
    for (StructureBone& bone : group->bones)
    {
        BoundVolumeIO::Load(file, bone.bounds);
    }
    file.PopChunk();
    return group;
}

void PanelMeshGroupLoad::Save(Chunky& file, const PanelMeshGroup& group)
{
    // the newer version only where the older would lose something
    const bool needsBoneLists = std::ranges::any_of(
        group.boneLists, [](const std::vector<uint32_t>& list) { return !list.empty() && list[0] != 0; });
    // A single list such as {3} calls for version 3. If all lists are {0} or empty, version 2 is
    // enough, as its reader gives every panel {0}.
    file.WriteFolderChunkName(ChunkId, needsBoneLists ? PanelBoneListsVersion : PanelGroupVersion,
                              GetNameOrEmpty(&group));
    file.WriteDataChunk(DataChunkId, PanelGroupDataVersion);
    file.WriteString(GetNameOrEmpty(group.material));
    file.WriteU32(group.GetPartCount());
    for (const PanelMesh* panel : group.panels)
    {
        file.WriteString(GetNameOrEmpty(panel));
    }
    file.WriteU32(group.GetBoneCount());
    for (const StructureBone& bone : group.bones)
    {
        WriteBone(file, bone);
    }
    // Fills the place of the numbers that Load skips in version 2; without them it would take the
    // attributes for those numbers.
    for (size_t i = 0; !needsBoneLists && i < group.panels.size(); ++i)
    {
        file.WriteU32(0);
    }
    CustomAttributes::Write(file, group.GetCustomAttributes());
    for (size_t i = 0; i < group.panels.size(); ++i)
    {
        // Written in both versions, though Load reads them only in version 3. A panel beyond the
        // end of boneLists gets an empty list.
        WriteList(file, i < group.boneLists.size() ? group.boneLists[i] : std::vector<uint32_t>());
    }
    file.PopChunk();
    // One volume for each bone, in the order of the bones and outside the data chunk, as Load
    // expects.
    for (const StructureBone& bone : group.bones)
    {
        BoundVolumeIO::Save(file, bone.bounds);
    }
    file.PopChunk();
}
}
