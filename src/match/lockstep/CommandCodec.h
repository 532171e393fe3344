#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class World;
class WorldCommand;

/// World commands as bytes, between peers and in replays. Every command begins with its own length, so
/// several can follow each other.
///
///   u16  length of all of it
///   u8   type
///   u8   bit 7: the command's flag; bits 0 to 6: number of the sending player, 127 = none
///   4    reserved bytes
///        receivers: one as kind << 28 | id, highest byte first. Otherwise a count of 1, 2 or 4 bytes, told
///        apart by its two top bits, highest byte first; then kind << 28 | id for each, lowest byte first
///   u8   type of the custom data; 255 = none, and nothing follows
///   1-2  its length, highest byte first; two bytes when the top bit of the first is set
///        the custom data

/// A command of more than 65535 bytes can't be written: `bytes` is empty then.
void SerializeWorldCommand(const WorldCommand& command, std::vector<uint8_t>& bytes);

/// Length of the command that begins here; 0 when no command can.
size_t GetSerializedCommandSize(std::span<const uint8_t> bytes);

/// The command that begins here; null when the bytes are damaged. A sender that the world doesn't know is
/// left out, and so are receivers. The command isn't trusted: its handler checks what it asks for.
std::unique_ptr<WorldCommand> DeserializeWorldCommand(World& world, std::span<const uint8_t> bytes);
