#include "simvis/dispatch/AnimatorImp.h"

#include "kits/fault/Assert.h"
#include "simvis/Visual.h"
#include "simvis/dispatch/AnimatorDispatch.h"

namespace
{
AnimatorDispatch& Dispatch()
{
    Assert(AnimatorDispatch::Get());
    return *AnimatorDispatch::Get();
}
}

AnimatorImp::AnimatorImp(VisualId id, AnimatorUpdateContext& context) : mId(id)
{
    Dispatch().SetAnimator(mId, this);
    Dispatch().NotifyAnimatorCreated(mId, &context);
}

AnimatorImp::~AnimatorImp()
{
    ReleaseVisual();
}

Visual* AnimatorImp::ReleaseVisual()
{
    const VisualId id = std::exchange(mId, 0);
    if (id == 0 || !AnimatorDispatch::Get())
    {
        return nullptr;
    }
    Dispatch().SetAnimator(id, nullptr);
    Visual* visual = Dispatch().ReleaseVisual(id);
    if (visual)
    {
        visual->saved = false;
    }
    return visual;
}

VisualId AnimatorImp::GetVisualId(const EntityAnimator* animator)
{
    const auto* own = dynamic_cast<const AnimatorImp*>(animator);
    return own ? own->mId : 0;
}

Visual* AnimatorImp::GetVisual(const EntityAnimator* animator)
{
    return AnimatorDispatch::Get() ? Dispatch().GetVisual(GetVisualId(animator)) : nullptr;
}

void AnimatorImp::SetVisible(bool isVisible)
{
    if (mAreUpdatesEnabled && isVisible != mIsVisible)
    {
        Dispatch().SetVisible(mId, isVisible);
        mIsVisible = isVisible;
    }
}

void AnimatorImp::SetVisualSaved(bool isSaved)
{
    if (Visual* visual = Dispatch().GetVisual(mId))
    {
        visual->saved = isSaved;
    }
}

const char* AnimatorImp::GetVisualName() const
{
    return Dispatch().GetVisualName(mId);
}

void AnimatorImp::SetMotionScale(float scale)
{
    Dispatch().SetFloat(mId, scale);
}

void AnimatorImp::SetTransform(const Math::Matrix43f* transform, bool interpolate, float duration)
{
    if (mAreUpdatesEnabled)
    {
        Dispatch().SetTransform(mId, transform, interpolate, duration);
    }
}

bool AnimatorImp::GetTransform(Math::Matrix43f& out) const
{
    return Dispatch().GetTransform(mId, out);
}

void AnimatorImp::SetEvent(dca::Key event)
{
    if (mAreUpdatesEnabled)
    {
        Dispatch().SetEvent(mId, event);
    }
}

void AnimatorImp::SetState(dca::Key state, dca::Key value, float delay)
{
    if (mAreUpdatesEnabled)
    {
        Dispatch().SetState(mId, state, value, delay);
    }
}

void AnimatorImp::SetVariable(dca::Key variable, float value, bool interpolate)
{
    if (mAreUpdatesEnabled)
    {
        Dispatch().SetVariable(mId, variable, value, interpolate);
    }
}

int AnimatorImp::StartAction(dca::Key action, uint8_t option, float time, const Math::Matrix43f* source,
                             bool force)
{
    return Dispatch().StartAction(mId, action, option, time, source, force);
}

void AnimatorImp::StopAction(int actionId)
{
    Dispatch().StopAction(mId, actionId);
}

void AnimatorImp::SetActionParameter(dca::Key parameter, dca::Key value)
{
    Dispatch().SetActionParameter(mId, parameter, value);
}

void AnimatorImp::SetTargetVisual(dca::Key target, EntityAnimator* other)
{
    if (other)
    {
        Dispatch().SetTargetVisual(mId, target, GetVisualId(other));
    }
}

void AnimatorImp::SetTargetTransform(dca::Key target, const Math::Matrix43f* transform)
{
    Dispatch().SetTargetTransform(mId, target, transform);
}

void AnimatorImp::SetMaterial(int material)
{
    Dispatch().SetMaterial(mId, material);
}
