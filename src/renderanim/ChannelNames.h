#pragma once

#include <string_view>

#include "kits/core/Dictionary.h"
#include "kits/fault/Format.h"

namespace ra
{
// The names under which the parts of a model publish their values in its pose.
inline constexpr const char* BoneChannelFormat = "bone:%s";
inline constexpr const char* MaterialChannelFormat = "material:%s:channel:%s";
inline constexpr const char* CameraTransformFormat = "camera:%s:transform";
inline constexpr const char* CameraFovFormat = "camera:%s:fov";
inline constexpr const char* CameraNearPlaneFormat = "camera:%s:nearplane";
inline constexpr const char* CameraFarPlaneFormat = "camera:%s:farplane";

/// The key of a formatted name, which is cut at 1023 bytes.
template<class... A> Dictionary::Key MakeKeyf(std::string_view format, const A&... args)
{
    char text[1024];
    Fault::FormatTo(text, sizeof text, format, args...);
    return KeyOf(text);
}

/// A bone's name, and the member of a pose that carries its matrix.
struct BoneKeys
{
    /// Both INVALID for an empty name.
    static BoneKeys FromName(std::string_view name)
    {
        if (name.empty())
        {
            return {};
        }
        return {KeyOf(name), MakeKeyf(BoneChannelFormat, name)};
    }

    Dictionary::Key name, channel;
};
}
