#pragma once

/// Commands that make markers and start other actions. Registering without a database of commands is fatal.
namespace ra
{
/// marker_remember.
void MarkerCommands_Register();
void MarkerCommands_Unregister();

/// action_call and action_delaycall, which work in any context.
void ActionCommands_Register();
void ActionCommands_Unregister();

/// dynamic_marker: a marker where the event happened that started the action. The y axis of the event's
/// transform points back to where a hit came from, the marker's along the hit.
void DynamicMarkerCommands_Register();
void DynamicMarkerCommands_Unregister();
}
