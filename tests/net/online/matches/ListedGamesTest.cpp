// Games are hosted, listed, joined, played and reported at a real service.

#include "ListedGames.h"

#include "kits/fault/Utf.h"
#include "net/cache/PingCache.h"
#include "net/features/StatsInterface.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/online/Requests.h"

namespace Net
{
namespace
{

TEST_F(ListedGames, TheListFollowsTheHostsChanges)
{
    SignUp(2);
    // The build is set before hosting, so that the listing carries it.
    const ModInfo build{"mod", "600", "mod.dll", 1, 2, 3, 1};
    Games(Anna).SetVersionInfo(build);
    const uint64_t id = Open(Anna, u"secret");

    const AdvertisementInfo game = Fetch(Bert).at(0);
    EXPECT_EQ(game.matchId, id);
    EXPECT_EQ(game.service, AdvertisementInfo::Service::Online);
    EXPECT_EQ(game.host, User(Anna));
    EXPECT_TRUE(game.name == u"Game" && game.mapName == u"ford" && game.settings == "fast" &&
                game.hasPassword);
    EXPECT_EQ(game.modInfo, build);
    EXPECT_EQ(game.maxPlayers, 4u);
    EXPECT_EQ(game.slots.at(0).name, u"Anna");
    // The first fetch asks for games from id 1 on, and the next, checked below, goes on behind the
    // last one known.
    EXPECT_TRUE(log.Contains("startID [1]"));

    Lobby(Anna).SetText(u"ridge");
    Run(2);
    EXPECT_EQ(Fetch(Bert).at(0).mapName, u"ridge");
    EXPECT_TRUE(log.Contains("startID [" + std::to_string(id + 1) + "]"));

    Lobby(Anna).SetVisible(false);
    // Hiding and the other key arrive in one update, and so does the way back. The slots must
    // survive the round trip.
    Lobby(Anna).SetKey("slow");
    Run(2);
    EXPECT_TRUE(Fetch(Bert).empty());
    Lobby(Anna).SetVisible(true);
    Lobby(Anna).SetKey("fast");
    Run(2);
    EXPECT_EQ(Fetch(Bert).at(0).slots.at(0).name, u"Anna");

    Lobby(Anna).Disconnect();
    Run(2);
    EXPECT_TRUE(Fetch(Bert).empty());
}

TEST_F(ListedGames, AGameCanBeHiddenFromTheStart)
{
    SignUp(2);
    ASSERT_TRUE(TryToHost(Anna).success);
    // A game is listed as soon as it is hosted, even before SetVisible is called.
    EXPECT_EQ(Fetch(Bert).size(), 1u);
    Lobby(Anna).SetText(u"ridge");
    Lobby(Anna).SetVisible(false);
    Run(2);
    EXPECT_TRUE(Fetch(Bert).empty());
}

TEST_F(ListedGames, ALongListComesInPagesAndAWantedGameFirst)
{
    SignUp(1);
    std::vector<uint32_t> asked;
    // A small service of five games that answers at most two rows a call, beginning at the id it
    // is asked for.
    service->GetCalls().Serve<Methods::QueryMatch>(
        [&](Ostra::Session&, uint32_t first, auto& ids, auto& maps, auto& rows) {
            asked.push_back(first);
            ids = {10, 20, 30, 40, 50};
            maps = {u"ford"};
            for (const uint32_t id : ids)
            {
                if (id >= first && rows.size() < 2)
                {
                    rows.emplace_back().GatheringID = id;
                    // Map 1 is out of range in a list of one, so game 30 is never accepted. The
                    // broken slots text does not cost a game its place.
                    rows.back().MapIndex = id == 30; // there is no such map
                    rows.back().SlotsText = u"garbage";
                }
            }
        });
    Fetch(Anna);
    Run(30);
    // From 1 come 10 and 20, from 21 come 30 and 40, and from 41 comes 50, each call starting one
    // behind the last row.
    EXPECT_EQ(asked, (std::vector{1u, 21u, 41u})) << "one unknown game is not worth a call";

    asked.clear();
    static_cast<AdvertisementInternal&>(Games(Anna)).RequestAdvertisement(7);
    // The four are 10, 20, 40 and 50.
    EXPECT_EQ(Fetch(Anna).size(), 4u);
    Run(30);
    Fetch(Anna);
    // The wanted id replaces the start of one call only. After it the list goes on behind 50.
    EXPECT_EQ(asked, (std::vector{7u, 51u}));

    isServiceHanging = true;
    // A fetch that gets no answer still ends, and tells what is already known.
    EXPECT_EQ(Fetch(Anna).size(), 4u);
}

TEST_F(ListedGames, AJoinProbesOnlyThoseWhoCameEarlier)
{
    SignUp(2);
    Open(Anna);
    const AdvertisementInfo game = Fetch(Bert).at(0);
    const std::string bert = std::to_string(uint32_t(User(Bert)));
    service->GetCalls().Serve<Methods::JoinMatch>([&](Ostra::Session&, auto, auto&, auto& urls) {
        // The first address cannot be read, the second is Bert's own, and the third leads nowhere.
        // Only the third is worth a probe, so there is one ping, and the join fails for want of an
        // answer.
        urls = {u"garbage", Fault::ToWide("udp:/PID=" + bert), u"udp:/address=10.0.0.9;port=1;PID=77"};
    });
    const JoinEvent joined = Enter(Bert, game);
    EXPECT_EQ(joined.result, JoinEvent::R_NATFailure);
    EXPECT_EQ(joined.pings.size(), 1u);
}

TEST_F(ListedGames, AResultTravelsAsSixNumbers)
{
    SignUp(1);
    std::vector<Quazal::GatheringStats> lines;
    service->GetCalls().Serve<Methods::ReportGameStats>(
        [&](Ostra::Session&, auto, auto& sent) { lines = sent; });
    const MatchResults results{90, {{UserId(7), 6, 0, 0, 1000}, {UserId(8), 5, 1, 3, 1001}}};
    // Makes Anna's machine the current one, whose service layer is used next.
    At(Anna);
    StartRequest(ServiceLayer::Get().match->CreateReportResultsAsync(0x80000000, UserId(7), results));
    Run(1);
    ASSERT_EQ(lines.size(), 1u);
    // The player whose outcome is 6 gets no line, while the one with 5 does.
    EXPECT_TRUE(lines[0].PID == 8 && lines[0].Flags == 1);
    // The match id travels as a float. 0x80000000 is a power of two, so it comes through exactly
    // as 2147483648.
    EXPECT_EQ(lines[0].Values, (std::vector<float>{2147483648.f, 90, 5, 1, 3, 1001}));
}

TEST_F(ListedGames, PlayersJoinReachEachOtherAndLeave)
{
    SignUp(3);
    Open(Anna);
    ASSERT_TRUE(Enter(Bert).success);
    const JoinEvent third = Enter(Cleo);
    ASSERT_TRUE(third.success);
    // Cleo probes both who were there before her, in the order in which they came.
    ASSERT_EQ(third.pings.size(), 2u);
    EXPECT_TRUE(third.pings[0].name == u"Anna" && third.pings[1].name == u"Bert");
    EXPECT_NE(third.pings[1].ping, SlotInfo::Unreachable);
    EXPECT_EQ(Match(Bert).stations.size(), 3u);

    // The new host keeps the listing, and the old one can come back.
    Lobby(Anna).Disconnect();
    // The match goes on without its host. Bert takes over, and what he changes from now on must
    // show in the same listing.
    ASSERT_TRUE(RunUntil([&] { return Lobby(Bert).IsHost(); }));
    Lobby(Bert).SetVisible(true);
    Lobby(Bert).SetText(u"ridge");
    Run(2);
    const AdvertisementInfo game = Fetch(Anna).at(0);
    EXPECT_TRUE(game.host == User(Bert) && game.mapName == u"ridge");
    EXPECT_TRUE(Enter(Anna, game).success);
}

TEST_F(ListedGames, WhomThePeersChooseIsTheNewHost)
{
    SignUp(3);
    Open(Anna);
    constexpr uint8_t any = SlotPreferences::Any;
    for (const uint8_t seat : {0, 1, 2, 3})
    {
        // The seats form two teams: 0 and 1 are in team 0, 2 and 3 in team 1.
        Lobby(Anna).SetSlot(seat, SlotInfo::Type::Human, seat / 2, any, any, 0);
    }
    const AdvertisementInfo game = Fetch(Cleo).at(0);
    for (const int guest : {Bert, Cleo}) // between two updates of the list, and Cleo's seat comes first
    {
        At(guest);
        // Join is called without waiting, since Enter would run long enough for the list to be
        // updated between the two.
        Games(guest).Join(game);
    }
    ASSERT_TRUE(RunUntil([&] { return Match(Anna).stations.size() == 3; }));
    Run(3);
    Lobby(Anna).Disconnect();
    // The peers settle on Bert, although the seats would put Cleo first. The service has to follow
    // their choice, or Bert's changes below would not reach the list.
    ASSERT_TRUE(RunUntil([&] { return Lobby(Bert).IsHost(); }));
    Lobby(Bert).SetVisible(true);
    Lobby(Bert).SetText(u"ridge");
    Run(2);
    const AdvertisementInfo listed = Fetch(Anna).at(0);
    EXPECT_TRUE(listed.host == User(Bert) && listed.mapName == u"ridge");
}

TEST_F(ListedGames, AJoinThatFailsSaysWhy)
{
    SignUp(2);
    Open(Anna, u"secret");
    const AdvertisementInfo game = Fetch(Bert).at(0);
    EXPECT_EQ(Enter(Bert, game, u"guess").result, JoinEvent::R_PasswordMismatch);
    // With one seat the host fills the game, and with four there is room. The advertisement
    // fetched earlier serves for both, so it is the service that decides.
    for (const uint32_t seats : {1, 4})
    {
        Lobby(Anna).SetMaxPlayers(seats);
        Run(2);
        EXPECT_EQ(Enter(Bert, game, u"secret").result,
                  seats == 1 ? JoinEvent::R_NoSlotAvailable : JoinEvent::R_Success);
    }
    Lobby(Bert).Disconnect();
    Run(2);

    // From here on the service lets Bert in, but Anna's machine cannot be reached, so he has to
    // withdraw.
    Separate(Anna, Bert);
    // The host is told as well who failed to reach her.
    const auto missed = Listen<NATFailureEvent>(Anna);
    EXPECT_EQ(Enter(Bert, game, u"secret").result, JoinEvent::R_NATFailure);
    EXPECT_TRUE(log.Contains("JoinMatch: Cancelling participation with 1 badPids"));
    EXPECT_EQ(missed->at(0).user.id, User(Bert));
    EXPECT_EQ(missed->at(0).unreachable.at(0).id, User(Anna));

    Lobby(Anna).Disconnect();
    Run(1);
    // The advertisement in hand is out of date, which comes out only when he tries to join.
    EXPECT_EQ(Enter(Bert, game, u"secret").result, JoinEvent::R_MatchExpired);

    service.reset();
    EXPECT_EQ(Enter(Bert, game, u"secret").result, JoinEvent::R_ServerCallFailed);
    // A failed join must leave the lobby ready for another attempt.
    EXPECT_TRUE(Lobby(Bert).IsIdle());
}

TEST_F(ListedGames, OnlyTheHostMustAnswerAndWhoHasLeftDoesNotCount)
{
    SignUp(3);
    Open(Anna);
    Enter(Bert);
    // Bert is in the game before the two are cut off from each other, so only Cleo's join is
    // affected.
    Separate(Bert, Cleo);
    const JoinEvent relayed = Enter(Cleo);
    EXPECT_TRUE(relayed.success);
    // Anna answered, and that is enough. Bert is merely marked as unreachable.
    EXPECT_EQ(relayed.pings.at(1).ping, SlotInfo::Unreachable);

    Lobby(Cleo).Disconnect();
    const AdvertisementInfo game = Fetch(Cleo).at(0);
    const auto joined = Listen<JoinEvent>(Cleo);
    // The first join has logged the same line, which would end the wait below at once.
    log.Clear();
    Games(Cleo).Join(game);
    ASSERT_TRUE(
        RunUntil([&] { return log.Contains("JoinMatch: initiating ProbeStations against 2 users"); }));
    // Bert leaves while he is being probed. The log counts him as unknown and not as bad, and only
    // Anna's ping is left in the event.
    Lobby(Bert).Disconnect();
    ASSERT_TRUE(RunUntil([&] { return !joined->empty(); }));
    EXPECT_TRUE(joined->at(0).success);
    EXPECT_EQ(joined->at(0).pings.size(), 1u);
    EXPECT_TRUE(log.Contains("for 1 players (good:1, bad:0, unknown: 1)"));
}

TEST_F(ListedGames, PingsAreMeasuredForBothEnds)
{
    SignUp(3);
    Separate(Anna, Cleo);
    const UserId anna = User(Anna), bert = User(Bert), cleo = User(Cleo), nobody = UserId(999);
    const auto told = Listen<GetPingEvent>(Bert);
    At(Anna);
    PingCache& pings = *FindCache<PingCache>();
    // These are references into the cache, so they show what the measuring below fills in. Bert
    // can be reached, Cleo is online but cut off, and nobody has the id 999.
    const PingEntry &near = pings.Lookup(bert), &silent = pings.Lookup(cleo), &absent = pings.Lookup(nobody);
    ASSERT_TRUE(RunUntil([&] { return !pings.HasQueued(); }));

    EXPECT_TRUE(near.IsValid() && near.isMeasured && near.ping < 1000);
    // An unreachable player is a valid result, not a failed one. Only a user whom the service does
    // not know fails.
    EXPECT_TRUE(silent.IsValid() && !silent.isMeasured && silent.ping == SlotInfo::Unreachable);
    EXPECT_EQ(absent.state, CacheEntry::State::Failed);
    // Bert hears the very number that Anna measured, so both ends agree.
    EXPECT_TRUE(told->at(0).user == anna && told->at(0).ping == near.ping);
}

TEST_F(ListedGames, HostingEndsWhateverBecomesOfTheService)
{
    SignUp(1);
    isServiceHanging = true;
    // A service that accepts the call but does not answer must not keep the host waiting for ever.
    EXPECT_EQ(TryToHost(Anna).result, HostEvent::Result::ServiceFailed);
    EXPECT_TRUE(log.Contains("HostAsync - CallCreateMatch() failed"));

    isServiceHanging = false;
    EXPECT_TRUE(TryToHost(Anna).success);
    service.reset();
    Lobby(Anna).Disconnect();
    // Leaving may not wait for the service, which is already gone, so five seconds have to do.
    EXPECT_TRUE(RunUntil([&] { return Lobby(Anna).IsIdle(); }, 5));
    EXPECT_EQ(TryToHost(Anna).result, HostEvent::Result::ServiceFailed);

    Host(2); // the local network needs no service
}

struct PlayedGames : ListedGames
{
    // The outcomes as they stand in a report: here 3 counts as a loss, 5 as a win, and 6 is a
    // player who has not finished.
    static constexpr int32_t Killed = 3, Won = 5, Playing = 6;

