#include "frontend/menus/ConfigCallback.h"

#include "app/GameApp.h"
#include "app/config/GraphicsSettings.h"
#include "kits/draw/Device.h"
#include "kits/panel/ScreenManager.h"

namespace
{
/// The level that the device was started with.
int GetRunningLevel(const sp::DeviceInfo& device)
{
    return device.requestedLevel > 0 ? device.requestedLevel : device.currentLevel;
}

bool NeedsFreshStart(Dictionary::Key key)
{
    static constexpr const char* settings[] = {"SoundConfig",    "ModelQuality",   "EffectsFidelity",
                                               "TextureDetail",  "ObjectScarring", "Shadows",
                                               "EffectsDensity", "SoundFrequency"};
    return std::ranges::any_of(settings, [=](const char* name) { return KeyOf(name) == key; });
}
}

void ConfigCallback::Register()
{
    std::vector<Dictionary::Key> keys;
    for (const char* name : {"width", "height", "AntiAliasing", "ShaderQuality", "TextureDetail",
                             "ModelQuality", "ObjectScarring", "Shadows", "TreeDetail", "EffectsDensity",
                             "EffectsFidelity", "SoundConfig", "SoundFrequency"})
    {
        keys.push_back(KeyOf(name));
    }
    Unregister();
    mHandle = SystemConfig::RegisterCallback(this, keys);
    BeginChange();
}

void ConfigCallback::Unregister()
{
    SystemConfig::UnregisterCallback(std::exchange(mHandle, -1));
}

void ConfigCallback::BeginChange()
{
    mIsRestartPending = mIsDisplayOnTrial = false;
    mPreviousWidth = SystemConfig::GetSetting("width");
    mPreviousHeight = SystemConfig::GetSetting("height");
    mPreviousModelQuality = SystemConfig::GetSetting("ModelQuality");
}

void ConfigCallback::OnSettingChanged(Dictionary::Key key, uint32_t oldValue, uint32_t newValue)
{
    if (!sp::Device::Instance() || mIsRestartPending)
    {
        return;
    }
    const bool changesDevice = ChangesDevice();
    if (!changesDevice &&
        !(newValue != SystemConfig::NoValue && newValue != oldValue && NeedsFreshStart(key)))
    {
        return;
    }
    mIsRestartPending = true;
    mIsDisplayOnTrial = changesDevice;
    if (changesDevice)
    {
        StorePreviousSettings();
    }
    UI::ScreenManager::i()->DeactivateAllScreens();
    UI::ScreenManager::i()->Flush();
    GameApp::Get()->RequestRestart(changesDevice ? GameApp::DeviceChanged : GameApp::SettingsChanged);
}

bool ConfigCallback::ChangesDevice() const
{
    const sp::Device& device = *sp::Device::Instance();
    const uint32_t width = SystemConfig::GetSetting("width"), height = SystemConfig::GetSetting("height");
    const uint32_t antiAliasing = SystemConfig::GetSetting("AntiAliasing");
    if (width == SystemConfig::NoValue || height == SystemConfig::NoValue ||
        antiAliasing == SystemConfig::NoValue)
    {
        return false;
    }
    const sp::DeviceInfo& info = device.GetInfo();
    return width != mPreviousWidth || height != mPreviousHeight ||
           GetAntiAliasingId(antiAliasing) != GetAntiAliasingId(device.GetMode().multisample) ||
           GraphicsSettings::ReadCurrent(info).RequiredLevel(info) != GetRunningLevel(info) ||
           SystemConfig::GetSetting("ModelQuality") != mPreviousModelQuality;
}

void ConfigCallback::StorePreviousSettings() const
{
    const sp::Device& device = *sp::Device::Instance();
    const int level = GetRunningLevel(device.GetInfo());
    SystemConfig::SetSetting({{KeyOf("PrevWidth"), mPreviousWidth},
                              {KeyOf("PrevHeight"), mPreviousHeight},
                              {KeyOf("PrevAAModeIndex"), GetAntiAliasingId(device.GetMode().multisample)},
                              {KeyOf("PrevShaderQuality"), level >= 4   ? 2
                                                           : level >= 2 ? 1
                                                                        : 0},
                              {KeyOf("PrevModelQuality"), mPreviousModelQuality}});
}
