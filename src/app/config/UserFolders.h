#pragma once

#include <string_view>

/// The aliases of the folders that the program writes to: "userdata:", "log:", "screen:", "playback:",
/// "stats:", "cache:" and "patch:". With the option "extradata" its folder joins "data:".
namespace UserFolders
{
/// False at the first folder that can't be made.
bool AddAliases();

/// "log:" stays, so that everybody can write to the end.
void RemoveAliases();

/// Renames a file of the user that can't be read, so that the next save doesn't destroy it, and tells the
/// player.
bool SetAside(std::u16string_view file);
}
