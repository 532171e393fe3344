#pragma once

#include <algorithm>
#include <cstdint>

#include "kits/calc/Vector.h"

namespace Modeller
{
using Math::Vector2f;
using Math::Vector3f;

/// 0 to 1, the same for the same numbers.
inline float Hash(uint32_t a, uint32_t b = 0, uint32_t c = 0)
{
    uint32_t h = a * 0x8DA6B343u + b * 0xD8163841u + c * 0xCB1AB31Fu + 0x9E3779B9u;
    h = (h ^ h >> 15) * 0x2C1B3C6Du;
    h = (h ^ h >> 12) * 0x297A2D39u;
    return float((h ^ h >> 15) >> 8) / float(1 << 24);
}

/// 0 at `from`, 1 at `to`, which may be the smaller one; smooth at both.
inline float Ease(float from, float to, float value)
{
    const float t = from == to ? float(value >= to) : std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

/// Noise that fills space, about one hill a unit, spread almost evenly from 0 to 1.
float Noise(Vector3f place, uint32_t seed, int octaves);

/// Space cut into irregular cells of about a unit.
struct Cell
{
    float border; // how far away the next cell is
    float random; // 0 to 1, the same all over the cell
};
Cell FindCell(const Vector3f& place, uint32_t seed);
}
