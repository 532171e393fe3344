#include "fx/data/FXObject.h"

#include "fx/data/FXEnvironment.h"
#include "kits/calc/Vector.h"

namespace
{
std::atomic<int> liveObjects = 0;
}

FXObject::FXObject(FXType& type, FXObject* parent) : mType(&type), mParent(parent)
{
    ++liveObjects;
    ++type.mLiveObjects;
    if (!parent)
    {
        return;
    }
    if (FXObject* first = parent->mFirstChild)
    {
        mNext = first;
        mPrevious = first->mPrevious;
        mPrevious->mNext = first->mPrevious = this;
    }
    else
    {
        parent->mFirstChild = this;
    }
}

FXObject::~FXObject()
{
    if (environmentState && environmentState->environment)
    {
        environmentState->environment->DetachState(*this);
    }
    --mType->mLiveObjects;
    --liveObjects;
    if (mParent && mParent->mFirstChild == this)
    {
        mParent->mFirstChild = mNext == this ? nullptr : mNext;
    }
    mPrevious->mNext = mNext;
    mNext->mPrevious = mPrevious;
    while (mFirstChild)
    {
        delete mFirstChild;
    }
}

int FXObject::GetLiveCount()
{
    return liveObjects;
}

bool FXObject::GetLocalTransform(Math::Matrix43f& out) const
{
    Math::Vector3f offset{0, 0, 0};
    Math::Matrix3f rotation = Math::Identity3;
    const bool isMoved = GetOffset(offset), isTurned = GetRotation(rotation);
    if (isMoved || isTurned)
    {
        out = Matrix43::Make(rotation, offset);
    }
    return isMoved || isTurned;
}

void FXObject::SetVisibleRecursive(bool isVisible)
{
    if (mIsVisible == isVisible)
    {
        return;
    }
    mIsVisible = isVisible;
    VisitChildren([isVisible](FXObject& child) { child.SetVisibleRecursive(isVisible); });
    SetShown(isVisible);
}

void FXObject::MarkFinished(bool hard)
{
    if (mIsStopRequested && !(mIsStopSoft && hard))
    {
        return;
    }
    mIsStopRequested = true;
    mIsStopSoft = !hard;
    if (hard)
    {
        VisitChildren([](FXObject& child) { child.MarkFinished(true); });
    }
}

FXObject* FXObject::CreateChild(FXType& type, uint8_t lod, FXEnvironment* environment)
{
    FXObject* child = type.lodMask & lod ? type.CreateObject(this, lod) : nullptr;
    if (child && environment)
    {
        environment->AttachState(*child);
    }
    return child;
}

void FXObject::SpawnCollisionEffect(FXType* type, uint8_t lod, bool inheritsScale)
{
    FXObject* child = type && !mFirstChild ? CreateChild(*type, lod) : nullptr;
    if (!child)
    {
        return;
    }
    child->SetTransform(mTransform);
    child->SetVisibleRecursive(mIsVisible);
    if (inheritsScale)
    {
        child->SetLength(mLength);
        child->SetScale(mScale);
    }
    StartChildren();
}

void FXObject::StartChildren()
{
    VisitChildren([](FXObject& child) {
        child.Start();
        if (child.IsOver())
        {
            delete &child;
        }
    });
}

void FXObject::UpdateChildren(float seconds, FXEnvironment* environment, const Math::Matrix43f& parent,
                              bool isCatchUp)
{
    VisitChildren([&](FXObject& child) {
        if (environment)
        {
            environment->Step(child, seconds, parent);
        }
        child.Update(seconds, isCatchUp);
        if (child.IsOver())
        {
            delete &child;
        }
    });
}

void FXObject::RenderChildren(const FXRenderContext& context, bool isReversed)
{
    if (!mFirstChild)
    {
        return;
    }
    FXObject* const first = isReversed ? mFirstChild->mPrevious : mFirstChild;
    FXObject* child = first;
    do
    {
        FXObject* const next = isReversed ? child->mPrevious : child->mNext;
        Prefetch(next, FXMemory::ObjectSize);
        child->Render(context);
        child = next;
    } while (child != first);
}

bool FXObject::MergeChildBounds()
{
    bool hasAny = false;
    VisitChildren([&](FXObject& child) {
        if (child.ComputeBounds())
        {
            FXExtend(mBounds, child.mBounds.min, child.mBounds.max);
            hasAny = true;
        }
    });
    return hasAny;
}

bool FXObject::ComputeBounds()
{
    const Math::Vector3f position = GetPosition();
    mBounds = {position, position};
    if (Math::Vector3f offset; GetOffset(offset))
    {
        FXExtend(mBounds, position + offset);
    }
    if (MergeChildBounds())
    {
        return true;
    }
    constexpr Math::Vector3f least{0.1f, 0.1f, 0.1f};
    FXExtend(mBounds, position - least, position + least);
    return false;
}

void FXObject::SetBoundsAround(const Math::Vector3f& centre, float half)
{
    const Math::Vector3f reach{half, half, half};
    mBounds = {GetPosition(), GetPosition()};
    FXExtend(mBounds, centre - reach, centre + reach);
    if (mFirstChild)
    {
        MergeChildBounds();
    }
}

void FXGroupObject::SetTransform(const Math::Matrix43f& transform)
{
    FXObject::SetTransform(transform);
    VisitChildren([&](FXObject& child) { child.SetTransform(transform); });
}

void FXGroupObject::SetPosition(const Math::Vector3f& position)
{
    FXObject::SetPosition(position);
    VisitChildren([&](FXObject& child) { child.SetPosition(position); });
}

void FXGroupObject::SetVelocity(const Math::Vector3f& velocity)
{
    FXObject::SetVelocity(velocity);
    VisitChildren([&](FXObject& child) { child.SetVelocity(velocity); });
}

void FXGroupObject::SetScale(float scale)
{
    FXObject::SetScale(scale);
    VisitChildren([&](FXObject& child) { child.SetScale(scale); });
}

void FXGroupObject::SetLength(float length)
{
    FXObject::SetLength(length);
    VisitChildren([&](FXObject& child) { child.SetLength(length); });
}

void FXGroupObject::SetParentTransform(const Math::Matrix43f& transform)
{
    FXObject::SetParentTransform(transform);
    VisitChildren([&](FXObject& child) { child.SetParentTransform(transform); });
}
