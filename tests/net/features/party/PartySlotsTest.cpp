/*
 * Tests how seats are chosen and how a party description is laid out in bytes, with no network
 * involved. Short strings are turned into numbered slots, which go to the choosing and reserving
 * functions; the outcome is compared with an index or a picture of the reservations. The message
 * test gives its fields mostly different values, so that swapped fields change the bytes, and then
 * reads the same bytes back.
 */
#include "net/features/party/PartySlots.h"

#include <gtest/gtest.h>

#include "net/features/party/PartyMessage.h"

namespace Net
{
namespace
{

// Lies above the ids that Seats gives out, which are text positions, so it never matches a seated
// user.
constexpr UserId Newcomer = UserId(99);

/// Two characters a seat: its team, or '-' for none; then '.' open, 'u' a user, 'c' a computer, 'x' closed.
PartySlots Seats(std::string_view text)
{
    PartySlots slots;
    for (size_t i = 0; i < text.size(); i += 3)
    {
        PartySlot& slot = slots.emplace_back();
        slot.team = text[i] == '-' ? SlotPreferences::Any : uint8_t(text[i] - '0');
        slot.user = UserId(text[i + 1] == 'u' ? i + 1 : 0);
        // An open seat and a user's seat both get state 0; only the user id tells them apart. 'c'
        // gives 2, and for 'x' the comparison gives 1.
        slot.state = SlotInfo::Type(text[i + 1] == 'c' ? 2 : text[i + 1] == 'x');
    }
    NumberSeats(slots);
    return slots;
}

TEST(PartySlots, ANewcomerEvensTheTeamsOut)
{
    // In the first case team 0 has a user and team 1 has none, so the first open seat of team 1 is
    // chosen: index 2. A computer counts like a user, and closed seats cannot be chosen.
    const std::pair<const char*, uint32_t> cases[] = {{"0u 0. 1. 1.", 2},
                                                      {"0. 0. 1. 1.", 0},
                                                      {"0c 0. 1. 1.", 2},
                                                      {"-u -. -.", 1},
                                                      {"-. 0u 0.", 2},
                                                      {"0u 0. 1x 1x", 1},
                                                      {"0u 1c 1x", SlotInfo::NoIndex},
                                                      {"", SlotInfo::NoIndex}};
    for (const auto& [seats, chosen] : cases)
    {
        EXPECT_EQ(ChooseSlot(Seats(seats), Newcomer), chosen) << seats;
    }
}

TEST(PartySlots, AGroupGetsSeatsInOneTeamOrNone)
{
    // In the third case each team has just one open seat, so a group of two gets nothing rather
    // than half of what it needs.
    const std::pair<const char*, const char*> cases[] = {{"0u 0. 1. 1. 1.", "..rr."},
                                                         {"0. 1. 0. 1.", "r.r."},
                                                         {"0u 0. 1x 1.", "...."},
                                                         {"-. -. 0. 0.", "...."}};
    for (const auto& [seats, expected] : cases)
    {
        PartySlots slots = Seats(seats);
        const bool isReserved = ReserveGroupSlots(slots, Newcomer, 2);
        std::string reserved;
        for (const PartySlot& slot : slots)
        {
            reserved += slot.reservedFor == Newcomer ? 'r' : '.';
        }
        EXPECT_EQ(reserved, expected) << seats;
        EXPECT_EQ(isReserved, reserved.find('r') != std::string::npos) << seats;
    }
}

TEST(PartyMessage, ADescriptionHasItsFieldsInTheOrderThatPeersExpect)
{
    PartyInfo party;
    party.description = {6, 2, 3, "a", {4}, 5, {}};
    party.description.slots.push_back(
        {0, SlotInfo::Type(3), UserId(7), u"N", UserId(8), 1, 10, 11, 12, {13}, true, true});
    // The text "unsent" and the 9 have no place in the expected bytes. In the seat above, 12 is
    // written before 11, unlike the order of the struct.
    party.stations.push_back(
        {StationId(1), u"S", "unsent", true, true, {{UserId(7), StationId(1), u"N", {}}}, 9, 14});
    party.changeNumber = 15;
    // clang-format off
    const ByteVector expected = {
        2,0,0,0, 3,0,0,0,0,0,0,0,                                               // kind, key
        6,0,0,0, 2,0,0,0,0,0,0,0, 3,0,0,0,0,0,0,0, 1,0,0,0,'a', 1,0,0,0,4,
        1,0,0,0, 3, 7,0,0,0,0,0,0,0, 1,0,0,0,'N',0, 8,0,0,0,0,0,0,0, 1,         // the seat
        10,0, 12,0, 11,0, 1, 1,0,0,0,13,
        5,0,0,0,
        1,0,0,0, 1,0,0,0,0,0,0,0, 1,0,0,0,'S',0,                                // the station
        1,0,0,0, 7,0,0,0,0,0,0,0, 1,0,0,0,0,0,0,0, 1,0,0,0,'N',0, 14,0,
        15,0,0,0, 0,0,0,0, 0,0,0,0};
    // clang-format on
    EXPECT_EQ(Make(PartyMessage::PMT_PartyInfo, 3, party), expected);

    // Skips the kind (4 bytes) and the key (8 bytes), which come before the description.
    ByteReader reader(expected, 12);
    PartyInfo read;
    ASSERT_TRUE(read.Read(reader));
    EXPECT_EQ(Make(PartyMessage::PMT_PartyInfo, 3, read), expected);
}

}
}
