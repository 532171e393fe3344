#include "nis/curves/ANQData.h"

#include "kits/vault/Path.h"
#include "nis/curves/Event.h"
#include "nis/curves/Reading.h"
#include "renderanim/anim/Anim.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModel.h"

namespace
{
constexpr uint32_t ReferenceChunk = dbChannel("RDta");
constexpr size_t LongestAnimationFileName = 128;
}

Inv::ResourceRef FetchAnimationFile(std::string name)
{
    Inv::ResourceRef model;
    const bool isThere = !name.empty() && fs::SetAlias(name, "data") &&
                         ra::FetchRenderModel(name.c_str(), model) &&
                         !model.Data<ra::RenderModel>()->IsPlaceholder();
    return isThere ? model : Inv::ResourceRef();
}

void ANQData::SetAnimation(const std::string& animation, const std::string& channel, const std::string& file)
{
    mAnimationIndex = mChannelIndex = -1;
    if (animation.empty() || channel.empty() || file.empty())
    {
        return;
    }
    mFileName = file.substr(0, LongestAnimationFileName);
    mAnimationKey = KeyOf(animation);
    mChannelKey = KeyOf(channel);
    mResource = FetchAnimationFile(mFileName);
    if (!mResource)
    {
        return dbWarningfAux(NIS::WarningChannel, "ANQData::SetAnimation - file '%s' not found.", mFileName);
    }
    const auto& anims = mResource.Data<ra::RenderModel>()->GetBag().anims;
    mAnimationIndex = anims.FindIndex(animation);
    const ra::Anim* anim = anims.Get(uint32_t(mAnimationIndex));
    if (!anim)
    {
        return dbWarningfAux(NIS::WarningChannel,
                             "ANQData::SetAnimation - animation '%s' not found in model.", animation);
    }
    for (uint32_t i = 0; i < anim->GetChannelCount(); ++i)
    {
        if (anim->GetChannelKey(i) == mChannelKey)
        {
            mChannelIndex = int(i);
            return;
        }
    }
    dbWarningfAux(NIS::WarningChannel, "ANQData::SetAnimation - channel '%s' not found in model.", channel);
}

void ANQData::Save(Chunky& out) const
{
    out.WriteDataChunk(ReferenceChunk, 1000);
    out.WriteString(mFileName);
    out.WriteString(Dictionary::Instance().GetString(mAnimationKey));
    out.WriteString(Dictionary::Instance().GetString(mChannelKey));
    out.PopChunk();
}

void ANQData::Load(Chunky& in)
{
    in.ReadDataChunk(ReferenceChunk, 1000);
    const std::string file = NIS::ReadText(in), animation = NIS::ReadText(in), channel = NIS::ReadText(in);
    in.PopChunk();
    SetAnimation(animation, channel, file);
}

const ra::Anim* ANQData::GetAnim() const
{
    const ra::RenderModel* model = mResource.Data<ra::RenderModel>();
    return model && mChannelIndex >= 0 ? model->GetBag().anims.Get(uint32_t(mAnimationIndex)) : nullptr;
}

bool ANQData::EvaluateFloat(float time, float& value) const
{
    const ra::Anim* anim = GetAnim();
    if (anim)
    {
        anim->SampleFloat(uint32_t(mChannelIndex), time, nullptr, value);
    }
    return anim != nullptr;
}

bool ANQData::EvaluateTransform(float time, Math::Quaternionf& rotation, Math::Vector3f& position) const
{
    const ra::Anim* anim = GetAnim();
    if (anim)
    {
        ra::TransformSample sample;
        anim->SampleTransform(uint32_t(mChannelIndex), time, nullptr, sample);
        rotation = sample.rotation;
        position = sample.translation;
    }
    return anim != nullptr;
}
