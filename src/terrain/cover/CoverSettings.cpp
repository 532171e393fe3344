#include "terrain/cover/CoverSettings.h"

#include <algorithm>

#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"

int Dirt::CoverSettings::GetTerrainDetail()
{
    return std::max(int(SystemConfig::GetSetting("TerrainDetail")), 0);
}

bool Dirt::CoverSettings::CanDrawInstances()
{
    const sp::Device* device = sp::Device::Instance();
    return device && device->GetInfo().currentLevel >= 4;
}
