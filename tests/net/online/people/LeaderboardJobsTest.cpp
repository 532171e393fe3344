/*
 * Puts leaderboard and statistics queries from one client to a test service whose database is
 * filled by hand. The fixture writes the rows first, then starts the service and anna's machine.
 * Page, Near and RowsOf each start a request and wait for the event that answers it, and Describe
 * turns the resulting page into one line to compare. Plain statistics are asked for twice instead,
 * with time to run between the calls, because the first call only sets the fetch going and the
 * second reads what came.
 */
#include "PeopleTest.h"
#include "net/cache/StatsCaches.h"
#include "net/cache/UserCaches.h"

namespace Net
{
namespace
{

/// Players "p0" to "p9" stand in this order on one board, and the other way round by their wins. The first
/// two are a team. Anna has never played.
struct LeaderboardJobs : PeopleTest
{
    static constexpr uint32_t Race = 2, MatchType = 1, TeamMatchType = 5, Team = 1;

    // The running service is put away first, so that the rows are committed to the file before the
    // next service starts on it.
    LeaderboardJobs()
    {
        service.reset();
        FillDatabase();
        StartService();
        StartPeople(1);
    }

    void FillDatabase()
    {
        Ostra::Database database(GetServiceFolder() + "service.db", "");
        database.Execute("INSERT INTO accounts (name, email, question, answer) VALUES ('all', '', 0, '')");
        // All numbers of a row but wins and rating are fixed. Place 7 gets 10 + 7 = 17 wins and a
        // rating of 1200 - 7 = 1193.
        const auto rate = [&](int kind, int id, int type, int race, int place) {
            database.Execute("INSERT INTO ratings (kind, id, type, race, wins, losses, streak, drops, games, "
                             "rating) VALUES (?, ?, ?, ?, ?, 3, 6, 4, 30, ?)",
                             kind, id, type, race, 10 + place, 1200 - place);
        };
        for (int place = 0; place < 10; ++place)
        {
            database.Execute("INSERT INTO profiles VALUES (?, 1, ?)", 100 + place,
                             "p" + std::to_string(place));
            rate(0, 100 + place, MatchType, Race, place);
        }
        // This second rating gives p3 two entries in his full statistics. It is of another race,
        // so it must not show on the board of Race, whose total stays 10.
        rate(0, 103, MatchType, Race + 1, 50);
        database.Execute("INSERT INTO teams VALUES (?, '100 101 ')", Team);
        // ?1 stands in both rows, so the one bound argument fills both.
        database.Execute("INSERT INTO team_members VALUES (?1, 100), (?1, 101)", Team);
        rate(1, Team, TeamMatchType, 100, 0);
        database.Commit();
    }

    static std::string Describe(const LeaderboardPage& page)
    {
        // Each row leaves a space behind it, so a page without rows reads "of 0".
        std::string text;
        for (const LeaderboardRow& row : page.rows)
        {
            text += Fault::Format("%u:%s ", row.position, row.members.at(0).name);
        }
        return text + "of " + std::to_string(page.total);
    }

    GetLeaderboardEvent Page(const LeaderboardQuery& query)
    {
        return Await<GetLeaderboardEvent>(0, [&] { Boards(0).RequestLeaderboard(0, query); });
    }

    // Asks for three rows that begin `above` places before the user. For p6 and 1 these are
    // positions 5, 6 and 7.
    GetLeaderboardNearUserEvent Near(const std::u16string& name, uint32_t above)
    {
        const LeaderboardNearUserQuery query{name, Statistic::Rating, Race, MatchType, above, 3};
        return Await<GetLeaderboardNearUserEvent>(0, [&] { Boards(0).RequestLeaderboardNearUser(0, query); });
    }

