#pragma once

#include <cstdlib>

#include "kits/draw/Device.h"
#include "kits/host/Window.h"
#include "kits/vault/FilePath.h"
#include "tests/support/Folders.h"

/// Sets the device up with the game's shaders: the null device unless the test looks at pixels. Null when
/// that fails. The caller shuts it down.
inline sp::Device* StartTestDevice(bool draws, uint32_t width, uint32_t height)
{
    if (draws)
    {
        static const bool hasWindow = [] {
            setenv("SDL_VIDEODRIVER", "offscreen", 0);
            return Plat::Window::Setup();
        }();
        if (!hasWindow)
        {
            return nullptr;
        }
    }
    FilePath::AddAlias("shaders", "game", 0,
                       FilePathHD::Create((WrittenDataFolder() + "/Shaders").c_str(), 1, false, false));
    sp::Device::InspectDevices({});
    const std::vector<sp::DeviceInfo> devices = sp::Device::GetDeviceList();
    const bool isReady = sp::Device::Setup(draws ? devices.front() : devices.back(), "shaders:", {}) &&
                         sp::Device::Instance()->SetMode({.width = width, .height = height});
    return isReady ? sp::Device::Instance() : nullptr;
}
