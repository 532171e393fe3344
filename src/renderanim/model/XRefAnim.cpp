/*
 * Stands in for an animation that belongs to another model, known by the names of the two. Loading
 * reads both names and resolves them at once, and saving writes the names alone. Sampling passes
 * straight to the target, which is an empty animation until Resolve finds the real one, so the
 * samplers need no null check.
 */
#include "renderanim/model/XRefAnim.h"

#include "renderanim/anim/AnimLoaders.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/texture/DataRoot.h"

namespace ra
{
namespace
{
// One stub serves all unresolved references. Being static, it outlives each load, so a plain
// pointer to it stays valid.
const Anim& GetEmptyAnim()
{
    static const ProceduralAnimStub empty("");
    return empty;
}

class XRefAnimLoad : public AnimLoad<XRefAnim, dbChannel("XREF"), 1>
{
    std::unique_ptr<XRefAnim> Read(Chunky& chunky, const char* name) const override
    {
        std::string modelName, animName;
        chunky.ReadString(modelName);
        chunky.ReadString(animName);
        auto anim = std::make_unique<XRefAnim>(name, modelName, animName);
        anim->Resolve();
        return anim;
    }

    // The order of the two strings must match Read, which tells them apart by position alone.
    void Write(Chunky& chunky, const XRefAnim& anim) const override
    {
        chunky.WriteString(anim.GetModelName());
        chunky.WriteString(anim.GetAnimName());
    }
};
}

XRefAnim::XRefAnim(const char* name, std::string modelName, std::string animName)
    : mModelName(std::move(modelName)), mAnimName(std::move(animName)), mTarget(&GetEmptyAnim())
{
    SetName(name);
}

void XRefAnim::Resolve()
{
    // With its alias, as the game asks for models: under another spelling it would be loaded a second time.
    const Anim* target = FetchRenderModel(AddDataRoot(mModelName.c_str()).c_str(), mModel)
                             ? FindAnim(mModel.Data<RenderModel>()->GetBag(), mAnimName.c_str())
                             : nullptr;
    // Reached both when the model cannot be fetched and when it lacks the animation. Neither makes
    // the load fail: the reference stays usable and falls back to the empty animation.
    if (!target)
    {
        dbWarningfAux(ArtChannel, "Animation [%s] refers to [%s] of model [%s], which has none of that name.",
                      GetName(), mAnimName, mModelName);
    }
    mTarget = target ? target : &GetEmptyAnim();
}

const RunTimeStruct::TypeInfo* XRefAnim::GetChannelType(uint32_t channel) const
{
    return mTarget->GetChannelType(channel);
}

float XRefAnim::SampleTransform(uint32_t channel, float time, const AnimContext* context,
                                TransformSample& value) const
{
    return mTarget->SampleTransform(channel, time, context, value);
}

float XRefAnim::SampleFloat(uint32_t channel, float time, const AnimContext* context, float& value) const
{
    return mTarget->SampleFloat(channel, time, context, value);
}

float XRefAnim::SampleVector4(uint32_t channel, float time, const AnimContext* context,
                              Math::Vector4f& value) const
{
    return mTarget->SampleVector4(channel, time, context, value);
}

float XRefAnim::SampleBool(uint32_t channel, float time, const AnimContext* context, bool& value) const
{
    return mTarget->SampleBool(channel, time, context, value);
}

void RegisterXRefAnimLoader()
{
    AnimLoaders::RegisterLoader(std::make_unique<XRefAnimLoad>());
}
}
