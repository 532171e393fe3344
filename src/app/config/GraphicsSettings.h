#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "kits/core/Dictionary.h"

namespace sp
{
struct DeviceInfo;
}

/// The sixteen settings of graphics quality. The settings store keeps them under their names.
///
/// The values of most settings ask for a render device of some level. For textures, trees and terrain 0 is
/// the richest value, for all others the cheapest.
struct GraphicsSettings
{
    enum Setting : int
    {
        ShaderQuality,
        ModelQuality,
        AntiAliasing,
        TextureDetail,
        Shadows,
        Reflections,
        PostProcessing,
        ObjectScarring,
        Ribbons,
        Physics,
        ModelDetail,
        TreeDetail,
        TerrainDetail,
        EffectsFidelity,
        EffectsDensity,
        RainDetail,
        SettingCount
    };

    static Dictionary::Key GetKey(Setting setting);

    int32_t& operator[](Setting setting) { return values[size_t(setting)]; }
    int32_t operator[](Setting setting) const { return values[size_t(setting)]; }

    /// Steps every value towards the cheap end until a device of this level can do it.
    void ApplyDefaults(int featureLevel);

    /// The stored settings, limited to what the devices of this machine can do. Writes back what it changed.
    static GraphicsSettings ReadCurrent(const sp::DeviceInfo& device);
    void Store() const;

    /// The level that the render device is asked to start with.
    int RequiredLevel(const sp::DeviceInfo& device) const;

    /// The detail of models may differ by 2, which no slider shows.
    bool Equal(const GraphicsSettings& other) const;

    std::array<int32_t, SettingCount> values{};
};

/// A resolution that the player can choose.
struct DisplayModeChoice
{
    uint32_t width, height;
    bool isWide; // 16:10 or wider

    /// Of the render device, the largest first; none without a device.
    static std::vector<DisplayModeChoice> List();
};

/// Chooses device and quality for a player without saved settings.
namespace GraphicsSetup
{
/// What the choice rests on.
struct Machine
{
    uint32_t memoryMB;
    bool hasVideoMemoryHotfix; // one old system reports more video memory than it can use

    static Machine Measure();
};

/// Fills the settings that suit this machine and the best of the devices. Null: none may be chosen.
const sp::DeviceInfo* ChooseDevice(GraphicsSettings& out, const std::vector<sp::DeviceInfo>& devices,
                                   const Machine& machine = Machine::Measure());

/// The player has no saved settings, or asks for new ones with the option "AutoConfig".
bool UseAutomaticSettings();

/// Tells the above whether there were saved settings.
void SetHasSavedSettings(bool has);
}
