#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "net/core/StationId.h"

/// What one station's players ordered for one frame: serialised world commands, one after the other.
struct StationCommands
{
    StationId station = StationId::Local;
    std::vector<uint8_t> data;

    bool operator==(const StationCommands&) const = default;
};

/// The orders for one frame of the simulation, of one station or of all.
struct SyncCommand
{
    uint32_t frame = 0; // the first frame is 1

    /// Of the sender's world 12 frames earlier, or of its initial state. 0: none, never compared.
    uint32_t checksum = 0;

    std::vector<StationCommands> stations; // empty without orders

    bool operator==(const SyncCommand&) const = default;
};

/// A station whose world is not that of the others.
struct OutOfSyncReport
{
    StationId station = StationId::None; // None in replays
    bool isLocal = false;
    uint32_t frame = 0; // of the command whose checksum was wrong
    std::string text;   // for the log
};

/// A station that is gone; its players leave the simulation at the frame, on every peer alike.
struct DroppedPeer
{
    StationId station;
    uint32_t frame;
};

/// What a replay holds beside the commands of the frames.
struct RecordedGameObjCommand
{
    enum Type : uint32_t
    {
        PlayerKill = 0,
        ChatLine = 1
    };

    uint32_t type = 0;
    std::vector<uint8_t> data;

    bool operator==(const RecordedGameObjCommand&) const = default;
};

/// Sync commands as replays hold them, little-endian: u8 0x20; u32 frame; u32 checksum; u32 number of
/// stations; for each u64 station, u32 length, u8 the same length modulo 256, the data.
namespace GameMsgSyncCommand
{
/// Replaces the buffer's content.
void StreamMessageOut(const SyncCommand& command, std::vector<uint8_t>& buffer);

/// False: no sync command, or a damaged one, which the log tells.
bool StreamMessageIn(std::span<const uint8_t> bytes, SyncCommand& command);
}
