/*
 * Checks friendships, ignoring and presence between up to three clients on one service. A change
 * goes to the service first; the other player then hears of it by an event, and both sides fetch
 * their lists again. Tests therefore wait for the event and then run a few seconds before they
 * compare what each machine knows. Notices travel as whispers with special subjects, which lets a
 * test forge one and see whether the receiver checks its sender.
 */
#include "net/online/people/RelationshipJobs.h"

#include "PeopleTest.h"
#include "net/cache/UserCaches.h"
#include "net/core/Text.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/account/ChatInternal.h"

namespace Net
{
namespace
{

using Type = Relationship::Type;

struct RelationshipJobs : PeopleTest
{
    // Gives what this machine knows of the other user, which may lag behind the service until its
    // next fetch.
    Relationship Between(int index, UserId other)
    {
        Relationship found;
        Friends(index).GetRelationship(User(index), other, found);
        return found;
    }

    // The request must have arrived before it can be accepted, so each step waits for its event on
    // the other machine. The last run lets both lists catch up.
    void Befriend(int asker, int asked)
    {
        const UserId from = User(asker), to = User(asked);
        Await<AddFriendReceivedEvent>(asked, [&] { Friends(asker).AddFriend(0, to); });
        Await<AcceptFriendReceivedEvent>(asker, [&] { Friends(asked).AcceptFriend(0, from); });
        Run(4);
    }

