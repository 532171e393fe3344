#include "terrain/DebugSwitches.h"

#include "kits/fault/Fault.h"
#include "renderanim/ViewSwitches.h"

bool Dirt::DebugSwitches::IsSwitchOn(std::string_view name)
{
    const auto& switches = ViewSwitches::Get().ground;
    const auto found = switches.find(name);
    return found != switches.end() && found->second;
}

void Dirt::DebugSwitches::SetSwitch(std::string_view name, bool on)
{
    ViewSwitches::Get().ground[std::string(name)] = on;
    dbTimeStampedTracefAux("%s turned %s", name, on ? "on" : "off");
}

void Dirt::DebugSwitches::ToggleSwitch(std::string_view name)
{
    SetSwitch(name, !IsSwitchOn(name));
}