    void SetUp() override
    {
        SignUp(2);
        id = Open(Anna);
        ASSERT_TRUE(Enter(Bert).success);
        // The match has to be started after Bert has joined, since a started one is no longer open
        // to him.
        Lobby(Anna).SetMatchState(AdvertisementInfo::State::Started);
        Run(1);
    }

    void Report(int index, int32_t annas, int32_t berts)
    {
        // Anna plays race 0 and Bert race 1, which is how their lines are told apart in Ratings.
        const MatchResults results{1, {{User(Anna), annas, 0, 0, 1000}, {User(Bert), berts, 1, 1, 1001}}};
        EXPECT_TRUE(Lobby(index).ReportMatchResults(LocalController, results));
        // Reports, then leaves. A player can therefore report only once in a test.
        Lobby(index).Disconnect();
        Run(1);
    }

    /// Race, wins, losses and drops of each player, as the service leaves them when it is killed.
    std::string Ratings()
    {
        // The database is opened only after the service has let go of it. No further call can
        // succeed after this, so it belongs at the end of a test.
        service.reset();
        Ostra::Database database(GetServiceFolder() + "service.db", "");
        std::string text;
        for (const auto& [race, wins, losses, drops] : database.Query<int, int, int, int>(
                 "SELECT race, wins, losses, drops FROM ratings WHERE race < 100 ORDER BY id"))
        {
            text += Fault::Format("%d: +%d -%d !%d ", race, wins, losses, drops);
        }
        return text;
    }

