#pragma once

#include <span>
#include <vector>

#include "renderanim/anim/Anim.h"

class Chunky;

namespace ra
{
/// Keys at any moments, with straight and spherical interpolation between neighbours. Before its first key
/// and after its last a channel stands still; for a seamless loop the last key repeats the first.
class KeyFramedAnim : public Anim
{
public:
    KeyFramedAnim(const char* name, float duration);

    // Times in seconds, none before the one in front of it, and a value for each. Channels that are not so,
    // that have no key, or a number that is not finite, throw std::runtime_error.
    void AddChannel(Dictionary::Key key, std::span<const float> times,
                    std::span<const TransformSample> values);
    void AddChannel(Dictionary::Key key, std::span<const float> times, std::span<const float> values);
    void AddChannel(Dictionary::Key key, std::span<const float> times,
                    std::span<const Math::Vector4f> values);

    float GetDuration() const override { return mDuration; }
    uint32_t GetChannelCount() const override { return uint32_t(mChannels.size()); }
    Dictionary::Key GetChannelKey(uint32_t channel) const override;
    const RunTimeStruct::TypeInfo* GetChannelType(uint32_t channel) const override;
    float SampleTransform(uint32_t channel, float time, const AnimContext*,
                          TransformSample& value) const override;
    float SampleFloat(uint32_t channel, float time, const AnimContext*, float& value) const override;
    float SampleVector4(uint32_t channel, float time, const AnimContext*,
                        Math::Vector4f& value) const override;
    void GetMemoryStats(MemoryStats& stats) const override;

    /// The body of its chunk.
    void ReadChannels(Chunky& chunky);
    void WriteChannels(Chunky& chunky) const;

protected:
    /// Rotations as they lie in the file.
    virtual Math::Quaternionf ReadRotation(Chunky& chunky) const;
    virtual void WriteRotation(Chunky& chunky, const Math::Quaternionf& rotation) const;

private:
    /// The numbers are stored in files.
    enum class ChannelType : uint8_t
    {
        Transform,
        Float,
        Vector4
    };

    struct Channel
    {
        Dictionary::Key key;
        ChannelType type;
        uint32_t keyCount;
        uint32_t firstTime, firstValue;
        float keysPerSecond; // on average
    };

    /// A moment between two keys.
    struct Between
    {
        uint32_t before, after; // among the values of the channel's type
        float share;
    };

    void AddTimes(Dictionary::Key key, ChannelType type, std::span<const float> times, size_t valueCount,
                  size_t firstValue);
    bool Locate(uint32_t channel, ChannelType type, float time, Between& out) const;
    void ReadChannel(Chunky& chunky);

    float mDuration;
    std::vector<Channel> mChannels;
    std::vector<float> mTimes;
    std::vector<TransformSample> mTransforms;
    std::vector<float> mFloats;
    std::vector<Math::Vector4f> mVectors;
};

/// The same in a smaller file: a rotation is stored as four 16-bit numbers.
class CompressedAnim : public KeyFramedAnim
{
public:
    using KeyFramedAnim::KeyFramedAnim;

protected:
    Math::Quaternionf ReadRotation(Chunky& chunky) const override;
    void WriteRotation(Chunky& chunky, const Math::Quaternionf& rotation) const override;
};
}