    // Sends a notice without the request to the service that would normally come before it. The
    // cast reaches the internal side of the chat, which can whisper with a chosen subject.
    void Forge(int index, UserId to, const std::u16string& subject, const std::u16string& text = {})
    {
        static_cast<ChatInternal&>(Chat(index)).StartEncodedWhispers({to}, subject, text);
    }
};

TEST(Presence, IsOneCharacter)
{
    EXPECT_EQ(WritePresence(3), u"3");
    // Only the first character counts as a number, so "31" reads as 3. Other text, and "0" as
    // well, reads as 1, while an empty text and "Offline" read as 0.
    const std::pair<std::u16string, int> cases[] = {{u"3", 3}, {u"31", 3},     {u"0", 1},      {u"!", 1},
                                                    {u"", 0},  {u"Online", 1}, {u"Offline", 0}};
    for (const auto& [text, presence] : cases)
    {
        EXPECT_EQ(ReadPresence(text), presence) << Fault::ToNarrow(text);
    }
}

TEST_F(RelationshipJobs, AFriendshipIsAskedForAcceptedAndEnded)
{
    StartPeople(2);
    const auto asked = Listen<AddFriendEvent>(0);

    EXPECT_EQ(Await<AddFriendReceivedEvent>(1, [&] { Friends(0).AddFriendByName(0, u"bert"); }).other, Anna);
    EXPECT_EQ(Between(1, Anna).type, Type::RequestReceived); // when he hears of it
    Run(4);
    EXPECT_TRUE(asked->at(0).success && asked->at(0).notification.other == Bert);
    EXPECT_EQ(Between(0, Bert).type, Type::RequestSent);

    // Adding someone who has already asked accepts his request, so the answer is an
    // AcceptFriendEvent and not an AddFriendEvent.
    EXPECT_EQ(Await<AcceptFriendEvent>(1, [&] { Friends(1).AddFriend(0, Anna); }).notification.name, u"anna");
    Run(4);
    for (const Relationship& each : {Between(0, Bert), Between(1, Anna)})
    {
        EXPECT_TRUE(each.type == Type::Friend && each.presence == Relationship::Online && !each.isChanging);
    }

    // One side ends the friendship, and it is gone for both.
    Await<ClearRelationshipReceivedEvent>(1, [&] { Friends(0).ClearRelationship(0, Bert); });
    Run(4);
    EXPECT_TRUE(Between(0, Bert).type == Type::None && Between(1, Anna).type == Type::None);

    Await<AddFriendReceivedEvent>(1, [&] { Friends(0).AddFriend(0, Bert); });
    Await<DeclineFriendReceivedEvent>(0, [&] { Friends(1).DeclineFriend(0, Anna); });
    // There is no run before this check: the asker's entry is already cleared when the event
    // reaches her.
    EXPECT_EQ(Between(0, Bert).type, Type::None);
}

TEST_F(RelationshipJobs, AStrangerIsIgnoredByHisName)
{
    StartPeople(2);
    Await<IgnoreReceivedEvent>(1, [&] { Friends(0).IgnoreByName(0, u"bert"); });
    Run(4);
    EXPECT_EQ(Between(0, Bert).type, Type::Ignored);
    // A name that belongs to nobody still gets its event, with success false.
    EXPECT_FALSE(Await<IgnoreEvent>(0, [&] { Friends(0).IgnoreByName(0, u"nobody"); }).success);
}

TEST_F(RelationshipJobs, WhoIsIgnoredIsNotHeard)
{
    StartPeople(2);
    const auto whispers = Listen<WhisperReceivedEvent>(0);
    const auto requests = Listen<AddFriendReceivedEvent>(0);

    Await<IgnoreReceivedEvent>(1, [&] { Friends(0).Ignore(0, Bert); });
    Run(4);
    EXPECT_EQ(Between(0, Bert).type, Type::Ignored);
    // The sender is told of success in both cases and so can't tell that he is ignored. Only the
    // receiver drops the whisper and the request.
    EXPECT_TRUE(Await<WhisperSentEvent>(1, [&] { Chat(1).SendWhisperToUser(Anna, u"hey"); }).success);
    EXPECT_TRUE(Await<AddFriendEvent>(1, [&] { Friends(1).AddFriend(0, Anna); }).success);
    Run(8);
    EXPECT_TRUE(whispers->empty());
    EXPECT_TRUE(requests->empty());

    Friends(0).ClearRelationship(0, Bert);
    Run(4);
    // The wait is the check: the same whisper arrives once Bert is no longer ignored.
    Await<WhisperReceivedEvent>(0, [&] { Chat(1).SendWhisperToUser(Anna, u"hey"); });
}

TEST_F(RelationshipJobs, FriendsAloneSeeEachOtherComeGoAndChange)
{
    StartPeople(3);
    Befriend(0, 1);
    const auto came = Listen<FriendOnlineReceivedEvent>(1);
    const auto went = Listen<FriendOfflineReceivedEvent>(1);
    const auto overheard = Listen<SetPresenceReceivedEvent>(2);

    EXPECT_EQ(Await<SetPresenceReceivedEvent>(1, [&] { Friends(0).SetPresence(0, 3); }).presence, 3);
    EXPECT_EQ(Between(1, Anna).presence, 3);

    Await<LogoutEvent>(0, [&] { Account(0).Logout(0); });
    Run(4);
    EXPECT_EQ(went->size(), 1u);
    EXPECT_EQ(Between(1, Anna).presence, Relationship::Offline);

    // Bert changes his presence while Anna is signed out, so she can learn of the 4 only from the
    // lists she fetches when she signs in. Her own presence is Online again and not the earlier 3.
    Friends(1).SetPresence(0, 4);
    Run(1);
    SignIn(0, u"anna");
    Run(4);
    EXPECT_EQ(Between(0, Bert).presence, 4);
    EXPECT_EQ(Between(1, Anna).presence, Relationship::Online);

    // Carl is no friend of Bert's, so his notice must not count as an arrival; `came` stays at
    // Anna's one sign-in.
    Forge(2, Bert, u"R:FriendOn");
    Stop(0); // without a word
    Run(4);
    // Anna left twice, once by logging out and once by vanishing, and Carl heard of no presence at
    // all.
    EXPECT_EQ(std::tuple(came->size(), went->size(), overheard->size()), std::tuple(1u, 2u, 0u));
}

TEST_F(RelationshipJobs, OnlyAFriendTellsOfHisGame)
{
    StartPeople(3);
    Befriend(0, 1);
    const auto notices = Listen<HostNotificationEvent>(1);
    ByteBuffer bytes;
    bytes.WriteU32(0);
    ASSERT_TRUE(AdvertisementInfo().Write(bytes));

    // Carl and Anna send the very same bytes, so the sender alone decides which notice is taken.
    for (const int sender : {2, 0})
    {
        Forge(sender, Bert, u"AdS:D", Fault::ToWide(Base64Encode(bytes.GetBytes())));
        Run(2);
    }

    ASSERT_EQ(notices->size(), 1u);
    EXPECT_EQ(notices->at(0).host.id, Anna);
}

TEST_F(RelationshipJobs, ASubjectCountsInAnyCase)
{
    StartPeople(2);
    EXPECT_EQ(Await<AddFriendReceivedEvent>(1, [&] { Forge(0, Bert, u"r:addfr"); }).other, Anna);
}

TEST_F(RelationshipJobs, WhatChangesDuringAFetchIsFetchedAgain)
{
    StartPeople(2);
    Await<AddFriendReceivedEvent>(1, [&] { Friends(0).AddFriend(0, Bert); });
    Run(4);

    // Anna's fetch has seen her request, and stands still while he declines it.
    SelectMachine(0);
    FindCache<RelationshipCache>()->QueueRefresh(Anna);
    // Just long enough for the fetch to get its old answer before the machine stands still.
    Run(0.02f);
    SetHanging(0, true);
    Friends(1).DeclineFriend(0, Anna);
    Run(4);
    SetHanging(0, false);
    Run(5);

    // The first fetch still held the request, so None can only come from a second one.
    EXPECT_EQ(Between(0, Bert).type, Type::None);
}

TEST_F(RelationshipJobs, ARequestThatFailsTellsNobodyAndLeavesNoMark)
{
    StartPeople(2);
    Befriend(0, 1);
    const auto told = Listen<ClearRelationshipReceivedEvent>(1);
    EXPECT_FALSE(Await<AddFriendEvent>(0, [&] { Friends(0).AddFriendByName(0, u"nobody"); }).success);
    // No player has the id 9, so the request fails by id as it did by name.
    EXPECT_FALSE(Await<AddFriendEvent>(0, [&] { Friends(0).AddFriend(0, UserId(9)); }).success);

    Refuse<Methods::ClearRelationship>();
    EXPECT_FALSE(Await<ClearRelationshipEvent>(0, [&] { Friends(0).ClearRelationship(0, Bert); }).success);
    Run(5);
    // The refused change is undone on Anna's side, mark included, and Bert never hears of it.
    EXPECT_TRUE(Between(0, Bert).type == Type::Friend && !Between(0, Bert).isChanging && told->empty());

    // The service goes away after the request has begun and before it is answered.
    EXPECT_FALSE(Await<IgnoreEvent>(0, [&] { Friends(0).Ignore(0, Bert), service.reset(); }).success);
}

TEST_F(RelationshipJobs, AFetchThatFailsKeepsTheLists)
{
    StartPeople(2);
    Befriend(0, 1);
    const auto fetched = Listen<GetRelationshipEvent>(0);
    // FindCache takes no machine, so the right one has to be selected first.
    const auto fetch = [&] { SelectMachine(0), FindCache<RelationshipCache>()->QueueRefresh(Anna), Run(4); };

    // The status text is refused while the lists are still answered, so each of the two fetches
    // fails at a different step. Neither raises an event or touches what was known.
    Refuse<Methods::GetStatusText>();
    fetch();
    Refuse<Methods::GetRelationships>();
    fetch();

    EXPECT_TRUE(log.Contains("failed retrieving presence.") && log.Contains("relationship type '2'."));
    EXPECT_TRUE(fetched->empty() && Between(0, Bert).presence == Relationship::Online);
}

}
}
