#pragma once

#include <cstdint>

namespace ra::ModelQuality
{
/// The finest that models show which have coarser ones.
inline uint32_t finestLevel = 0;
}
