#pragma once

#include <string>

#include "kits/calc/Types.h"

class Chunky;

namespace Dirt::TT
{
/// A turned, textured quad on the ground. x and y are the world's x and z.
struct SplatInfo
{
    std::string textureName; // below the texture folder
    Math::Vector2f position{0, 0};
    Math::Vector2f size{1, 1}; // whole extents; the height is drawn times the texture's height by its width
    float angle = 0;           // radians, from +z towards +x
    MathPrim::PackedColour colour = 0xFFFFFFFF;
    int32_t drawOrder = 0; // higher ones lie on top
    bool flipX = false, flipY = false;
    uint32_t flags = 0; // MarkFlags
};

/// The chunk of a splat or a decal, under the kind's own name. Old files have no ids; it is 0 then.
void SaveSplatInfo(Chunky& out, uint32_t chunk, uint32_t id, const SplatInfo& info);
SplatInfo LoadSplatInfo(Chunky& in, uint32_t chunk, uint32_t& id);
}