    uint64_t id = 0;
};

TEST_F(PlayedGames, TheResultCountsAndOnePlayerSendsTheStatistics)
{
    // A started match is no longer in the list.
    EXPECT_TRUE(Fetch(Bert).empty());
    for (const int player : {Anna, Bert})
    {
        StatsInterface& stats = *At(player).GetStatsInterface();
        // Both players prepare the statistics, but only the first upload is taken. The second is
        // told that there is nothing to do, so a single file is written.
        ASSERT_TRUE(stats.BeginReport(id) && stats.SetReportSchema("Match", 1) && stats.EndReport(true));
        Report(player, Killed, Won);
    }
    Run(1);

    EXPECT_EQ(Ratings(), "0: +0 -1 !0 1: +1 -0 !0 ");
    EXPECT_TRUE(std::filesystem::exists(GetServiceFolder() + "simulations/1.rows"));
    EXPECT_FALSE(std::filesystem::exists(GetServiceFolder() + "simulations/2.rows"));
    EXPECT_TRUE(log.Contains("started, nothing to do"));
    EXPECT_FALSE(log.Contains("AccessDenied"));
}

TEST_F(PlayedGames, WhoQuitsWhileAllPlayOnReportsADisconnect)
{
    // Anna leaves while both are still playing. Bert's later report counts her as beaten, and her
    // early one adds the drop: "!1" where the test above has "!0".
    Report(Anna, Playing, Playing);
    Report(Bert, Killed, Won);
    EXPECT_EQ(Ratings(), "0: +0 -1 !1 1: +1 -0 !0 ");
}

TEST_F(PlayedGames, TheMatchOutlivesTheService)
{
    service.reset();
    Run(60);
    // The players are connected directly, so the match does not depend on the service.
    EXPECT_EQ(Match(Anna).stations.size(), 2u);
    EXPECT_TRUE(Lobby(Bert).IsConnected());

    Report(Anna, Killed, Won);
    // The report cannot be delivered, but it is accepted and the lobby still comes to rest.
    EXPECT_TRUE(Lobby(Anna).IsIdle());
    EXPECT_TRUE(log.Contains("OnlineReportResults - lost connection to server"));
}

}
}
