#pragma once

#include "kits/draw/Device.h"

namespace sp
{
// What these set on the device holds for all draws while they live.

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

class OptionScope
{
public:
    OptionScope(Device& device, Dictionary::Key option, Dictionary::Key value, bool isOn = true)
        : mDevice(isOn ? &device : nullptr), mOption(option)
    {
        if (mDevice)
        {
            mDevice->PushOption(option, value);
        }
    }
    ~OptionScope()
    {
        if (mDevice)
        {
            mDevice->PopOption(mOption);
        }
    }
    OptionScope(const OptionScope&) = delete;
    OptionScope& operator=(const OptionScope&) = delete;

private:
    Device* mDevice;
    const Dictionary::Key mOption;
};

class RenderStateScope
{
public:
    /// Does nothing without a device.
    RenderStateScope(Device* device, RenderState state, uint32_t value, bool isOn = true)
        : mDevice(isOn ? device : nullptr), mState(state),
          mBefore(mDevice ? mDevice->SetRenderState(state, value) : 0)
    {}
    ~RenderStateScope()
    {
        if (mDevice)
        {
            mDevice->SetRenderState(mState, mBefore);
        }
    }
    RenderStateScope(const RenderStateScope&) = delete;
    RenderStateScope& operator=(const RenderStateScope&) = delete;

private:
    Device* mDevice;
    const RenderState mState;
    const uint32_t mBefore;
};

/// One matrix. The present one is kept for later, and may be changed freely meanwhile.
class TransformScope
{
public:
    TransformScope(Device& device, TransformKind kind) : mDevice(device), mKind(kind)
    {
        mDevice.PushTransform(kind);
    }
    TransformScope(Device& device, TransformKind kind, const Math::Matrix4f& matrix)
        : TransformScope(device, kind)
    {
        mDevice.SetTransform(kind, matrix);
    }
    ~TransformScope() { mDevice.PopTransform(mKind); }
    TransformScope(const TransformScope&) = delete;
    TransformScope& operator=(const TransformScope&) = delete;

private:
    Device& mDevice;
    const TransformKind mKind;
};

/// All three matrices: `view` alone leads from the vertices to the screen.
class FlatScope
{
public:
    explicit FlatScope(Device& device, const Math::Matrix4f& view = Math::Identity4) : mDevice(device)
    {
        mDevice.PushTransforms(Math::Identity4, view);
    }
    ~FlatScope() { mDevice.PopTransforms(); }
    FlatScope(const FlatScope&) = delete;
    FlatScope& operator=(const FlatScope&) = delete;

private:
    Device& mDevice;
};

/// For FlatScope: vertices are fractions of the target, from the top left.
inline constexpr Math::Matrix4f ViewFractions{{{2, 0, 0, 0}, {0, -2, 0, 0}, {0, 0, 1, 0}, {-1, 1, 0, 1}}};
}
