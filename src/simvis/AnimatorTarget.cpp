#include "simvis/AnimatorTarget.h"

#include <algorithm>

#include "simvis/AnimatorVisual.h"

namespace AnimatorTarget
{
int Target::GetMarkerIndex(const char* name)
{
    return GetVisual() ? GetVisual()->GetMarkerIndex(name) : -1;
}

bool Target::GetMarkerTransform(int marker, Math::Matrix43f& out)
{
    if (!GetVisual())
    {
        out = mTransform;
        return true;
    }
    if (!GetVisual()->GetMarkerTransform(marker, out))
    {
        out = Math::Identity43;
        return false;
    }
    mTransform = out;
    return true;
}

bool Target::IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out)
{
    return GetVisual() && GetVisual()->IntersectRay(ray, out, true);
}

void Target::StayAt(const Math::Matrix43f& transform)
{
    mTransform = transform;
    mWatcher.Set(nullptr);
}
}

void AnimatorTargetList::BindContext(dca::Context* context)
{
    for (const std::unique_ptr<AnimatorTarget::Target>& target : mTargets)
    {
        if (mContext)
        {
            mContext->RemoveTarget(target->GetName(), target.get());
        }
        if (context)
        {
            context->SetTarget(target->GetName(), target.get());
        }
    }
    mContext = context;
}

AnimatorVisual* AnimatorTargetList::FindTargetVisual(dca::Key name) const
{
    const AnimatorTarget::Target* target = Find(name);
    return target ? dynamic_cast<AnimatorVisual*>(target->GetVisual()) : nullptr;
}

AnimatorTarget::Target* AnimatorTargetList::Find(dca::Key name) const
{
    const auto found = std::ranges::find(mTargets, name, &AnimatorTarget::Target::GetName);
    return found == mTargets.end() ? nullptr : found->get();
}

AnimatorTarget::Target& AnimatorTargetList::Get(dca::Key name)
{
    if (AnimatorTarget::Target* known = Find(name))
    {
        return *known;
    }
    AnimatorTarget::Target& target = *mTargets.emplace_back(std::make_unique<AnimatorTarget::Target>(name));
    if (mContext)
    {
        mContext->SetTarget(name, &target);
    }
    return target;
}
