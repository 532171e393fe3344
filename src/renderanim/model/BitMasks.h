#pragma once

#include "kits/calc/BitArray.h"

/// Sets of parts and of pose members. The first keeps its size; what the second lacks counts as clear.
namespace ra
{
inline void FillMask(BitArray& mask, uint32_t size, bool value)
{
    mask.Resize(size);
    mask.SetRange(0, size, value);
}
}
