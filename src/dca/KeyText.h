#pragma once

#include <string>

#include "kits/core/Dictionary.h"
#include "kits/vault/Chunky.h"

/// Names as they lie in the files of this layer.
namespace dca
{
inline Key ReadKey(Chunky& chunky)
{
    std::string text;
    chunky.ReadString(text);
    return GetKey(text);
}

/// "" for INVALID.
inline std::string_view GetText(Key key)
{
    const char* text = GetString(key);
    return text ? text : "";
}

inline void WriteKey(Chunky& chunky, Key key)
{
    chunky.WriteString(GetText(key));
}
}
