#include "app/config/GraphicsSettings.h"

#include <algorithm>
#include <cstdlib>
#include <span>

#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"
#include "kits/host/Options.h"
#include "kits/host/System.h"

namespace
{
constexpr const char* names[] = {"ShaderQuality", "ModelQuality",    "AntiAliasing",   "TextureDetail",
                                 "Shadows",       "Reflections",     "PostProcessing", "ObjectScarring",
                                 "ribbons",       "Physics",         "ModelDetail",    "TreeDetail",
                                 "TerrainDetail", "EffectsFidelity", "EffectsDensity", "RainDetail"};
static_assert(std::size(names) == GraphicsSettings::SettingCount);

/// The device level that each value of a setting needs. The cheapest value needs none.
struct LevelTable
{
    std::vector<int> levels; // empty: every device can do every value
    bool isCheapEndHigh = false;

    int GetLast() const { return int(levels.size()) - 1; }

    /// A value inside the table that a device of this level can do.
    int32_t Limit(int32_t value, int level) const
    {
        if (levels.empty())
        {
            return value;
        }
        const int cheapEnd = isCheapEndHigh ? GetLast() : 0;
        int limited = std::clamp(value, 0, GetLast());
        while (levels[size_t(limited)] > level && limited != cheapEnd)
        {
            limited += isCheapEndHigh ? 1 : -1;
        }
        return limited;
    }
};

const LevelTable& GetLevels(GraphicsSettings::Setting setting)
{
    static const LevelTable tables[GraphicsSettings::SettingCount] = {
        {{0, 2, 4}},          // ShaderQuality
        {{0, 0}},             // ModelQuality
        {},                   // AntiAliasing
        {{0, 0, 0, 0}, true}, // TextureDetail
        {{0, 2, 2, 3}},       // Shadows
        {{0, 2}},             // Reflections
        {{0, 2}},             // PostProcessing
        {{0, 2}},             // ObjectScarring
        {{0, 1}},             // Ribbons
        {{0, 0, 0, 0}},       // Physics
        {},                   // ModelDetail
        {{2, 2, 0}, true},    // TreeDetail
        {{4, 2, 2, 0}, true}, // TerrainDetail
        {{0, 2, 2, 3}},       // EffectsFidelity
        {{0, 0, 0, 0}},       // EffectsDensity
        {},                   // RainDetail
    };
    return tables[setting];
}

GraphicsSettings::Setting operator++(GraphicsSettings::Setting& setting)
{
    return setting = GraphicsSettings::Setting(setting + 1);
}

constexpr GraphicsSettings::Setting first = GraphicsSettings::ShaderQuality;
constexpr int nullDeviceClass = 5; // never chosen by itself

/// The best class among this device and the machine's other devices, the null device excepted.
int GetBestClass(const sp::DeviceInfo& device)
{
    int best = device.deviceClass;
    for (const sp::DeviceInfo& other : sp::Device::GetDeviceList())
    {
        best = std::max(best, other.deviceClass == nullDeviceClass ? 0 : other.deviceClass);
    }
    return best;
}

bool CanScar(const sp::DeviceInfo& device)
{
    return device.GetCapability("EnableObjectScarring", 1) != 0;
}

uint32_t RoundUpTo16(uint32_t megabytes)
{
    return (megabytes + 15) / 16 * 16;
}

bool hasSavedSettings = false;

/// The first that isn't marked as a makeshift, else the first.
const sp::DeviceInfo* FindBestDevice(const std::vector<sp::DeviceInfo>& devices)
{
    const sp::DeviceInfo* makeshift = nullptr;
    for (const sp::DeviceInfo& candidate : devices)
    {
        if (candidate.deviceClass == nullDeviceClass)
        {
            continue;
        }
        if (candidate.GetCapability("NonPreferredDevice", 0) != 1)
        {
            return &candidate;
        }
        makeshift = makeshift ? makeshift : &candidate;
    }
    return makeshift;
}
}

Dictionary::Key GraphicsSettings::GetKey(Setting setting)
{
    return Dictionary::Instance().GetKey(names[setting]);
}

void GraphicsSettings::ApplyDefaults(int featureLevel)
{
    for (Setting setting = first; setting < SettingCount; ++setting)
    {
        (*this)[setting] = GetLevels(setting).Limit((*this)[setting], featureLevel);
    }
}

GraphicsSettings GraphicsSettings::ReadCurrent(const sp::DeviceInfo& device)
{
    GraphicsSettings settings;
    const int level = GetBestClass(device);
    for (Setting setting = first; setting < SettingCount; ++setting)
    {
        const uint32_t stored = SystemConfig::GetSetting(GetKey(setting));
        int32_t value = GetLevels(setting).Limit(int32_t(stored), level);
        if (setting == ObjectScarring && !CanScar(device))
        {
            value = 0;
        }
        if (uint32_t(value) != stored && stored != SystemConfig::NoValue)
        {
            SystemConfig::SetSetting(GetKey(setting), uint32_t(value));
        }
        settings[setting] = value;
    }
    return settings;
}

void GraphicsSettings::Store() const
{
    std::vector<std::pair<Dictionary::Key, uint32_t>> list;
    for (Setting setting = first; setting < SettingCount; ++setting)
    {
        list.emplace_back(GetKey(setting), uint32_t((*this)[setting]));
    }
    SystemConfig::SetSetting(list);
}

