#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>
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
        std::shared_ptr<LightBank> banks[LightTypeCount];
        bool isNew = true;  // since the last choice
        uint32_t frame = 0; // when the parameters were made
        LightParameters parameters{};
        uint64_t version = 0; // of the parameters; no other binding has the same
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

    std::vector<Candidate> candidates;              // the best first
    uint32_t hash = 0;                              // of the candidates
    Math::Vector3f harmonics[9] = {};               // its own light from all around
    std::unordered_map<uint32_t, Binding> bindings; // by shader id
    bool fades = false;                             // lights come and go gradually
    bool isFading = false;                          // and one did in this frame
};
}
