/*
 * Turns the messages between the stations of a lobby into bytes and back, and the session's
 * removal codes into a reason for the players who are gone. Each record writes and reads the same
 * fields in the same order, without tags between them, so a Write and its Read have to change
 * together. The chains of && stop at the first failure, which means that a record whose Read
 * failed may be partly filled. The kind in front of a record comes from Make, and the Read methods
 * here expect it to be consumed already.
 */
#include "net/features/lobby/MatchMessage.h"

#include <algorithm>

#include "net/features/Fields.h"

namespace Net
{

RemovedPlayerInfo DescribeRemoval(const SessionOperationInfo& reason)
{
    // Codes from Kicked upwards carry the host's reason as an offset, while the others are passed
    // on whole: 1003 gives Kicked with detail 3, 109 gives NoFreeSlot with detail 109, and 100
    // gives Left with detail 100.
    const bool isKick = reason.code >= MatchCode::Kicked;
    RemovedPlayerInfo how;
    how.reason = isKick                             ? RemovedPlayerInfo::Reason::Kicked
                 : reason.code == MatchCode::NoSlot ? RemovedPlayerInfo::Reason::NoFreeSlot
                                                    : RemovedPlayerInfo::Reason::Left;
    how.detail = uint32_t(isKick ? reason.code - MatchCode::Kicked : reason.code);
    how.message = reason.text;
    return how;
}

namespace
{
// The size is tested after the read, so the oversized data is already in the preferences when this
// returns false.
bool ReadPreferences(ByteReader& reader, SlotPreferences& preferences)
{
    return preferences.Read(reader) && preferences.customData.size() <= MaxSeatData;
}
}

bool JoinData::Write(ByteWriter& writer) const
{
    return station.Write(writer) && writer.WriteWideString(password) && writer.WriteList(userStats) &&
           writer.WriteList(teamStats) && writer.WriteList(pings);
}

bool JoinData::Read(ByteReader& reader)
{
    // The limits come last because they need the complete station, and one player who breaks them
    // refuses the whole record.
    return station.Read(reader) && reader.ReadWideString(password) && reader.ReadList(userStats) &&
           reader.ReadList(teamStats) && reader.ReadList(pings) && station.name.size() <= MaxLobbyName &&
           std::ranges::all_of(station.players, [](const PlayerInfo& player) {
               return player.user != UserId::None && player.name.size() <= MaxLobbyName &&
                      player.preferences.customData.size() <= MaxSeatData;
           });
}

namespace MatchMessage
{

// Together with IsToHostOnly this covers every kind but Chat, which is in neither set. A new kind
// that is added to neither is unrestricted in the same way.
bool IsFromHostOnly(Kind kind)
{
    return kind == Kind::Description || kind == Kind::Swap || kind == Kind::SwapReplyToPlayer ||
           kind == Kind::HostNotice;
}

bool IsToHostOnly(Kind kind)
{
    return kind == Kind::PlayerReadyRequest || kind == Kind::PlayerSlotRequest ||
           kind == Kind::MatchInfoAck || kind == Kind::SwapReplyToHost || kind == Kind::StationValue;
}

bool Chat::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, sender) && WriteEnum(writer, kind) && writer.WriteWideString(text);
}

bool Chat::Read(ByteReader& reader)
{
    return ReadEnum(reader, sender) && ReadEnum(reader, kind) && reader.ReadWideString(text);
}

bool PlayerReadyRequest::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, user) && writer.WriteBool(isReady);
}

bool PlayerReadyRequest::Read(ByteReader& reader)
{
    return ReadEnum(reader, user) && reader.ReadBool(isReady);
}

bool PlayerSlotRequest::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, user) && writer.WriteU32(slot) && preferences.Write(writer);
}

bool PlayerSlotRequest::Read(ByteReader& reader)
{
    return ReadEnum(reader, user) && reader.ReadU32(slot) && ReadPreferences(reader, preferences);
}

bool MatchInfoAck::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, station) && writer.WriteU32(changeNumber);
}

bool MatchInfoAck::Read(ByteReader& reader)
{
    return ReadEnum(reader, station) && reader.ReadU32(changeNumber);
}

bool SwapReplyToHost::Write(ByteWriter& writer) const
{
    return writer.WriteU32(id) && WriteEnum(writer, reply) && preferences.Write(writer);
}

bool SwapReplyToHost::Read(ByteReader& reader)
{
    return reader.ReadU32(id) && ReadEnum(reader, reply) && ReadPreferences(reader, preferences);
}

bool SwapReplyToPlayer::Write(ByteWriter& writer) const
{
    return writer.WriteU32(id) && WriteEnum(writer, reply) && request.Write(writer) &&
           preferences.Write(writer);
}

bool SwapReplyToPlayer::Read(ByteReader& reader)
{
    return reader.ReadU32(id) && ReadEnum(reader, reply) && request.Read(reader) && preferences.Read(reader);
}

}

}
