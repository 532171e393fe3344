#pragma once

#include <string>

#include "renderanim/anim/Anim.h"

namespace ra
{
/// An animation of another model, which it keeps alive, under a name and with events of its own. It has no
/// channels until it is resolved.
class XRefAnim : public Anim
{
public:
    XRefAnim(const char* name, std::string modelName, std::string animName);

    /// Fetches the model. Warns when that has no such animation. Once, before the animation is played.
    void Resolve();

    const std::string& GetModelName() const { return mModelName; }
    const std::string& GetAnimName() const { return mAnimName; }
    const Inv::ResourceRef& GetModel() const { return mModel; }

    float GetDuration() const override { return mTarget->GetDuration(); }
    uint32_t GetChannelCount() const override { return mTarget->GetChannelCount(); }
    Dictionary::Key GetChannelKey(uint32_t channel) const override { return mTarget->GetChannelKey(channel); }
    const RunTimeStruct::TypeInfo* GetChannelType(uint32_t channel) const override;
    float SampleTransform(uint32_t channel, float time, const AnimContext* context,
                          TransformSample& value) const override;
    float SampleFloat(uint32_t channel, float time, const AnimContext* context, float& value) const override;
    float SampleVector4(uint32_t channel, float time, const AnimContext* context,
                        Math::Vector4f& value) const override;
    float SampleBool(uint32_t channel, float time, const AnimContext* context, bool& value) const override;
    bool UsesContext() const override { return mTarget->UsesContext(); }

private:
    std::string mModelName, mAnimName;
    Inv::ResourceRef mModel;
    const Anim* mTarget; // never null
};

/// XREF. AnimLoaders::ClearLoaders takes it away again.
void RegisterXRefAnimLoader();
}
