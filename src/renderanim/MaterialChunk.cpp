#include "renderanim/MaterialChunk.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "renderanim/Material.h"
#include "renderanim/ObjectBag.h"
#include "renderanim/texture/TextureSet.h"

namespace ra
{
namespace
{
constexpr uint32_t MaterialFolderId = dbChannel("MTRL");
constexpr uint32_t MaterialInfoId = dbChannel("INFO");
constexpr uint32_t MaterialVariableId = dbChannel("VAR");
constexpr uint32_t MaterialVersion = 1;    // of all three
constexpr uint32_t LargestVariable = 1024; // bytes
constexpr size_t MaterialNameSize = 80;

/// Bytes of one value; 0 for the types whose size the file states.
uint32_t GetFixedValueSize(uint32_t type)
{
    constexpr uint32_t sizes[] = {4, 4, 4, 8, 12, 16, 36, 48, 64, 0, 0, 0, 4, 4, 4, 8};
    return type < std::size(sizes) ? sizes[type] : 0;
}

Inv::ResourceRef FindMaterialTexture(const char* name, const ObjectBag& bag)
{
    if (*name == 0)
    {
        return {};
    }
    const int index = bag.FindTextureSet(name);
    return index >= 0 ? bag.GetTextureSet(uint32_t(index))
                      : Inv::Warehouse::GetResource(name, TextureSetTypeInfo());
}

void ReadMaterialVariable(Chunky& file, const ObjectBag& bag, Material& material)
{
    file.ReadDataChunk(MaterialVariableId, MaterialVersion);
    char name[MaterialNameSize];
    file.ReadString(name, sizeof name);
    const uint32_t type = file.ReadU32();
    const uint32_t statedSize = file.ReadU32();
    if (statedSize > LargestVariable)
    {
        throw std::runtime_error("Unable to load material variable!");
    }
    const uint32_t size = GetFixedValueSize(type) > 0 ? GetFixedValueSize(type) : statedSize;
    char value[LargestVariable + 1];
    file.ReadGenericStruct(value, size);
    value[size] = 0;
    file.PopChunk();

    Dictionary::Key key;
    uint32_t channel = 0;
    if (!Dictionary::Instance().FindKey(name, key) || !material.FindTextureChannel(key, channel))
    {
        return;
    }
    if (uint32_t(material.GetChannelParameter(channel).type) != type)
    {
        throw std::runtime_error(Fault::Format("Material variable [%s] has differing type.", name));
    }
    if (type == sp::ParamTexture)
    {
        material.SetChannelTexture(channel, FindMaterialTexture(value, bag));
    }
    else if (void* storage = material.GetChannelValue(channel))
    {
        // of an array the file has the first element only
        std::memcpy(storage, value, std::min(size, material.GetChannelSize(channel)));
    }
}

void BeginMaterial(Chunky& file, const char* name, const char* shader)
{
    file.WriteFolderChunkName(MaterialFolderId, MaterialVersion, name ? name : "");
    file.WriteDataChunk(MaterialInfoId, MaterialVersion);
    file.WriteString(shader);
    file.PopChunk();
}

void WriteMaterialVariable(Chunky& file, std::string_view name, sp::ParamType type, const void* value,
                           size_t size)
{
    file.WriteDataChunk(MaterialVariableId, MaterialVersion);
    file.WriteString(name);
    file.WriteU32(uint32_t(type));
    file.WriteU32(uint32_t(size));
    file.WriteGenericStruct(value, size);
    file.PopChunk();
}

void WriteMaterialTexture(Chunky& file, std::string_view name, const char* textureSet)
{
    WriteMaterialVariable(file, name, sp::ParamTexture, textureSet, std::strlen(textureSet) + 1);
}

sp::ParamType GetTypeOfNumbers(size_t count)
{
    for (const sp::ParamType type : {sp::ParamFloat, sp::ParamVector2f, sp::ParamVector3f, sp::ParamVector4f,
                                     sp::ParamMatrix3f, sp::ParamMatrix43f, sp::ParamMatrix4f})
    {
        if (GetFixedValueSize(type) == count * sizeof(float))
        {
            return type;
        }
    }
    throw std::runtime_error(Fault::Format("No material variable holds %d numbers.", count));
}
}

std::unique_ptr<Material> ReadMaterial(Chunky& file, const ObjectBag& bag)
{
    auto material = std::make_unique<Material>();
    material->SetName(file.ReadFolderChunk(MaterialFolderId, MaterialVersion).GetName());

    file.ReadDataChunk(MaterialInfoId, MaterialVersion);
    char shader[MaterialNameSize];
    file.ReadString(shader, sizeof shader);
    file.PopChunk();
    material->SetShader(shader);

    for (Chunky::ChunkHeader child; file.PeekNextChunk(child, true);)
    {
        if (child.GetID() == MaterialVariableId)
        {
            ReadMaterialVariable(file, bag, *material);
        }
    }
    file.PopChunk();
    return material;
}

void WriteMaterial(Chunky& file, const MaterialDescription& material)
{
    BeginMaterial(file, material.name.c_str(), material.shader.c_str());
    for (const MaterialDescription::Texture& texture : material.textures)
    {
        WriteMaterialTexture(file, texture.parameter, texture.textureSet.c_str());
    }
    for (const MaterialDescription::Value& value : material.values)
    {
        WriteMaterialVariable(file, value.parameter, GetTypeOfNumbers(value.numbers.size()),
                              value.numbers.data(), value.numbers.size() * sizeof(float));
    }
    file.PopChunk();
}

void WriteMaterial(Chunky& file, const Material& material)
{
    BeginMaterial(file, material.GetName(), material.GetShader().GetName());
    for (uint32_t channel = 0; channel < uint32_t(material.GetChannelCount()); ++channel)
    {
        const sp::Shader::Param& parameter = material.GetChannelParameter(channel);
        const char* name = Dictionary::Instance().GetString(parameter.name);
        Inv::ResourceRef texture;
        if (material.GetChannelTexture(channel, texture))
        {
            const TextureSet* set = texture.Data<TextureSet>();
            WriteMaterialTexture(file, name, set && set->GetName() ? set->GetName() : "");
        }
        else if (const void* value = material.GetChannelValue(channel))
        {
            WriteMaterialVariable(file, name, parameter.type, value, GetFixedValueSize(parameter.type));
        }
    }
    file.PopChunk();
}
}
