#pragma once

/// The commands with which actions start effects at markers:
///
///   fx_attach    follows the marker. With "stop_with_marker" it hides with the object and stops with the
///                action; otherwise it plays to its end.
///   fx_orphan    stays where it began, and plays to its end.
///   fx_inherit   follows the marker, and stops with the action.
///
/// What begins unseen in the fog of war stays so until the object shows. An effect that loops never outlasts
/// its action.
namespace FXCommands
{
/// Nothing happens without the command database.
void Register();
void Unregister();
}
