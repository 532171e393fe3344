/*
 * Checks how automatch messages become bytes and are read back. One example of each of the three
 * kinds is kept beside its exact bytes, and the tests write it, read it, shorten it, change its
 * kind and mutate it. Reading may refuse, so the tests look at whether a result is there before
 * they rely on it.
 */
#include "frontend/online/automatch/AutomatchMessage.h"
#include "tests/support/Mutator.h"

#include <gtest/gtest.h>

namespace
{
ByteVector Join(std::initializer_list<ByteVector> fields)
{
    ByteVector bytes;
    for (const ByteVector& field : fields)
    {
        bytes.insert(bytes.end(), field.begin(), field.end());
    }
    return bytes;
}

const Net::ModInfo Identity{"m", "", "d", 0x11, 0x22, 0x33, 1};
const ByteVector IdentityBytes = Join(
    {{1, 0, 0, 0, 'm'}, {0, 0, 0, 0}, {1, 0, 0, 0, 'd'}, {0x11, 0, 0, 0, 0x22, 0, 0, 0, 0x33, 0, 0, 0, 1}});

// Numbers stand with their low byte first and a list follows its count: {7, 0x108} becomes 2, then
// 7 0 0 0, then 8 1 0 0.
const std::pair<AutomatchMessage, ByteVector> Examples[] = {
    {TeamAutomatchUIInfo{Identity, 5, 1, {7, 0x108}, {{UserId(0x200000001), 0x10A, 3, {9}, true}}},
     Join({{0, 0, 0, 0},
           IdentityBytes,
           {5, 1},
           {2, 7, 0, 0, 0, 8, 1, 0, 0},
           {1, 1, 0, 0, 0, 2, 0, 0, 0, 0x0A, 1, 3, 1, 0, 0, 0, 9, 1}})},
    {AutomatchRequestInfo{Identity, 16, 255, {}},
     Join({{1, 0, 0, 0}, IdentityBytes, {16, 0, 255, 0, 0, 0, 0}})},
    {AutomatchSystemMessage{{UserId(4), u"A"}, AutomatchSystemMessage::PartyChanged, {{UserId(6), u""}}},
     Join({{2, 0, 0, 0},
           {4, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 'A', 0},
           {2},
           {1, 6, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0},
           {255, 255, 255, 255}})},
};
}

TEST(AutomatchMessage, HasTheseBytesAndNeedsThemAll)
{
    for (const auto& [message, bytes] : Examples)
    {
        SCOPED_TRACE(message.index());
        EXPECT_EQ(WriteAutomatchMessage(message), bytes);
        // The read message is compared by writing it again, so a field lost in reading shows up as
        // different bytes.
        EXPECT_EQ(WriteAutomatchMessage(ReadAutomatchMessage(bytes).value()), bytes);
        for (size_t size = 0; size < bytes.size(); ++size)
        {
            EXPECT_FALSE(ReadAutomatchMessage(std::span(bytes).first(size))) << size;
        }
    }
}

TEST(AutomatchMessage, FirstByteAloneTellsTheKind)
{
    ByteVector bytes = Examples[1].second;
    // This is the third of the four bytes that hold the kind; the message must still be read as
    // kind 1.
    bytes[2] = 9;
    EXPECT_EQ(ReadAutomatchMessage(bytes).value().index(), 1u);
    bytes[0] = 3;
    EXPECT_FALSE(ReadAutomatchMessage(bytes));
}

TEST(AutomatchMessage, ListThatOutgrowsItsCountIsNotSent)
{
    TeamAutomatchUIInfo info;
    info.vetoedMaps.resize(255);
    // The count of this list is one byte, so 255 is the most it can tell.
    EXPECT_TRUE(WriteAutomatchMessage(info));
    info.vetoedMaps.resize(256);
    EXPECT_FALSE(WriteAutomatchMessage(info));
}

TEST(AutomatchMessage, AMutatedOneIsRefusedOrCanBePassedOn)
{
    Mutator mutator;
    for (const auto& [message, bytes] : Examples)
    {
        for (int round = 0; round < Mutator::Rounds(2000); ++round)
        {
            const std::optional<AutomatchMessage> read = ReadAutomatchMessage(mutator.Mutate(bytes));
            // A mutation may still give a readable message. What is read must then keep the
            // writer's limits too.
            EXPECT_TRUE(!read || WriteAutomatchMessage(*read));
        }
    }
}
