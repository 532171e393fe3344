#include "simvis/AnimatorDCAContext.h"

#include "kits/calc/Vector.h"
#include "simvis/AnimatorVisual.h"

AnimatorDCAContext::AnimatorDCAContext(AnimatorVisual& visual) : DcaContext(&visual), mVisual(visual) {}

AnimatorVisual* AnimatorDCAContext::FindVisual(dca::Context* context)
{
    auto* own = dynamic_cast<AnimatorDCAContext*>(context);
    return own ? &own->mVisual : nullptr;
}

const Math::Matrix43f& AnimatorDCAContext::GetTransform() const
{
    return mVisual.GetTransform();
}

bool AnimatorDCAContext::IsValid() const
{
    return mVisual.IsPhysicsEnabled();
}

bool AnimatorDCAContext::GetMarkerTransform(int marker, Math::Matrix43f& out)
{
    if (GetCurrentHasTransform())
    {
        out = GetCurrentTransform() * mVisual.GetTransform();
        return true;
    }
    if (marker != -1)
    {
        return mVisual.GetMarkerTransform(marker, out);
    }
    out = IsExecuting() ? mVisual.GetTransform() : Math::Identity43;
    return IsExecuting();
}

bool AnimatorDCAContext::IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out)
{
    return mVisual.IntersectRay(ray, out, true);
}
