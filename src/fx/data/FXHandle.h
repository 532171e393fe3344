#pragma once

#include <cstdint>

#include "kits/calc/Types.h"

class FXObject;
class FXObjectManagerInterface;

/// The only way to keep hold of a live effect. Once the effect has gone, every operation does nothing.
struct FXHandle
{
    /// It never had an effect.
    bool IsNullHandle() const { return !object && guard == 0 && serial == 0; }

    /// It has none now.
    bool IsNull() const { return GetObject() == nullptr; }
    FXObject* GetObject() const;

    bool IsLooping() const;
    Math::Vector3f GetPosition() const;

    void SetTransform(const Math::Matrix43f& transform) const;
    void SetVelocity(const Math::Vector3f& velocity) const;
    void SetScale(float scale) const;
    void SetLength(float length) const;
    void SetVisible(bool isVisible) const;

    // See FXObjectManagerInterface.
    void Start(FXObjectManagerInterface& manager) const;
    void Refresh(FXObjectManagerInterface& manager) const;
    void AddToEveryView(FXObjectManagerInterface& manager) const;
    void StepObject(FXObjectManagerInterface& manager, float seconds) const;
    void Show(FXObjectManagerInterface& manager) const; // SetVisible there
    void Kill(FXObjectManagerInterface& manager) const; // tells it to stop
    void Destroy(FXObjectManagerInterface& manager) const;

    FXObject* object = nullptr;
    uint16_t guard = 0, serial = 0;
};
