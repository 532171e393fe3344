#include "app/GraphicsStart.h"

#include <algorithm>
#include <cmath>

#include "app/Messages.h"
#include "app/config/AppConfigFiles.h"
#include "app/config/GraphicsSettings.h"
#include "kits/draw/Device.h"
#include "kits/fault/Crash.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/host/File.h"
#include "kits/host/Options.h"
#include "kits/host/Window.h"
#include "kits/vault/FilePath.h"

namespace
{
constexpr int nullDeviceClass = 5;
constexpr int titleText = 2855;
constexpr const char* deviceKey = "screendevice";
constexpr uint32_t safeWidth = 1024, safeHeight = 768;

std::u16string GetMarkerPath()
{
    return Plat::File::GetPathUserStorage() + u"video_init.log";
}

bool Fail(int text, const std::string& trace)
{
    dbTimeStampedTracefAux("%s", trace);
    ShowMessage(titleText, text);
    return false;
}

}

void GraphicsStart::GammaCallback::Apply()
{
    const uint32_t step = SystemConfig::GetSetting("ScreenGamma");
    if (sp::Device* device = sp::Device::Instance(); device && step != SystemConfig::NoValue)
    {
        device->SetGamma(float(step) / 10 + 0.7f);
    }
}

bool GraphicsStart::Load()
{
    mChoice = DisplayChoice();
    const std::u16string marker = GetMarkerPath();
    if (FilePathHDRaw::UnaliasedFileType(marker) == FilePlain)
    {
        dbTimeStampedTracefAux(
            "GRAPHICSSETUP -- Previous run did not pass graphics setup stage, using default settings.");
    }
    else
    {
        ReadSavedChoice();
    }
    mChoice.isWindowed = Plat::Options::Exist("window");
    if (Plat::Options::Exist("norender"))
    {
        mRenderUi = mRenderWorld = false;
    }

    FilePathHDRaw::UnaliasedFileOpen(marker, StreamWrite); // closed at once
    if (!Start())
    {
        Unload();
        return false;
    }
    Plat::File::RemoveFile(marker);
    return true;
}

void GraphicsStart::Unload()
{
    dbCrashCallbackRmv(mCrashCallback);
    SystemConfig::UnregisterCallback(mGammaHandle);
    mGammaHandle = -1;
    sp::Device::Shutdown();
}

void GraphicsStart::ReadSavedChoice()
{
    DisplayChoice saved;
    const AppConfigFiles& files = *AppConfigFiles::Get();
    const bool hasDevice =
        files.user.GetString(deviceKey, saved.device) || files.application.GetString(deviceKey, saved.device);
    saved.width = SystemConfig::GetSetting("width");
    saved.height = SystemConfig::GetSetting("height");
    saved.multisample = SystemConfig::GetSetting("AntiAliasing");
    const uint32_t needed[] = {saved.width, saved.height, saved.multisample,
                               SystemConfig::GetSetting("ScreenGamma")};
    if (hasDevice && std::count(std::begin(needed), std::end(needed), SystemConfig::NoValue) == 0)
    {
        mChoice = saved;
    }
}

bool GraphicsStart::Start()
{
    const sp::Device::Requests requests = {{"EnableObjectScarring", 1}, {"NonPreferredDevice", 0}};
    if (!sp::Device::InspectDevices(requests) || sp::Device::GetDeviceList().empty())
    {
        return Fail(2850, "GAME -- No DrawKit drivers found. Verify that your system's graphics drivers are "
                          "properly installed.");
    }
    const std::vector<sp::DeviceInfo> devices = sp::Device::GetDeviceList();
    const bool isAutomatic = GraphicsSetup::UseAutomaticSettings() && !Plat::Options::Exist("nulldevice");
    const bool isChosen = !isAutomatic || ChooseAutomatically(devices);
    const sp::DeviceInfo* found = isChosen ? FindDevice(devices) : nullptr;
    if (!found)
    {
        return Fail(2850, "GAME -- Failed to find a supported hardware rendering device.");
    }

    sp::DeviceInfo info = *found;
    info.requestedLevel = GraphicsSettings::ReadCurrent(info).RequiredLevel(info);
    if (!sp::Device::Setup(info, "Data:Shaders", requests))
    {
        return Fail(2852, "GAME -- Failed to initialize drawkit");
    }
    sp::Device& device = *sp::Device::Instance();
    mChoice.multisample =
        std::min(mChoice.multisample, uint32_t(std::max(device.GetInfo().maxMultisample, 0)));
    if (isAutomatic)
    {
        ChooseResolution(device);
        SystemConfig::SetSetting({{KeyOf("width"), mChoice.width}, {KeyOf("height"), mChoice.height}});
    }
    Plat::Window::Show();
    if (!device.IsNull() && !SetMode(device))
    {
        return false;
    }
    Finish(device);
    return true;
}

bool GraphicsStart::ChooseAutomatically(const std::vector<sp::DeviceInfo>& devices)
{
    GraphicsSettings settings;
    const sp::DeviceInfo* device = GraphicsSetup::ChooseDevice(settings, devices);
    if (!device)
    {
        return false;
    }
    dbTimeStampedTracefAux("GRAPHICSSETUP -- quality chosen for \"%s\", speed %d of 5, %d MB",
                           device->description, device->tier, device->videoMemoryMB);
    mChoice.device = device->name;
    mChoice.multisample = uint32_t(settings[GraphicsSettings::AntiAliasing]);
    settings.Store();
    return true;
}

