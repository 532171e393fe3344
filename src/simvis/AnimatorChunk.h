#pragma once

#include <string_view>

#include "kits/calc/Types.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"

/// A model in a scenario or a saved game: the name of its blueprint, and its place.
namespace AnimatorChunk
{
inline constexpr uint32_t Id = dbChannel("ANIM");
inline constexpr uint32_t Version = 2; // 1 has no place

inline void Write(Chunky& out, std::string_view blueprint, const Math::Matrix43f& transform)
{
    out.WriteDataChunk(Id, Version);
    out.WriteString(blueprint);
    out.WriteArray(&transform.row[0].x, 12);
    out.PopChunk();
}
}
