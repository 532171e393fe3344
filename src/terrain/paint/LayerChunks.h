#pragma once

#include <cmath>
#include <string>

#include "kits/calc/Types.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/Path.h"

/// What the files of splats and strips have in common.
namespace Dirt::TT::LayerChunks
{
inline constexpr uint32_t Head = dbChannel("HEAD");

inline std::string ReadTextureName(Chunky& in)
{
    char text[fs::MaxPath];
    in.ReadString(text, sizeof(text));
    std::string name = text;
    fs::BracketConvert(name);
    return name;
}

/// Refuses what no ground has room for. what: for the message.
inline float ReadMeasure(Chunky& in, const char* what)
{
    const float value = in.ReadF32();
    if (!(std::abs(value) <= 1e7f))
    {
        throw Chunky::Exception(std::string("impossible ") + what, Chunky::Exception::BadData);
    }
    return value;
}

inline Math::Vector2f ReadMeasures(Chunky& in, const char* what)
{
    const float x = ReadMeasure(in, what);
    return {x, ReadMeasure(in, what)};
}
}
