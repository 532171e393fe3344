#pragma once

#include <span>

#include "scene/weather/Atmosphere.h"

namespace ra
{
/// The members of the atmosphere's settings that are plain numbers, with their names in preset files. Files
/// hold them in this order, so new ones go to the end.
struct AtmosphereNumber
{
    const char* name;
    float Atmosphere::Settings::*member;
};

std::span<const AtmosphereNumber> GetAtmosphereNumbers();
}
