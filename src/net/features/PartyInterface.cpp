#include "net/features/PartyInterface.h"

#include <algorithm>

#include "net/features/Fields.h"
#include "net/features/Seating.h"

namespace Net
{

bool PartySlot::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, state) && WriteEnum(writer, user) && writer.WriteWideString(name) &&
           WriteEnum(writer, reservedFor) && writer.WriteU8(team) && writer.WriteU16(valueA) &&
           writer.WriteU16(valueC) && writer.WriteU16(valueB) && writer.WriteBool(isFlagged) &&
           writer.WriteBytes(customData);
}

bool PartySlot::Read(ByteReader& reader)
{
    return ReadEnum(reader, state) && ReadEnum(reader, user) && reader.ReadWideString(name) &&
           ReadEnum(reader, reservedFor) && reader.ReadU8(team) && reader.ReadU16(valueA) &&
           reader.ReadU16(valueC) && reader.ReadU16(valueB) && reader.ReadBool(isFlagged) &&
           reader.ReadBytes(customData);
}

bool PartyPlayer::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, user) && WriteEnum(writer, station) && writer.WriteWideString(name);
}

bool PartyPlayer::Read(ByteReader& reader)
{
    return ReadEnum(reader, user) && ReadEnum(reader, station) && reader.ReadWideString(name);
}

bool PartyStation::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, id) && writer.WriteWideString(name) && writer.WriteList(players) &&
           writer.WriteU16(stationValue);
}

bool PartyStation::Read(ByteReader& reader)
{
    return ReadEnum(reader, id) && reader.ReadWideString(name) && reader.ReadList(players) &&
           reader.ReadU16(stationValue);
}

bool PartyDescription::Write(ByteWriter& writer) const
{
    return writer.WriteU32(kind) && writer.WriteU64(sessionId) && writer.WriteU64(key) &&
           writer.WriteString(address) && writer.WriteBytes(customData) && writer.WriteList(slots) &&
           writer.WriteU32(maxPlayers);
}

bool PartyDescription::Read(ByteReader& reader)
{
    const bool isGood = reader.ReadU32(kind) && reader.ReadU64(sessionId) && reader.ReadU64(key) &&
                        reader.ReadString(address) && reader.ReadBytes(customData) &&
                        reader.ReadList(slots) && reader.ReadU32(maxPlayers);
    NumberSeats(slots);
    return isGood;
}

bool PartyInfo::Write(ByteWriter& writer) const
{
    return description.Write(writer) && writer.WriteList(stations) &&
           writer.WriteU32(uint32_t(changeNumber)) && writer.WriteList(addedStations) &&
           writer.WriteList(removedPlayers);
}

bool PartyInfo::Read(ByteReader& reader)
{
    uint32_t number = 0;
    const bool isGood = description.Read(reader) && reader.ReadList(stations) && reader.ReadU32(number) &&
                        reader.ReadList(addedStations) && reader.ReadList(removedPlayers);
    changeNumber = int32_t(number);
    return isGood;
}

bool PartyJoinData::Write(ByteWriter& writer) const
{
    return group.size() <= ByteWriter::MaxCount && station.Write(writer) &&
           writer.WriteU32(uint32_t(group.size())) &&
           std::ranges::all_of(group, [&](UserId user) { return WriteEnum(writer, user); });
}

bool PartyJoinData::Read(ByteReader& reader)
{
    uint32_t count = 0;
    if (!station.Read(reader) || !reader.ReadU32(count) ||
        count > std::min(ByteWriter::MaxCount, reader.GetRemaining() / sizeof(UserId)))
    {
        return false;
    }
    group.resize(count);
    return std::ranges::all_of(group, [&](UserId& user) { return ReadEnum(reader, user); }) &&
           std::ranges::count(group, UserId::None) == 0 && station.name.size() <= MaxLobbyName &&
           std::ranges::all_of(station.players, [](const PartyPlayer& player) {
               return player.user != UserId::None && player.name.size() <= MaxLobbyName;
           });
}

bool PartySlotRequestInfo::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, user) && writer.WriteWideString(name) && writer.WriteU32(slot) &&
           writer.WriteU8(team) && writer.WriteBytes(customData);
}

bool PartySlotRequestInfo::Read(ByteReader& reader)
{
    return ReadEnum(reader, user) && reader.ReadWideString(name) && reader.ReadU32(slot) &&
           reader.ReadU8(team) && reader.ReadBytes(customData) && customData.size() <= MaxSeatData;
}

bool PartySwapRequest::Write(ByteWriter& writer) const
{
    return writer.WriteU32(id) && writer.WriteU32(sourceSlot) && WriteEnum(writer, sourceUser) &&
           writer.WriteWideString(sourceName) && writer.WriteU32(targetSlot) &&
           WriteEnum(writer, targetUser) && writer.WriteWideString(targetName);
}

bool PartySwapRequest::Read(ByteReader& reader)
{
    return reader.ReadU32(id) && reader.ReadU32(sourceSlot) && ReadEnum(reader, sourceUser) &&
           reader.ReadWideString(sourceName) && reader.ReadU32(targetSlot) && ReadEnum(reader, targetUser) &&
           reader.ReadWideString(targetName);
}

}
