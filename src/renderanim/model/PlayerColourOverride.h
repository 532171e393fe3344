#pragma once

#include <cstdint>

#include "kits/calc/Types.h"

namespace ra
{
class Material;
class RenderModelInstance;

inline constexpr int32_t PlayerColourOverrideId = 0x5458434C; // TXCL

/// While the instance is drawn, its materials' "teamColour" is the player's, their "teamTex" is tinted by it,
/// and their "camouflageColour" is the one given here. Null instances are ignored.
void AddPlayerColourOverride(RenderModelInstance* instance, int32_t playerId, MathPrim::PackedColour colour);
void RemovePlayerColourOverride(RenderModelInstance* instance);
/// if it has one
void CopyPlayerColourOverride(const RenderModelInstance& source, RenderModelInstance& target);

// False for a channel that is not one vector of four.
bool GetChannelVector4(uint32_t channel, Material& material, Math::Vector4f& out);
bool SetChannelVector4(uint32_t channel, Material& material, const Math::Vector4f& value);
}
