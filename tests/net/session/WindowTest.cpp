/*
 * Checks how numbered pieces are received, put in order, joined and acknowledged. Most tests push
 * a piece through Take and compare the text that comes out at once, where an empty string means
 * that nothing was delivered. The last test feeds the window's acknowledgements back into a
 * SendWindow to see which pieces it still keeps.
 */
#include <gtest/gtest.h>

#include <string>

#include "net/session/ReceiveWindow.h"
#include "net/session/SendWindow.h"

using namespace Net;

static constexpr uint8_t Ordered = PeerHeader::Reliable | PeerHeader::Sequenced;

struct ReceiveWindowTest : testing::Test
{
    ReceiveWindow window;

    /// What comes out, one payload after the other.
    std::string Take(uint8_t flags, uint32_t number, const std::string& text)
    {
        PeerHeader header;
        header.flags = flags;
        header.sequence = number;
        std::vector<ByteVector> payloads;
        window.ReceivePacket(header, ByteVector(text.begin(), text.end()), payloads);
        std::string result;
        for (const ByteVector& payload : payloads)
        {
            result += std::string(payload.begin(), payload.end()) + ' ';
        }
        return result;
    }
};

TEST_F(ReceiveWindowTest, BringsOrderedPiecesIntoOrder)
{
    EXPECT_EQ(Take(Ordered, 1, "a"), "a ");
    EXPECT_EQ(Take(Ordered, 3, "c"), "");
    EXPECT_EQ(Take(Ordered, 3, "c"), "");
    EXPECT_EQ(Take(Ordered, 2, "b"), "b c ");
    EXPECT_EQ(Take(Ordered, 2, "b"), "");
    // The next number due is 4, so the window ends at 3 + Size and both of these lie beyond it.
    // Only piece 3 ever waited, hence the 1 below.
    EXPECT_EQ(Take(Ordered, 4 + ReceiveWindow::Size, "far"), "");
    EXPECT_EQ(Take(Ordered, 5 + ReceiveWindow::Size, "farther"), "");
    EXPECT_EQ(window.GetMostWaiting(), 1u) << "the far ones are not kept";

    PeerHeader answer;
    window.Acknowledge(answer);
    EXPECT_EQ(answer.ackOrdered, 3u);
    EXPECT_FALSE(window.OwesAcknowledgement());
    EXPECT_EQ(Take(Ordered, 3, "c"), ""); // the acknowledgement got lost
    // A repeated piece is not delivered again but must be acknowledged again, or the sender would
    // go on keeping it.
    EXPECT_TRUE(window.OwesAcknowledgement());
}

TEST_F(ReceiveWindowTest, JoinsSegments)
{
    constexpr uint8_t Segment = Ordered | PeerHeader::Segment;
    EXPECT_EQ(Take(Segment, 1, "one"), "");
    EXPECT_EQ(Take(Segment | PeerHeader::LastSegment, 3, "three"), "");
    EXPECT_EQ(Take(Segment, 2, "two"), "onetwothree ");
    EXPECT_EQ(Take(Ordered, 4, "next"), "next ");
    // The payload cannot be unpacked and is dropped, yet its number counts as received, so 6 is
    // not held up.
    EXPECT_EQ(Take(Ordered | PeerHeader::Compressed, 5, "no stream"), "");
    EXPECT_EQ(Take(Ordered, 6, "on"), "on ");
}

TEST_F(ReceiveWindowTest, PassesOverOldUnreliablePieces)
{
    // Without Reliable, gaps are not waited for: 5 comes out first and 4 is then too old. Pieces
    // with no flags are not compared by number at all.
    EXPECT_EQ(Take(PeerHeader::Sequenced, 5, "5"), "5 ");
    EXPECT_EQ(Take(PeerHeader::Sequenced, 4, "4"), "");
    EXPECT_EQ(Take(PeerHeader::Sequenced, 6, "6"), "6 ");
    EXPECT_EQ(Take(0, 0, "any") + Take(0, 0, "any"), "any any ");
}

/// Every reliable piece is acknowledged, however far it is from the others, and delivered once.
TEST_F(ReceiveWindowTest, AcknowledgesUnorderedPieces)
{
    SendWindow sender;
    for (int i = 0; i < 7; ++i)
    {
        SendWindow::Piece piece;
        piece.header.flags = PeerHeader::Reliable;
        piece.header.sequence = sender.TakeNumber(PeerHeader::Reliable);
        sender.Keep(piece);
    }
    for (const uint32_t number : {7, 2, 4, 1, 5})
    {
        EXPECT_EQ(Take(PeerHeader::Reliable, number, "x"), "x ");
        EXPECT_EQ(Take(PeerHeader::Reliable, number, "x"), "");
    }
    // One header need not hold all that is owed, so answers are taken until nothing is left. Of 1
    // to 7, the sender then keeps just 3 and 6, which never arrived.
    while (window.OwesAcknowledgement())
    {
        PeerHeader answer;
        window.Acknowledge(answer);
        sender.TakeAcknowledgements(answer, 100);
    }
    ASSERT_EQ(sender.GetPieceCount(), 2u);
    EXPECT_EQ(sender.GetPieces()[0].header.sequence, 3u);
    EXPECT_EQ(sender.GetPieces()[1].header.sequence, 6u);
}
