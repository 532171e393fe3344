// The video page of the options: supported and recommended settings, and their use of memory.

#include "frontend/menus/OptionsMenu.h"
#include "kits/draw/Device.h"
#include "kits/host/System.h"

namespace
{
/// All graphics settings but the detail of models, which has a slider.
constexpr std::pair<GraphicsSettings::Setting, Options::List> listOfSetting[] = {
    {GraphicsSettings::ShaderQuality, Options::ShaderQuality},
    {GraphicsSettings::ModelQuality, Options::ModelQuality},
    {GraphicsSettings::AntiAliasing, Options::AntiAliasing},
    {GraphicsSettings::TextureDetail, Options::TextureDetail},
    {GraphicsSettings::Shadows, Options::Shadows},
    {GraphicsSettings::Reflections, Options::Reflections},
    {GraphicsSettings::PostProcessing, Options::PostProcessing},
    {GraphicsSettings::ObjectScarring, Options::ObjectScarring},
    {GraphicsSettings::Ribbons, Options::BuildingDetail},
    {GraphicsSettings::Physics, Options::Physics},
    {GraphicsSettings::TreeDetail, Options::TreeDetail},
    {GraphicsSettings::TerrainDetail, Options::TerrainDetail},
    {GraphicsSettings::EffectsFidelity, Options::EffectsFidelity},
    {GraphicsSettings::EffectsDensity, Options::EffectsDensity},
    {GraphicsSettings::RainDetail, Options::RainDetail}};

const sp::DeviceInfo& GetDeviceInfo()
{
    return sp::Device::Instance()->GetInfo();
}

uint32_t GetPhysicalMegabytes(uint32_t whenUnknown)
{
    uint32_t megabytes = 0;
    return Plat::System::GetPhysicalMemoryTotal(megabytes) ? megabytes : whenUnknown;
}

uint32_t GetAddressSpaceMegabytes()
{
    uint32_t megabytes = 0;
    return Plat::System::GetVirtualAddressSpaceTotal(megabytes) ? megabytes : 2048;
}

/// Nothing where no device draws.
std::optional<GraphicsSettings> GetRecommendedSettings()
{
    GraphicsSettings settings;
    if (!GraphicsSetup::ChooseDevice(settings, sp::Device::GetDeviceList()))
    {
        return std::nullopt;
    }
    int32_t& antiAliasing = settings[GraphicsSettings::AntiAliasing];
    antiAliasing = int32_t(ConfigCallback::GetAntiAliasingId(uint32_t(antiAliasing)));
    return settings;
}
}

// What is offered -------------------------------------------------------------------------------------------

/// A window may have a size that the screen has no mode for; it is listed too.
void OptionsMenu::FillDisplayModes()
{
    constexpr int normalMode = 2930, wideMode = 2931;
    mDisplayModes = DisplayModeChoice::List();
    const uint32_t width = SystemConfig::GetSetting("width"), height = SystemConfig::GetSetting("height");
    const auto isCurrent = [=](const DisplayModeChoice& mode) {
        return mode.width == width && mode.height == height;
    };
    if (width != SystemConfig::NoValue && height != SystemConfig::NoValue &&
        std::ranges::none_of(mDisplayModes, isCurrent))
    {
        mDisplayModes.push_back({width, height, false});
    }
    for (size_t i = 0; i < mDisplayModes.size(); ++i)
    {
        const DisplayModeChoice& mode = mDisplayModes[i];
        const LocString text =
            Localizer::FormatText(mode.isWide ? wideMode : normalMode, Localizer::Number(mode.width),
                                  Localizer::Number(mode.height));
        mLists[Options::Resolution]->AddItem("RESOLUTION", text, i);
    }
}

int OptionsMenu::GetAntiAliasingTextId(int samples, int qualities, bool isLevel4)
{
    switch (samples)
    {
    case 1:
        return 2966;
    case 2:
        return 2939;
    case 4:
        return qualities >= (isLevel4 ? 16 : 4) ? 2969 : qualities < (isLevel4 ? 8 : 2) ? 2940 : 2967;
    case 8:
        return qualities >= (isLevel4 ? 16 : 2) ? 2970 : qualities > 0 ? 2968 : 2941;
    case 16:
        return 2942;
    default:
        return 0;
    }
}

void OptionsMenu::BuildAntialiasingList()
{
    for (const sp::AntiAliasingMode& mode : GetDeviceInfo().antiAliasing)
    {
        if (const int text =
                GetAntiAliasingTextId(mode.type, mode.quality, GetDeviceInfo().currentLevel == 4))
        {
            mLists[Options::AntiAliasing]->AddItem("Antialiasing", Localizer::GetString(text),
                                                   uint32_t(mode.id));
        }
    }
}

int OptionsMenu::GetHighestLevel()
{
    int level = GetDeviceInfo().featureLevel;
    for (const sp::DeviceInfo& device : sp::Device::GetDeviceList())
    {
        level = std::max(level, device.featureLevel);
    }
    return level;
}

void OptionsMenu::GateItems(Options::List list, int level)
{
    constexpr uint32_t largeAddressSpace = 2560; // megabytes
    const bool hasRoom = GetAddressSpaceMegabytes() >= largeAddressSpace;
    int index = 0;
    for (const Options::Item& item : GetInfo(list).items)
    {
        mLists[list]->SetItemEnabled(
            index++, level >= item.level && (hasRoom || item.memoryClass >= GetDeviceInfo().memoryClass));
    }
}

