#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "net/core/Wire.h"

namespace Net
{

/// Datagrams over UDP. One port is the same for all games, so that they find each other by broadcast; when it
/// was free, all traffic runs over it. A game without any port works, alone.
class WinTransport : public Wire
{
public:
    static constexpr uint16_t BroadcastPort = 6112;

    /// `gamePort`: what the player wants traffic to run over, or 0.
    explicit WinTransport(uint16_t gamePort);
    ~WinTransport() override;

    Address GetLocalAddress() const override;
    Address GetBroadcastAddress() const override;
    SendResult Send(const Address& to, std::span<const uint8_t> datagram) override;
    size_t SendMany(std::span<const Outgoing> datagrams) override;
    bool Receive(Address& from, ByteVector& datagram) override;

private:
    struct Port
    {
        sock::Socket socket;
        uint16_t number;
        bool broadcasts;
    };

    bool OpenBroadcastPort();
    bool OpenGamePort(uint16_t number);
    void OpenRandomPort();
    void BroadcastFromGamePort();
    bool ReceiveMore();
    void TraceReceiveFailure(int error);
    bool IsOwnEcho(const Address& from) const;

    std::vector<Port> mPorts;        // that of the game's own traffic first
    std::vector<uint32_t> mLocalIps; // the one that others are told first

    // What has been taken off a port and not been handed out.
    static constexpr int BatchSize = 8;
    ByteVector mBuffers = ByteVector(BatchSize * MaxReceivedSize);
    std::array<sock::Arrival, BatchSize> mArrivals = {};
    int mArrivalCount = 0, mNextArrival = 0;
    size_t mArrivalPort = 0;
    bool mIsDrained = false;

    // Only the first few are traced: of sends in a row, of receives at all, since anybody can cause those.
    int mSendFailures = 0, mReceiveFailures = 0;
};

/// What a code of sock::LastError means, for the log.
const char* WinsockErrorName(int code);

}
