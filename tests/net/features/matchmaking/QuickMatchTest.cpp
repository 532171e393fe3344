/*
 * Tests quick match, where a player who polls joins a suitable game from the list or else hosts
 * one himself. Start signs the players in and collects their completion events in starts, by
 * index. Host opens a game by hand, with a name and password of the test's choice, to show which
 * games are taken and which are passed over. Time passes only through the runs in between, so an
 * event must be awaited or given time before it is checked.
 */
#include "net/features/matchmaking/QuickMatchInternal.h"

#include "net/features/MessageInterface.h"
#include "tests/net/Online.h"

namespace Net
{
namespace
{

class QuickMatch : public testing::Test
{
protected:
    QuickMatchInterface& At(int index) { return *online.At(index).GetQuickMatchInterface(); }

    void Start(int count)
    {
        for (int i = 0; i < count; ++i)
        {
            online.StartPlayer(i, u"player" + std::u16string(1, char16_t(u'A' + i)));
            starts.push_back(online.Listen<QuickMatchCompleteEvent>(i));
        }
    }

    /// By hand, and so that the list shows its seats.
    AdvertisementInfo Host(int index, const std::u16string& name, const std::u16string& password)
    {
        const auto request = [&] {
            online.Games(index).HostWithPassword(AdvertisementInfo::Service::Online, name, 0, u"map", 8, "",
                                                 password);
        };
        const AdvertisementInfo game = online.Await<HostEvent>(index, request).advertisement;
        online.Lobby(index).SetVisible(true);
        online.Run(2);
        return game;
    }

    Fault::TestLog log;
    Online online;
    std::vector<std::unique_ptr<Heard<QuickMatchCompleteEvent>>> starts;
};

TEST_F(QuickMatch, TheFirstHostsTheSecondJoinsAndBothStart)
{
    Start(2);
    online.Await<QuickMatchPollEvent>(0, [&] { At(0).StartPolling(0, "rules"); });
    online.Run(10);
    EXPECT_TRUE(At(0).IsPolling() && starts[0]->empty());

    At(1).StartPolling(0, "other rules");
    online.Run(10);
    for (const int i : {0, 1})
    {
        const MatchInfo match = online.Match(i);
        EXPECT_EQ(starts[i]->size(), 1u);
        EXPECT_TRUE(!At(i).IsPolling() && online.Lobby(i).IsConnected());
        // The second player asked for other rules, but the game keeps those of its host, on both
        // machines.
        EXPECT_TRUE(match.mapName == u"4p_SmokeTest" && match.settings == "rules" &&
                    match.slots.size() == 8 && match.stations.size() == 2);
    }
}

TEST_F(QuickMatch, PassesOverOtherGamesAndThoseThatRefuseIt)
{
    Start(3);
    Host(0, u"QUICKMATCH", u"locked");
    Host(1, u"Friends", u"lumo");
    const auto joins = online.Listen<JoinEvent>(2);
    online.Await<QuickMatchPollEvent>(2, [&] { At(2).StartPolling(0, ""); });
    online.Run(20);
    // The one attempt is at the game with the right name, which refuses the password. The other
    // has a different name and is not tried at all, so the player ends up hosting.
    EXPECT_EQ(joins->size(), 1u);
    EXPECT_TRUE(online.Lobby(2).IsHost());
}

TEST_F(QuickMatch, MovesToAFullerGameAndWaitsForItsHostsWord)
{
    Start(3);
    online.Await<QuickMatchPollEvent>(2, [&] { At(2).StartPolling(0, ""); });
    const AdvertisementInfo fuller = Host(0, u"QUICKMATCH", u"lumo");
    online.Run(15);
    // Both games have one player so far, so there is no reason to move. A second player makes the
    // other one fuller.
    EXPECT_TRUE(online.Lobby(2).IsHost());

    ASSERT_EQ(online.Join(1, fuller, u"lumo"), JoinEvent::R_Success);
    online.Run(20);
    EXPECT_EQ(online.Match(2).matchId, fuller.matchId);
    // The guest's message comes first and must not start anything, which the check at the top of
    // the second round confirms. The same bytes from the host do.
    for (const int sender : {1, 0})
    {
        EXPECT_TRUE(starts[2]->empty());
        online.At(sender).GetMessageInterface()->SendToAll(QuickMatchInternal::Channel, ByteVector{0, 9});
        online.Run(1);
    }
    EXPECT_EQ(starts[2]->size(), 1u);
}

TEST_F(QuickMatch, AStopLeavesTheGameEvenWhileItIsBeingOpened)
{
    Start(1);
    // A host is in the joining state while his game is still being opened. The second round also
    // shows that polling can begin anew after a stop.
    for (const auto moment : {&MatchInterface::IsConnected, &MatchInterface::IsJoining})
    {
        At(0).StartPolling(0, "");
        ASSERT_TRUE(online.RunUntil([&] { return (online.Lobby(0).*moment)() && online.Lobby(0).IsHost(); }));
        At(0).StopPolling();
        online.Run(10);
        EXPECT_TRUE(online.Lobby(0).IsIdle() && !At(0).IsPolling());
    }
}

}
}
