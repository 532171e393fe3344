// The automatch feature's calls, against a real service.

#include "ListedGames.h"

#include "net/features/AutomatchInterface.h"

namespace Net
{
namespace
{

struct Searches : ListedGames
{
    static constexpr uint8_t OneAgainstOne = 1;

    AutomatchInterface& Automatch(int index) { return *At(index).GetAutomatchInterface(); }

    // Starts a search for one against one, with a party made on the first call and reused later. A
    // failed ASSERT leaves only this helper, and the calling test goes on.
    void Search(int index, uint8_t army, const std::vector<std::u16string>& vetoes = {})
    {
        if (!Automatch(index).IsInTeam())
        {
            ASSERT_TRUE(Automatch(index).CreateParty());
            // Gives the service time to make the party before the search refers to it.
            Run(1);
        }
        const UserId user = User(index);
        // The last value follows from the army: 2 gives 0 and 3 gives 1.
        ASSERT_TRUE(
            Automatch(index).StartPolling(OneAgainstOne, {{user, army, uint8_t(army % 2)}}, vetoes, ""));
    }
};

TEST_F(Searches, TheMapsComeWithTheirTeamSizes)
{
    SignUp(1);
    std::vector<AutomatchMap> maps;
    Automatch(Anna).GetMaps(maps);
    ASSERT_FALSE(maps.empty());
    for (const AutomatchMap& map : maps)
    {
        EXPECT_TRUE(!map.name.empty() && map.matchType > 0 && map.teamCount == 2);
        // The match type is the size of one team, so type 1 needs two players and type 3 needs
        // six.
        EXPECT_EQ(map.playerCount, 2 * map.matchType);
    }
}

TEST_F(Searches, ALonelySearchTellsWhoWaitsAndCanBeStopped)
{
    SignUp(2);
    const auto started = Listen<AutomatchPollStartedEvent>(Anna);
    // The search starts inside Await, so that its first poll event cannot slip by.
    const AutomatchInfo info = Await<AutomatchPollEvent>(Anna, [&] { Search(Anna, 2); }).info;
    EXPECT_FALSE(started->empty());
    // With nobody to play against there is no match to name, and the pool holds only Anna's own
    // entry.
    EXPECT_EQ(info.hostMatchId, AdvertisementInfo::NoMatch);
    EXPECT_EQ(info.poolCount, 1u);
    const AutomatchPoolEntry pool = info.entries.at(0);
    EXPECT_TRUE(pool.matchType == OneAgainstOne && pool.race == 2 && pool.playerCount == 1);

    Run(100); // longer than the service waits for a poll
    EXPECT_TRUE(Automatch(Anna).IsPolling());
    Automatch(Anna).StopPolling();
    Run(1);
    EXPECT_FALSE(Automatch(Anna).IsPolling());
    // Bert finds only himself in the pool, which shows that Anna's search has ended at the service
    // too and not just in her program.
    EXPECT_EQ(Await<AutomatchPollEvent>(Bert, [&] { Search(Bert, 1); }).info.poolCount, 1u);
}

TEST_F(Searches, TheWishNamesArmyAndVetoesAndAnUnknownSearchEnds)
{
    SignUp(1);
    std::string wish;
    // Answers the call in place of the service and writes down what the client sent.
    service->GetCalls().Serve<Methods::CreateAutoMatch>(
        [&](Ostra::Session&, auto& races, auto& holder, auto&, auto&, uint32_t& id, auto&...) {
            // A cast to a reference throws if the holder carries another type, so a wrong type
            // cannot pass unnoticed.
            const auto& game = dynamic_cast<const Quazal::OstraMatchGame&>(*holder.Get());
            wish = Fault::Format("%u %u %u, %u %u %S %S", races.at(0).SelectionID, races[0].SelectionValue1,
                                 races[0].SelectionValue2, game.MatchTypeID, game.AutomatchValue1,
                                 game.AutomatchText1.GetText(), game.AutomatchText2.GetText());
            id = 77; // which the real polls don't know
        });
    // Only two texts travel with the wish, so the third veto is left out.
    Search(Anna, 3, {u"ford", u"ridge", u"one too many"});
    // The polls for 77 find no such search, and the client must give up by itself within 25
    // seconds.
    EXPECT_TRUE(RunUntil([&] { return !Automatch(Anna).IsPolling(); }, 25));
    EXPECT_EQ(wish, "1 1 3, 1 3 ford ridge");
}

TEST_F(Searches, TwoAreMatchedInAGameThatTheServiceHasMade)
{
    // Cleo does not search. She is there to look at the list afterwards.
    SignUp(3);
    const auto found = Listen<AutomatchPollCompleteEvent>(Anna);
    Search(Anna, 0);
    Search(Bert, 1);
    ASSERT_TRUE(RunUntil([&] { return !found->empty(); }));

    EXPECT_EQ(Match(Bert).stations.size(), 2u);
    EXPECT_EQ(Match(Bert).matchId, Match(Anna).matchId);
    EXPECT_TRUE(log.Contains("initiating LaunchSession"));
    // Neither player creates the match or probes the other's addresses as in an ordinary join,
    // since the service has made the game already.
    EXPECT_FALSE(log.Contains("initiating CallCreateMatch") || log.Contains("lstStationURLsToProbe"));
    // A matched game is not offered to others.
    EXPECT_TRUE(Fetch(Cleo).empty());
}

TEST_F(Searches, ASearchAndATeamEndWhenTheServiceDoes)
{
    SignUp(1);
    Search(Anna, 0);
    Run(1);
    service.reset();
    // The failing polls end the search, without a call to StopPolling.
    EXPECT_TRUE(RunUntil([&] { return !Automatch(Anna).IsPolling(); }, 25));
    Automatch(Anna).LeaveParty();
    Run(1);
    // Without a service no new party can come about, so she stays without a team once she has left
    // the old one.
    Automatch(Anna).CreateParty();
    Run(1);
    EXPECT_FALSE(Automatch(Anna).IsInTeam());
}

}
}
