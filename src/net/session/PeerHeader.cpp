#include "net/session/PeerHeader.h"

#include "net/session/SessionMessage.h"

namespace Net
{

namespace
{
constexpr auto HeaderType = uint8_t(SessionMessage::Type::PeerHeader);
}

void PeerHeader::Write(ByteVector& packet) const
{
    ByteWriter writer(packet);
    writer.WriteU8(HeaderType);
    writer.WriteU8(flags);
    writer.WriteU32(sequence);
    writer.WriteU32(ackBase);
    writer.WriteU16(ackMask);
    writer.WriteU32(ackOrdered);
}

bool PeerHeader::Read(std::span<const uint8_t> packet)
{
    ByteReader reader(packet);
    uint8_t type = 0;
    return reader.ReadU8(type) && type == HeaderType && reader.ReadU8(flags) && reader.ReadU32(sequence) &&
           reader.ReadU32(ackBase) && reader.ReadU16(ackMask) && reader.ReadU32(ackOrdered);
}

}
