#pragma once

#include <array>
#include <string>
#include <vector>

/// A folder of textures to load at the start.
struct PrecacheEntry
{
    std::string folder; // empty when the file gives none
    /// For each texture detail: files whose lower-case name contains one of these stay out.
    std::array<std::vector<std::string>, 4> exclude;
};

/// Reads a Lua file with a table
///
///     folders = { { name = "Data:Art/UI", exclude = { { "big" }, {}, {}, {} } }, ... }
///
/// False when it is missing or no Lua. Reading ends at the first entry that makes no sense; those before it
/// count.
bool LoadPrecacheFile(const char* path, std::vector<PrecacheEntry>& entries);
