/*
 * Presents an animation with its bone channels renamed, so that it can drive a skeleton whose
 * bones have other names. The constructor works out one key for each channel of the source, and
 * only those keys differ. Type queries and sampling pass the channel number straight to the
 * source, which is why both must count their channels alike.
 */
#include "renderanim/structures/MangledAnim.h"

#include "kits/calc/Text.h"
#include "renderanim/ChannelNames.h"
#include "renderanim/MemoryStats.h"

namespace ra
{
MangledAnim::MangledAnim(Anim& source, Inv::ResourceRef model, std::string mangleText, std::string modelName,
                         bool isEmbedded, MangledName rule)
    : mModel(std::move(model)), mSource(source), mMangleText(std::move(mangleText)),
      mModelName(std::move(modelName)), mIsEmbedded(isEmbedded), mRule(std::move(rule))
{
    constexpr std::string_view bonePrefix = "bone:";
    for (uint32_t i = 0; i < source.GetChannelCount(); ++i)
    {
        // The prefix is compared without regard to case. A channel name shorter than the prefix
        // yields a shorter piece, which does not match.
        const std::string_view channel = Dictionary::Instance().GetString(source.GetChannelKey(i));
        if (!StrEqualNoCase(channel.substr(0, bonePrefix.size()), bonePrefix))
        {
            // The entry is needed even though it drives nothing: without it, later keys would move
            // down and no longer match the source's channel numbers.
            mChannelKeys.push_back(Dictionary::Key::INVALID);
            continue;
        }
        // From "bone:arm" the rule gets "arm" alone, and the format then makes a channel name of
        // the result.
        std::string bone(channel.substr(bonePrefix.size()));
        mRule.ApplyToString(bone);
        mChannelKeys.push_back(MakeKeyf(BoneChannelFormat, bone));
    }
}

Dictionary::Key MangledAnim::GetChannelKey(uint32_t channel) const
{
    return channel < mChannelKeys.size() ? mChannelKeys[channel] : Dictionary::Key::INVALID;
}

const RunTimeStruct::TypeInfo* MangledAnim::GetChannelType(uint32_t channel) const
{
    return mSource.GetChannelType(channel);
}

float MangledAnim::SampleTransform(uint32_t channel, float time, const AnimContext* context,
                                   TransformSample& value) const
{
    return mSource.SampleTransform(channel, time, context, value);
}

float MangledAnim::SampleFloat(uint32_t channel, float time, const AnimContext* context, float& value) const
{
    return mSource.SampleFloat(channel, time, context, value);
}

float MangledAnim::SampleVector4(uint32_t channel, float time, const AnimContext* context,
                                 Math::Vector4f& value) const
{
    return mSource.SampleVector4(channel, time, context, value);
}

float MangledAnim::SampleBool(uint32_t channel, float time, const AnimContext* context, bool& value) const
{
    return mSource.SampleBool(channel, time, context, value);
}

void MangledAnim::GetMemoryStats(MemoryStats& stats) const
{
    Anim::GetMemoryStats(stats);
    stats.bytes = sizeof(MangledAnim) + mMangleText.size() + mModelName.size() +
                  sizeof(Dictionary::Key) * mChannelKeys.size();
}
}
