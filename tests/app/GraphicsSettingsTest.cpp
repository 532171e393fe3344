/*
 * Checks which device is chosen, which settings it gets, and how stored settings are brought into
 * its range. MakeDevice describes made-up devices, so the results don't depend on the machine that
 * runs the tests. ChooseDevice gets a list of them and fills in the settings, while ReadCurrent
 * takes the values from SystemConfig, which has to be initialized first.
 */
#include "app/config/GraphicsSettings.h"

#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"

#include <gtest/gtest.h>

namespace
{
using S = GraphicsSettings;

sp::DeviceInfo MakeDevice(const char* name, int deviceClass, bool isPreferred = true)
{
    sp::DeviceInfo device;
    device.name = name;
    device.deviceClass = deviceClass;
    device.featureLevel = 3;
    device.tier = 3;
    device.videoMemoryMB = 256;
    device.maxMultisample = 0;
    if (!isPreferred)
    {
        // A device counts as preferred unless it has this capability.
        device.capabilities = {{"NonPreferredDevice", 1}};
    }
    return device;
}
}

TEST(GraphicsSettings, FitTheMachine)
{
    GraphicsSettings settings;
    const std::vector<sp::DeviceInfo> devices = {MakeDevice("middling", 3)};
    ASSERT_TRUE(GraphicsSetup::ChooseDevice(settings, devices, {1024, true}));
    // The values stand in the order of the settings, so adding or moving a setting shifts this
    // list and the one below.
    const std::array<int32_t, S::SettingCount> expected = {1, 1, 0, 1, 1, 1, 1, 1, 1, 2, 256, 1, 2, 2, 2, 1};
    EXPECT_EQ(settings.values, expected);

    sp::DeviceInfo strong = devices[0];
    strong.featureLevel = 4;
    strong.tier = 5;
    strong.videoMemoryMB = 8192;
    ASSERT_TRUE(GraphicsSetup::ChooseDevice(settings, {strong}, {16000, true}));
    const std::array<int32_t, S::SettingCount> best = {2, 1, 1, 0, 3, 1, 1, 1, 1, 3, 384, 0, 0, 3, 3, 2};
    EXPECT_EQ(settings.values, best);
}

TEST(GraphicsSettings, APreferredDeviceWinsAndTheNullDeviceNever)
{
    GraphicsSettings settings;
    const sp::DeviceInfo null = MakeDevice("null", 5), poor = MakeDevice("poor", 3, false),
                         poorer = MakeDevice("poorer", 3, false), good = MakeDevice("good", 3);
    // The null device stands first in the lists and still loses. Between two that aren't preferred
    // the earlier one wins.
    EXPECT_EQ(GraphicsSetup::ChooseDevice(settings, {null, poor, good})->name, "good");
    EXPECT_EQ(GraphicsSetup::ChooseDevice(settings, {null, poor, poorer})->name, "poor");
    EXPECT_EQ(GraphicsSetup::ChooseDevice(settings, {null}), nullptr);
    EXPECT_EQ(GraphicsSetup::ChooseDevice(settings, {}), nullptr);
}

TEST(GraphicsSettings, StoredOnesAreLimitedToTheDevice)
{
    SystemConfig::Initialize();
    const auto store = [](S::Setting setting, uint32_t value) {
        SystemConfig::SetSetting(S::GetKey(setting), value);
    };
    store(S::ShaderQuality, 2);
    store(S::TerrainDetail, 0);
    store(S::Physics, 77); // by hand
    store(S::ModelDetail, 300);
    const sp::DeviceInfo device = MakeDevice("middling", 3);
    const GraphicsSettings settings = GraphicsSettings::ReadCurrent(device);
    EXPECT_EQ(settings[S::ShaderQuality], 1);
    EXPECT_EQ(settings[S::TerrainDetail], 1);
    EXPECT_EQ(settings[S::Physics], 3);
    EXPECT_EQ(settings[S::ModelDetail], 300);
    // Limited values are written back to the configuration, while a setting that wasn't stored
    // isn't added to it.
    EXPECT_EQ(SystemConfig::GetSetting("ShaderQuality"), 1u);
    EXPECT_EQ(SystemConfig::GetSetting("TreeDetail"), SystemConfig::NoValue);
    EXPECT_EQ(settings.RequiredLevel(device), 3);
    EXPECT_EQ(settings.RequiredLevel(MakeDevice("old", 1)), 1);

    GraphicsSettings other = settings;
    // Model detail may differ by 2 and still count as equal: 300 matches 302 but not 303.
    other[S::ModelDetail] += 2;
    EXPECT_TRUE(settings.Equal(other));
    ++other[S::ModelDetail];
    EXPECT_FALSE(settings.Equal(other));
    SystemConfig::Shutdown();
}