    GetLeaderboardForUsersEvent RowsOf(const std::vector<std::u16string>& names)
    {
        const LeaderboardForUsersQuery query{names, Race, MatchType, Statistic::Rating};
        return Await<GetLeaderboardForUsersEvent>(0, [&] { Boards(0).RequestLeaderboardForUsers(0, query); });
    }
};

TEST_F(LeaderboardJobs, APageIsSortedAndTeachesItsNames)
{
    EXPECT_EQ(Describe(Page({Statistic::Wins, Race, MatchType, 0, 2}).page), "0:p9 1:p8 of 10");

    // Five rows are asked for from position 7, but the board ends at 9, so three come.
    const LeaderboardPage page = Page({Statistic::Rating, Race, MatchType, 7, 5}).page;
    EXPECT_EQ(Describe(page), "7:p7 8:p8 9:p9 of 10");
    const StatsEntry& stats = page.rows.at(0).stats;
    EXPECT_EQ(Fault::Format("%u %u %u %u %d %u %u %u %u %u", stats.matchType, stats.army, stats.wins,
                            stats.losses, stats.streak, stats.drops, stats.rating, stats.position,
                            stats.games, stats.level),
              "1 2 17 3 6 4 1193 7 30 4");
    // No wait is needed here: the page brought the name and id of p7 with it.
    UserId id;
    Account(0).GetUserID(u"p7", id);
    EXPECT_EQ(id, UserId(107));
}

TEST_F(LeaderboardJobs, APageLiesAroundAUser)
{
    const GetLeaderboardNearUserEvent found = Near(u"p6", 1);
    EXPECT_TRUE(found.success && found.page.user.id == UserId(106));
    EXPECT_EQ(Describe(found.page), "5:p5 6:p6 7:p7 of 10");
    // Five places above position 3 would lie before the board. The page then begins at 0 and keeps
    // its length, so p3 himself is not on it.
    EXPECT_EQ(Describe(Near(u"p3", 5).page), "0:p0 1:p1 2:p2 of 10");

    // An unknown name succeeds with an empty page that still carries the name. A known user
    // without a rating fails, but his id is filled in.
    const GetLeaderboardNearUserEvent nobody = Near(u"nobody", 1), unrated = Near(u"anna", 1);
    EXPECT_TRUE(nobody.success && nobody.page.rows.empty() && nobody.page.user.name == u"nobody");
    EXPECT_TRUE(!unrated.success && unrated.page.user.id == User(0));
}

TEST_F(LeaderboardJobs, GivenUsersHaveTheirRows)
{
    // Rows come by position, not in the order of the names, and users who are unknown or unrated
    // are left out. The total stays 0 for this kind of query.
    EXPECT_EQ(Describe(RowsOf({u"p8", u"nobody", u"p2", u"anna"}).page), "2:p2 8:p8 of 0");
}

TEST_F(LeaderboardJobs, NamesWithTheSameKeyDontKeepAQueryWaiting)
{
    // The test means something only while these two names share a key, so that is checked first.
    ASSERT_EQ(GetNameKey(u"ar"), GetNameKey(u"c0"));
    EXPECT_EQ(Describe(RowsOf({u"ar", u"c0", u"p2"}).page), "2:p2 of 0");
}

TEST_F(LeaderboardJobs, EachQueryFailsWhenTheServiceDoes)
{
    // Near fails along with Page, as it needs the same method of the service.
    Refuse<Methods::GetLeaderboard>();
    EXPECT_FALSE(Page({Statistic::Rating, Race, MatchType, 0, 5}).success);
    EXPECT_FALSE(Near(u"p6", 1).success);

    service.reset();
    EXPECT_FALSE(Page({Statistic::Rating, Race, MatchType, 0, 5}).success);
    EXPECT_FALSE(Near(u"p6", 1).success);
    EXPECT_FALSE(RowsOf({u"p1"}).success);
}

TEST_F(LeaderboardJobs, StatisticsComeInTheFormThatWasAskedFor)
{
    UserStats best, full, none;
    const auto ask = [&] {
        Boards(0).GetUserStats(UserId(104), false, best);
        Boards(0).GetUserStats(UserId(103), true, full);
        Boards(0).GetUserStats(UserId(999), false, none);
    };
    // The first round finds nothing cached and starts the fetches; the second fills the three
    // variables from the cache.
    ask();
    Run(6);
    ask();

    EXPECT_TRUE(best.kind == StatsKind::Best && best.entries.size() == 1);
    // The two entries are those for Race and Race + 1.
    EXPECT_TRUE(full.kind == StatsKind::Full && full.entries.size() == 2);
    EXPECT_EQ(FindCache<UserStatsCache>()->Find(UserId(999))->state, CacheEntry::State::Failed);
    EXPECT_TRUE(log.Contains("GetUserStats requested stats for PIDs ( 103 104 ) (best:1, full:1)"));
}

TEST_F(LeaderboardJobs, RecordsThatWereNotAskedForAreSkipped)
{
    std::vector<Quazal::HVN_PlayerStats> players(3);
    // One record is for a user nobody asked about, and two are for 104. The first of these has no
    // entries and is the one that counts, so the single event must come with none.
    players[0].PlayerID = 55;
    players[1].PlayerID = players[2].PlayerID = 104;
    players[2].MatchStats.resize(1);
    Lie<Methods::GetPlayerStats>({players});
    const auto heard = Listen<GetUserStatsEvent>(0);
    UserStats stats;

    Boards(0).GetUserStats(UserId(104), false, stats);
    Run(6);

    ASSERT_EQ(heard->size(), 1u);
    EXPECT_TRUE(heard->front().stats.user == UserId(104) && heard->front().stats.entries.empty());
}

TEST_F(LeaderboardJobs, TeamsAreFoundByTheirIdAndByTheirMembers)
{
    PartyStats team;
    team = Await<GetPartyStatsEvent>(0, [&] { Boards(0).GetPartyStats(Team, team); }).stats;
    EXPECT_EQ(FormatPartyKey(team), "[0:1 p0, p1]");
    EXPECT_TRUE(team.kind == StatsKind::Full && team.entries.at(0).matchType == TeamMatchType);

    std::vector<PartyStats> ofAnna, ofMember;
    const auto areKnown = [&] {
        // Anna's call stands in a statement of its own, since behind && it would be skipped until
        // the other one succeeds. Having no team is a known answer too, with an empty list.
        const bool knowsAnna = Boards(0).GetPartyStatsForUser(User(0), ofAnna);
        return Boards(0).GetPartyStatsForUser(UserId(101), ofMember) && knowsAnna;
    };
    ASSERT_TRUE(RunUntil(areKnown, 10));
    EXPECT_TRUE(ofAnna.empty() && ofMember.size() == 1);
}

}
}
