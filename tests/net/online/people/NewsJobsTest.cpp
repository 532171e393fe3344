/*
 * Checks how one client fetches news, tips and online counters, and how it keeps and repeats those
 * fetches. The getters are polled: a call that finds nothing starts a fetch, an event brings the
 * result, and later calls answer from what was kept.
 */
#include "PeopleTest.h"

namespace Net
{
namespace
{

using NewsJobs = PeopleTest;

TEST_F(NewsJobs, NewsAndTipsAreFetchedAndOutlastTheRun)
{
    StartPeople(1);
    std::vector<NewsItem> items;
    std::vector<std::u16string> tips;

    const auto news = Await<GetNewsEvent>(0, [&] { News(0).GetNews(items); });
    const auto told = Await<GetTipsEvent>(0, [&] { News(0).GetTips(tips); });
    ASSERT_EQ(news.items.size(), 2u);
    EXPECT_TRUE(news.items[0].title == u"Welcome" && news.items[0].isNew);
    EXPECT_TRUE(news.items[1].body.starts_with(u"Write your own news"));
    EXPECT_EQ(told.tips.size(), 5u);

    Stop(0);
    Start(0);
    // Both getters answer at once in the new run, without waiting for an event.
    EXPECT_TRUE(News(0).GetNews(items) && News(0).GetTips(tips));
    EXPECT_EQ(items.size(), 2u);
    EXPECT_EQ(tips, told.tips);
}

TEST_F(NewsJobs, CountersComeWithTheLocalTime)
{
    StartPeople(1);
    Quazal::OstraOnlineStats counters;
    // Day 34 after 1 January 1970 is 4 February, at 13:07. The other counters all differ, so a
    // swapped pair would show.
    constexpr uint32_t time = 86400 * 34 + 3600 * 13 + 60 * 7;
    Quazal::OstraOnlineStats::Fields(counters) = std::tuple(1, 2, 3, 4, time, 6, 7, 8, 9, 10, 11);
    Lie<Methods::GetOnlineStats>({counters});
    // The start time is written in local time, so the zone is fixed, and tzset makes the C library
    // take it up.
    setenv("TZ", "UTC", 1);
    tzset();
    OnlineStats stats;

    stats = Await<GetOnlineStatsEvent>(0, [&] { News(0).GetOnlineStats(stats); }).stats;

    EXPECT_EQ(std::tie(stats.usersOnline, stats.accounts, stats.listedMatches, stats.playedMatches),
              std::tuple(1u, 2u, 3u, 4u));
    EXPECT_EQ(stats.startTime, u"04-02-1970 13:07");
    EXPECT_EQ(stats.runningMatches, (std::array<uint32_t, 6>{6, 7, 8, 9, 10, 11}));
}

TEST_F(NewsJobs, AFailedFetchIsTriedAgainAfterAMinute)
{
    StartPeople(1);
    Refuse<Methods::GetTips>();
    const auto heard = Listen<GetTipsEvent>(0);
    std::vector<std::u16string> tips;
    News(0).GetTips(tips);
    Run(1);
    EXPECT_TRUE(log.Contains("Net::QuazalGetTipsAsync - CallGetTips() failed"));

    Lie<Methods::GetTips>({});
    // One second has passed since the failure, so 55 more end before the minute does and 10 after
    // that go beyond it. Asking on every poll shows that the delay holds the fetch back, not a
    // lack of calls.
    EXPECT_FALSE(RunUntil([&] { return News(0).GetTips(tips), !heard->empty(); }, 55));
    EXPECT_TRUE(RunUntil([&] { return News(0).GetTips(tips), !heard->empty(); }, 10));
}

}
}
