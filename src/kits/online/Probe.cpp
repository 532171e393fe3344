#include "kits/online/Probe.h"

namespace OnlineKit
{

constexpr uint32_t ProbeMagic = 'H' | 'N' << 8 | 'T' << 16 | '1' << 24;

void Probe::AppendTo(Message& datagram) const
{
    WriteAll(datagram, ProbeMagic, uint32_t(kind), serial, principalId);
    if (kind == YourAddress)
    {
        WriteAll(datagram, ip, uint8_t(port >> 8), uint8_t(port));
    }
}

std::optional<Probe> Probe::Parse(std::span<const uint8_t> payload)
{
    Message message = Message::FromBytes(payload.data(), payload.size());
    uint32_t magic = 0, kind = 0, serial = 0, principalId = 0, ip = 0;
    uint8_t portHigh = 0, portLow = 0;
    ReadAll(message, magic, kind, serial, principalId);
    if (kind == YourAddress)
    {
        ReadAll(message, ip, portHigh, portLow);
    }
    if (message.HasError() || magic != ProbeMagic || kind < Ping || kind > YourAddress)
    {
        return {};
    }
    return Probe{Kind(kind), serial, ip, uint16_t(portHigh << 8 | portLow), principalId};
}

}
