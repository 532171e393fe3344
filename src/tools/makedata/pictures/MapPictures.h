#pragma once

#include <memory>
#include <string>

#include "renderanim/image/Image.h"

class MapRecipe;

/// What the menus show of a map.
namespace MapPictures
{
// Six of this size fit one page of the interface's textures. It has two, and halves all when they are full.
inline constexpr int SceneWidth = 1008, SceneHeight = 568;

/// For the lobby, the minimap and the load screen.
void Make(const MapRecipe& map);

/// An image file, in the format of its extension.
void Save(const std::string& path, const std::unique_ptr<ColourImage>& picture);
}
