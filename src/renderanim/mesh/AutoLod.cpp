#include "renderanim/mesh/AutoLod.h"

#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/Chunky.h"
#include "renderanim/ObjectBag.h"
#include "renderanim/mesh/BuildTriangleMesh.h"
#include "renderanim/mesh/MeshGroup.h"
#include "renderanim/mesh/RawTriangleMesh.h"
#include "renderanim/mesh/TriangleMesh.h"

namespace ra
{
namespace
{
constexpr uint32_t AutoLodFolderId = dbChannel("ALBP");
constexpr uint32_t AutoLodDataId = dbChannel("ALD ");
constexpr uint32_t AutoLodFolderVersion = 1, AutoLodCountVersion = 1;
constexpr uint32_t AutoLodLevelVersion = 2; // the first with an error bound
constexpr float SmallestLodRatio = 0.01f;

MeshDecimator autoLodDecimator;

AutoLodLevel ReadAutoLodLevel(Chunky& file)
{
    AutoLodLevel level;
    const uint32_t version = file.ReadDataChunk(AutoLodDataId, AutoLodLevelVersion).GetVersion();
    file.ReadString(level.name);
    level.ratio = file.ReadF32();
    file.ReadString(level.source);
    if (version >= AutoLodLevelVersion)
    {
        level.errorBound = file.ReadF32();
        level.triangleAreaPenalty = file.ReadF32();
    }
    file.PopChunk();
    return level;
}

void AddAutoLodLevel(const AutoLodLevel& level, MeshGroup& root, ObjectBag& bag, AutoLodList& records)
{
    const MeshGroup::SubMesh* source = root.FindSubMesh(level.source);
    if (!source || root.FindSubMesh(level.name))
    {
        return;
    }
    Mesh* generated = AutoLod::GenerateLevel(level, *source->mesh, AutoLod::Mode::WithinErrorBound, bag);
    if (!generated)
    {
        dbTracef("AutoLODMeshLoad: Can't generate mesh: %s", level.name);
        return;
    }
    AddAutoLodRecord(records, level.name.c_str(), generated, source->mesh, level.ratio, level.errorBound,
                     level.triangleAreaPenalty);
    root.AddSubMesh({level.name, generated, source->transform, source->bone});
}

std::unique_ptr<Mesh> ReduceRawMesh(const AutoLodLevel& level, const RawTriangleMesh& raw, AutoLod::Mode mode)
{
    std::unique_ptr<TriangleMesh> mesh = BuildTriangleMesh(&raw, true);
    if (!mesh)
    {
        return nullptr;
    }
    MeshDecimator decimator = autoLodDecimator;
    decimator.area = level.triangleAreaPenalty;
    const float ratio = MathPrim::ClampMinMax(level.ratio, 1, SmallestLodRatio);
    const auto target = uint32_t(ratio * float(mesh->GetTriangleCount()));
    if (mode == AutoLod::Mode::WithinErrorBound)
    {
        decimator.DecimateWithError(*mesh, target, MathPrim::ClampMinMax(level.errorBound, 1, 0));
    }
    else
    {
        decimator.DecimateToCount(*mesh, target);
    }
    return mesh;
}

/// Sub-meshes that can't be reduced are left out.
std::unique_ptr<Mesh> ReduceGroup(const AutoLodLevel& level, const MeshGroup& source, AutoLod::Mode mode,
                                  ObjectBag& bag)
{
    auto group = std::make_unique<MeshGroup>();
    CustomAttributes::Merge(group->GetCustomAttributes(), source.GetCustomAttributes());
    for (uint32_t i = 0; i < source.GetSubMeshCount(); ++i)
    {
        const MeshGroup::SubMesh& subMesh = source.GetSubMesh(i);
        AutoLodLevel inner = level;
        inner.name += ":" + subMesh.name; // files tell meshes apart by name
        group->AddSubMesh({subMesh.name, AutoLod::GenerateLevel(inner, *subMesh.mesh, mode, bag),
                           subMesh.transform, subMesh.bone});
    }
    return group;
}
}

bool AddAutoLodRecord(AutoLodList& list, const char* name, Mesh* generated, Mesh* source, float ratio,
                      float errorBound, float triangleAreaPenalty)
{
    if (!name || !source || std::ranges::any_of(list, [&](const AutoLodRecord& record) {
            return record.generated == generated && StrEqualNoCase(record.name, name);
        }))
    {
        return false;
    }
    list.push_back({name, generated, source, ratio, errorBound, triangleAreaPenalty});
    return true;
}

bool AutoLODMeshLoad(Chunky& file, Mesh* root, ObjectBag& bag, AutoLodList& records)
{
    records.clear();
    auto* group = dynamic_cast<MeshGroup*>(root);
    Chunky::ChunkHeader next;
    if (!file.PeekNextChunk(next, true))
    {
        return !group;
    }
    if (next.GetID() != AutoLodFolderId)
    {
        return true;
    }

    file.ReadFolderChunk(AutoLodFolderId, AutoLodFolderVersion);
    if (group)
    {
        file.ReadDataChunk(AutoLodDataId, AutoLodCountVersion);
        const int32_t count = file.ReadI32();
        file.PopChunk();
        for (int32_t i = 0; i < count; ++i)
        {
            AddAutoLodLevel(ReadAutoLodLevel(file), *group, bag, records);
        }
    }
    file.PopChunk();
    return true;
}

void WriteAutoLodLevels(Chunky& file, std::span<const AutoLodLevel> levels)
{
    file.WriteFolderChunk(AutoLodFolderId, AutoLodFolderVersion);
    file.WriteDataChunk(AutoLodDataId, AutoLodCountVersion);
    file.WriteI32(int32_t(levels.size()));
    file.PopChunk();
    for (const AutoLodLevel& level : levels)
    {
        file.WriteDataChunk(AutoLodDataId, AutoLodLevelVersion);
        file.WriteString(level.name);
        file.WriteF32(level.ratio);
        file.WriteString(level.source);
        file.WriteF32(level.errorBound);
        file.WriteF32(level.triangleAreaPenalty);
        file.PopChunk();
    }
    file.PopChunk();
}

bool AutoLod::Setup()
{
    MeshDecimator& decimator = autoLodDecimator = {};
    constexpr const char* table = "AutoLodDecimatorOptions";
    LuaConfig options;
    if (!LuaConfigSave::LoadLua(options, "TOOLSDATA:autoloddecimator.lua") || !options.TableExists(table))
    {
        return true;
    }
    options.PushTable(table);
    if (float distance = 0; LCGetFloat(options, "mergeDist", distance))
    {
        decimator.mergeDistSq = distance * distance;
    }
    LCGetFloat(options, "boundaryPenalty", decimator.boundary);
    LCGetFloat(options, "materialPenalty", decimator.material);
    LCGetFloat(options, "meshInversionPenalty", decimator.inversion);
    LCGetFloat(options, "tangentSpacePenalty", decimator.tangent);
    LCGetFloat(options, "triangleAreaPenalty", decimator.area);
    LCGetBool(options, "reuseVertices", decimator.reuse);
    options.PopTable();
    return true;
}

void AutoLod::Shutdown()
{
    autoLodDecimator = {};
}

const MeshDecimator& AutoLod::GetDecimator()
{
    return autoLodDecimator;
}

Mesh* AutoLod::GenerateLevel(const AutoLodLevel& level, const Mesh& source, Mode mode, ObjectBag& bag)
{
    std::unique_ptr<Mesh> mesh;
    if (const auto* group = dynamic_cast<const MeshGroup*>(&source))
    {
        mesh = ReduceGroup(level, *group, mode, bag);
    }
    else if (const auto* raw = dynamic_cast<const RawTriangleMesh*>(&source))
    {
        mesh = ReduceRawMesh(level, *raw, mode);
    }
    if (!mesh)
    {
        return nullptr;
    }
    mesh->SetName(level.name.c_str());
    return bag.meshes.Add(std::move(mesh));
}
}
