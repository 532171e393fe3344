#include "match/lockstep/SyncMessages.h"

#include "kits/calc/ByteBuffer.h"

namespace SyncMessage
{
namespace
{
class Writer : public ByteWriter
{
public:
    Writer(Payload& payload, Kind kind) : ByteWriter(payload) { WriteU32(kind); }
    void Station(StationId station) { WriteU64(uint64_t(station)); }
};

class Reader : public ByteReader
{
public:
    explicit Reader(PayloadView payload) : ByteReader(payload)
    {
        uint32_t kind;
        ReadU32(kind);
    }
    void Station(StationId& station)
    {
        uint64_t value;
        if (ReadU64(value))
        {
            station = StationId(value);
        }
    }
};
}

Kind GetKind(PayloadView payload)
{
    return payload.empty() ? None : Kind(payload[0]);
}

Payload VoteMessage::Write() const
{
    Payload payload;
    Writer out(payload, Vote);
    out.Station(station);
    out.WriteU32(frame);
    return payload;
}

VoteMessage VoteMessage::Read(PayloadView payload)
{
    VoteMessage message;
    Reader in(payload);
    in.Station(message.station);
    in.ReadU32(message.frame);
    return message;
}

Payload ConsolidationCommandMessage::Write() const
{
    Payload payload;
    Writer out(payload, ConsolidationCommand);
    out.Station(station);
    out.WriteU32(command.frame);
    out.WriteU32(command.checksum);
    out.WriteU32(uint32_t(command.stations.size()));
    for (const StationCommands& entry : command.stations)
    {
        out.Station(entry.station);
        out.WriteBytes(entry.data);
    }
    return payload;
}

ConsolidationCommandMessage ConsolidationCommandMessage::Read(PayloadView payload)
{
    constexpr size_t SmallestEntry = 8 + 4;
    ConsolidationCommandMessage message;
    Reader in(payload);
    in.Station(message.station);
    in.ReadU32(message.command.frame);
    in.ReadU32(message.command.checksum);
    uint32_t count = 0;
    in.ReadU32(count);
    if (count > in.GetRemaining() / SmallestEntry)
    {
        return message;
    }
    message.command.stations.resize(count);
    for (StationCommands& entry : message.command.stations)
    {
        in.Station(entry.station);
        in.ReadBytes(entry.data);
    }
    return message;
}

Payload CommandMessage::Write() const
{
    Payload payload;
    Writer out(payload, Command);
    out.WriteU32(command.frame);
    out.WriteU32(command.checksum);
    out.WriteBytes(command.stations.empty() ? PayloadView() : PayloadView(command.stations.front().data));
    return payload;
}

CommandMessage CommandMessage::Read(PayloadView payload)
{
    CommandMessage message;
    Reader in(payload);
    in.ReadU32(message.command.frame);
    in.ReadU32(message.command.checksum);
    in.ReadBytes(message.command.stations.emplace_back().data);
    return message;
}

Payload DropRequestMessage::Write() const
{
    Payload payload;
    Writer out(payload, DropRequest);
    out.WriteU32(reason);
    out.WriteU32(frame);
    return payload;
}

DropRequestMessage DropRequestMessage::Read(PayloadView payload)
{
    DropRequestMessage message;
    Reader in(payload);
    in.ReadU32(message.reason);
    in.ReadU32(message.frame);
    return message;
}

Payload QuitNoticeMessage::Write() const
{
    Payload payload;
    Writer out(payload, QuitNotice);
    out.WriteU32(0);
    out.WriteU32(frame);
    return payload;
}

QuitNoticeMessage QuitNoticeMessage::Read(PayloadView payload)
{
    QuitNoticeMessage message;
    Reader in(payload);
    uint32_t unused;
    in.ReadU32(unused);
    in.ReadU32(message.frame);
    return message;
}

Payload LagComplaintMessage::Write() const
{
    Payload payload;
    Writer out(payload, LagComplaint);
    out.Station(from);
    out.Station(about);
    out.WriteU32(0);
    out.WriteU32(frames);
    return payload;
}

LagComplaintMessage LagComplaintMessage::Read(PayloadView payload)
{
    LagComplaintMessage message;
    Reader in(payload);
    in.Station(message.from);
    in.Station(message.about);
    uint32_t unused;
    in.ReadU32(unused);
    in.ReadU32(message.frames);
    return message;
}
}
