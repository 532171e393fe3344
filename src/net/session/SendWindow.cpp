#include "net/session/SendWindow.h"

#include <algorithm>
#include <utility>

namespace Net
{

uint32_t SendWindow::TakeNumber(uint8_t flags)
{
    const bool isReliable = flags & PeerHeader::Reliable;
    if (!(flags & PeerHeader::Sequenced))
    {
        return isReliable ? ++mLastReliable : 0;
    }
    return isReliable ? ++mLastOrdered : ++mLastUnreliable;
}

void SendWindow::Keep(Piece piece)
{
    mPieces.push_back(std::move(piece));
    ++mKeptCount;
}

void SendWindow::TakeAcknowledgements(const PeerHeader& header, uint32_t now)
{
    mAcknowledged = std::max(mAcknowledged, header.ackOrdered);
    std::erase_if(mPieces, [&](const Piece& piece) {
        const uint32_t number = piece.header.sequence;
        bool isAcknowledged = number <= mAcknowledged;
        if (!(piece.header.flags & PeerHeader::Sequenced))
        {
            const uint32_t after = number - header.ackBase;
            isAcknowledged = header.ackBase != 0 && (after == 0 || (after == 1 && header.ackMask & 1) ||
                                                     (after == 2 && header.ackMask & 2));
        }
        if (isAcknowledged)
        {
            Measure(now - piece.firstSent);
        }
        return isAcknowledged;
    });
}

void SendWindow::Measure(uint32_t sample)
{
    RoundTrips& trips = mRoundTrips;
    const uint32_t deviation = std::max(sample, trips.average) - std::min(sample, trips.average);
    switch (trips.count++)
    {
    case 0:
        trips.average = sample;
        return;
    case 1:
        trips.deviation = deviation;
        break;
    default:
        trips.deviation = trips.deviation / 2 + deviation / 2;
    }
    trips.average = trips.average / 2 + sample / 2;
}

}
