#include "terrain/paint/pages/CompositeSettings.h"

#include <algorithm>

#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"
#include "kits/host/Options.h"
#include "renderanim/texture/TextureConfig.h"
#include "terrain/paint/pages/TextureMaterial.h"

namespace Dirt::TT
{
namespace
{
int ReadSetting(const char* name, int absent)
{
    const int value = int(SystemConfig::GetSetting(name));
    return value < 0 ? absent : value;
}
}

void CompositeSettings::Init()
{
    detailShift = int(
        std::min(TextureConfig::GetValue(TextureMaterial::DefaultSplat, TextureConfig::DroppedLevels), 4u));
    quality = ReadSetting("textureDetail", 0);
    const int terrainDetail = ReadSetting("TerrainDetail", 1);
    if (terrainDetail >= 3)
    {
        quality = std::max(quality, 2);
    }
    const sp::Device* device = sp::Device::Instance();
    specular = quality <= 1 && terrainDetail < 3 && device && device->GetInfo().currentLevel >= 2 &&
               !Plat::Options::Exist("noterrainspecular");
    hasMaskLevels = terrainDetail > 2;
    passScale[1] = terrainDetail == 2 ? 0.5f : 1.0f;
}
}
