#include "fx/types/FXPhyWorldEnv.h"

#include "fx/data/FXProperty.h"
#include "fx/types/FXSimpleEnvironment.h"

void FXPhyWorldEnv::Describe(Members& members)
{
    members.Add("InitSpinRandom", &FXPhyWorldEnv::isSpinRandom);
    members.Add("InitSpinX", &FXPhyWorldEnv::spinX);
    members.Add("InitSpinY", &FXPhyWorldEnv::spinY);
    members.Add("InitSpinZ", &FXPhyWorldEnv::spinZ);
    members.Add("InitSpinEpsilonX", &FXPhyWorldEnv::spinEpsilonX);
    members.Add("InitSpinEpsilonY", &FXPhyWorldEnv::spinEpsilonY);
    members.Add("InitSpinEpsilonZ", &FXPhyWorldEnv::spinEpsilonZ);
    members.Add("FXEnvironment", &FXPhyWorldEnv::fallback);
}

void FXPhyWorldEnv::ListProperties()
{
    Map(FXBoolMetaProperty("InitSpinRandom", "Enable random spin"), isSpinRandom);
    Map(FXFloatMetaProperty("InitSpinEpsilonX", 0, 1, "Spin rate random modifier in X (percent)"),
        spinEpsilonX);
    Map(FXFloatMetaProperty("InitSpinEpsilonY", 0, 1, "Spin rate random modifier in Y (percent)"),
        spinEpsilonY);
    Map(FXFloatMetaProperty("InitSpinEpsilonZ", 0, 1, "Spin rate random modifier in Z (percent)"),
        spinEpsilonZ);
    Map(FXFloatMetaProperty("InitSpinX", 0, FastestSpin,
                            "Initial spin rate around X axis in degrees per second"),
        spinX);
    Map(FXFloatMetaProperty("InitSpinY", 0, FastestSpin,
                            "Initial spin rate around Y axis in degrees per second"),
        spinY);
    Map(FXFloatMetaProperty("InitSpinZ", 0, FastestSpin,
                            "Initial spin rate around Z axis in degrees per second"),
        spinZ);
    AddProperty(
        new FXEnvironmentProperty(FXNodeMetaProperty("Fallback_Environment", "Fallback FX Environment"),
                                  fallback, FXSimpleEnvironment::ClassName));
}

void FXPhyWorldEnv::ClearSpin()
{
    isSpinRandom = false;
    spinX = spinY = spinZ = spinEpsilonX = spinEpsilonY = spinEpsilonZ = 0;
}

void FXPhyWorldEnv::ApplyDefaults()
{
    if (!fallback)
    {
        fallback = new FXSimpleEnvironment(KeyOf("Default"), this);
    }
}

void FXPhyWorldEnv::OnLoaded(FXObjectManagerInterface* manager)
{
    ApplyDefaults();
    FXEnvironment::OnLoaded(manager);
}

void FXPhyWorldEnv::GetMemoryStats(FXMemoryStats& stats) const
{
    FXEnvironment::GetMemoryStats(stats);
    stats.bytes += sizeof(FXPhyWorldEnv) - sizeof(FXEnvironment);
    AddMemoryStats(stats, fallback.Get());
}

void FXPhyWorldEnv::AttachState(FXObject& object)
{
    if (fallback)
    {
        fallback->AttachState(object);
    }
}

void FXPhyWorldEnv::DetachState(FXObject& object)
{
    if (fallback)
    {
        fallback->DetachState(object);
    }
}

void FXPhyWorldEnv::PlaceObject(FXObject& object, const Math::Matrix43f& emitter,
                                const Math::Matrix43f& spawn, const Math::Vector3f& velocity)
{
    if (fallback)
    {
        fallback->PlaceObject(object, emitter, spawn, velocity);
    }
}

bool FXPhyWorldEnv::Step(FXObject& object, float seconds, const Math::Matrix43f& parent)
{
    return !fallback || fallback->Step(object, seconds, parent);
}
