#include "scene/RenderConfig.h"

#include "kits/core/Dictionary.h"
#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"

namespace
{
void SetOption(const char* option, const char* value)
{
    if (sp::Device* device = sp::Device::Instance())
    {
        Dictionary& names = Dictionary::Instance();
        device->SetOption(names.GetKey(option), names.GetKey(value));
    }
}
}

RenderConfig& RenderConfig::Get()
{
    static RenderConfig config;
    return config;
}

void RenderConfig::ReadSettings()
{
    waterReflection = SystemConfig::GetSetting("Reflections") != 0;
}

void RenderConfig::ApplyWaterReflection(uint32_t level, bool isOn)
{
    SetOption("water_reflection", isOn && level == 2 ? "cube" : isOn && level == 1 ? "dual" : "off");
}

void RenderConfig::SetShrubsDetail(uint32_t level)
{
    if (level > 1)
    {
        return;
    }
    mShrubsDetail = level;
    SetOption("nonormalmap", level == 0 ? "on" : "off");
}
