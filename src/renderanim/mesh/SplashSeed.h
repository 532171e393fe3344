#pragma once

#include "kits/calc/Types.h"

namespace ra
{
/// A place on a surface where a drop may land.
struct SplashSeed
{
    Math::Vector3f position, normal;
};
}
