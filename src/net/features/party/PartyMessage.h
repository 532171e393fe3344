#pragma once

#include <cstdint>

#include "net/features/PartyInterface.h"
#include "net/features/lobby/MatchMessage.h"

/// What the stations of a party tell each other. A message is its kind as 32 bits, of which only the lowest 8
/// count, the party's key, and the kind's record.
namespace Net::PartyMessage
{

inline constexpr uint32_t Channel = dbChannel("PRTY");

enum Kind : uint8_t
{
    PMT_PartyChatText = 0, // a NamedUserID, with the text in place of the name
    PMT_PartyChatData = 1,
    PMT_PartyInfo = 2,
    PMT_PartyInfoAck = 3,
    PMT_HostNotice = 4,
    PMT_PartySlotRequestInfo = 5,
    PMT_PlayerSlotRequest = 6, // a PartySwapRequest, to the station of its target
    PMT_PlayerSwapSlotReply_To_Host = 7,
    PMT_PlayerSwapSlotReply_To_Player = 8
};

bool IsFromHostOnly(Kind kind);
bool IsToHostOnly(Kind kind);

/// Empty when the record is too long.
template<class Record> ByteVector Make(Kind kind, PartyKey key, const Record& record)
{
    ByteVector bytes;
    ByteWriter writer(bytes);
    writer.WriteU32(kind);
    writer.WriteU64(key);
    return record.Write(writer) ? bytes : ByteVector();
}

/// False when the message is too short to have them.
bool ReadHead(ByteReader& reader, Kind& kind, PartyKey& key);

using PartyInfoAck = MatchMessage::MatchInfoAck;

struct ChatData
{
    UserId sender = UserId::None;
    ByteVector data;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct SwapReplyToHost
{
    uint32_t id = 0;
    SwapReply reply = SwapReply::Decline;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct SwapReplyToPlayer
{
    SwapReplyToHost answer;
    PartySwapRequest request;

    bool Write(ByteWriter& writer) const { return answer.Write(writer) && request.Write(writer); }
    bool Read(ByteReader& reader) { return answer.Read(reader) && request.Read(reader); }
};

}
