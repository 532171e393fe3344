#include "net/session/ReceiveWindow.h"

#include <algorithm>
#include <utility>

#include "net/session/Compression.h"

namespace Net
{

namespace
{
constexpr size_t MaxJoinedSize = 256 * 1024; // no message is that long

void Deliver(uint8_t flags, ByteVector payload, std::vector<ByteVector>& payloads)
{
    if (!(flags & PeerHeader::Compressed) || DecompressPayload(payload))
    {
        payloads.push_back(std::move(payload));
    }
}
}

void ReceiveWindow::ReceivePacket(const PeerHeader& header, std::span<const uint8_t> payload,
                                  std::vector<ByteVector>& payloads)
{
    if (header.flags & PeerHeader::AckOnly)
    {
        return;
    }
    if (header.flags & PeerHeader::Reliable)
    {
        if (header.flags & PeerHeader::Sequenced)
        {
            TakeOrdered(header, payload, payloads);
            return;
        }
        if (!IsNew(header.sequence))
        {
            return;
        }
    }
    else if (header.flags & PeerHeader::Sequenced)
    {
        if (header.sequence <= mLastUnreliable)
        {
            return;
        }
        mLastUnreliable = header.sequence;
    }
    Deliver(header.flags, {payload.begin(), payload.end()}, payloads);
}

void ReceiveWindow::TakeOrdered(const PeerHeader& header, std::span<const uint8_t> payload,
                                std::vector<ByteVector>& payloads)
{
    if (header.sequence <= mLastOrdered)
    {
        mOwesOrdered = true; // our acknowledgement got lost
        return;
    }
    const uint32_t ahead = header.sequence - mLastOrdered;
    if (ahead > 1)
    {
        if (ahead <= Size)
        {
            mEarly.try_emplace(header.sequence, Early{header.flags, {payload.begin(), payload.end()}});
            mMostWaiting = std::max(mMostWaiting, mEarly.size());
        }
        return;
    }
    TakeNextInOrder(header.flags, payload, payloads);
    for (auto next = mEarly.begin(); next != mEarly.end() && next->first == mLastOrdered + 1;
         next = mEarly.erase(next))
    {
        TakeNextInOrder(next->second.flags, next->second.payload, payloads);
    }
}

void ReceiveWindow::TakeNextInOrder(uint8_t flags, std::span<const uint8_t> payload,
                                    std::vector<ByteVector>& payloads)
{
    ++mLastOrdered;
    mOwesOrdered = true;
    if (!(flags & PeerHeader::Segment))
    {
        Deliver(flags, {payload.begin(), payload.end()}, payloads);
        return;
    }
    if (mSegments.size() <= MaxJoinedSize)
    {
        mSegments.insert(mSegments.end(), payload.begin(), payload.end());
    }
    if (flags & PeerHeader::LastSegment)
    {
        ByteVector joined = std::exchange(mSegments, {});
        if (joined.size() <= MaxJoinedSize)
        {
            Deliver(flags, std::move(joined), payloads);
        }
    }
}

bool ReceiveWindow::IsNew(uint32_t number)
{
    if (number > mLastReliable && number - mLastReliable > Size)
    {
        return false;
    }
    mUnacknowledged.insert(number); // repeats too: our acknowledgement got lost
    if (number <= mLastReliable || !mAhead.insert(number).second)
    {
        return false;
    }
    while (mAhead.erase(mLastReliable + 1) != 0)
    {
        ++mLastReliable;
    }
    return true;
}

void ReceiveWindow::Acknowledge(PeerHeader& header)
{
    header.ackOrdered = mLastOrdered;
    mOwesOrdered = false;
    header.ackBase = 0;
    header.ackMask = 0;
    if (!mUnacknowledged.empty())
    {
        header.ackBase = *mUnacknowledged.begin();
        mUnacknowledged.erase(header.ackBase);
        header.ackMask = uint16_t(mUnacknowledged.erase(header.ackBase + 1));
    }
}

}