const sp::DeviceInfo* GraphicsStart::FindDevice(const std::vector<sp::DeviceInfo>& devices) const
{
    const sp::DeviceInfo* last = nullptr;
    for (const sp::DeviceInfo& device : devices)
    {
        if (Plat::Options::Exist("nulldevice"))
        {
            last = device.name == sp::NullDevice::k_DeviceName ? &device : last;
            continue;
        }
        if (device.deviceClass == nullDeviceClass)
        {
            continue;
        }
        last = &device;
        if (mChoice.device.empty() || Crt::StrICmp(device.name, mChoice.device) == 0)
        {
            break;
        }
    }
    return last;
}

/// A mode of the desktop's shape. Slow devices get the smallest one.
void GraphicsStart::ChooseResolution(const sp::Device& device)
{
    int desktopWidth = 0, desktopHeight = 0;
    device.GetDesktopSize(desktopWidth, desktopHeight);
    if (desktopHeight <= 0)
    {
        return;
    }
    const float aspect = float(desktopWidth) / float(desktopHeight);
    // By preference: the first one with a mode of that shape wins.
    uint32_t heights[] = {768, 720, 600, 1024, 960, 864, 900, 1050, 1200, 1080, 1152, 1600, 2048};
    if (device.GetInfo().tier == 0)
    {
        std::sort(std::begin(heights), std::end(heights));
    }
    for (const uint32_t height : heights)
    {
        for (const float tolerance : {0.01f, 0.1f, 0.2f, 0.3f})
        {
            for (const sp::DisplayMode& mode : device.GetInfo().modes)
            {
                const float shape = float(mode.width) / float(mode.height);
                if (mode.height == height && std::abs(shape - aspect) < tolerance)
                {
                    mChoice.width = mode.width;
                    mChoice.height = mode.height;
                    return;
                }
            }
        }
    }
}

bool GraphicsStart::FindMode(const sp::Device& device, sp::DisplayMode& mode) const
{
    const std::vector<sp::DisplayMode>& modes = device.GetInfo().modes;
    for (const auto& [width, height] :
         {std::pair(mChoice.width, mChoice.height), std::pair(safeWidth, safeHeight)})
    {
        const auto fits = [=](const sp::DisplayMode& candidate) {
            return candidate.bitsPerPixel >= 32 && candidate.width == width && candidate.height == height;
        };
        if (const auto found = std::find_if(modes.begin(), modes.end(), fits); found != modes.end())
        {
            mode = *found;
            return true;
        }
    }
    return false;
}

bool GraphicsStart::SetMode(sp::Device& device)
{
    sp::DisplayMode mode{mChoice.width, mChoice.height, 0};
    if (mChoice.isWindowed)
    {
        dbTimeStampedTracefAux("GAME -- Resolution set to %dx%d (windowed).", mode.width, mode.height);
        Plat::Window::SetWindowSize(0, 0, int(mode.width), int(mode.height));
        if (Plat::Options::Exist("takefocus"))
        {
            dbTimeStampedTracefAux("GAME -- Trying to take the window focus.");
            Plat::Window::TakeWindowFocus();
        }
    }
    else
    {
        if (!FindMode(device, mode))
        {
            // The screen is smaller than the one that the choice was made for, which stays for that.
            ChooseResolution(device);
        }
        if (!FindMode(device, mode))
        {
            int width = 0, height = 0;
            device.GetDesktopSize(width, height);
            return Fail(2853,
                        Fault::Format("GAME -- Failed to find a working fullscreen mode matching %dx%d for "
                                      "device %s (%s). Desktop is %dx%d",
                                      mChoice.width, mChoice.height, device.GetInfo().name,
                                      device.GetInfo().description, width, height));
        }
        dbTimeStampedTracefAux("GAME -- Resolution set to %dx%d (fullscreen).", mode.width, mode.height);
        Plat::Window::SetFullscreenSize(int(mode.width), int(mode.height));
    }
    mode.flags |= 15; // the four bits that every usable mode has, see DisplayModeChoice::List
    mode.windowFlags = (mode.windowFlags & ~1u) | uint32_t(mChoice.isWindowed);
    mode.multisample = mChoice.multisample;
    return device.SetMode(mode) || FallBack(device, mode);
}

bool GraphicsStart::FallBack(sp::Device& device, sp::DisplayMode& mode) const
{
    if (Plat::Options::Exist("configtest"))
    {
        dbTimeStampedTracefAux("Unable to start with specified mode. Skipping test.");
        return false;
    }
    dbTimeStampedTracefAux("GRAPHICSSETUP -- Failed to set desired mode, falling back to defaults.");
    mode = {safeWidth, safeHeight};
    SystemConfig::SetSetting(
        {{KeyOf("width"), safeWidth}, {KeyOf("height"), safeHeight}, {KeyOf("AntiAliasing"), 0}});
    Plat::Window::SetFullscreenSize(int(safeWidth), int(safeHeight));
    return device.SetMode(mode) ||
           Fail(2854, "GAME -- Failed to set a working mode in DrawKit. This could be due to old drivers.");
}

void GraphicsStart::Finish(const sp::Device& device)
{
    mCrashCallback = dbCrashCallbackAdd(-1, [] {
        sp::Device* current = sp::Device::Instance();
        return current ? current->GetCrashInfo() : std::string();
    });
    if (!device.IsNull())
    {
        AppConfigFiles::Get()->user.SetSection("");
        AppConfigFiles::Get()->user.SetString(deviceKey, device.GetInfo().name);
    }
    mGammaHandle = SystemConfig::RegisterCallback(&mGamma, {KeyOf("ScreenGamma")});
    mGamma.Apply();
}
