#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "net/session/PeerHeader.h"

namespace Net
{

/// Numbers what goes to one peer and keeps what the peer hasn't acknowledged. Times are milliseconds and may
/// wrap.
class SendWindow
{
public:
    struct Piece
    {
        PeerHeader header;
        std::shared_ptr<const ByteVector> payload; // which other pieces and peers may share
        std::span<const uint8_t> bytes;            // the part of it that this piece carries
        bool mayRelay = false;                     // through the host, while there is no direct route
        uint32_t firstSent = 0, lastSent = 0;
        unsigned sendCount = 0;
    };

    struct RoundTrips
    {
        uint32_t count = 0, average = 0, deviation = 0;
    };

    /// The next number for a piece with these flags.
    uint32_t TakeNumber(uint8_t flags);

    void Keep(Piece piece);
    void TakeAcknowledgements(const PeerHeader& header, uint32_t now);

    /// What is not acknowledged, oldest first.
    std::vector<Piece>& GetPieces() { return mPieces; }
    size_t GetPieceCount() const { return mPieces.size(); }

    /// From the first sending to the acknowledgement.
    const RoundTrips& GetRoundTrips() const { return mRoundTrips; }
    uint32_t GetKeptCount() const { return mKeptCount; }

private:
    void Measure(uint32_t sample);

    std::vector<Piece> mPieces;
    uint32_t mLastOrdered = 0, mLastReliable = 0, mLastUnreliable = 0;
    uint32_t mAcknowledged = 0; // ordered ones up to here
    uint32_t mKeptCount = 0;
    RoundTrips mRoundTrips;
};

}