/// In place of a selected one that is disabled: the richest that is allowed, or else the cheapest.
void OptionsMenu::SelectAllowedItem(Options::List list)
{
    UI::TextListBox& items = *mLists[list].GetTextListBox();
    if (items.GetSelectedIndex() == UI::ListBox::LBI_Null || items.IsItemEnabled(items.GetSelectedIndex()))
    {
        return;
    }
    int index = 0;
    while (index < items.GetCount() - 1 && !items.IsItemEnabled(index))
    {
        ++index;
    }
    items.SelectItem(index);
}

/// The shaders decide which level the device is started with, and so what the other settings can be.
void OptionsMenu::OnShaderQualityChanged()
{
    constexpr uint32_t lowShaders = 0, ultraShaders = 2;
    const std::optional<uint32_t> shaders = GetValue(Options::ShaderQuality);
    if (!shaders)
    {
        return;
    }
    const int highest = GetHighestLevel();
    const int level = shaders == lowShaders                    ? std::min(highest, 1)
                      : shaders != ultraShaders && highest > 3 ? highest - 1
                                                               : highest;
    const bool canScar = GetDeviceInfo().GetCapability("EnableObjectScarring", 1) != 0;
    for (size_t i = 0; i < Options::ListCount; ++i)
    {
        const auto list = Options::List(i);
        if (GetInfo(list).isOnVideoPage && list != Options::ShaderQuality)
        {
            GateItems(list, list == Options::ObjectScarring && !canScar ? 0 : level);
            SelectAllowedItem(list);
        }
    }
    RefreshGraphicsMode();
}

/// Models of low quality have only the low shaders.
void OptionsMenu::OnModelQualityChanged()
{
    if (const std::optional<uint32_t> models = GetValue(Options::ModelQuality))
    {
        GateItems(Options::ShaderQuality, models == 0u ? 0 : GetHighestLevel());
        SelectAllowedItem(Options::ShaderQuality);
        OnShaderQualityChanged();
    }
}

// The page as a whole ---------------------------------------------------------------------------------------

GraphicsSettings OptionsMenu::ReadGraphicsSelection()
{
    GraphicsSettings settings;
    for (const auto& [setting, list] : listOfSetting)
    {
        settings[setting] = int32_t(GetValue(list).value_or(0));
    }
    settings[GraphicsSettings::ModelDetail] = int32_t(GetValue(Options::ModelDetail));
    return settings;
}

void OptionsMenu::SelectGraphicsSettings(const GraphicsSettings& settings)
{
    for (const auto& [setting, list] : listOfSetting)
    {
        SetValue(list, uint32_t(settings[setting]));
    }
    SetValue(Options::ModelDetail, uint32_t(settings[GraphicsSettings::ModelDetail]));
}

void OptionsMenu::OnGraphicsAutoClicked()
{
    if (const std::optional<GraphicsSettings> recommended = GetRecommendedSettings())
    {
        SelectGraphicsSettings(*recommended);
    }
    OnModelQualityChanged();
}

void OptionsMenu::RefreshGraphicsMode()
{
    mHasDetailMoved = false;
    const std::optional<GraphicsSettings> recommended = GetRecommendedSettings();
    (recommended && recommended->Equal(ReadGraphicsSelection()) ? mAutomatic : mCustom).SetChecked(true);
    UpdateMemoryBar();
}

// Memory ----------------------------------------------------------------------------------------------------

void OptionsMenu::EnableVideoPage()
{
    mMemory.SetRange(0, float(std::min(GetPhysicalMegabytes(2048), GetAddressSpaceMegabytes())));
}

/// Of the program's own memory. This system keeps no copy of the device's memory in it.
uint64_t OptionsMenu::EstimateMemory()
{
    uint64_t kilobytes = SystemConfig::GetEstimatedBaseMemoryUsage();
    for (const Options::List list :
         {Options::ShaderQuality, Options::ModelQuality, Options::TextureDetail, Options::Shadows,
          Options::Reflections, Options::BuildingDetail, Options::Physics, Options::TerrainDetail,
          Options::EffectsFidelity, Options::EffectsDensity, Options::ObjectScarring, Options::RainDetail})
    {
        kilobytes += SystemConfig::GetEstimatedMemoryUsage(KeyOf(GetInfo(list).setting),
                                                           mLists[list]->GetSelectedIndex());
    }
    kilobytes += SystemConfig::GetEstimatedMemoryUsage(KeyOf(GetInfo(Options::ModelDetail).setting),
                                                       int(GetValue(Options::ModelDetail)));
    return kilobytes / 1024;
}

OptionsMenu::MemoryClass OptionsMenu::ClassifyMemory(uint64_t needed, uint64_t physical,
                                                     uint64_t addressSpace)
{
    if (needed > addressSpace || 2 * needed > 5 * physical)
    {
        return TooMuch;
    }
    return needed > physical + SystemConfig::GetAllowableOverflow() / 1024 ? Tight : Fits;
}

OptionsMenu::MemoryClass OptionsMenu::ClassifyMemory()
{
    return ClassifyMemory(EstimateMemory(), GetPhysicalMegabytes(512), GetAddressSpaceMegabytes());
}

void OptionsMenu::UpdateMemoryBar()
{
    static constexpr UI::PackedColour colours[] = {0xFF00FF00, 0xFFFFFF00, 0xFFFF0000}; // by MemoryClass
    mMemory.SetProgress(float(EstimateMemory()));
    mMemory.SetProgressColour(colours[ClassifyMemory()]);
}
