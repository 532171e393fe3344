#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kits/fault/Fault.h"
#include "match/lockstep/SyncCommand.h"

/// What the peers of a match tell each other to stay in step. Every payload begins with its kind; receivers
/// look at its lowest byte and pass over kinds that aren't for them.
///
/// Read() never fails: fields that a short payload lacks keep their initial values, and the receiver acts on
/// what it has.
namespace SyncMessage
{
constexpr uint32_t Channel = dbChannel("SYNC");

using Payload = std::vector<uint8_t>;
using PayloadView = std::span<const uint8_t>;

enum Kind : uint8_t
{
    Vote = 0,
    ConsolidationCommand = 1,
    Command = 2,
    DropRequest = 4,
    QuitNotice = 5,
    LagComplaint = 6,
    None = 255 // an empty payload
};

Kind GetKind(PayloadView payload);

/// How far the sender holds the commands of a station that is gone.
struct VoteMessage
{
    StationId station = StationId::None;
    uint32_t frame = 0;

    Payload Write() const;
    static VoteMessage Read(PayloadView payload);
};

/// A command of a station that is gone, for peers that lack it.
struct ConsolidationCommandMessage
{
    StationId station = StationId::None;
    SyncCommand command;

    Payload Write() const;
    static ConsolidationCommandMessage Read(PayloadView payload);
};

/// The sender's own command of a frame. The payload doesn't name the sender, which the packet tells. The
/// command that is read has exactly one station entry, without a station.
struct CommandMessage
{
    SyncCommand command;

    Payload Write() const;
    static CommandMessage Read(PayloadView payload);
};

/// Asks a station to leave the match.
struct DropRequestMessage
{
    enum Reason : uint32_t
    {
        OutOfSync = 0,
        Lagging = 1
    };

    uint32_t reason = OutOfSync;
    uint32_t frame = 0; // only when out of sync

    Payload Write() const;
    static DropRequestMessage Read(PayloadView payload);
};

struct QuitNoticeMessage
{
    uint32_t frame = 0; // the sender's current one

    Payload Write() const;
    static QuitNoticeMessage Read(PayloadView payload);
};

/// The sender waits for another station's commands.
struct LagComplaintMessage
{
    StationId from = StationId::None, about = StationId::None;
    uint32_t frames = 0; // how long it has waited

    Payload Write() const;
    static LagComplaintMessage Read(PayloadView payload);
};
}
