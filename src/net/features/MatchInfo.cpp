#include "net/features/MatchInfo.h"

#include <algorithm>
#include <utility>

#include "kits/calc/Text.h"
#include "kits/fault/Format.h"
#include "net/core/Text.h"
#include "net/features/Fields.h"
#include "net/features/IdText.h"
#include "net/features/Seating.h"

namespace Net
{

bool SlotPreferences::Write(ByteWriter& writer) const
{
    return writer.WriteU8(team) && writer.WriteU8(side) && writer.WriteU8(army) &&
           writer.WriteBytes(customData);
}

bool SlotPreferences::Read(ByteReader& reader)
{
    return reader.ReadU8(team) && reader.ReadU8(side) && reader.ReadU8(army) && reader.ReadBytes(customData);
}

namespace
{
/// Names stand in front of what is said, and in notices. None may look like more than a name.
bool ReadPlayerName(ByteReader& reader, std::u16string& name)
{
    const bool isGood = reader.ReadWideString(name);
    std::ranges::replace(name, u':', u' ');
    name = ToOneLine(name);
    return isGood;
}

constexpr size_t MaxSlotText = 4096, MaxSlotBytes = 8192;
}

bool SlotInfo::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, user) && writer.WriteWideString(name) && writer.WriteU8(team) &&
           writer.WriteU8(side) && writer.WriteU8(army) && writer.WriteU8(rankLevel) &&
           writer.WriteU8(rankMatchType) && writer.WriteU16(ping) && writer.WriteU16(stationValue) &&
           writer.WriteU16(hostPing) && writer.WriteBool(isReady) && WriteEnum(writer, type) &&
           writer.WriteBytes(customData);
}

bool SlotInfo::Read(ByteReader& reader)
{
    return ReadEnum(reader, user) && ReadPlayerName(reader, name) && reader.ReadU8(team) &&
           reader.ReadU8(side) && reader.ReadU8(army) && reader.ReadU8(rankLevel) &&
           reader.ReadU8(rankMatchType) && reader.ReadU16(ping) && reader.ReadU16(stationValue) &&
           reader.ReadU16(hostPing) && reader.ReadBool(isReady) && ReadEnum(reader, type) &&
           reader.ReadBytes(customData);
}

uint16_t GetHighestSlotPing(const std::vector<SlotInfo>& slots, bool& isEstimated)
{
    uint16_t highest = 0;
    isEstimated = false;
    for (const SlotInfo& slot : slots)
    {
        if (slot.user != UserId::None)
        {
            highest = std::max(highest, slot.ping);
            isEstimated |= slot.isPingEstimated;
        }
    }
    isEstimated &= highest != SlotInfo::Unreachable;
    return highest;
}

uint16_t GetHighestSlotReportedValue(const std::vector<SlotInfo>& slots)
{
    uint16_t highest = 0;
    for (const SlotInfo& slot : slots)
    {
        if (slot.user != UserId::None)
        {
            highest = std::max(highest, slot.stationValue);
        }
    }
    return highest;
}

static std::string EncodeSlots(const std::vector<SlotInfo>& slots)
{
    ByteVector bytes;
    ByteWriter writer(bytes);
    writer.WriteU32(AdvertisementInfo::Version);
    std::string text = writer.WriteList(slots) ? Base64Encode(bytes) : std::string();
    return text.size() <= MaxSlotText ? text : std::string();
}

std::string WriteSlotText(std::vector<SlotInfo> slots)
{
    std::string text = EncodeSlots(slots);
    if (text.empty())
    {
        std::ranges::for_each(slots, [](SlotInfo& slot) { slot.customData.clear(); });
        text = EncodeSlots(slots);
    }
    return text;
}

bool ReadSlotText(std::string_view text, std::vector<SlotInfo>& slots)
{
    slots.clear();
    ByteVector bytes;
    if (!Base64Decode(text, bytes, MaxSlotBytes))
    {
        return false;
    }
    ByteReader reader(bytes);
    uint32_t version = 0;
    if (!reader.ReadU32(version) || version != AdvertisementInfo::Version || !reader.ReadList(slots))
    {
        return false;
    }
    NumberSeats(slots);
    return true;
}

std::string PlayerInfo::ToString() const
{
    const auto sid = uint64_t(station), pid = uint64_t(user);
    return Fault::Format("[sid %08x:%08x, pid %u:%u, %.960s]", uint32_t(sid >> 32), uint32_t(sid),
                         uint32_t(pid >> 32), uint32_t(pid), name);
}

bool PlayerInfo::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, user) && WriteEnum(writer, station) && writer.WriteWideString(name) &&
           writer.WriteU32(requestedSlot) && preferences.Write(writer) && writer.WriteU64(teamStatistics);
}

bool PlayerInfo::Read(ByteReader& reader)
{
    return ReadEnum(reader, user) && ReadEnum(reader, station) && ReadPlayerName(reader, name) &&
           reader.ReadU32(requestedSlot) && preferences.Read(reader) && reader.ReadU64(teamStatistics);
}

bool ModInfo::Write(ByteWriter& writer) const
{
    return writer.WriteString(modName) && writer.WriteString(modVersion) && writer.WriteString(modDllFile) &&
           writer.WriteU32(dataCRC) && writer.WriteU32(appBinaryCRC) && writer.WriteU32(modDllCRC) &&
           writer.WriteU8(isDevMode);
}

