#include "scene/RenderConfig.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "kits/core/Dictionary.h"
#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"
#include "viz/Manager.h"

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

class RenderConfigCallback : public SystemConfig::Callback
{
public:
    RenderConfigCallback()
        : mId(SystemConfig::RegisterCallback(
              this, {KeyOf("shrubsDetail"), KeyOf("TreeDetail"), KeyOf("ModelDetail")}))
    {
        RenderConfig::Get().ReadDetailSettings();
    }
    ~RenderConfigCallback() override { SystemConfig::UnregisterCallback(mId); }

    void OnSettingChanged(Dictionary::Key, uint32_t, uint32_t) override
    {
        RenderConfig::Get().ReadDetailSettings();
    }

private:
    int mId;
};

std::unique_ptr<RenderConfigCallback> renderConfigCallback;
}

void CreateRenderConfigCallback()
{
    if (!renderConfigCallback)
    {
        renderConfigCallback = std::make_unique<RenderConfigCallback>();
    }
}

void DestroyRenderConfigCallback()
{
    renderConfigCallback.reset();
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

void RenderConfig::Restore()
{
    ReadSettings();
    ReadDetailSettings();
}

void RenderConfig::ReadDetailSettings()
{
    const uint32_t shrubs = SystemConfig::GetSetting("shrubsDetail");
    SetShrubsDetail(shrubs == SystemConfig::NoValue ? GetShrubsDetail() : shrubs);
    SetShadowFiltering(GetShadowFiltering()); // the device may be a new one

    const uint32_t trees = SystemConfig::GetSetting("TreeDetail");
    SetOption("treedetail", trees == 2 ? "low" : trees == 1 ? "medium" : "high");

    constexpr uint32_t usual = 256, most = 511; // positions of the slider
    const uint32_t models = SystemConfig::GetSetting("ModelDetail");
    const uint32_t position = models == SystemConfig::NoValue ? usual : std::min(models, most);
    Viz::Manager::lodDistanceScale = std::exp2(1 - float(position) / usual);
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
    ViewSwitches::Get().shrubsDetail = level;
    SetOption("nonormalmap", level == 0 ? "on" : "off");
}

void RenderConfig::SetShadowFiltering(uint32_t mode)
{
    ViewSwitches::Get().shadowFiltering = std::min(mode, 1u);
    SetOption("pcf", mode == 0 ? "point" : "sw");
}
