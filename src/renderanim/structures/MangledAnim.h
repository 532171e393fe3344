#pragma once

#include "renderanim/anim/Anim.h"
#include "renderanim/structures/MangledName.h"

namespace ra
{
/// An animation of another model, or of its own, that drives bones under other names. Its other channels
/// drive nothing.
class MangledAnim : public Anim
{
public:
    /// Embedded: the source is stored in the same file and there is no model; else the model owns the source.
    MangledAnim(Anim& source, Inv::ResourceRef model, std::string mangleText, std::string modelName,
                bool isEmbedded, MangledName rule);

    Anim& GetSource() const { return mSource; }
    const std::string& GetMangleText() const { return mMangleText; }
    const std::string& GetModelName() const { return mModelName; }
    bool IsEmbedded() const { return mIsEmbedded; }
    const MangledName& GetRule() const { return mRule; }

    float GetDuration() const override { return mSource.GetDuration(); }
    uint32_t GetChannelCount() const override { return mSource.GetChannelCount(); }
    Dictionary::Key GetChannelKey(uint32_t channel) const override;
    const RunTimeStruct::TypeInfo* GetChannelType(uint32_t channel) const override;
    float SampleTransform(uint32_t channel, float time, const AnimContext* context,
                          TransformSample& value) const override;
    float SampleFloat(uint32_t channel, float time, const AnimContext* context, float& value) const override;
    float SampleVector4(uint32_t channel, float time, const AnimContext* context,
                        Math::Vector4f& value) const override;
    float SampleBool(uint32_t channel, float time, const AnimContext* context, bool& value) const override;
    bool UsesContext() const override { return mSource.UsesContext(); }
    void GetMemoryStats(MemoryStats& stats) const override;

private:
    const Inv::ResourceRef mModel;
    Anim& mSource;
    const std::string mMangleText, mModelName;
    const bool mIsEmbedded;
    const MangledName mRule;
    std::vector<Dictionary::Key> mChannelKeys;
};
}
