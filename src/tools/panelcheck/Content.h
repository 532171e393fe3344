#pragma once

#include <string>
#include <vector>

/// Fills loaded screens as the program would, from a Lua file:
///
///     widgets = { txtMapName = "Ford", artMapImage = "Data:Scenarios/ford.tga", btnReady = true, barLoading
///     = 40 } rows = { PlayersList = { { txtName = "Anna", Flag = "textures/flag" }, ... }, MapList = {
///     "Ford", "Mill" } } selected = { MapList = 1 } hidden = { "grpHelp" } pointer = { 0.5, 0.9 } -- of the
///     mouse
///
/// What a value does depends on the widget: text, picture, mark, progress or movie. Single widgets may
/// stand on any of the screens, lists stand on the last one. Throws std::runtime_error
/// for a file or widget that isn't there.
void FillScreens(const std::vector<std::string>& screens, const std::string& file);
