#pragma once

#include "fx/data/FXBase.h"
#include "kits/calc/Types.h"

class FXEnvironment;
class FXObject;

/// What an environment knows of an object that it moves.
struct FXEnvironmentState
{
    virtual ~FXEnvironmentState() = default;

    FXEnvironment* environment = nullptr; // is told when the object goes
};

/// Places and moves what an effect emits.
class FXEnvironment : public FXBase
{
public:
    static constexpr Category ClassCategory = EnvironmentCategory;
    using FXBase::FXBase;

    virtual void AttachState(FXObject& object) = 0;
    virtual void DetachState(FXObject& object) = 0;

    /// Gives a new object its place. All in the world.
    virtual void PlaceObject(FXObject& object, const Math::Matrix43f& emitter, const Math::Matrix43f& spawn,
                             const Math::Vector3f& velocity) = 0;

    /// True: it is done with the object.
    virtual bool Step(FXObject& object, float seconds, const Math::Matrix43f& parent) = 0;

    /// The object has come into a view, or left the last one.
    virtual void SetInView(FXObject&, bool) {}

    void OnLoaded(FXObjectManagerInterface* manager) override;
    void GetMemoryStats(FXMemoryStats& stats) const override;
};

/// The wind that all effects feel, in units a second.
const Math::Vector3f& FXGetWind();
void FXSetWind(const Math::Vector3f& wind);
