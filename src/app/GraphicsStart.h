#pragma once

#include <string>
#include <vector>

#include "kits/core/SystemConfig.h"

namespace sp
{
class Device;
struct DeviceInfo;
struct DisplayMode;
}

/// Finds a render device, settles quality and display mode, and starts it.
///
/// While this goes on, the file "video_init.log" lies in the user's folder. One that is left over tells of a
/// start that failed or crashed: the next one then ignores the saved device and mode.
class GraphicsStart
{
public:
    /// The option "norender" switches both off.
    GraphicsStart(bool& renderUi, bool& renderWorld) : mRenderUi(renderUi), mRenderWorld(renderWorld) {}

    /// False: the player has been told why.
    bool Load();
    void Unload();

private:
    /// What the player wants, in numbers of the settings store.
    struct DisplayChoice
    {
        std::string device;
        uint32_t width = 1024, height = 768;
        bool isWindowed = false;
        uint32_t multisample = 0;
    };

    class GammaCallback : public SystemConfig::Callback
    {
    public:
        void OnSettingChanged(Dictionary::Key, uint32_t, uint32_t) override { Apply(); }
        void Apply();
    };

    void ReadSavedChoice();
    bool Start();
    bool ChooseAutomatically(const std::vector<sp::DeviceInfo>& devices);
    const sp::DeviceInfo* FindDevice(const std::vector<sp::DeviceInfo>& devices) const;
    void ChooseResolution(const sp::Device& device);
    bool FindMode(const sp::Device& device, sp::DisplayMode& mode) const;
    bool SetMode(sp::Device& device);
    bool FallBack(sp::Device& device, sp::DisplayMode& mode) const;
    void Finish(const sp::Device& device);

    bool& mRenderUi;
    bool& mRenderWorld;
    DisplayChoice mChoice;
    GammaCallback mGamma;
    int mGammaHandle = -1;
    int mCrashCallback = 0;
};
