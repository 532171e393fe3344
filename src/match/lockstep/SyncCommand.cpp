#include "match/lockstep/SyncCommand.h"

#include "kits/calc/ByteBuffer.h"
#include "kits/fault/Fault.h"

namespace
{
constexpr uint8_t MessageType = 2; // in the upper half of the first byte
constexpr size_t SmallestStation = 8 + 4 + 1;
}

void GameMsgSyncCommand::StreamMessageOut(const SyncCommand& command, std::vector<uint8_t>& buffer)
{
    buffer.clear();
    ByteWriter out(buffer);
    out.WriteU8(MessageType << 4);
    out.WriteU32(command.frame);
    out.WriteU32(command.checksum);
    out.WriteU32(uint32_t(command.stations.size()));
    for (const StationCommands& entry : command.stations)
    {
        out.WriteU64(uint64_t(entry.station));
        out.WriteU32(uint32_t(entry.data.size()));
        out.WriteU8(uint8_t(entry.data.size()));
        buffer.insert(buffer.end(), entry.data.begin(), entry.data.end());
    }
}

bool GameMsgSyncCommand::StreamMessageIn(std::span<const uint8_t> bytes, SyncCommand& command)
{
    if (bytes.empty() || bytes[0] >> 4 != MessageType)
    {
        return false;
    }
    const auto refuse = [](const char* reason) {
        dbTimeStampedTracefAux(
            "GameMsgSyncCommand::StreamMessageIn - Error reading - %s - message type was %d", reason,
            MessageType);
        return false;
    };

    ByteReader in(bytes, 1);
    SyncCommand read;
    uint32_t stationCount = 0;
    if (!in.ReadU32(read.frame) || !in.ReadU32(read.checksum) || !in.ReadU32(stationCount))
    {
        return refuse("the stream is too short");
    }
    if (stationCount > in.GetRemaining() / SmallestStation)
    {
        return refuse("stream is corrupt!");
    }
    read.stations.resize(stationCount);
    for (StationCommands& entry : read.stations)
    {
        uint64_t station = 0;
        uint32_t length = 0;
        uint8_t check = 0;
        if (!in.ReadU64(station) || !in.ReadU32(length) || !in.ReadU8(check))
        {
            return refuse("the stream is too short");
        }
        if (check != uint8_t(length) || length > in.GetRemaining())
        {
            return refuse("stream is corrupt!");
        }
        entry.station = StationId(station);
        const auto data = bytes.subspan(in.GetPosition(), length);
        entry.data.assign(data.begin(), data.end());
        in = ByteReader(bytes, in.GetPosition() + length);
    }
    command = std::move(read);
    return true;
}
