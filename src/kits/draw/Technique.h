#pragma once

#include "kits/draw/Device.h"

namespace sp
{
/// What is drawn while it lives is drawn with the technique too.
class TechniqueScope
{
public:
    TechniqueScope(Device& device, Dictionary::Key technique, bool isOn = true)
        : mDevice(isOn ? &device : nullptr)
    {
        if (mDevice)
        {
            mDevice->PushTechnique(technique);
        }
    }
    ~TechniqueScope()
    {
        if (mDevice)
        {
            mDevice->PopTechnique();
        }
    }
    TechniqueScope(const TechniqueScope&) = delete;
    TechniqueScope& operator=(const TechniqueScope&) = delete;

private:
    Device* mDevice;
};
}
