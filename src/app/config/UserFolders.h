#pragma once

/// The aliases of the folders that the program writes to: "userdata:", "log:", "screen:", "playback:",
/// "stats:", "cache:" and "patch:". With the option "extradata" its folder joins "data:".
namespace UserFolders
{
/// False at the first folder that can't be made.
bool AddAliases();

/// "log:" stays, so that everybody can write to the end.
void RemoveAliases();
}
