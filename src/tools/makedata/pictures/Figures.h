#pragma once

#include "tools/makedata/pictures/Paint.h"

/// Outlines of things as they are seen from the side. Each stands on the origin and looks to the left.
namespace Figures
{
using Paint::Path;

Path Tank();        // its hull is one unit long
Path TankDetails(); // edges that catch some light

// One unit high:

/// Stride: -1 to 1, which leg is in front and how far.
Path Rifleman(float stride);
Path Spruce(uint32_t seed);
Path Oak(uint32_t seed);
Path House(float length, bool isRuin);
Path Church();
Path TelegraphPole();
}
