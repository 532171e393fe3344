#pragma once

namespace dca
{
class CommandGroup;
}

namespace ra
{
/// "panel_set_destruction_state", also as "damage_building", and the three that reach what hangs on a panel:
/// "panel_accessory_event", "panel_set_accessory_state" and "panel_set_accessory_variable".
void AddBuildingCommands(dca::CommandGroup& commands);
}
