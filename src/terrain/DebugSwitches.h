#pragma once

#include <string_view>

/// Switches for developers, by name. What was never set is off, and so are all when a match begins.
namespace Dirt::DebugSwitches
{
bool IsSwitchOn(std::string_view name);
void SetSwitch(std::string_view name, bool on);
void ToggleSwitch(std::string_view name);
}
