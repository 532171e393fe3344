#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "kits/core/RunTimeStruct.h"
#include "renderanim/light/LightInfo.h"

namespace sp
{
class Shader;
}

// What shaders and lights have to do with each other: by which parameters a shader says how many lights it
// takes, and where the lights are then written.

namespace ra
{
inline constexpr int LightTypeCount = 5;

/// How many lights a shader takes, or the most of several shaders.
struct LightCapabilities
{
    /// The larger value of each; lights are folded only when both allow it.
    void Merge(const LightCapabilities& other);

    /// The kind of place that a light gets while there are places left: its own, or the light from all around
    /// that takes up what has no place. False when it finds none.
    bool FindSlotType(uint32_t lightType, uint32_t& slotType) const;

    int slots[LightTypeCount] = {};
    int harmonicsMode = 0; // 2: takes light from all around
    bool reserved = false;
    /// directional and point lights without a place may join the light from all around
    bool canFoldLights = true;
};

/// Of all passes, or of those with one id.
LightCapabilities ScanLightCapabilities(const sp::Shader& shader, int64_t passId = -1);

/// 0 for the light that is bound first; -1, with an error in the log, for an unknown type.
int getLightTypeComplexity(uint32_t type);
int GetLightPriority(uint32_t type); // 50 for complexity 0, and 10 less for each further one

/// The lights of a draw, as shaders take them: in the order in which they mostly declare them. A place
/// without a light shines black.
struct LightParameters
{
    struct Directional
    {
        Math::Vector3f direction{0, 0, 1};
        Math::Vector4f colour{};
    };

    struct Point
    {
        Math::Vector4f position{0, 0, 1, 0}; // and where it begins to fade
        Math::Vector4f colour{0, 0, 0, 1};   // and the inverse of the way on which it does
    };

    Directional directionalLights[MaxLightSlots];
    Point pointLights[MaxLightSlots];
    Math::Vector4f harmonics[7] = {};
    std::array<float, 4> activePointLights{};
};

/// Where the lights stand in parameter blocks of one layout.
struct LightParameterLayout
{
    explicit LightParameterLayout(const RunTimeStruct::Layout& layout);

    void Write(const LightParameters& lights, RunTimeStruct::Buffer& buffer) const;

private:
    /// Bytes from the start of the one to that of the other.
    struct Part
    {
        size_t from, to, size;
    };
    std::vector<Part> mParts;
};

/// Adds what a light gives to a surface at that place as spherical harmonics. Only directional and point
/// lights.
void ApproximateLightSH(Math::Vector3f (&harmonics)[9], const LightInfo& light, const Math::Vector3f& place,
                        float scale);

/// 1 near a point light, 0 where nothing is left of it.
float GetPointLightStrength(const LightInfo& light, const Math::Vector3f& place);
}
