#pragma once

#include "fx/data/FXEnvironment.h"
#include "fx/data/Reflection.h"

/// For pieces that are to fall as rigid bodies. In a match with physics a class of the physics layer stands
/// in for this one, which only keeps the settings and leaves all moving to its fallback.
class FXPhyWorldEnv : public FXClass<FXPhyWorldEnv, FXEnvironment>
{
public:
    static constexpr const char* ClassName = "FXPhyWorldEnv";
    static constexpr float FastestSpin = 600;
    static void Describe(Members& members);

    using FXClass::FXClass;

    void AttachState(FXObject& object) override;
    void DetachState(FXObject& object) override;
    void PlaceObject(FXObject& object, const Math::Matrix43f& emitter, const Math::Matrix43f& spawn,
                     const Math::Vector3f& velocity) override;
    bool Step(FXObject& object, float seconds, const Math::Matrix43f& parent) override;

    /// Both make sure that there is a fallback.
    void ApplyDefaults() override;
    void OnLoaded(FXObjectManagerInterface* manager) override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    void ClearSpin();

    FXPtr<FXEnvironment> fallback;
    bool isSpinRandom = false;             // by chance up to the fastest, whatever the rates
    float spinX = 0, spinY = 0, spinZ = 0; // degrees a second, at the start
    float spinEpsilonX = 0, spinEpsilonY = 0, spinEpsilonZ = 0; // the share that is left to chance

protected:
    void ListProperties() override;
};
