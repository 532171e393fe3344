#include "fx/data/FXHandle.h"

#include "fx/data/FXObject.h"
#include "fx/data/FXObjectManagerInterface.h"

FXObject* FXHandle::GetObject() const
{
    return FXMemory::IsHandleValid(*this) ? object : nullptr;
}

bool FXHandle::IsLooping() const
{
    return !IsNull() && object->GetType().IsLooping();
}

Math::Vector3f FXHandle::GetPosition() const
{
    return IsNull() ? Math::Vector3f{0, 0, 0} : object->GetPosition();
}

void FXHandle::SetTransform(const Math::Matrix43f& transform) const
{
    if (!IsNull())
    {
        object->SetTransform(transform);
    }
}

void FXHandle::SetVelocity(const Math::Vector3f& velocity) const
{
    if (!IsNull())
    {
        object->SetVelocity(velocity);
    }
}

void FXHandle::SetScale(float scale) const
{
    if (!IsNull())
    {
        object->SetScale(scale);
    }
}

void FXHandle::SetLength(float length) const
{
    if (!IsNull())
    {
        object->SetLength(length);
    }
}

void FXHandle::SetVisible(bool isVisible) const
{
    if (!IsNull())
    {
        object->SetVisibleRecursive(isVisible);
    }
}

void FXHandle::Start(FXObjectManagerInterface& manager) const
{
    if (!IsNull())
    {
        manager.Start(*object);
    }
}

void FXHandle::Refresh(FXObjectManagerInterface& manager) const
{
    if (!IsNull())
    {
        manager.Refresh(*object);
    }
}

void FXHandle::AddToEveryView(FXObjectManagerInterface& manager) const
{
    if (!IsNull())
    {
        manager.AddToEveryView(*object);
    }
}

void FXHandle::StepObject(FXObjectManagerInterface& manager, float seconds) const
{
    if (!IsNull())
    {
        manager.StepObject(*object, seconds);
    }
}

void FXHandle::Show(FXObjectManagerInterface& manager) const
{
    if (!IsNull())
    {
        manager.SetVisible(*object, true);
    }
}

void FXHandle::Kill(FXObjectManagerInterface& manager) const
{
    if (IsNull())
    {
        return;
    }
    object->MarkFinished(true);
    manager.Kill(*object);
}

void FXHandle::Destroy(FXObjectManagerInterface& manager) const
{
    if (!IsNull())
    {
        manager.Destroy(*object);
    }
}
