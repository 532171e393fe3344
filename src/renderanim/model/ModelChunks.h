#pragma once

#include <stdexcept>

#include "dca/KeyText.h"
#include "kits/fault/Fault.h"

/// What the reader and the writer of model files agree on.
namespace ra::ModelChunks
{
inline constexpr uint32_t Model = dbChannel("MODL"), Info = dbChannel("INFO");
inline constexpr uint32_t TextureSet = dbChannel("TSET"), Material = dbChannel("MTRL"),
                          Mesh = dbChannel("MESH");
inline constexpr uint32_t Markers = dbChannel("MRKS"), Marker = dbChannel("MRKR"),
                          MarkerGroup = dbChannel("MRKG");
inline constexpr uint32_t Camera = dbChannel("CMRA"), Light = dbChannel("LGHT");
inline constexpr uint32_t Skeleton = dbChannel("SKEL"), Anim = dbChannel("ANIM");
inline constexpr uint32_t AutoLod = dbChannel("ALBP"), MotionTree = dbChannel("MTRE"),
                          AnimEvents = dbChannel("EVCT");
inline constexpr uint32_t Data = dbChannel("DTBP"), Behaviours = dbChannel("BBPC"),
                          Actions = dbChannel("ACTC");
inline constexpr uint32_t MeshSelectors = dbChannel("MSBP"), LodSelectors = dbChannel("LSBP");
inline constexpr uint32_t Strings = dbChannel("STRT"), Attributes = dbChannel("CUAT");

inline constexpr size_t SmallestText = 4; // bytes

/// Longer names are cut to one byte less than the size.
template<size_t Size = 256> Dictionary::Key ReadDictionaryKey(ByteStreamAdapter& stream)
{
    char text[Size];
    stream.ReadString(text, Size);
    return KeyOf(text);
}

template<size_t Size = 256> dca::Key ReadDcaKey(ByteStreamAdapter& stream)
{
    char text[Size];
    stream.ReadString(text, Size);
    return dca::GetKey(text);
}

inline const char* TextOf(Dictionary::Key key)
{
    return Dictionary::Instance().GetString(key);
}
}
