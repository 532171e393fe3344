#pragma once

/// Which build this is, as logs, crash reports and scripts show it.
namespace BuildInfo
{
inline constexpr int Major = 2, Minor = 600, Patch = 0;
inline constexpr const char* Name = "live.2.600.0";
inline constexpr const char* Kind = "live";
inline constexpr const char* Number = "163.85670 [06/04/09 17:56:35]";
inline constexpr const char* Type = "RTM";
}
