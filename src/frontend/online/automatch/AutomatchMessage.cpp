#include "frontend/online/automatch/AutomatchMessage.h"

#include "frontend/core/FEHelpers.h"
#include "kits/fault/Fault.h"
#include "net/features/Fields.h"

namespace
{
template<class T> bool WriteElement(ByteWriter& writer, const T& record)
{
    return record.Write(writer);
}

bool WriteElement(ByteWriter& writer, uint32_t number)
{
    return writer.WriteU32(number);
}

template<class T> bool ReadElement(ByteReader& reader, T& record)
{
    return record.Read(reader);
}

bool ReadElement(ByteReader& reader, uint32_t& number)
{
    return reader.ReadU32(number);
}

/// The lists of these messages are counted in one byte.
template<class T> bool WriteShortList(ByteWriter& writer, const std::vector<T>& list)
{
    const bool fits = list.size() <= UINT8_MAX;
    writer.WriteU8(fits ? uint8_t(list.size()) : 0);
    return fits && std::ranges::all_of(list, [&](const T& element) { return WriteElement(writer, element); });
}

template<class T> bool ReadShortList(ByteReader& reader, std::vector<T>& list)
{
    uint8_t count = 0;
    if (!reader.ReadU8(count))
    {
        return false;
    }
    list.assign(count, T());
    return std::ranges::all_of(list, [&](T& element) { return ReadElement(reader, element); });
}

template<size_t kind> std::optional<AutomatchMessage> ReadBody(ByteReader& reader)
{
    AutomatchMessage message(std::in_place_index<kind>);
    return std::get<kind>(message).Read(reader) ? std::optional(std::move(message)) : std::nullopt;
}
}

bool AutomatchMemberRequest::Write(ByteWriter& writer) const
{
    return Net::WriteEnum(writer, user) && writer.WriteU16(frameTime) && writer.WriteU8(army) &&
           writer.WriteBytes(rewards) && writer.WriteBool(renew);
}

bool AutomatchMemberRequest::Read(ByteReader& reader)
{
    return Net::ReadEnum(reader, user) && reader.ReadU16(frameTime) && reader.ReadU8(army) &&
           reader.ReadBytes(rewards) && reader.ReadBool(renew);
}

bool TeamAutomatchUIInfo::Write(ByteWriter& writer) const
{
    return identity.Write(writer) && writer.WriteU8(matchType) && writer.WriteU8(factionID) &&
           WriteShortList(writer, vetoedMaps) && WriteShortList(writer, members);
}

bool TeamAutomatchUIInfo::Read(ByteReader& reader)
{
    return identity.Read(reader) && reader.ReadU8(matchType) && reader.ReadU8(factionID) &&
           ReadShortList(reader, vetoedMaps) && ReadShortList(reader, members);
}

void TeamAutomatchUIInfo::Trace() const
{
    dbTimeStampedTracefAux("TeamAutomatchUIInfo::Trace - matchType=[%d], factionID=[%d], vetoedMapsSize=[%d]",
                           matchType, factionID, int(vetoedMaps.size()));
    for (int i = 0; const uint32_t map : vetoedMaps)
    {
        dbTimeStampedTracefAux("TeamAutomatchUIInfo::Trace - vetoedMaps index[%d], mapid[%d]", i++, map);
    }
    for (int i = 0; const AutomatchMemberRequest& member : members)
    {
        dbTimeStampedTracefAux("TeamAutomatchUIInfo::Trace - %d. Player[%I64d], faction[%d], race[%d]", i++,
                               int64_t(member.user), FEHelpers::RaceToSide(member.army), member.army);
    }
}

bool AutomatchRequestInfo::Write(ByteWriter& writer) const
{
    return identity.Write(writer) && writer.WriteU16(frameTime) && writer.WriteU8(army) &&
           writer.WriteBytes(rewards);
}

bool AutomatchRequestInfo::Read(ByteReader& reader)
{
    return identity.Read(reader) && reader.ReadU16(frameTime) && reader.ReadU8(army) &&
           reader.ReadBytes(rewards);
}

bool AutomatchSystemMessage::Write(ByteWriter& writer) const
{
    return sender.Write(writer) && Net::WriteEnum(writer, type) && WriteShortList(writer, targets) &&
           writer.WriteU32(value);
}

bool AutomatchSystemMessage::Read(ByteReader& reader)
{
    return sender.Read(reader) && Net::ReadEnum(reader, type) && ReadShortList(reader, targets) &&
           reader.ReadU32(value);
}

std::optional<ByteVector> WriteAutomatchMessage(const AutomatchMessage& message)
{
    ByteVector payload;
    ByteWriter writer(payload);
    writer.WriteU32(uint32_t(message.index()));
    const bool isWritten = std::visit([&writer](const auto& body) { return body.Write(writer); }, message);
    return isWritten ? std::optional(std::move(payload)) : std::nullopt;
}

std::optional<AutomatchMessage> ReadAutomatchMessage(std::span<const uint8_t> payload)
{
    ByteReader reader(payload);
    uint32_t kind = 0;
    if (!reader.ReadU32(kind))
    {
        return std::nullopt;
    }
    switch (uint8_t(kind)) // only the first byte counts
    {
    case 0:
        return ReadBody<0>(reader);
    case 1:
        return ReadBody<1>(reader);
    case 2:
        return ReadBody<2>(reader);
    default:
        return std::nullopt;
    }
}
