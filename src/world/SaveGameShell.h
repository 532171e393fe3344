#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kits/vault/ByteStream.h"

struct ScenarioDesc;

/// What a saved game has around its chunks: in front a header that file managers can show, with names and a
/// picture; at the end a checksum of the whole file.
namespace SaveGameShell
{
inline constexpr uint32_t HeaderSize = 8232;

/// Header and picture. Without a picture of the scenario there is just none in the file.
void WriteHeader(ByteStream& out, const ScenarioDesc& save);

/// The picture as a JPEG file of at most 256 by 256 pixels; empty when there is none.
std::vector<uint8_t> MakeThumbnail(const std::string& picturePath);

/// Moves to the first chunk. False: there is none.
bool SkipHeader(ByteStream& in);

/// Ends the file.
void WriteSeal(RamStream& file);

/// From the first chunk on. False for a file that was cut off, or sealed and then altered; an old one without
/// a seal passes. The position stays.
bool IsWhole(ByteStream& in);
}
