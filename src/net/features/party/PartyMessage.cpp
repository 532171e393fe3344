#include "net/features/party/PartyMessage.h"

#include "net/features/Fields.h"

namespace Net::PartyMessage
{

bool IsFromHostOnly(Kind kind)
{
    return kind == PMT_PartyInfo || kind == PMT_HostNotice || kind == PMT_PlayerSlotRequest ||
           kind == PMT_PlayerSwapSlotReply_To_Player;
}

bool IsToHostOnly(Kind kind)
{
    return kind == PMT_PartyInfoAck || kind == PMT_PartySlotRequestInfo ||
           kind == PMT_PlayerSwapSlotReply_To_Host;
}

bool ReadHead(ByteReader& reader, Kind& kind, PartyKey& key)
{
    uint32_t number = 0;
    const bool isGood = reader.ReadU32(number) && reader.ReadU64(key);
    kind = Kind(number & 0xFF);
    return isGood;
}

bool ChatData::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, sender) && writer.WriteBytes(data);
}

bool ChatData::Read(ByteReader& reader)
{
    return ReadEnum(reader, sender) && reader.ReadBytes(data);
}

bool SwapReplyToHost::Write(ByteWriter& writer) const
{
    return writer.WriteU32(id) && WriteEnum(writer, reply);
}

bool SwapReplyToHost::Read(ByteReader& reader)
{
    return reader.ReadU32(id) && ReadEnum(reader, reply);
}

}
