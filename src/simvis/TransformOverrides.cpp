#include "simvis/TransformOverrides.h"

#include "kits/calc/Vector.h"
#include "renderanim/model/RenderModelInstance.h"

bool MarkerLink::GetTargetTransform(Math::Matrix43f& out) const
{
    return visual->GetContext().GetTargetMarkerTransform(target, targetMarker, out);
}

bool AnimatorWelder::GetTransform(Math::Matrix43f& out)
{
    Math::Matrix43f own, target;
    mLink.visual->GetInstance().GetMarkerTransform(mLink.selfMarker, own);
    const bool hasTarget = mLink.GetTargetTransform(target);
    out = hasTarget ? Matrix43::InvertAffine(own) * target : Math::Identity43;
    return hasTarget;
}

bool AnimatorInterpolator::Update(float seconds)
{
    if (Math::Matrix43f own, target; mRemaining == mDuration && mLink.GetTargetTransform(target))
    {
        mLink.visual->GetMarkerTransform(mLink.selfMarker, own);
        mOffset = target.row[3] - own.row[3];
    }
    mRemaining -= seconds;
    return mRemaining >= 0;
}

bool AnimatorInterpolator::GetTransform(Math::Matrix43f& out)
{
    out = mLink.visual->GetTransform();
    out.row[3] += mOffset * (mDuration > 0 ? mRemaining / mDuration : 0);
    return true;
}
