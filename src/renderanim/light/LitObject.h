#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "kits/calc/HandleList.h"
#include "renderanim/light/LightBank.h"
#include "renderanim/light/LightShader.h"

namespace ra
{
using LightRequirementsHandle = HandleList<LightCapabilities>::Handle;

/// What the light manager knows about something that lights shine on.
struct LitObject
{
    static constexpr uint32_t MaxShadowedLights = 4;

    /// A light that reaches the object.
    struct Candidate
    {
        LightHandle light;
        uint32_t rank; // higher is better
        uint32_t slotType;
        bool isDropped; // found no place
    };

    /// The lights as one shader takes them.
    struct Binding
    {
        /// Null for lights that need no place.
        LightBank* GetBank(uint32_t slotType)
        {
            return slotType < std::size(banks) && banks[slotType] ? &*banks[slotType] : nullptr;
        }

        uint32_t shader;
        const LightCapabilities* capabilities;
        bool isNew = true;                   // since the last choice
        uint64_t version = 0;                // of the object's lights, when the banks were brought up to date
        std::optional<LightBank> banks[2]{}; // for directional and for point lights
    };

    LightRequirementsHandle requirements;
    MathPrim::Spheref bounds{}; // in its own space
    Math::Matrix43f transform{};
    Math::Vector3f centre{0, 0, 0}; // in the world

    uint32_t frame = 0; // of the last update
    uint32_t stamp = 0; // of the lights, when they were chosen last
    uint32_t shadowedStamp = 0;
    std::array<LightHandle, MaxShadowedLights> shadowed{};
    std::array<float, MaxShadowedLights> shadowedReach{}; // 1: the light touches the object

    uint64_t version = 0;              // of what shines on it; no other object has the same
    bool fades = false;                // lights come and go gradually
    bool isFading = false;             // and one did in this frame
    std::vector<Binding> bindings;     // hardly ever more than two
    std::vector<Candidate> candidates; // the best first
    uint32_t hash = 0;                 // of the candidates
    Math::Vector3f harmonics[9] = {};  // its own light from all around
};
}
