#include "terrain/WeatherManager.h"

#include "kits/core/Dictionary.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "renderanim/texture/TextureBuilder.h"
#include "renderanim/texture/TextureSet.h"

namespace Dirt
{
namespace
{
constexpr uint32_t WeatherChunk = dbChannel("TWMM");
}

WeatherManager::WeatherManager(uint32_t vertsX, uint32_t vertsY) : mVertsX(vertsX), mVertsY(vertsY)
{
    ColourImage image(1, 1);
    image.data[0] = 0x00808000;
    image.SetName("Default Wet Map Texture");
    // null without a device
    mDefaultWetMap.reset(TextureBuilder::CreateFromImage(image, sp::Texture::FormatColour, false, false));
    SetShaderTexture(mDefaultWetMap.get());
    SetUniformWetness(false);
}

void WeatherManager::SetShaderTexture(sp::Texture* texture) const
{
    if (sp::Device* device = sp::Device::Instance())
    {
        device->SetGlobalTexture(KeyOf("wetTexture"), texture);
    }
}

bool WeatherManager::SetWetMap(const std::string& name)
{
    mWetMap.Reset();
    const bool isLoaded = !name.empty() && ra::LoadTextureSet(name.c_str(), mWetMap);
    mWetMapName = isLoaded ? name : "";
    SetShaderTexture(isLoaded ? mWetMap.Data<ra::TextureSet>()->GetTexture() : mDefaultWetMap.get());
    return isLoaded || name.empty();
}

void WeatherManager::SetUniformWetness(bool isUniform)
{
    mIsUniform = isUniform;
    if (sp::Device* device = sp::Device::Instance())
    {
        const Math::Vector2f size =
            isUniform ? Math::Vector2f{0, 0} : Math::Vector2f{1 / float(mVertsX), 1 / float(mVertsY)};
        device->SetGlobalVariable(KeyOf("terrainSizeInv"), sp::ParamVector2f, &size);
    }
}

void WeatherManager::Save(Chunky& out) const
{
    out.WriteFolderChunk(WeatherChunk, 2000);
    out.WriteDataChunkName(DataChunkId, 2001, "Terrain Weather Data");
    out.WriteString(mWetMapName);
    out.WriteBool(mIsUniform);
    out.PopChunk();
    out.PopChunk();
}

void WeatherManager::Load(Chunky& in)
{
    in.ReadFolderChunk(WeatherChunk, 2000);
    const uint32_t version = in.ReadDataChunk(DataChunkId, 2001).GetVersion();
    std::string name;
    in.ReadString(name);
    SetWetMap(name);
    SetUniformWetness(version > 2000 && in.ReadBool());
    in.PopChunk();
    in.PopChunk();
}
}
