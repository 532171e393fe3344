#pragma once

#include <memory>

#include "kits/calc/Types.h"
#include "kits/draw/Texture.h"

namespace ra
{
/// A copy of the texture, multiplied by the colour and opaque in its lower left quarter. Compressed textures
/// stay so. Null, with the reason in the log, when it can't be made.
std::unique_ptr<sp::Texture> TintTeamTexture(sp::Texture& source, const char* sourceName, const char* name,
                                             MathPrim::PackedColour colour);
}
