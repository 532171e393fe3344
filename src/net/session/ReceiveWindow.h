#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <span>
#include <vector>

#include "net/session/PeerHeader.h"

namespace Net
{

/// Takes what comes from one peer, in whatever order and however often, and gives out each payload once:
/// ordered ones in order, joined and inflated.
class ReceiveWindow
{
public:
    /// How far a number may be ahead of those still missing. What is farther is forgotten; its sender repeats
    /// it.
    static constexpr uint32_t Size = 4096;

    /// Appends to `payloads` whatever is complete now.
    void ReceivePacket(const PeerHeader& header, std::span<const uint8_t> payload,
                       std::vector<ByteVector>& payloads);

    /// Notes in a header that goes back what has arrived. One header may not have room for all.
    void Acknowledge(PeerHeader& header);

    /// Whether something has arrived that no header has acknowledged yet.
    bool OwesAcknowledgement() const { return mOwesOrdered || !mUnacknowledged.empty(); }

    /// The most ordered pieces that ever waited for one before them.
    size_t GetMostWaiting() const { return mMostWaiting; }

private:
    struct Early
    {
        uint8_t flags;
        ByteVector payload;
    };

    void TakeOrdered(const PeerHeader& header, std::span<const uint8_t> payload,
                     std::vector<ByteVector>& payloads);
    void TakeNextInOrder(uint8_t flags, std::span<const uint8_t> payload, std::vector<ByteVector>& payloads);
    bool IsNew(uint32_t number);

    uint32_t mLastOrdered = 0;
    std::map<uint32_t, Early> mEarly; // ordered ones, by number
    ByteVector mSegments;             // of the payload that is being joined
    bool mOwesOrdered = false;

    uint32_t mLastReliable = 0; // this unordered number and all before it have arrived
    std::set<uint32_t> mAhead;  // those that arrived after it
    std::set<uint32_t> mUnacknowledged;

    uint32_t mLastUnreliable = 0;
    size_t mMostWaiting = 0;
};

}
