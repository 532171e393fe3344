#pragma once

#include "kits/draw/Device.h"
#include "kits/fault/Format.h"

namespace ra
{
/// While it lives, what the device does is grouped under a label for graphics debuggers.
class DeviceEvent
{
public:
    DeviceEvent(const char* format, const char* name, uint32_t colour) : mDevice(FindDevice())
    {
        if (mDevice)
        {
            char label[128];
            Fault::FormatTo(label, sizeof label, format, name ? name : "");
            mDevice->BeginEvent(label, colour);
        }
    }

    ~DeviceEvent()
    {
        if (mDevice)
        {
            mDevice->EndEvent();
        }
    }

    DeviceEvent(const DeviceEvent&) = delete;
    DeviceEvent& operator=(const DeviceEvent&) = delete;

private:
    /// Null while nobody reads the labels.
    static sp::Device* FindDevice()
    {
        sp::Device* device = sp::Device::Instance();
        return device && device->ShowsEvents() ? device : nullptr;
    }

    sp::Device* const mDevice;
};
}