int GraphicsSettings::RequiredLevel(const sp::DeviceInfo& device) const
{
    int required = device.deviceClass >= 1 ? 1 : 0;
    for (Setting setting = first; setting < SettingCount; ++setting)
    {
        if (const LevelTable& table = GetLevels(setting); !table.levels.empty())
        {
            const int value = std::clamp((*this)[setting], 0, table.GetLast());
            required = std::max(required, table.levels[size_t(value)]);
        }
    }
    const int best = GetBestClass(device);
    required = std::min(best, required);
    return required == 2 && best >= 3 ? 3 : required; // such devices have no level 2
}

bool GraphicsSettings::Equal(const GraphicsSettings& other) const
{
    for (Setting setting = first; setting < SettingCount; ++setting)
    {
        const int difference = std::abs((*this)[setting] - other[setting]);
        if (difference > (setting == ModelDetail ? 2 : 0))
        {
            return false;
        }
    }
    return true;
}

std::vector<DisplayModeChoice> DisplayModeChoice::List()
{
    std::vector<DisplayModeChoice> choices;
    const sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return choices;
    }
    int desktopWidth = 0, desktopHeight = 0;
    device->GetDesktopSize(desktopWidth, desktopHeight);
    const bool isDesktopTheLimit = device->GetInfo().capabilityFlags & 1;
    for (const sp::DisplayMode& mode : device->GetInfo().modes)
    {
        const bool isUsable = mode.bitsPerPixel == 32 && (mode.flags & 15) == 15 && mode.flag == 0;
        const bool fits =
            !isDesktopTheLimit || (int(mode.width) <= desktopWidth && int(mode.height) <= desktopHeight);
        if (isUsable && fits && mode.width >= 800 && mode.height >= 600)
        {
            choices.push_back({mode.width, mode.height, mode.width * 5 >= mode.height * 8});
        }
    }
    std::stable_sort(choices.begin(), choices.end(), [](const auto& a, const auto& b) {
        return a.width != b.width ? a.width > b.width : a.height > b.height;
    });
    return choices;
}

GraphicsSetup::Machine GraphicsSetup::Machine::Measure()
{
    Machine machine{1024, true};
    Plat::System::GetPhysicalMemoryTotal(machine.memoryMB);
    return machine;
}

const sp::DeviceInfo* GraphicsSetup::ChooseDevice(GraphicsSettings& out,
                                                  const std::vector<sp::DeviceInfo>& devices,
                                                  const Machine& machine)
{
    const sp::DeviceInfo* device = FindBestDevice(devices);
    if (!device)
    {
        return nullptr;
    }

    const uint32_t memory = RoundUpTo16(machine.memoryMB);
    const uint32_t videoMemory = RoundUpTo16(uint32_t(std::max(device->videoMemoryMB, 0)));
    const int speed = std::clamp(device->tier, 1, 5) - 1;
    const int level = device->featureLevel;
    const int isLevel4 = level >= 4;

    // Shortage of memory and of video memory: 0 none, 3 the worst.
    const int memoryShortage = memory <= 512 ? 3 : memory <= 768 ? 2 : memory <= 1024 ? 1 : 0;
    int videoShortage = videoMemory < 128 ? 3 : videoMemory < 256 ? 2 : videoMemory < 512 ? 1 : 0;
    if (isLevel4 && videoMemory < 512)
    {
        videoShortage = std::min(videoShortage + 1, 3);
    }
    const int shortage = memoryShortage == 3                         ? 3
                         : videoShortage == 0 && memoryShortage == 2 ? 1
                                                                     : videoShortage;
    int textureShortage = machine.hasVideoMemoryHotfix ? shortage : std::max(shortage, 1);
    if (memory <= 768)
    {
        textureShortage = std::max(textureShortage, 2);
        videoShortage = std::max(videoShortage, 2);
    }
    else if (memory <= 1024)
    {
        textureShortage = std::max(textureShortage, 1);
        videoShortage = std::max(videoShortage, 1);
    }
    else if (memory <= 1536)
    {
        textureShortage = std::max(textureShortage, 1);
    }

    const int spare = std::max(isLevel4, speed - shortage);
    const int speedUpTo3 = std::min(speed, 3);
    const bool hasVideoMemory = videoShortage <= 1;
    out[GraphicsSettings::ShaderQuality] = level >= 4 ? 2 : level >= 2 ? 1 : 0;
    out[GraphicsSettings::ModelQuality] = memory >= 768 && videoShortage <= 2;
    out[GraphicsSettings::AntiAliasing] = speed >= 3;
    out[GraphicsSettings::TextureDetail] = textureShortage;
    out[GraphicsSettings::Shadows] = std::min(spare, 3);
    out[GraphicsSettings::Reflections] = shortage <= 1 && speed >= 2;
    out[GraphicsSettings::PostProcessing] = hasVideoMemory && speed >= 2;
    out[GraphicsSettings::ObjectScarring] = CanScar(*device) && hasVideoMemory && speed >= 2;
    out[GraphicsSettings::Ribbons] = hasVideoMemory && speed >= 1;
    out[GraphicsSettings::Physics] = 3 - shortage;
    out[GraphicsSettings::ModelDetail] = speedUpTo3 * 128;
    out[GraphicsSettings::TreeDetail] = std::min(3 - speedUpTo3, 2);
    out[GraphicsSettings::TerrainDetail] = std::min(4 - speed, 3);
    out[GraphicsSettings::EffectsFidelity] = 3 - videoShortage;
    out[GraphicsSettings::EffectsDensity] = speedUpTo3;
    out[GraphicsSettings::RainDetail] = std::min(spare, 2);
    out.ApplyDefaults(level);
    return device;
}

bool GraphicsSetup::UseAutomaticSettings()
{
    return !hasSavedSettings || Plat::Options::Exist("AutoConfig");
}

void GraphicsSetup::SetHasSavedSettings(bool has)
{
    hasSavedSettings = has;
}
