#include "simvis/Visual.h"

void Visual::Update(float seconds)
{
    if (mBehaviour)
    {
        mBehaviour->Update(seconds);
    }
}

void Visual::NotifyDeletion()
{
    Notify(&VisualObserver::OnVisualDeleted, this);
}

int Visual::GetMarkerIndex(const char*) const
{
    return -1;
}

bool Visual::GetMarkerTransform(int, Math::Matrix43f& out) const
{
    out = mTransform;
    return false;
}

bool Visual::QueryPoint(const MathPrim::Spheref&, Math::Vector3f&) const
{
    return false;
}

bool Visual::IntersectRay(const MathPrim::Rayf&, Math::Vector3f&, bool) const
{
    return false;
}

void Visual::SetBehaviour(Behaviour* behaviour)
{
    if (mBehaviour)
    {
        mBehaviour->Attach(nullptr);
    }
    mBehaviour = behaviour;
    if (mBehaviour)
    {
        mBehaviour->Attach(this);
    }
}

void ConstVisualPointerObs::Set(const Visual* visual)
{
    if (mVisual)
    {
        mVisual->Detach(this);
    }
    mVisual = const_cast<Visual*>(visual); // to be watched changes nothing that it shows
    if (mVisual)
    {
        mVisual->Attach(this);
    }
}
