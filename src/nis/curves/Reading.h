#pragma once

#include <cmath>
#include <string>

#include "kits/vault/Chunky.h"

namespace NIS
{
/// Throws for infinity and not-a-number, which would spread to all that is drawn.
inline float ReadFinite(Chunky& in)
{
    const float value = in.ReadF32();
    if (!std::isfinite(value))
    {
        throw Chunky::Exception("a number is not finite", Chunky::Exception::BadData);
    }
    return value;
}

/// Cut to fewer than `size` bytes.
template<size_t size = 1024> std::string ReadText(Chunky& in)
{
    char text[size];
    in.ReadString(text, size);
    return text;
}
}
