#include "terrain/DebugSwitches.h"

#include <map>
#include <string>

#include "kits/fault/Fault.h"

namespace
{
std::map<std::string, bool, std::less<>>& GetSwitches()
{
    static std::map<std::string, bool, std::less<>> switches;
    return switches;
}
}

bool Dirt::DebugSwitches::IsSwitchOn(std::string_view name)
{
    const auto found = GetSwitches().find(name);
    return found != GetSwitches().end() && found->second;
}

void Dirt::DebugSwitches::SetSwitch(std::string_view name, bool on)
{
    GetSwitches()[std::string(name)] = on;
    dbTimeStampedTracefAux("%s turned %s", name, on ? "on" : "off");
}

void Dirt::DebugSwitches::ToggleSwitch(std::string_view name)
{
    SetSwitch(name, !IsSwitchOn(name));
}
