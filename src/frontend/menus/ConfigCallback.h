#pragma once

#include "kits/core/SystemConfig.h"

/// Watches the settings that the running program can't follow, and restarts it for them. Where the display
/// changes it notes the old values, to which the program falls back unless the player keeps the new ones.
class ConfigCallback final : public SystemConfig::Callback
{
public:
    ~ConfigCallback() override { Unregister(); }

    void Register();
    void Unregister();

    /// Right before the settings are written.
    void BeginChange();
    bool IsRestartPending() const { return mIsRestartPending; }

    /// After the restart the player is asked whether to keep the new display.
    bool IsDisplayOnTrial() const { return mIsDisplayOnTrial; }

    /// One sample a pixel is no antialiasing either.
    static uint32_t GetAntiAliasingId(uint32_t samples) { return samples == 1 ? 0 : samples; }

private:
    void OnSettingChanged(Dictionary::Key key, uint32_t oldValue, uint32_t newValue) override;
    bool ChangesDevice() const;
    void StorePreviousSettings() const;

    uint32_t mPreviousWidth = SystemConfig::NoValue, mPreviousHeight = SystemConfig::NoValue;
    uint32_t mPreviousModelQuality = SystemConfig::NoValue;
    int mHandle = -1;
    bool mIsRestartPending = false, mIsDisplayOnTrial = false;
};
