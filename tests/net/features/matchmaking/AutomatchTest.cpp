/*
 * Plays automatch with up to six players against a test service and checks who ends up in which
 * match. Start comes first: it signs the players in, gives each a party and begins to collect
 * their completion events. TeamUp then joins parties by invitation, and Search polls in the
 * leader's name. AreFound lets time pass until the players have their events, and ExpectSeated
 * compares the match on each machine. A player's index is the key to users and found alike, so
 * both are filled in the same order. Some tests call the handlers for service messages directly,
 * to bring about an awkward order of events.
 */
#include "net/features/matchmaking/AutomatchInternal.h"

#include "net/features/account/ChatInternal.h"
#include "tests/net/Online.h"

namespace Net
{
namespace
{

// Armies are told apart by parity here: 0 and 2 belong to one side, 1 and 3 to the other. AnyArmy
// leaves the choice open, so such a player can fill a place on either side.
constexpr uint8_t OneOnOne = 1, TwoOnTwo = 2, ThreeOnThree = 3, AnyArmy = 255;
// In alphabetical order, so that the letter Members derives from an index is also the player's
// initial: index 3 gives 'd', for dora.
const std::u16string Names[] = {u"anna", u"bert", u"carl", u"dora", u"emil", u"fred"};

class Automatch : public testing::Test
{
protected:
    AutomatchInternal& At(int index)
    {
        return static_cast<AutomatchInternal&>(*online.At(index).GetAutomatchInterface());
    }
    InvitationInterface& Invitations(int index) { return *online.At(index).GetInvitationInterface(); }

    /// Each in a team of his own, as the screen has it.
    void Start(int count)
    {
        for (int i = 0; i < count; ++i)
        {
            online.StartPlayer(i, Names[i]);
            users.push_back(online.User(i));
            found.push_back(online.Listen<AutomatchPollCompleteEvent>(i));
            ASSERT_TRUE(At(i).CreateParty());
            // The team is created asynchronously. Without this wait GetTeamID could be asked for
            // an id that the service has not given yet.
            ASSERT_TRUE(online.RunUntil([&] { return !At(i).IsCreatingTeam(); }));
        }
    }

    void Invite(int leader, int member)
    {
        const uint64_t team = At(leader).GetTeamID();
        // Waits for the invitation on the member's side, so that the reply in TeamUp cannot come
        // before there is something to reply to.
        online.Await<ExtendInvitationReceivedEvent>(member, [&] {
            Invitations(leader).ExtendInvitation(InvitationInfo::Party, team, users[member], {}, 0);
        });
    }

    void TeamUp(int leader, int member)
    {
        Invite(leader, member);
        Invitations(member).ReplyToInvitation(InvitationInfo::Party, users[leader], InvitationInfo::Accepted);
        online.Run(1);
    }

    /// The leader first, each with his army.
    bool Search(uint8_t type, const std::vector<std::pair<int, uint8_t>>& team)
    {
        std::vector<AutomatchRaceSelection> races;
        for (const auto& [index, army] : team)
        {
            races.push_back({users[index], army});
        }
        // The first entry decides whose machine starts the search, so the team must not be empty.
        // Putting a member there is how a test tries a search by someone who doesn't lead.
        return At(team.front().first).StartPolling(type, races, {}, "rules");
    }

    /// First letters; capitals for those who are only invited.
    std::string Members(int index)
    {
        std::vector<AutomatchPartyMember> members;
        At(index).GetMembers(members);
        std::string text;
        for (const AutomatchPartyMember& member : members)
        {
            const char letter = char('a' + (std::ranges::find(users, member.user) - users.begin()));
            text += member.hasJoined ? letter : char(std::toupper(letter));
        }
        return text;
    }

    bool AreFound(const std::vector<int>& players, float seconds = 30)
    {
        // Exactly one event, not at least one: a second completion makes this fail as surely as
        // none. A test with several rounds must therefore clear the lists in between.
        return online.RunUntil(
            [&] { return std::ranges::all_of(players, [&](int i) { return found[i]->size() == 1; }); },
            seconds);
    }

