/*
 * Evaluates the nine basis functions for the direction towards the light and multiplies them by
 * the colour and one common scale.
 */
#include "kits/draw/SphericalLight.h"

namespace sp
{
void ProjectLight(const Math::Vector3f& direction, const Math::Vector3f& colour, Math::Vector3f (&out)[9])
{
    const float length =
        std::sqrt(direction.x * direction.x + direction.y * direction.y + direction.z * direction.z);
    // The minus turns the light's way of travel into the direction towards it. A zero vector stays
    // zero instead of dividing by zero.
    const float towards = length > 0 ? -1 / length : 0;
    const float x = direction.x * towards, y = direction.y * towards, z = direction.z * towards;
    const float basis[9] = {0.282095f,
                            -0.488603f * y,
                            0.488603f * z,
                            -0.488603f * x,
                            1.092548f * x * y,
                            -1.092548f * y * z,
                            0.315392f * (3 * z * z - 1),
                            -1.092548f * x * z,
                            0.546274f * (x * x - y * y)};
    // With cosine weights 1, 2/3 and 1/4 for the three bands, a facing surface sums to 17 / (16
    // pi); this is the inverse.
    constexpr float scale = 2.956793f; // 16 pi / 17
    for (int i = 0; i < 9; ++i)
    {
        out[i] = {colour.x * basis[i] * scale, colour.y * basis[i] * scale, colour.z * basis[i] * scale};
    }
}
}
