/*
 * Takes whole sessions through finding, joining, talking, passing on, leaving and the loss of a
 * host, on the in-memory network of LanParty. A test builds a party, worsens the network or cuts
 * connections where it needs to, lets the machines join, and after Run looks at the events they
 * gathered. Machines count from 0 and peers from 1, so after Start machine i is peer i + 1. Events
 * pile up until a test clears them, so the expected numbers go back to the beginning of the party
 * or the last clearing.
 */
#include "net/session/Session.h"

#include <algorithm>
#include <random>

#include "LanParty.h"
#include "kits/fault/TestLog.h"

using namespace Net;
using State = Session::State;

TEST(Sessions, AreFoundOnTheLocalNetwork)
{
    LanParty party(2);
    party.Host();
    party[0].SetSessionData(ByteVector{5, 6});
    // The same eight seconds that bring further events below must bring none while the session is
    // hidden.
    party.Run(8000);
    EXPECT_TRUE(party.At(1).Events<SessionFoundEvent>().empty());

    party[0].SetVisible(true);
    party.Run(40);
    // One event within 40 ms is the host's own announcement on becoming visible.
    const auto found = party.At(1).Events<SessionFoundEvent>();
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found[0].sessionId, LanParty::SessionId);
    EXPECT_EQ(found[0].sessionData, (ByteVector{5, 6}));

    party.Run(8000); // now because it asks
    EXPECT_GE(party.At(1).Events<SessionFoundEvent>().size(), 2u);
    EXPECT_TRUE(party.At(0).Events<SessionFoundEvent>().empty()); // its own

    EXPECT_TRUE(party[1].Connect(found[0].sessionId, found[0].address, {}, {2}));
    party.Run(200);
    EXPECT_EQ(party[1].GetState(), State::Connected);
}

