#pragma once

#include <cstdint>

#include "kits/fault/Fault.h"

class AnimatorVisual;

namespace dca
{
class CommandParameters;
}

// The ids under which commands keep their display overrides in a model instance.
inline constexpr int32_t CamouflageOverrideId = dbChannel("CAMO");
inline constexpr int32_t FogRevealOverrideId = dbChannel("FOWR");
inline constexpr int32_t HighlightOverrideId = dbChannel("HIGH");
inline constexpr int32_t UnitOcclusionOverrideId = dbChannel("UOCL");

/// "on", then red, green and blue of the diffuse and of the specular light. Anything but "on" ends it.
void ExecuteHighlight(AnimatorVisual& visual, const dca::CommandParameters& parameters);

/// "true"; anything else ends it.
void ExecuteCamouflage(AnimatorVisual& visual, const dca::CommandParameters& parameters);
