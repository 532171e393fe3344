#pragma once

#include "terrain/WaterSurfaceSettings.h"

/// The water of all maps.
namespace Water
{
/// Its textures: waves, colour and foam. Each continues at its borders.
void MakeTextures();

WaterSurfaceSettings::Look GetLook();
}