    /// On every machine: all are ready, each with his army on that army's side.
    void ExpectSeated(const std::vector<std::pair<int, uint8_t>>& players)
    {
        const uint64_t matchId = online.Match(players.front().first).matchId;
        for (const auto& [machine, unused] : players)
        {
            const MatchInfo match = online.Match(machine);
            // The seats must be as many as the players, so a match with an empty seat left over
            // fails too.
            EXPECT_TRUE(match.matchId == matchId && match.slots.size() == players.size()) << machine;
            EXPECT_FALSE(At(machine).IsPolling());
            for (const auto& [index, army] : players)
            {
                const SlotInfo* seat = match.FindSlot(users[index]);
                ASSERT_TRUE(seat && seat->isReady) << machine << " " << index;
                // Army 3 gives 3 % 2 = 1 for team and side, army 2 gives 0. The army itself must
                // be the one asked for.
                EXPECT_EQ(std::tuple(seat->team, seat->side, seat->army),
                          std::tuple(army % 2, army % 2, army));
            }
        }
    }

    Fault::TestLog log;
    Online online;
    std::vector<UserId> users;
    std::vector<std::unique_ptr<Heard<AutomatchPollCompleteEvent>>> found;
};

TEST_F(Automatch, ATeamAndTwoSinglePlayersMeetInOneLobby)
{
    Start(4);
    TeamUp(0, 1);
    At(1).SetTeamData({4, 2});
    EXPECT_FALSE(Search(TwoOnTwo, {{1, 1}})) << "not the leader";
    ASSERT_TRUE(Search(TwoOnTwo, {{0, 1}, {1, 3}}));
    ASSERT_TRUE(Search(TwoOnTwo, {{2, 2}}));
    online.Run(3);
    EXPECT_FALSE(Search(TwoOnTwo, {{2, 2}})) << "searching already";
    AutomatchPartySettings settings;
    AutomatchInfo info;
    // Asked of the member, who did not start the search himself: the status has to reach the whole
    // team.
    EXPECT_TRUE(At(1).GetStatus(settings, info));
    EXPECT_TRUE(settings.playersPerTeam == 2 && info.poolCount >= 2);

    ASSERT_TRUE(Search(TwoOnTwo, {{3, AnyArmy}}));
    ASSERT_TRUE(AreFound({0, 1, 2, 3}));
    // Players 0 and 1 fill the odd side with armies 1 and 3, and player 2 has the even army 2. The
    // one who left it open must join him, and is expected with army 0.
    ExpectSeated({{0, 1}, {1, 3}, {2, 2}, {3, 0}});
    const MatchInfo match = online.Match(3);
    EXPECT_TRUE(match.name == u"AUTOMATCH" && match.mapName == u"4p_demo" && match.settings == "rules");
    EXPECT_EQ(match.FindSlot(users[1])->customData, (ByteVector{4, 2}));
    // The event tells the member his own army, not the leader's, which is 1.
    EXPECT_EQ(found[1]->front().settings.army, 3);

    // As the screens do when the match begins.
    online.Lobby(0).SetMatchState(AdvertisementInfo::State::Started);
    // The leader goes last, since his leaving destroys the party for those still in it. The match
    // has to keep its four stations after the teams are gone.
    for (const int i : {1, 2, 3, 0})
    {
        online.Run(0.2f);
        At(i).LeaveParty();
    }
    online.Run(90);
    EXPECT_EQ(online.Match(2).stations.size(), 4u);
}

TEST_F(Automatch, SixPlayersSwapUntilEachSitsOnHisSide)
{
    Start(6);
    const auto asked = online.Listen<SwapSlotRequestEvent>(1);
    const std::vector<std::pair<int, uint8_t>> players = {{0, 0}, {1, 2}, {2, 0}, {3, 1}, {4, 3}, {5, 1}};
    for (const auto& player : players)
    {
        Search(ThreeOnThree, {player});
    }
    ASSERT_TRUE(AreFound({0, 1, 2, 3, 4, 5}));
    ExpectSeated(players);
    // The log proves that somebody did sit on the wrong side at first, so that the seating above
    // is the result of swaps. Player 1 was never asked to agree to one.
    EXPECT_TRUE(log.Contains("my team is incorrect"));
    EXPECT_TRUE(asked->empty());
}

TEST_F(Automatch, AnOrderThatComesDuringAPollIsFollowedAfterIt)
{
    Start(1);
    Search(OneOnOne, {{0, 0}});
    online.Run(1);
    online.isServiceHanging = true;
    // Waits for a fresh poll to begin, which the hanging service leaves unanswered. The order to
    // join thus falls into the middle of it and must be held back until the poll returns.
    online.Await<AutomatchPollStartedEvent>(0, [] {});
    At(0).OnJoinAutomatch({99, UserId(7), 0, 0, 0}, "udp:/address=10.0.0.9;port=6112");
    online.Run(2);
    EXPECT_TRUE(online.Lobby(0).IsIdle());
    EXPECT_EQ(online.Await<JoinEvent>(0, [&] { online.isServiceHanging = false; }).advertisement.matchId,
              99u);
}

TEST_F(Automatch, AnOrderMayOvertakeTheIdOfItsSearchButMustHaveIt)
{
    Start(1);
    const uint64_t search = At(0).GetTeamID() + 1; // the service counts them together
    Search(OneOnOne, {{0, 0}});
    // The order comes right after Search, before the answer that would tell the client its search
    // id, and is followed all the same.
    online.Await<HostEvent>(0, [&] { At(0).OnHostAutomatch({search, users[0], 0, 0, 0}, u"map"); });
    online.Run(1);

    Search(OneOnOne, {{0, 0}});
    online.Run(1);
    // The same order again, still with the id of the first search. It no longer fits, so the
    // player keeps polling and hosts nothing.
    At(0).OnHostAutomatch({search, users[0], 0, 0, 0}, u"map");
    EXPECT_TRUE(At(0).IsPolling() && online.Lobby(0).IsIdle());
}

TEST_F(Automatch, APollThatFailsAfterTheStartDoesNotEndTheMatch)
{
    Start(2);
    Search(OneOnOne, {{0, 0}});
    Search(OneOnOne, {{1, 1}});
    ASSERT_TRUE(AreFound({0, 1}));
    online.Lobby(0).SetMatchState(AdvertisementInfo::State::Started);
    online.Run(1);
    // Late answers of the search, called by hand: a failed poll without a result, a failed status
    // update and a join failure that even names the running match. None of them may disconnect the
    // two, nor may the loss of the service.
    At(1).OnPollAsync(false, nullptr);
    At(1).OnUpdateStatusAsync(false);
    At(1).OnJoinFailureNotification(online.Match(1).matchId);
    online.service.reset();
    online.Run(30);
    EXPECT_EQ(online.Match(0).stations.size(), 2u);
}

TEST_F(Automatch, ACancelledSearchFindsNobodyAndTheTeamHearsOfIt)
{
    Start(4);
    TeamUp(0, 1);
    TeamUp(2, 3);
    Search(TwoOnTwo, {{0, 0}, {1, 0}});
    online.Run(70); // longer than the service waits for a poll
    // A member's stop changes nothing for the team; the leader's, below, ends the search on both
    // machines.
    At(1).StopPolling();
    online.Run(1);
    EXPECT_TRUE(At(0).IsPolling() && At(1).IsPolling());
    At(0).StopPolling();
    online.Run(1);
    EXPECT_FALSE(At(0).IsPolling() || At(1).IsPolling());

    Search(TwoOnTwo, {{0, 0}, {1, 0}});
    At(0).StopPolling(); // before the service has answered
    online.Run(1);
    // These two would suit the cancelled team, as their armies are on the other side. That they
    // find nobody in ten seconds shows that the service kept nothing of that search. They go on
    // waiting and are matched by the next one.
    Search(TwoOnTwo, {{2, 1}, {3, 1}});
    online.Run(10);
    EXPECT_TRUE(!At(0).IsPolling() && online.Lobby(0).IsIdle() && online.Lobby(2).IsIdle());

    Search(TwoOnTwo, {{0, 0}, {1, 0}});
    EXPECT_TRUE(AreFound({0, 1, 2, 3}));
}

TEST_F(Automatch, WhenOneBacksOutTheOtherIsMatchedWithTheNext)
{
    Start(3);
    const std::function<bool()> moments[] = {[&] { return online.Lobby(0).IsJoining(); },
                                             [&] { return online.Lobby(1).IsJoining(); },
                                             [&] { return online.Lobby(1).IsConnected(); }};
    for (const auto& moment : moments)
    {
        for (const int quitter : {0, 1})
        {
            const int stayer = 1 - quitter;
            ASSERT_TRUE(Search(OneOnOne, {{0, 0}}) && Search(OneOnOne, {{1, 1}}));
            ASSERT_TRUE(online.RunUntil(moment));
            At(quitter).StopPolling();
            // The third player takes over the quitter's army, so he fits the side that the stayer
            // still needs: if 0 quits, player 2 searches with army 0 against army 1.
            ASSERT_TRUE(Search(OneOnOne, {{2, quitter}}));
            ASSERT_TRUE(AreFound({stayer, 2}, 15)) << &moment - moments << " " << quitter;
            EXPECT_TRUE(online.Lobby(quitter).IsIdle() && !At(quitter).IsPolling());
            ExpectSeated({{stayer, stayer}, {2, quitter}});

            online.Lobby(online.Lobby(2).IsHost() ? 2 : stayer)
                .SetMatchState(AdvertisementInfo::State::Started);
            online.Run(1);
            for (const int i : {stayer, 2})
            {
                online.Lobby(i).Disconnect();
                // AreFound wants exactly one event in the next round. The quitter's list is not
                // cleared, so a completion that he wrongly heard would fail the round in which he
                // stays.
                found[i]->clear();
            }
            online.Run(2);
        }
    }
}

TEST_F(Automatch, WhoCantReachTheHostStopsSearching)
{
    Start(2);
    online.network.SetConnected(online.GetAddress(0), online.GetAddress(1), false);
    Search(OneOnOne, {{0, 0}});
    Search(OneOnOne, {{1, 1}});
    online.Run(15);
    EXPECT_FALSE(At(1).IsPolling());
    // Only the one who can't get through gives up. The other drops the lobby and keeps searching,
    // so he can still be matched with somebody else.
    EXPECT_TRUE(At(0).IsPolling() && online.Lobby(0).IsIdle());
}

TEST_F(Automatch, NeitherSearchNorTeamOutlivesTheService)
{
    Start(2);
    TeamUp(0, 1);
    Search(TwoOnTwo, {{0, 0}, {1, 0}});
    online.Run(2);
    online.isServiceHanging = true;
    At(0).StopPolling();
    // The request to stop gets no answer, yet the search has to end on both machines within this
    // time.
    online.Run(40);
    EXPECT_FALSE(At(0).IsPolling() || At(1).IsPolling());

    online.isServiceHanging = false;
    online.StartService();
    online.Run(1);
    ASSERT_TRUE(online.Await<ConnectEvent>(0, [&] { online.Account(0).Connect(); }).success);
    EXPECT_FALSE(At(0).IsInTeam() || At(1).IsInTeam());
}

TEST_F(Automatch, MembersComeAndGo)
{
    Start(4);
    EXPECT_FALSE(At(0).CreateParty());
    const auto added = online.Listen<AutomatchPartyMemberAddedEvent>(0);
    TeamUp(0, 1);
    TeamUp(0, 2);
    Invite(0, 3);
    online.Run(1);
    // The leader also sees player 3, who is only invited, while the members see just those who
    // have joined. The invitation raises no event for an added member either.
    EXPECT_EQ(Members(0), "abcD");
    EXPECT_EQ(Members(2), "abc");
    EXPECT_EQ(added->size(), 2u);
    EXPECT_TRUE(At(0).IsTeamLeader() && !At(2).IsTeamLeader());
    EXPECT_EQ(At(2).GetTeamStatsID(), added->back().teamStatistics);

    EXPECT_FALSE(At(1).RemoveMember(users[2]) || At(0).RemoveMember(UserId(99)));
    EXPECT_TRUE(At(0).RemoveMember(users[3]));
    const auto removed =
        online.Await<AutomatchPartyMemberRemovedEvent>(1, [&] { At(0).RemoveMember(users[2]); });
    EXPECT_TRUE(removed.user.name == u"carl" && removed.reason == 1);
    online.Run(1);
    EXPECT_EQ(Members(0), "ab");
    EXPECT_FALSE(At(2).IsInTeam());

    At(1).LeaveParty();
    online.Run(1);
    EXPECT_EQ(Members(0) + "/" + Members(1), "a/");

    TeamUp(0, 2);
    Search(TwoOnTwo, {{0, 0}, {2, 0}});
    online.Run(1);
    // While the team searches, its invitations are no longer valid, because its size is already
    // settled.
    EXPECT_FALSE(At(0).ValidateExtendAutomatchInvitation(At(0).GetTeamID())) << "it is too late to join";
    online.Await<AutomatchDestroyPartyEvent>(2, [&] { At(0).LeaveParty(); });
    online.Run(1);
    EXPECT_FALSE(At(0).IsInTeam() || At(0).IsPolling() || At(2).IsInTeam() || At(2).IsPolling());
}

TEST_F(Automatch, OnlyMembersAreHeardInATeam)
{
    Start(3);
    TeamUp(0, 1);
    const auto sent = online.Listen<AutomatchSendPartyTextEvent>(0);
    const auto texts = online.Listen<AutomatchReceivedPartyTextEvent>(1);
    const auto data = online.Listen<AutomatchReceivedPartyDataEvent>(1);
    const auto whisper = [&](int from, const char16_t* subject) {
        static_cast<ChatInternal*>(online.At(from).GetChatInterface())
            ->StartEncodedWhispers({users[1]}, subject, u"psst");
    };
    At(0).SendTeamText(u"hello");
    At(0).SendTeamData(ByteVector(6144, 7));
    // One byte more than the largest block that is sent; only the block of 6144 arrives.
    At(0).SendTeamData(ByteVector(6145, 8));
    whisper(2, u"AS:PartyMsg");
    whisper(2, u"AS:PartyD");
    online.Run(1);
    // The same subject in small letters, from a member this time: case doesn't matter, the sender
    // does. With "hello" it makes two texts, so the stranger's whisper was dropped.
    whisper(0, u"as:partymsg");
    online.Run(1);
    EXPECT_EQ(sent->size(), 1u);
    ASSERT_EQ(texts->size(), 2u);
    EXPECT_TRUE(texts->front().sender.name == u"anna" && texts->front().text == u"hello");
    ASSERT_EQ(data->size(), 1u);
    EXPECT_EQ(data->front().data, ByteVector(6144, 7));

    // Whispers are taken before notifications, so a member's first can come before the news of him.
    At(1).HandlePartyWhisper(users[2], u"AS:PartyMsg", u"early");
    // Now the news of carl arrives, and his text, kept until then, is delivered.
    At(1).OnAddPartyMemberNotification(At(1).GetTeamID(), 1, {users[2], u"carl"});
    online.Run(0.1f);
    EXPECT_EQ(texts->back().text, u"early");
}

TEST_F(Automatch, TheMapsComeFromTheService)
{
    Start(1);
    std::vector<AutomatchMap> maps;
    At(0).GetMaps(maps);
    EXPECT_EQ(maps.at(0).name, u"2p_demo");
    online.Account(0).Logout(LocalController);
    At(0).GetMaps(maps);
    // The list still held the maps of the first call, so GetMaps must empty it when there is
    // nothing to give.
    EXPECT_TRUE(maps.empty());
}

}
}