bool ModInfo::Read(ByteReader& reader)
{
    return reader.ReadString(modName) && reader.ReadString(modVersion) && reader.ReadString(modDllFile) &&
           reader.ReadU32(dataCRC) && reader.ReadU32(appBinaryCRC) && reader.ReadU32(modDllCRC) &&
           reader.ReadU8(isDevMode);
}

bool StationInfo::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, id) && writer.WriteWideString(name) && writer.WriteList(players) &&
           modInfo.Write(writer) && writer.WriteU16(stationValue);
}

bool StationInfo::Read(ByteReader& reader)
{
    return ReadEnum(reader, id) && reader.ReadWideString(name) && reader.ReadList(players) &&
           modInfo.Read(reader) && reader.ReadU16(stationValue);
}

SlotInfo* AdvertisementInfo::FindSlot(UserId user)
{
    return FindUserIn(slots, user);
}

const SlotInfo* AdvertisementInfo::FindSlot(UserId user) const
{
    return const_cast<AdvertisementInfo*>(this)->FindSlot(user);
}

void AdvertisementInfo::NumberSlots()
{
    NumberSeats(slots);
}

std::string AdvertisementInfo::IdToString() const
{
    return FormatDecimalID(matchId);
}

bool AdvertisementInfo::Write(ByteWriter& writer) const
{
    return writer.WriteU32(version) && writer.WriteU64(matchId) && WriteEnum(writer, host) &&
           writer.WriteString(url) && writer.WriteBytes(hostData) && writer.WriteWideString(name) &&
           writer.WriteWideString(mapName) && writer.WriteU32(maxPlayers) && writer.WriteString(settings) &&
           writer.WriteBool(hasPassword) && WriteEnum(writer, service) && writer.WriteList(slots) &&
           modInfo.Write(writer) && WriteEnum(writer, state);
}

bool AdvertisementInfo::Read(ByteReader& reader)
{
    const bool isGood = reader.ReadU32(version) && reader.ReadU64(matchId) && ReadEnum(reader, host) &&
                        reader.ReadString(url) && reader.ReadBytes(hostData) && reader.ReadWideString(name) &&
                        reader.ReadWideString(mapName) && reader.ReadU32(maxPlayers) &&
                        reader.ReadString(settings) && reader.ReadBool(hasPassword) &&
                        ReadEnum(reader, service) && reader.ReadList(slots) && modInfo.Read(reader) &&
                        ReadEnum(reader, state);
    NumberSeats(slots);
    return isGood;
}

bool RemovedPlayerInfo::Write(ByteWriter& writer) const
{
    return writer.WriteString(url) && WriteEnum(writer, station) && WriteEnum(writer, user) &&
           writer.WriteWideString(name) && WriteEnum(writer, reason) && writer.WriteU32(detail) &&
           writer.WriteString(message);
}

bool RemovedPlayerInfo::Read(ByteReader& reader)
{
    return reader.ReadString(url) && ReadEnum(reader, station) && ReadEnum(reader, user) &&
           ReadPlayerName(reader, name) && ReadEnum(reader, reason) && reader.ReadU32(detail) &&
           reader.ReadString(message);
}

StationInfo* MatchInfo::FindStation(StationId id)
{
    return FindStationIn(stations, id);
}

StationInfo* MatchInfo::FindStationOf(UserId user)
{
    return FindStationOfUserIn(stations, user);
}

PlayerInfo* MatchInfo::FindPlayer(UserId user)
{
    StationInfo* station = FindStationOf(user);
    return station ? FindUserIn(station->players, user) : nullptr;
}

bool MatchInfo::Write(ByteWriter& writer) const
{
    return AdvertisementInfo::Write(writer) && writer.WriteList(stations) && writer.WriteU32(changeNumber) &&
           writer.WriteU32(matchType) && writer.WriteList(removedPlayers);
}

bool MatchInfo::Read(ByteReader& reader)
{
    MatchInfo read;
    if (!read.AdvertisementInfo::Read(reader) || !reader.ReadList(read.stations) ||
        !reader.ReadU32(read.changeNumber) || !reader.ReadU32(read.matchType) ||
        !reader.ReadList(read.removedPlayers))
    {
        return false;
    }
    read.password = std::move(password);
    read.isAutomatch = isAutomatch;
    *this = std::move(read);
    return true;
}

bool SwapRequest::Write(ByteWriter& writer) const
{
    return writer.WriteU32(id) && writer.WriteU32(sourceSlot) && WriteEnum(writer, sourceUser) &&
           writer.WriteWideString(sourceName) && preferences.Write(writer) && writer.WriteU32(targetSlot) &&
           WriteEnum(writer, targetUser) && writer.WriteWideString(targetName);
}

bool SwapRequest::Read(ByteReader& reader)
{
    return reader.ReadU32(id) && reader.ReadU32(sourceSlot) && ReadEnum(reader, sourceUser) &&
           reader.ReadWideString(sourceName) && preferences.Read(reader) && reader.ReadU32(targetSlot) &&
           ReadEnum(reader, targetUser) && reader.ReadWideString(targetName);
}

}
