/*
 * Pins down the bytes of the session messages and the peer header, and what reading, writing and
 * compressing refuse. A message is a type byte followed by its fields: numbers have the low byte
 * first, and texts and byte arrays stand behind a two-byte length. Written makes most of the
 * packets, so that GetSize is checked against the real size along the way.
 */
#include "net/session/SessionMessage.h"

#include <gtest/gtest.h>

#include "kits/fault/TestLog.h"
#include "net/session/Compression.h"
#include "net/session/PeerHeader.h"

using namespace Net;
using namespace Net::SessionMessage;

template<class Message> static ByteVector Written(const Message& message)
{
    ByteVector packet;
    EXPECT_TRUE(Write(message, packet));
    EXPECT_EQ(packet.size(), GetSize(message));
    return packet;
}

TEST(SessionMessages, HaveTheirBytes)
{
    // 258 is 0x0102, so its eight bytes begin with 2, 1.
    EXPECT_EQ(Written(SeekMessage{258}), (ByteVector{1, 2, 1, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(Written(RequestJoinMessage{"ab", {9}, 5}),
              (ByteVector{2, 2, 0, 'a', 'b', 1, 0, 9, 5, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(Written(IntegrityCheckMessage{{1, 7}}), (ByteVector{3, 2, 0, 1, 7}));
    EXPECT_EQ(Written(SeekResponseMessage{1, {8}}), (ByteVector{4, 1, 0, 0, 0, 0, 0, 0, 0, 1, 0, 8}));
    EXPECT_EQ(Written(RequestJoinResponseMessage{{9}, 0x0102, "n"}),
              (ByteVector{5, 1, 0, 9, 2, 1, 0, 0, 1, 0, 'n'}));
    EXPECT_EQ(Written(AddPeerMessage{"a", {7}, 3, 1, 0}), (ByteVector{6, 1, 0, 'a', 1, 0, 7, 3, 1, 0}));
    EXPECT_EQ(Written(RemovePeerMessage{2, "x", 3}), (ByteVector{7, 2, 0, 0, 0, 1, 0, 'x', 3}));
    DropoutPeerMessage dropout;
    dropout.peer = 3;
    // The zeros are a four-byte number and the length of an empty text, both left at their
    // defaults.
    EXPECT_EQ(Written(dropout), (ByteVector{8, 0, 0, 0, 0, 0, 0, 3}));
    // From low to high the bytes of the number are 0x43, 0x4E, 0x59 and 0x53, the letters C, N, Y
    // and S.
    EXPECT_EQ(Written(GameDataMessage{0x53594E43, {5}}), (ByteVector{9, 'C', 'N', 'Y', 'S', 1, 0, 5}));
    EXPECT_EQ(Written(GameVoiceMessage{{5}}), (ByteVector{10, 1, 0, 5}));
    EXPECT_EQ(Written(RouteCheckMessage{1, 2, 3}), (ByteVector{11, 1, 0, 0, 0, 0, 0, 0, 0, 2, 3, 0}));
    EXPECT_EQ(Written(NudgeMessage()), ByteVector{12});
    EXPECT_EQ(Written(ProxyMessage{1, {2, 3}, {4}}), (ByteVector{14, 1, 2, 0, 2, 3, 1, 0, 4}));
    EXPECT_EQ(Written(PingMessage{1, 2}), (ByteVector{15, 1, 0, 0, 0, 2, 0, 0, 0}));
    EXPECT_EQ(Written(FragmentMessage{1, 2, 3, {4}}), (ByteVector{16, 1, 0, 0, 0, 2, 3, 1, 0, 4}));

    ByteVector header;
    PeerHeader{0x63, 0x01020304, 5, 1, 6}.Write(header);
    // Type 13, one byte of flags, then fields of 4, 4, 2 and 4 bytes make 16. Other tests count on
    // these positions when they change datagrams by hand.
    EXPECT_EQ(header, (ByteVector{13, 0x63, 4, 3, 2, 1, 5, 0, 0, 0, 1, 0, 6, 0, 0, 0}));
}

TEST(SessionMessages, AreReadWholeOrNotAtAll)
{
    const ByteVector good = Written(RequestJoinMessage{"WINaddr:10.0.0.1:6112;", {1, 2, 3}, 77});
    RequestJoinMessage read;
    ASSERT_TRUE(Read(read, good));
    EXPECT_EQ(read.addressList, "WINaddr:10.0.0.1:6112;");
    EXPECT_EQ(read.customData, (ByteVector{1, 2, 3}));
    EXPECT_EQ(read.sessionId, 77u);

    // The good packet has 38 bytes: 1 for the type, 2 + 22 for the address list, 2 + 3 for the
    // data and 8 for the id. Lengths 0 to 37 must fail, and so must 39 below.
    for (size_t size = 0; size < good.size(); ++size)
    {
        EXPECT_FALSE(Read(read, std::span(good).first(size))) << size;
    }
    ByteVector longer = good;
    longer.push_back(0);
    EXPECT_FALSE(Read(read, longer));

    RemovePeerMessage remove;
    // The two messages are laid out alike and equally long here; just the type byte, 8 instead of
    // 7, tells them apart.
    EXPECT_FALSE(Read(remove, Written(DropoutPeerMessage())));
    PeerMessage any;
    EXPECT_TRUE(Read(any, Written(DropoutPeerMessage())));
    EXPECT_TRUE(std::holds_alternative<DropoutPeerMessage>(any));
    EXPECT_FALSE(Read(any, Written(NudgeMessage())));
}

TEST(SessionMessages, RefuseWhatTheirLengthFieldCannotSay)
{
    ByteVector packet = {42};
    EXPECT_FALSE(Write(GameDataMessage{1, ByteVector(65536)}, packet));
    // A refused write must leave alone what was in the packet before.
    EXPECT_EQ(packet, ByteVector{42});

    GameDataMessage read;
    EXPECT_TRUE(Read(read, Written(GameDataMessage{1, ByteVector(65535)})));
    EXPECT_EQ(read.payload.size(), 65535u);
}

TEST(SessionMessages, AreCountedByType)
{
    Fault::TestLog log;
    // The counts are shared by the whole process, so other tests may have left some behind.
    ResetMessageCounts();
    NudgeMessage nudge;
    EXPECT_TRUE(Read(nudge, Written(nudge)));
    // The type is known and only the length is wrong, so this shows up under nudge, while inval
    // stays 0/0.
    EXPECT_FALSE(Read(nudge, ByteVector{12, 0}));
    LogMessageCounts();
    EXPECT_TRUE(log.Contains("MessageCounts: inval=0/0, seek=0/0, join=0/0,"));
    EXPECT_TRUE(log.Contains("nudge=1/2, peerhdr=0/0, proxy=0/0, ping=0/0, frag=0/0, Errors="));
}

TEST(Compression, ShrinksOrLeavesAlone)
{
    const ByteVector same(100, 7);
    ByteVector payload = same;
    EXPECT_TRUE(CompressPayload(payload));
    EXPECT_LT(payload.size(), 20u);
    EXPECT_TRUE(DecompressPayload(payload));
    EXPECT_EQ(payload, same);

    const ByteVector mixed = {3, 141, 59, 26, 53, 58, 97, 93, 238, 46};
    payload = mixed;
    // Ten unlike bytes don't get any shorter. Both calls return false, and neither may have
    // touched the payload.
    EXPECT_FALSE(CompressPayload(payload));
    EXPECT_FALSE(DecompressPayload(payload));
    EXPECT_EQ(payload, mixed);
}

TEST(Compression, RefusesBombsAndCutStreams)
{
    ByteVector bomb(256 * 1024);
    ASSERT_TRUE(CompressPayload(bomb));
    ByteVector cut(bomb.begin(), bomb.end() - 1);
    EXPECT_FALSE(DecompressPayload(cut));

    ASSERT_TRUE(DecompressPayload(bomb));
    // Exactly 262,144 bytes still have to come out whole.
    EXPECT_EQ(bomb.size(), 256u * 1024);
    // A stream of one byte more than that: stored without compression by hand.
    ByteVector big = {0x78, 0x01};
    for (int block = 0; block < 5; ++block)
    {
        big.insert(big.end(), {uint8_t(block == 4), 0xFF, 0xFF, 0, 0});
        big.resize(big.size() + 65535);
    }
    EXPECT_FALSE(DecompressPayload(big));
}
