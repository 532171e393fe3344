#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kits/fault/Fault.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/MatchInterface.h"
#include "net/features/Seating.h"
#include "net/session/SessionEvent.h"

/// What the stations of a lobby tell each other.
namespace Net
{

/// Why a station isn't let in, or has to go: the codes of the session's refusals and removals.
struct MatchCode
{
    static constexpr int Password = 100, DevMode = 101, ModName = 102, ModVersion = 103, AppBinaryCRC = 104,
                         ModDllFile = 105, ModDllCRC = 106, DataCRC = 107, SeveralPlayers = 108, NoSlot = 109,
                         SamePlayer = 110, Ignored = 111, NotJoinable = 112;
    static constexpr int Local = 999;   // this machine's own doing
    static constexpr int Kicked = 1000; // and above: plus the host's reason
};

/// Reason, detail and message of the players of a station that has gone for this reason.
RemovedPlayerInfo DescribeRemoval(const SessionOperationInfo& reason);

/// The data that a station, the host included, brings when it joins.
struct JoinData
{
    StationInfo station;
    std::u16string password;
    std::vector<UserStats> userStats;
    std::vector<PartyStats> teamStats;
    std::vector<JoinPingResult> pings;

    bool Write(ByteWriter& writer) const;
    /// Fails also on what no honest station sends.
    bool Read(ByteReader& reader);
};

/// A message is its kind as 32 bits, then the kind's record.
namespace MatchMessage
{

inline constexpr uint32_t Channel = dbChannel("GSTP");

enum class Kind : uint32_t
{
    Description = 0, // a MatchInfo
    Chat = 1,
    PlayerReadyRequest = 2,
    PlayerSlotRequest = 3,
    Swap = 4, // a SwapRequest, to the station of its target
    MatchInfoAck = 5,
    SwapReplyToHost = 6,
    SwapReplyToPlayer = 7,
    StationValue = 8,
    HostNotice = 9 // has no effect
};

bool IsFromHostOnly(Kind kind);
bool IsToHostOnly(Kind kind);

template<class Record> ByteVector Make(Kind kind, const Record& record)
{
    ByteVector bytes;
    ByteWriter writer(bytes);
    writer.WriteU32(uint32_t(kind));
    return record.Write(writer) ? bytes : ByteVector();
}

struct Chat
{
    UserId sender = UserId::None;
    MatchChatKind kind = MatchChatKind::Unset;
    std::u16string text;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct PlayerReadyRequest
{
    UserId user = UserId::None;
    bool isReady = false;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct PlayerSlotRequest
{
    UserId user = UserId::None;
    uint32_t slot = SlotInfo::NoIndex;
    SlotPreferences preferences;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct MatchInfoAck
{
    StationId station = StationId::Unassigned;
    uint32_t changeNumber = 0;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct SwapReplyToHost
{
    uint32_t id = 0;
    SwapReply reply = SwapReply::Decline;
    SlotPreferences preferences;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct SwapReplyToPlayer
{
    uint32_t id = 0;
    SwapReply reply = SwapReply::Decline;
    SwapRequest request;
    SlotPreferences preferences;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct StationValue
{
    uint16_t value = 0;

    bool Write(ByteWriter& writer) const { return writer.WriteU16(value); }
    bool Read(ByteReader& reader) { return reader.ReadU16(value); }
};

}

}
