#include "renderanim/anim/KeyFramedAnim.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "kits/calc/Vector.h"
#include "kits/fault/Format.h"
#include "kits/vault/Chunky.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/anim/Rotation.h"

namespace ra
{
namespace
{
constexpr float PackedRotationScale = 32767;
constexpr size_t SmallestChannel = 4 + 1 + 4; // bytes: name, type, number of keys
constexpr size_t SmallestKey = 4 + 4;

void RequireOfChannel(bool holds, Dictionary::Key key, const char* what)
{
    if (!holds)
    {
        throw std::runtime_error(
            Fault::Format("Animation channel [%s] %s.", Dictionary::Instance().GetString(key), what));
    }
}

/// Of values that are nothing but floats.
template<class T> void RequireFiniteValues(std::span<const T> values, Dictionary::Key key)
{
    RequireOfChannel(IsValidFloatArray(reinterpret_cast<const float*>(values.data()),
                                       values.size_bytes() / sizeof(float), FloatCheckFinite),
                     key, "holds a number that is not finite");
}
}

KeyFramedAnim::KeyFramedAnim(const char* name, float duration) : mDuration(duration)
{
    if (!std::isfinite(duration) || duration < 0)
    {
        throw std::runtime_error(Fault::Format("Animation [%s] has an invalid duration.", name));
    }
    SetName(name);
}

void KeyFramedAnim::AddTimes(Dictionary::Key key, ChannelType type, std::span<const float> times,
                             size_t valueCount, size_t firstValue)
{
    RequireOfChannel(mChannels.size() < MaxChannels, key, "is one too many");
    RequireOfChannel(!times.empty() && times.size() == valueCount, key, "needs keys, each with a value");
    RequireFiniteValues(times, key);
    RequireOfChannel(std::ranges::is_sorted(times), key, "has keys out of order");
    const float span = times.back() - times.front();
    mChannels.push_back({key, type, uint32_t(times.size()), uint32_t(mTimes.size()), uint32_t(firstValue),
                         span > 0 ? float(times.size() - 1) / span : 0});
    mTimes.insert(mTimes.end(), times.begin(), times.end());
}

void KeyFramedAnim::AddChannel(Dictionary::Key key, std::span<const float> times,
                               std::span<const TransformSample> values)
{
    RequireFiniteValues(values, key);
    for (const TransformSample& value : values)
    {
        RequireOfChannel(std::isnormal(Math::Dot(value.rotation, value.rotation)), key,
                         "holds an invalid rotation");
    }
    AddTimes(key, ChannelType::Transform, times, values.size(), mTransforms.size());
    for (TransformSample value : values)
    {
        Quaternion::Normalize(value.rotation);
        mTransforms.push_back(value);
    }
}

void KeyFramedAnim::AddChannel(Dictionary::Key key, std::span<const float> times,
                               std::span<const float> values)
{
    RequireFiniteValues(values, key);
    AddTimes(key, ChannelType::Float, times, values.size(), mFloats.size());
    mFloats.insert(mFloats.end(), values.begin(), values.end());
}

void KeyFramedAnim::AddChannel(Dictionary::Key key, std::span<const float> times,
                               std::span<const Math::Vector4f> values)
{
    RequireFiniteValues(values, key);
    AddTimes(key, ChannelType::Vector4, times, values.size(), mVectors.size());
    mVectors.insert(mVectors.end(), values.begin(), values.end());
}

Dictionary::Key KeyFramedAnim::GetChannelKey(uint32_t channel) const
{
    return channel < mChannels.size() ? mChannels[channel].key : Dictionary::Key::INVALID;
}

const RunTimeStruct::TypeInfo* KeyFramedAnim::GetChannelType(uint32_t channel) const
{
    if (channel >= mChannels.size())
    {
        return nullptr;
    }
    switch (mChannels[channel].type)
    {
    case ChannelType::Transform:
        return RunTimeStruct::GetTypeInfo_Math_Matrix43f();
    case ChannelType::Float:
        return RunTimeStruct::GetTypeInfo_float();
    default:
        return RunTimeStruct::GetTypeInfo_Math_Vector4f();
    }
}

bool KeyFramedAnim::Locate(uint32_t channel, ChannelType type, float time, Between& out) const
{
    if (channel >= mChannels.size() || mChannels[channel].type != type)
    {
        return false;
    }
    const Channel& found = mChannels[channel];
    const float *times = mTimes.data() + found.firstTime, *end = times + found.keyCount;
    // Most keys are evenly spread, so that the place can be told without a search.
    const float guess = (time - times[0]) * found.keysPerSecond;
    const float* expected = guess >= 0 && guess < float(found.keyCount - 1) ? times + int(guess) : nullptr;
    const bool isExpected = expected && expected[0] <= time && time < expected[1];
    const auto next = uint32_t((isExpected ? expected + 1 : std::upper_bound(times, end, time)) - times);
    if (next == 0 || next == found.keyCount)
    {
        const uint32_t end = found.firstValue + (next == 0 ? 0 : next - 1);
        out = {end, end, 0};
        return true;
    }
    out = {found.firstValue + next - 1, found.firstValue + next,
           (time - times[next - 1]) / (times[next] - times[next - 1])};
    return true;
}

float KeyFramedAnim::SampleTransform(uint32_t channel, float time, const AnimContext*,
                                     TransformSample& value) const
{
    Between keys;
    if (!Locate(channel, ChannelType::Transform, time, keys))
    {
        return 0;
    }
    const TransformSample& before = mTransforms[keys.before];
    value = keys.share > 0
                ? TransformSample(InterpolateTransform(before, mTransforms[keys.after], keys.share))
                : before;
    return 1;
}

float KeyFramedAnim::SampleFloat(uint32_t channel, float time, const AnimContext*, float& value) const
{
    Between keys;
    if (!Locate(channel, ChannelType::Float, time, keys))
    {
        return 0;
    }
    value = MathPrim::Lerpf(mFloats[keys.before], mFloats[keys.after], keys.share);
    return 1;
}

float KeyFramedAnim::SampleVector4(uint32_t channel, float time, const AnimContext*,
                                   Math::Vector4f& value) const
{
    Between keys;
    if (!Locate(channel, ChannelType::Vector4, time, keys))
    {
        return 0;
    }
    value = mVectors[keys.before] * (1 - keys.share) + mVectors[keys.after] * keys.share;
    return 1;
}

void KeyFramedAnim::GetMemoryStats(MemoryStats& stats) const
{
    Anim::GetMemoryStats(stats);
    stats.bytes += std::span(mChannels).size_bytes() + std::span(mTimes).size_bytes() +
                   std::span(mTransforms).size_bytes() + std::span(mFloats).size_bytes() +
                   std::span(mVectors).size_bytes();
}

Math::Quaternionf KeyFramedAnim::ReadRotation(Chunky& chunky) const
{
    return {chunky.ReadF32(), chunky.ReadF32(), chunky.ReadF32(), chunky.ReadF32()};
}

void KeyFramedAnim::WriteRotation(Chunky& chunky, const Math::Quaternionf& rotation) const
{
    chunky.WriteGenericStruct(&rotation, sizeof rotation);
}

void KeyFramedAnim::ReadChannel(Chunky& chunky)
{
    std::string name;
    chunky.ReadString(name);
    const Dictionary::Key key = KeyOf(name);
    const auto type = ChannelType(chunky.ReadU8());
    std::vector<float> times(chunky.ReadCount(SmallestKey));
    chunky.ReadArray(times.data(), times.size());

    if (type == ChannelType::Transform)
    {
        std::vector<TransformSample> values(times.size());
        for (TransformSample& value : values)
        {
            value.rotation = ReadRotation(chunky);
            chunky.ReadGenericStruct(&value.translation, sizeof value.translation);
        }
        AddChannel(key, times, values);
    }
    else if (type == ChannelType::Float)
    {
        std::vector<float> values(times.size());
        chunky.ReadArray(values.data(), values.size());
        AddChannel(key, times, values);
    }
    else
    {
        RequireOfChannel(type == ChannelType::Vector4, key, "is of an unknown type");
        std::vector<Math::Vector4f> values(times.size());
        chunky.ReadGenericStruct(values.data(), std::span(values).size_bytes());
        AddChannel(key, times, values);
    }
}

void KeyFramedAnim::ReadChannels(Chunky& chunky)
{
    for (uint32_t left = chunky.ReadCount(SmallestChannel); left > 0; --left)
    {
        ReadChannel(chunky);
    }
}

void KeyFramedAnim::WriteChannels(Chunky& chunky) const
{
    chunky.WriteU32(GetChannelCount());
    for (const Channel& channel : mChannels)
    {
        chunky.WriteString(Dictionary::Instance().GetString(channel.key));
        chunky.WriteU8(uint8_t(channel.type));
        chunky.WriteU32(channel.keyCount);
        chunky.WriteArray(&mTimes[channel.firstTime], channel.keyCount);
        for (uint32_t i = channel.firstValue; i < channel.firstValue + channel.keyCount; ++i)
        {
            switch (channel.type)
            {
            case ChannelType::Transform:
                WriteRotation(chunky, mTransforms[i].rotation);
                chunky.WriteGenericStruct(&mTransforms[i].translation, sizeof(Math::Vector3f));
                break;
            case ChannelType::Float:
                chunky.WriteF32(mFloats[i]);
                break;
            case ChannelType::Vector4:
                chunky.WriteGenericStruct(&mVectors[i], sizeof(Math::Vector4f));
                break;
            }
        }
    }
}

Math::Quaternionf CompressedAnim::ReadRotation(Chunky& chunky) const
{
    const auto read = [&] { return float(int16_t(chunky.ReadU16())) / PackedRotationScale; };
    return {read(), read(), read(), read()};
}

void CompressedAnim::WriteRotation(Chunky& chunky, const Math::Quaternionf& rotation) const
{
    for (const float part : {rotation.x, rotation.y, rotation.z, rotation.w})
    {
        chunky.WriteU16(uint16_t(std::lround(part * PackedRotationScale)));
    }
}
}
