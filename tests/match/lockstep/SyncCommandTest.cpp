/*
 * Pins the byte layouts of the lockstep command stream and of the payloads around it. The stream
 * tests share one sample command, whose serialized bytes are compared with a literal, then damaged
 * or cut short before they are read again. The payload tests compare the words that Write yields
 * with literals and feed some of them back through Read.
 */
#include "match/lockstep/SyncCommand.h"
#include "match/lockstep/SyncMessages.h"

#include "kits/fault/TestLog.h"

#include <gtest/gtest.h>

namespace
{
using Bytes = std::vector<uint8_t>;

Bytes Stream(const SyncCommand& command)
{
    Bytes bytes;
    GameMsgSyncCommand::StreamMessageOut(command, bytes);
    return bytes;
}

// The second station is default-constructed, and its id appears in the stream as eight 0xFF bytes.
const SyncCommand TwoStations{0x01020304, 0xAABBCCDD, {{StationId(0x1122334455667788), {1, 2, 3}}, {}}};
}

TEST(SyncCommand, StreamFormIsFixed)
{
    const Bytes bytes = Stream(TwoStations);
    // Numbers are little-endian. Bytes 9 to 12 hold the station count; each station then has an id
    // of 8 bytes, a length of 4, a check byte and its data. The first length is at 21, its check
    // byte at 25.
    EXPECT_EQ(bytes, Bytes({0x20, 4,    3,    2,    1,    0xDD, 0xCC, 0xBB, 0xAA, 2, 0, 0, 0, 0x88,
                            0x77, 0x66, 0x55, 0x44, 0x33, 0x22, 0x11, 3,    0,    0, 0, 3, 1, 2,
                            3,    0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0, 0, 0, 0, 0}));
    SyncCommand read;
    ASSERT_TRUE(GameMsgSyncCommand::StreamMessageIn(bytes, read));
    EXPECT_EQ(read, TwoStations);
}

TEST(SyncCommand, DamagedStreamsAreRefused)
{
    Fault::TestLog log;
    const Bytes good = Stream(TwoStations);
    SyncCommand read;
    // Damages a fresh copy and clears the log, so each case stands alone, while all of them read
    // into the same command.
    const auto refuses = [&](size_t at, uint8_t value) {
        Bytes bytes = good;
        bytes[at] = value;
        log.Clear();
        return !GameMsgSyncCommand::StreamMessageIn(bytes, read);
    };

    EXPECT_TRUE(refuses(0, 0x30)); // another message, which is no fault
    EXPECT_TRUE(log.Lines().empty());
    EXPECT_TRUE(refuses(25, 4)); // check byte
    EXPECT_TRUE(log.Contains("stream is corrupt!"));
    // Turns the length 3 into 65539, whose low byte is still 3 like the check byte.
    EXPECT_TRUE(refuses(23, 1)); // length beyond the end, check byte right
    EXPECT_TRUE(log.Contains("stream is corrupt!"));
    EXPECT_TRUE(refuses(12, 0xFF)); // 4 billion stations
    for (size_t length = 0; length < good.size(); ++length)
    {
        EXPECT_FALSE(GameMsgSyncCommand::StreamMessageIn(std::span(good).first(length), read)) << length;
    }
    // A refused stream must leave the target as it was, without the stations read before the
    // damage was met.
    EXPECT_EQ(read, SyncCommand());
}

TEST(SyncMessages, PayloadsAreFixed)
{
    using namespace SyncMessage;
    const StationId a{1}, b{0x200000003};
    const Bytes idA = {1, 0, 0, 0, 0, 0, 0, 0}, idB = {3, 0, 0, 0, 2, 0, 0, 0};
    const auto join = [](std::initializer_list<Bytes> parts) {
        Bytes all;
        for (const Bytes& part : parts)
        {
            all.insert(all.end(), part.begin(), part.end());
        }
        return all;
    };

    EXPECT_EQ(Channel, 0x53594E43u);
    EXPECT_EQ((VoteMessage{b, 7}.Write()), join({{0, 0, 0, 0}, idB, {7, 0, 0, 0}}));
    const ConsolidationCommandMessage held{a, {5, 6, {{b, {9}}}}};
    EXPECT_EQ(held.Write(),
              join({{1, 0, 0, 0}, idA, {5, 0, 0, 0, 6, 0, 0, 0, 1, 0, 0, 0}, idB, {1, 0, 0, 0, 9}}));
    EXPECT_EQ((CommandMessage{{5, 6, {}}}.Write()), Bytes({2, 0, 0, 0, 5, 0, 0, 0, 6, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ((DropRequestMessage{DropRequestMessage::Lagging, 0}.Write()),
              Bytes({4, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ((QuitNoticeMessage{8}.Write()), Bytes({5, 0, 0, 0, 0, 0, 0, 0, 8, 0, 0, 0}));
    EXPECT_EQ((LagComplaintMessage{a, b, 16}.Write()),
              join({{6, 0, 0, 0}, idA, idB, {0, 0, 0, 0, 16, 0, 0, 0}}));

    EXPECT_EQ(GetKind(held.Write()), ConsolidationCommand);
    EXPECT_EQ(GetKind({}), None);
    EXPECT_EQ(ConsolidationCommandMessage::Read(held.Write()).command, held.command);
    // This payload names no station, so Read files its data under StationId::Local, and a command
    // without stations comes back with one empty entry.
    const SyncCommand empty = CommandMessage::Read(CommandMessage{{5, 6, {}}}.Write()).command;
    EXPECT_EQ(empty, (SyncCommand{5, 6, {{StationId::Local, {}}}}));
}

TEST(SyncMessages, WhatAShortPayloadLacksIsZero)
{
    using namespace SyncMessage;
    Bytes vote = VoteMessage{StationId(5), 7}.Write();
    // The kind takes 4 bytes and the id 8, so 2 bytes of the frame remain. They include the 7, yet
    // a partial word reads as 0.
    vote.resize(14);
    const VoteMessage read = VoteMessage::Read(vote);
    EXPECT_EQ(read.station, StationId(5));
    EXPECT_EQ(read.frame, 0u);
    EXPECT_EQ(QuitNoticeMessage::Read({}).frame, 0u);

    Bytes held = ConsolidationCommandMessage{StationId(1), {5, 6, {}}}.Write();
    held[23] = 0x7F; // a count that no message could hold
    EXPECT_TRUE(ConsolidationCommandMessage::Read(held).command.stations.empty());
}