TEST(Sessions, BringEverybodyTogether)
{
    LanParty party(4);
    party.network.conditions = {.delay = 30, .jitter = 20, .loss = 0.1, .repeats = 0.05};
    party.Start();
    party.Run(15'000); // until every line has been measured
    for (int i = 0; i < 4; ++i)
    {
        EXPECT_EQ(party[i].GetState(), State::Connected);
        EXPECT_EQ(party[i].GetLocalPeerID(), i + 1);
        EXPECT_EQ(party[i].GetHostPeerID(), 1);
        EXPECT_EQ(party.At(i).Events<NewPeerAcceptedEventEx>().size(), 4u);
        EXPECT_EQ(party.At(i).Events<ConnectionEvent>().at(0).result.code, SessionOperationInfo::Success);
        for (PeerId other = 1; other <= 4; ++other)
        {
            // A ping must be known for the others and not for oneself, so both sides have to
            // agree: for i = 2 and other = 3 each of them is false.
            EXPECT_EQ(party[i].GetPeerPing(other) > 0, other != i + 1) << i << " to " << int(other);
        }
    }

    party.Say(2, "hello");
    party.Say(3, "you", 2);
    party.Say(3, "me", 4);
    party.Run(3000);
    EXPECT_EQ(party.At(0).Heard(3), "hello");
    EXPECT_EQ(party.At(1).Heard(3), "hello");
    // A message to all doesn't return to its sender, but one sent to the sender's own id does, as
    // "me" shows below.
    EXPECT_EQ(party.At(2).Heard(3), "");
    EXPECT_EQ(party.At(1).Heard(4), "you");
    EXPECT_EQ(party.At(0).Heard(4), "");
    EXPECT_EQ(party.At(3).Heard(4), "me");
}

TEST(Sessions, RefuseWhomTheFeatureDoesNotWant)
{
    LanParty party(2);
    party.Host();
    // Join(1) brings {2} as its custom data, so it is this machine that gets refused.
    party.At(0).banned = {2};
    party.Join(1);
    party.Run(200);
    const auto outcome = party.At(1).Events<ConnectionEvent>();
    ASSERT_EQ(outcome.size(), 1u);
    EXPECT_EQ(outcome[0].result.code, 110);
    EXPECT_EQ(outcome[0].result.text, "not you");
    EXPECT_EQ(party[1].GetState(), State::Disconnected);
    EXPECT_EQ(party.At(0).Events<NewPeerAcceptedEventEx>().size(), 1u);

    party.At(0).banned = {0};
    party.Join(1);
    party.Run(200);
    EXPECT_EQ(party[1].GetState(), State::Connected);
}

TEST(Sessions, AreOnlyForThoseWhoKnowTheirId)
{
    LanParty party(2);
    party.Host();
    const auto tryJoining = [&](uint64_t id) {
        EXPECT_TRUE(party[1].Connect(id, party.GetAddress(0).ToString(), {}, {2}));
        // An attempt that nobody answers ends after 10 to 11.1 seconds, as GiveUpWhenNobodyAnswers
        // shows, so it is over before the next one begins.
        party.Run(12'000);
        return party[1].GetState() == State::Connected;
    };
    EXPECT_FALSE(tryJoining(LanParty::SessionId + 1));
    EXPECT_FALSE(tryJoining(Session::AnySession));
    party[0].SetVisible(true);
    // AnySession opens the door only once the session is visible; while it was hidden, the same
    // call failed.
    EXPECT_TRUE(tryJoining(Session::AnySession));
}

TEST(Sessions, TellTheReasonOfARefusalThatWasLostOrOvertaken)
{
    LanParty party(2);
    party.Host();
    party.At(0).banned = {2};
    party.network.conditions = {.delay = 30, .jitter = 40, .loss = 0.15};
    for (int attempt = 0; attempt < 40; ++attempt)
    {
        party.At(1).events.clear();
        party.Join(1);
        party.Run(12'000);
        const auto outcome = party.At(1).Events<ConnectionEvent>();
        // There must be one outcome for each attempt: a refusal that comes twice may not make a
        // second event, and a lost one may not end as a timeout.
        ASSERT_EQ(outcome.size(), 1u);
        ASSERT_EQ(outcome[0].result.text, "not you") << "attempt " << attempt;
    }
}

TEST(Sessions, GiveUpWhenNobodyAnswers)
{
    LanParty party(2);
    EXPECT_FALSE(party[1].Connect(1, "WINaddr:10.0.0.9:6112", {}, {})); // without its end it is no address
    EXPECT_FALSE(party[1].Host(1, "somewhere", {}));
    // Machine 0 isn't hosting, so no answer comes. While this attempt is under way, hosting is
    // refused too.
    party.Join(1);
    EXPECT_FALSE(party[1].Host(1, "", {}));
    party.Run(10'000);
    EXPECT_EQ(party[1].GetState(), State::Connecting);
    party.Run(1'100);
    EXPECT_EQ(party.At(1).Events<ConnectionEvent>().at(0).result.code, SessionOperationInfo::TimedOut);
    EXPECT_EQ(party[1].GetState(), State::Disconnected);
}

TEST(Sessions, AdmitLargeCustomData)
{
    LanParty party(2);
    party.Host();
    ByteVector customData(5000);
    // The generator starts from its fixed default seed, so the data are the same in every run.
    std::generate(customData.begin(), customData.end(), std::minstd_rand());
    ASSERT_TRUE(party[1].Connect(LanParty::SessionId, party.GetAddress(0).ToString(), {}, customData));
    party.Run(500);
    EXPECT_EQ(party[1].GetState(), State::Connected);
    // Entry 0 is the host himself, entry 1 the joiner.
    EXPECT_EQ(party.At(0).Events<NewPeerAcceptedEventEx>().at(1).customData, customData);
}

TEST(Sessions, PassOnWhatCannotGoDirectly)
{
    LanParty party(4);
    // Cut before the start, so peer 2 has no direct line to peers 3 and 4, and whatever they
    // exchange has to pass through the host.
    party.network.SetConnected(party.GetAddress(1), party.GetAddress(2), false);
    party.network.SetConnected(party.GetAddress(1), party.GetAddress(3), false);
    party.network.conditions = {.delay = 20, .jitter = 10, .loss = 0.1};
    party.Start();
    EXPECT_EQ(party[1].GetPeerPing(3), 0);

    party.Say(1, "to all of you");
    party.Say(2, "to two", 2);
    party.Run(5000);
    for (const int i : {0, 2, 3})
    {
        EXPECT_EQ(party.At(i).Heard(2), "to all of you") << i;
    }
    EXPECT_EQ(party.At(1).Heard(3), "to two");

    const ByteVector big(50'000, 'B');
    party[1].SendData(SendMode::ReliableSequenced, 0, 7, big);
    party.Run(5000);
    EXPECT_EQ(party.At(3).Events<GameDataReceivedEvent>().back().payload, big);
}

TEST(Sessions, LetNobodySpeakForAnother)
{
    LanParty party(4);
    party.network.SetConnected(party.GetAddress(1), party.GetAddress(2), false);
    party.Start();
    // Peer 2 can reach peer 3 only with a proxy message, which has type 14 at offset 10. Its
    // source follows at 11, the number of targets at 12 and 13, and the first target at 14.
    party.At(1).wire.tamper = [](ByteVector& datagram) {
        if (datagram.size() > 12 && datagram[10] == 14)
        {
            datagram[11] = 4; // a proxy message's source
        }
    };
    party.Say(1, "x", 3);
    party.Run(1000);
    // Nothing may come through, neither under the false name nor under the true one.
    EXPECT_EQ(party.At(2).Heard(4) + party.At(2).Heard(2), "");
    EXPECT_EQ(party.At(0).Heard(4), "");

    party.At(1).wire.tamper = [](ByteVector& datagram) {
        if (datagram.size() > 14 && datagram[10] == 14)
        {
            datagram[11] = 4;
            datagram[14] = 1; // its target: the host itself
        }
    };
    party.Say(1, "y", 3);
    party.Run(1000);
    EXPECT_EQ(party.At(0).Heard(4), "");
}

TEST(Sessions, BelieveOnlyTheHostAboutOthers)
{
    using namespace SessionMessage;
    DropoutPeerMessage dropout;
    dropout.peer = 3;
    ByteVector lies[3];
    // Each lie has 8 bytes, and so has a game message of one character: 1 for the type, 4 for a
    // number, 2 for the length and 1 of payload. A lie can thus take its place without any length
    // in the datagram changing.
    ASSERT_TRUE(Write(RemovePeerMessage{0, "", 3}, lies[0]) && Write(dropout, lies[1]) &&
                Write(AddPeerMessage{"", {}, 9, 0, 0}, lies[2]));
    for (const ByteVector& lie : lies)
    {
        LanParty party(3);
        party.Start();
        int lieCount = 0;
        party.At(1).wire.tamper = [&](ByteVector& datagram) {
            // 10 bytes come before the first message, and 16 are its peer header.
            constexpr size_t start = 26; // of a message to a peer
            if (datagram.size() == start + lie.size() && datagram[start] == 9)
            {
                std::ranges::copy(lie, datagram.begin() + start);
                ++lieCount;
            }
        };
        party.Say(1, "x");
        party.Run(1000);
        // The line is faultless, so "x" goes out once to each of the two others. A repeated
        // datagram would be counted as a third.
        EXPECT_EQ(lieCount, 2);
        for (const int i : {0, 2})
        {
            EXPECT_EQ(party.At(i).Heard(2), "");
            EXPECT_TRUE(party.At(i).Events<PeerDisconnectionEvent>().empty()) << i;
            EXPECT_EQ(party.At(i).Events<NewPeerAcceptedEventEx>().size(), 3u) << i;
        }
    }
}

/// What remains the same whichever way the host goes.
static void ExpectNewHost(LanParty& party)
{
    // The party must have been started with four machines, machine 0 must be gone, and the caller
    // must have given the change of host time to finish. Peer 2, the lowest id left, takes over.
    for (int i = 1; i < 4; ++i)
    {
        EXPECT_EQ(party[i].GetState(), State::Connected);
        EXPECT_EQ(party[i].GetHostPeerID(), 2);
        const auto migration = party.At(i).Events<PeerHostMigrationEvent>();
        ASSERT_EQ(migration.size(), 1u);
        EXPECT_EQ(migration[0].previousHost, (SessionPeerDescriptor{1, false, false}));
        // The middle flag is true only on machine 1, which is the new host itself.
        EXPECT_EQ(migration[0].newHost, (SessionPeerDescriptor{2, i == 1, true}));
        const auto farewells = party.At(i).Events<PeerDisconnectionEvent>();
        ASSERT_EQ(farewells.size(), 1u);
        EXPECT_EQ(farewells[0].peer.id, 1);
    }
    party.Say(3, "onward");
    party.Run(3000);
    EXPECT_EQ(party.At(1).Heard(4), "onward");
    EXPECT_EQ(party.At(2).Heard(4), "onward");
}

TEST(Sessions, GoOnWhenTheHostVanishes)
{
    LanParty party(4);
    party.network.conditions = {.delay = 30, .jitter = 20, .loss = 0.1};
    party.Start();
    party.Kill(0);
    party.Run(60'000);
    ExpectNewHost(party);
}

TEST(Sessions, GoOnWhenTheHostLeaves)
{
    LanParty party(4);
    party.network.conditions = {.delay = 30, .jitter = 20, .loss = 0.1};
    party.Start();
    party[0].Disconnect({7, "enough"});
    party.Run(20'000);
    ExpectNewHost(party);
    EXPECT_EQ(party[0].GetState(), State::Disconnected);
    EXPECT_EQ(party.At(0).Events<PeerDisconnectionEvent>().back().reason.code, 7);

    // The new host can let others in.
    ASSERT_TRUE(party[0].Connect(LanParty::SessionId, party.GetAddress(1).ToString(), {}, {9}));
    party.Run(3000);
    EXPECT_EQ(party[0].GetState(), State::Connected);
    // Whoever comes back gets a new id; the old 1 isn't handed out again.
    EXPECT_EQ(party[0].GetLocalPeerID(), 5);
    EXPECT_EQ(party.At(3).Events<NewPeerAcceptedEventEx>().back().peer.id, 5);
}

/// The old host could tell only some of the others about the last one who joined.
TEST(Sessions, MakeTheLatestKnownToAllWhenTheHostVanishes)
{
    LanParty party(4);
    party.Host();
    for (const int i : {1, 2})
    {
        party.Join(i);
        party.Run(2000);
    }
    // Cut when machine 2 is already a member but machine 3 hasn't asked yet, so the old host's
    // news of peer 4 reaches machine 1 and not machine 2.
    party.network.SetConnected(party.GetAddress(0), party.GetAddress(2), false);
    party.Join(3);
    party.Run(500);
    EXPECT_EQ(party.At(1).Events<NewPeerAcceptedEventEx>().size(), 4u);
    EXPECT_EQ(party.At(2).Events<NewPeerAcceptedEventEx>().size(), 3u);
    party.Kill(0);
    party.Run(60'000);
    EXPECT_EQ(party[2].GetHostPeerID(), 2);
    // The old host couldn't reach this machine, so the fourth entry must have come from those who
    // remained.
    EXPECT_EQ(party.At(2).Events<NewPeerAcceptedEventEx>().size(), 4u);
    party.Say(3, "hello");
    party.Run(1000);
    EXPECT_EQ(party.At(2).Heard(4), "hello");
}

TEST(Sessions, ForgetWhoLeavesOrIsKickedOut)
{
    LanParty party(4);
    party.Start();
    // No time passes between this and the kick below, so both partings are under way at once.
    party[3].Disconnect({7, "enough"});
    EXPECT_FALSE(party[1].KickOut(3, {8, "out"})); // only the host can
    EXPECT_TRUE(party[0].KickOut(3, {8, "out"}));
    party.Run(500);
    EXPECT_EQ(party[2].GetState(), State::Disconnected);
    EXPECT_EQ(party[3].GetState(), State::Disconnected);
    for (const int i : {0, 1})
    {
        const auto farewells = party.At(i).Events<PeerDisconnectionEvent>();
        ASSERT_EQ(farewells.size(), 2u);
        // Either farewell may come first, so the sum is compared: 3 + 4 or 4 + 3.
        EXPECT_EQ(farewells[0].peer.id + farewells[1].peer.id, 3 + 4);
        EXPECT_TRUE(party.At(i).Events<PeerHostMigrationEvent>().empty());
    }
    EXPECT_EQ(party.At(2).Events<PeerDisconnectionEvent>().back().reason.code, 8);
}

TEST(Sessions, DropAPeerThatVanished)
{
    LanParty party(3);
    party.Start();
    party.Kill(2);
    party.Run(15'000);
    for (const int i : {0, 1})
    {
        const auto farewells = party.At(i).Events<PeerDisconnectionEvent>();
        ASSERT_EQ(farewells.size(), 1u);
        EXPECT_EQ(farewells[0].peer.id, 3);
        EXPECT_EQ(farewells[0].reason.text, "No longer connected to host");
    }
    // Once dropped, an id can't be sent to any more, and SendData says so at once.
    EXPECT_FALSE(party[0].SendData(SendMode::ReliableSequenced, 3, 7, ByteVector{1}));
}

/// Lids are closed for a while, and all open again.
TEST(Sessions, KnowOfASleepUntilSomebodyIsHeardAgain)
{
    LanParty party(2);
    party.Start();
    EXPECT_FALSE(party[1].WasLeftBehind());
    // The clock is shared, so both machines sleep and wake together. The flag must be up a second
    // later and down again after six more.
    party.clock.asleep += 15'000'000;
    party.Run(1000);
    EXPECT_TRUE(party[1].WasLeftBehind());
    party.Run(6000);
    EXPECT_FALSE(party[1].WasLeftBehind());
}

/// Every mode keeps its promise on a bad line, and then there is silence.
TEST(Sessions, DeliverAsPromised)
{
    LanParty party(3);
    party.Start();
    party.network.conditions = {.delay = 40, .jitter = 60, .loss = 0.2, .repeats = 0.1};
    std::string all;
    for (int i = 0; i < 200; ++i)
    {
        // The 90 characters from the space to y come round again: in 200 messages the first 20 of
        // them occur three times, the others twice.
        const char character = char(' ' + i % 90);
        all += character;
        party.Say(0, {character}, 0, SendMode::ReliableSequenced);
        party.Say(1, {character}, 0, SendMode::Reliable);
        party.Say(2, {character}, 0, SendMode::Sequenced);
        party.Run(20);
    }
    party.Run(8000);
    EXPECT_EQ(party.At(1).Heard(1), all);
    EXPECT_EQ(party.At(2).Heard(1), all);

    std::string unordered = party.At(0).Heard(2), sorted = all;
    // With this much jitter some messages must overtake others. Sorting both texts then shows that
    // none is missing and none came twice.
    EXPECT_NE(unordered, all);
    std::sort(unordered.begin(), unordered.end());
    std::sort(sorted.begin(), sorted.end());
    EXPECT_EQ(unordered, sorted);

    const std::string newest = party.At(0).Heard(3);
    // Losses are allowed in this mode, so fewer than 200 arrive, but more than a quarter has to.
    EXPECT_GT(newest.size(), 50u);
    EXPECT_LT(newest.size(), 200u);
    size_t position = 0;
    for (const char character : newest)
    {
        // Checks that the characters heard appear in the same order in what was said, with gaps
        // allowed. For "ac" in "abc", a is found at 0, the search goes on from 1, and c is found
        // at 2.
        position = all.find(character, position);
        ASSERT_NE(position, std::string::npos);
        ++position;
    }

    party.network.conditions = {};
    party.Run(3000);
    const int sent = party.network.GetSentCount();
    party.Run(10'000);
    // Pings and nudges only: three lines, each way, less than one datagram a second.
    EXPECT_LT(party.network.GetSentCount() - sent, 60);
}

TEST(Sessions, CarryLargeMessagesOverABadLine)
{
    LanParty party(2);
    party.Start();
    party.network.conditions = {.delay = 40, .jitter = 60, .loss = 0.2, .repeats = 0.1};
    // 65,535 is the most that a two-byte length can express; one byte more is refused at the end
    // of the test.
    ByteVector big(65'535);
    std::generate(big.begin(), big.end(), std::minstd_rand());
    ASSERT_TRUE(party[1].SendData(SendMode::Reliable, 1, 7, big));
    party.Say(1, "after");
    party.Run(5000);
    const auto received = party.At(0).Events<GameDataReceivedEvent>();
    // These are the large message and the five characters of "after". The large one must come
    // first, however many datagrams it takes.
    ASSERT_EQ(received.size(), 6u);
    EXPECT_EQ(received[0].payload, big);
    EXPECT_FALSE(party[1].SendData(SendMode::Reliable, 1, 7, ByteVector(65'536)));
}

TEST(Sessions, RefuseJoinersWithoutAFreeChannel)
{
    struct Line : Transport::ConnectionListener
    {
        void OnPacket(std::span<const uint8_t>) override {}
    };
    LanParty party(2);
    party.Host();
    Transport& transport = party.At(0).manager.GetTransport();
    // The vector has its full size from the beginning, because the transport is given references
    // to its elements and these may not move.
    std::vector<Line> lines(254);
    for (Line& line : lines)
    {
        EXPECT_TRUE(transport.Open(line, party.GetAddress(1)));
    }
    party.Join(1);
    party.Run(2000);
    // The joiner gets no refusal: after two seconds it is still trying.
    EXPECT_EQ(party[1].GetState(), State::Connecting);
    EXPECT_EQ(party.At(0).Events<NewPeerAcceptedEventEx>().size(), 1u);
    for (Line& line : lines)
    {
        // The vector dies before the party does, so its listeners have to be taken out of the
        // transport first.
        transport.Close(line);
    }
    EXPECT_EQ(party[0].GetState(), State::Connected);
}
