/*
 * Makes repeatable patterns in space from one table of hashed values: Noise sums smooth octaves,
 * and FindCell looks for the nearest of scattered centres. Both turn cube coordinates and a seed
 * into a place in the table, so equal input gives equal output and nothing is kept between calls.
 */
#include "tools/makedata/modeller/Noise.h"

#include <array>

namespace Modeller
{
namespace
{
constexpr int LatticeSize = 4096; // small enough for the processor's first cache
constexpr int RowStep = 57, LayerStep = 1013;

/// The end repeats the beginning, so that the eight corners of a cube need no wrapping.
const auto lattice = [] {
    // The farthest corner read is 4095 + 1013 + 57 + 1 = 5166, the last index.
    std::array<float, LatticeSize + LayerStep + RowStep + 1> values;
    for (uint32_t i = 0; i < values.size(); ++i)
    {
        values[i] = Hash(i % LatticeSize) - 0.5f;
    }
    return values;
}();

int RoundDown(float value)
{
    // The cast cuts towards 0, so -1.5 gives -1 and needs one less, while -2 stays.
    const int whole = int(value);
    return whole - (value < float(whole));
}

float GetOctave(const Vector3f& p, uint32_t seed)
{
    const int x = RoundDown(p.x), y = RoundDown(p.y), z = RoundDown(p.z);
    const auto ease = [](float t) { return t * t * (3 - 2 * t); };
    const auto mix = [](float a, float b, float t) { return a + (b - a) * t; };
    const float u = ease(p.x - float(x)), v = ease(p.y - float(y)), w = ease(p.z - float(z));
    // Negative sums wrap as unsigned numbers; 4096 divides 2^32, so the pattern goes on unbroken
    // across 0.
    const float* near = &lattice[(uint32_t(x + y * RowStep + z * LayerStep) + seed * 379) % LatticeSize];
    const float* far = near + LayerStep;
    return mix(mix(mix(near[0], near[1], u), mix(near[RowStep], near[RowStep + 1], u), v),
               mix(mix(far[0], far[1], u), mix(far[RowStep], far[RowStep + 1], u), v), w);
}
}

float Noise(Vector3f place, uint32_t seed, int octaves)
{
    // each octave lies askew, or the lattice would show on walls
    constexpr Math::Matrix3f askew{{{0, 0.8f, 0.6f}, {-0.8f, 0.36f, -0.48f}, {-0.6f, -0.48f, 0.64f}}};
    float sum = 0, weight = 1, squares = 0;
    for (int i = 0; i < octaves; ++i)
    {
        place = place * askew;
        sum += weight * GetOctave(place, seed + uint32_t(i));
        squares += weight * weight;
        weight *= 0.55f;
        place *= 2.07f;
    }
    // Dividing by the root of the summed squares keeps the spread alike for different numbers of
    // octaves, of which there must be at least 1.
    return std::clamp(0.5f + 1.45f * sum / std::sqrt(squares), 0.0f, 1.0f);
}

Cell FindCell(const Vector3f& place, uint32_t seed)
{
    // centres keep away from the sides of their cubes, so that the eight nearest cubes are enough
    const int x = RoundDown(place.x - 0.5f), y = RoundDown(place.y - 0.5f), z = RoundDown(place.z - 0.5f);
    // Squared distances stay below 3 * 1.35 * 1.35 = 5.5, so each of the eight centres beats 9.
    float nearest = 9, second = 9, random = 0;
    for (int i = 0; i < 8; ++i)
    {
        const int cx = x + (i & 1), cy = y + (i >> 1 & 1), cz = z + (i >> 2);
        const float* values = &lattice[(uint32_t(cx * 5 + cy * 331 + cz * 1709) + seed * 379) % LatticeSize];
        const Vector3f centre = Vector3f{float(cx) + 0.5f, float(cy) + 0.5f, float(cz) + 0.5f} +
                                Vector3f{values[0], values[1], values[2]} * 0.7f;
        const float distance = Math::LengthSquared(centre - place);
        // Must come before `nearest` changes: a new nearest centre pushes the old one to second
        // place.
        second = std::min(second, std::max(distance, nearest));
        if (distance < nearest)
        {
            nearest = distance;
            random = values[3] + 0.5f;
        }
    }
    return {(std::sqrt(second) - std::sqrt(nearest)) / 2, random};
}
}
