#pragma once

#include <cstdint>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"

namespace ra
{
inline constexpr int MaxLightSlots = 8; // of one type, in a shader

/// One light of the world.
struct LightInfo
{
    enum Type : uint32_t
    {
        Directional = 0,
        Point = 1,
        Spot = 2,     // kept, but never shines
        Free = 3,     // takes no slot and is never bound to one
        Harmonics = 4 // light from all around, as spherical harmonics
    };

    /// All that shines; the name, the flag and the shadows don't count.
    bool operator==(const LightInfo& other) const;

    /// Whether it can light anything.
    bool IsActive() const;

    Dictionary::Key name;
    uint32_t type = Directional;
    Math::Vector3f position{0, 0, 0};          // of point lights
    Math::Quaternionf orientation{0, 0, 0, 1}; // directional lights shine along its z axis
    Math::Vector4f colour{1, 1, 1, 1};
    float attenuationStart = 0; // distance up to which a point light has its full strength
    float attenuationEnd = 1;   // where nothing is left of it
    float coneAngles[2] = {1.5707964f, 1.5707964f};
    std::vector<Math::Vector3f> harmonics; // nine for the light of the sky
    uint8_t flag = 0;
    uint64_t shadowTextures[2] = {}; // handles: the sun's near and far shadow
    uint64_t cubeShadowTexture = 0;  // a point light's; the light manager gives it
};

/// Names a light of the light manager; safe to use after the light has gone.
struct LightHandle
{
    bool operator==(const LightHandle&) const = default;
    explicit operator bool() const { return serial != 0; }

    uint32_t serial = 0, index = 0;
};
}
