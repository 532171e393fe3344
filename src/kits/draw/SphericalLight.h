#pragma once

#include "kits/calc/Types.h"

namespace sp
{
/// A directional light as its first nine spherical harmonics, band by band. The direction is the way that the
/// light travels. Scaled so that a surface that faces the light gets just its colour.
void ProjectLight(const Math::Vector3f& direction, const Math::Vector3f& colour, Math::Vector3f (&out)[9]);
}
