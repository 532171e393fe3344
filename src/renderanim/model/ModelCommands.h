#pragma once

/// Commands that change how a model instance looks. They do nothing in a context without one. Registering
/// answers false without a database of commands.
namespace ra
{
/// texture_selector, restore_texture_selector and restore_specific_texture_selector.
bool TextureSelectorCommands_Register();
void TextureSelectorCommands_Unregister();

/// set_team_colour and restore_team_colour.
bool TeamColourCommands_Register();
void TeamColourCommands_Unregister();
}
