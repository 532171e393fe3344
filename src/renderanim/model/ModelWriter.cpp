#include "renderanim/model/ModelWriter.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "kits/vault/FilePath.h"
#include "renderanim/Material.h"
#include "renderanim/anim/AnimLoaders.h"
#include "renderanim/mesh/MeshLoaders.h"
#include "renderanim/model/ModelChunks.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/texture/TextureBuilder.h"

namespace ra
{
namespace
{
template<class T> void WriteFloats(Chunky& chunky, const T& value)
{
    chunky.WriteGenericStruct(&value, sizeof value);
}

/// Those of the bag that have no description.
std::vector<const Material*> GetUndescribedMaterials(const RenderModel& model, const ModelFileExtras& extras)
{
    std::vector<const Material*> materials;
    for (uint32_t i = 0; i < model.GetBag().materials.GetCount(); ++i)
    {
        const Material* material = model.GetBag().materials.Get(i);
        const std::string_view name = material->GetName() ? material->GetName() : "";
        if (std::ranges::find(extras.materials, name, &MaterialDescription::name) == extras.materials.end())
        {
            materials.push_back(material);
        }
    }
    return materials;
}

void WriteModelInfo(Chunky& chunky, const RenderModel& model, const ModelFileExtras& extras,
                    unsigned sections)
{
    const auto writeCount = [&](size_t count, unsigned section) {
        chunky.WriteU32(sections & section ? uint32_t(count) : 0);
    };
    chunky.WriteDataChunk(ModelChunks::Info, 1);
    chunky.WriteBool(sections & RenderSections);
    chunky.WriteBool(sections & ObjectSections);
    writeCount(extras.textureSets.size(), RenderSections);
    writeCount(extras.materials.size() + GetUndescribedMaterials(model, extras).size(), RenderSections);
    chunky.WriteBool(sections & RenderSections && model.GetRootMesh());
    writeCount(model.GetCameraCount(), RenderSections);
    writeCount(model.GetLightCount(), RenderSections);
    chunky.WriteBool(sections & RenderSections && model.GetSkeleton());
    writeCount(model.GetBag().anims.GetCount(), AnimSections);
    writeCount(model.GetMarkerGroups().size(), ObjectSections);
    chunky.PopChunk();
}

void WriteModelTextureSet(Chunky& chunky, const ModelFileExtras::TextureSet& textureSet)
{
    chunky.WriteFolderChunkName(ModelChunks::TextureSet, 1, textureSet.name.c_str());
    chunky.WriteDataChunk(DataChunkId, 3);
    chunky.WriteString(textureSet.path);
    chunky.WriteU32(0); // flags
    chunky.PopChunk();
    if (textureSet.embedded)
    {
        WriteTextureChunk(chunky, textureSet.embedded);
    }
    chunky.PopChunk();
}

void WriteMarkers(Chunky& chunky, const RenderModel& model)
{
    chunky.WriteDataChunk(ModelChunks::Markers, 1);
    chunky.WriteU32(uint32_t(model.GetMarkerCount()));
    for (size_t i = 0; i < model.GetMarkerCount(); ++i)
    {
        const Marker& marker = model.GetMarker(i);
        chunky.WriteString(ModelChunks::TextOf(marker.name));
        chunky.WriteString(ModelChunks::TextOf(marker.parent));
        WriteFloats(chunky, marker.transform);
        CustomAttributes::Write(chunky, marker.attributes);
    }
    chunky.PopChunk();
}

void WriteCamera(Chunky& chunky, const ModelCamera& stored)
{
    const MathPrim::Camera& camera = stored.camera;
    chunky.WriteDataChunkName(ModelChunks::Camera, 1, stored.name.c_str());
    WriteFloats(chunky, Matrix43::FromMatrix4(camera.transform).row[3]);
    WriteFloats(chunky, MathPrim::QuaternionFromMatrix4(camera.transform));
    for (const float value : {camera.fov, camera.nearDistance, camera.farDistance})
    {
        chunky.WriteF32(value);
    }
    chunky.PopChunk();
}

void WriteLight(Chunky& chunky, const LightInfo& light)
{
    chunky.WriteDataChunkName(ModelChunks::Light, 1, ModelChunks::TextOf(light.name));
    chunky.WriteU32(light.type);
    WriteFloats(chunky, light.colour);
    WriteFloats(chunky, light.position);
    WriteFloats(chunky, light.orientation);
    chunky.WriteF32(light.attenuationStart);
    chunky.WriteF32(light.attenuationEnd);
    WriteFloats(chunky, light.coneAngles);
    chunky.PopChunk();
}

void WriteRenderSections(Chunky& chunky, const RenderModel& model, const ModelFileExtras& extras)
{
    for (const ModelFileExtras::TextureSet& textureSet : extras.textureSets)
    {
        WriteModelTextureSet(chunky, textureSet);
    }
    for (const MaterialDescription& material : extras.materials)
    {
        WriteMaterial(chunky, material);
    }
    for (const Material* material : GetUndescribedMaterials(model, extras))
    {
        WriteMaterial(chunky, *material);
    }
    if (model.GetRootMesh())
    {
        MeshLoaders::Save(*model.GetRootMesh(), chunky);
    }
    WriteMarkers(chunky, model);
    for (size_t i = 0; i < model.GetCameraCount(); ++i)
    {
        WriteCamera(chunky, model.GetCamera(i));
    }
    for (size_t i = 0; i < model.GetLightCount(); ++i)
    {
        WriteLight(chunky, model.GetLight(i));
    }
    if (model.GetSkeleton())
    {
        WriteSkeleton(chunky, *model.GetSkeleton());
    }
}

void WriteMarkerGroup(Chunky& chunky, Dictionary::Key name, const std::vector<Dictionary::Key>& members)
{
    chunky.WriteFolderChunkName(ModelChunks::MarkerGroup, 1, ModelChunks::TextOf(name));
    chunky.WriteDataChunk(DataChunkId, 1);
    chunky.WriteU32(uint32_t(members.size()));
    for (const Dictionary::Key member : members)
    {
        chunky.WriteString(ModelChunks::TextOf(member));
    }
    chunky.PopChunk();
    chunky.PopChunk();
}

void WriteObjectSections(Chunky& chunky, const RenderModel& model, const ModelFileExtras& extras)
{
    if (!extras.autoLodLevels.empty())
    {
        WriteAutoLodLevels(chunky, extras.autoLodLevels);
    }
    model.GetMotionTree().Write(chunky);
    WriteAnimEvents(chunky, model.GetAnimEvents());
    model.GetData().Save(chunky);
    model.GetBehaviours().Save(chunky);
    model.GetActions().Save(chunky);
    WriteMeshSelectors(chunky, model.GetMeshSelectors());
    WriteLODSelectors(chunky, model.GetLODSelectors());
    for (const auto& [name, members] : model.GetMarkerGroups())
    {
        WriteMarkerGroup(chunky, name, members);
    }
    chunky.WriteDataChunk(ModelChunks::Strings, 1);
    chunky.WriteU32(uint32_t(model.GetStrings().size()));
    for (const dca::Key action : model.GetStrings())
    {
        dca::WriteKey(chunky, action);
    }
    chunky.PopChunk();
    CustomAttributes::WriteChunk(chunky, model.GetCustomAttributes());
}
}

void WriteModelFile(ByteStream& file, const RenderModel& model, const ModelFileExtras& extras,
                    unsigned sections)
{
    Chunky chunky(file);
    chunky.WriteFolderChunkName(ModelChunks::Model, 1, model.GetName() ? model.GetName() : "");
    WriteModelInfo(chunky, model, extras, sections);
    if (sections & RenderSections)
    {
        WriteRenderSections(chunky, model, extras);
    }
    for (uint32_t i = 0; sections & AnimSections && i < model.GetBag().anims.GetCount(); ++i)
    {
        AnimLoaders::Save(*model.GetBag().anims.Get(i), chunky);
    }
    if (sections & ObjectSections)
    {
        WriteObjectSections(chunky, model, extras);
    }
    chunky.PopChunk();
}

void SaveModel(const char* name, const RenderModel& model, const ModelFileExtras& extras,
               ModelFileSplit split)
{
    const bool isSplit = split == ModelFileSplit::ThreeFiles;
    const unsigned sectionsOfKind[] = {isSplit ? RenderSections : AllSections, isSplit ? AnimSections : 0u,
                                       isSplit ? ObjectSections : 0u};
    for (const ModelFileKind kind : {MainFile, AnimationFile, ObjectFile})
    {
        std::string path;
        const bool hasPath = MakeModelPath(name, path, ModelFileExtensions[kind]);
        if (hasPath && sectionsOfKind[kind] == 0)
        {
            FilePath::RemoveFile(path);
            continue;
        }
        // Whole, or the file would be replaced by a half one when a section throws.
        RamStream bytes;
        WriteModelFile(bytes, model, extras, sectionsOfKind[kind]);
        const std::vector<uint8_t>& data = bytes.GetData();
        const std::unique_ptr<ByteStream> file = hasPath ? FilePath::OpenStream(path, StreamWrite) : nullptr;
        if (!file || file->Write(data.data(), data.size()) != data.size() || !file->Close())
        {
            throw std::runtime_error(Fault::Format("Unable to write model file [%s].", path));
        }
    }
}
}
