/*
 * Checks how the caches queue, batch, age, merge and save their entries. Each test builds caches
 * on the fixture's fetch function, which records every batch and starts a job that answers
 * nothing; the test plays the service by filling entries and marking them valid or failed. Pass
 * moves the fake clock and updates the manager once, which is when queued entries go out. Caches
 * that take the datastore load from it when built and save when destroyed, so inner scopes and
 * temporaries stand for separate runs of the program.
 */
#include "kits/host/Options.h"
#include "net/cache/AccountStore.h"
#include "net/cache/GameCaches.h"
#include "net/cache/NewsCaches.h"
#include "net/cache/PingCache.h"
#include "net/cache/StatsCaches.h"
#include "net/cache/UserCaches.h"
#include "net/features/LeaderboardInterface.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/net/Lan.h"
#include "tests/support/Mutator.h"

namespace Net
{
namespace
{

using State = CacheEntry::State;

/// A network manager without features, and a service that answers when the test says so.
class Caches : public testing::Test
{
protected:
    Caches()
    {
        clock.now = 1'700'000'000'000'000;
        Plat::Time::SetClock(&clock);
        NetworkManager::Settings settings;
        settings.cacheFolder = folder.path + "/";
        NetworkManager::Create(settings);
    }
    ~Caches() override
    {
        NetworkManager::Destroy();
        Plat::Time::SetClock(nullptr);
    }

    struct Call : AsyncJob
    {
        // Holds a reference to the fixture's flag, so clearing the flag also ends calls that are
        // already under way.
        explicit Call(const bool& slow) : AsyncJob("Call"), isSlow(slow) {}
        bool Step() override { return isSlow; }
        const bool& isSlow;
    };

    void Pass(int64_t seconds)
    {
        // There is one update however long the time, so a long wait gives no chance for fetches in
        // between. Pass(0) only sends what is queued.
        clock.now += seconds * 1'000'000;
        NetworkManager::Get()->Update();
    }

    static Datastore& Store() { return NetworkManager::Get()->GetDatastore(); }

    const TempFolder folder;
    Fault::TestLog log;
    Plat::FakeClock clock;
    bool isSlow = false;
    // The batches point to entries inside the caches, so they may be used only while the cache
    // that queued them lives.
    std::vector<Cache::Batch> batches;
    const Cache::Fetch fetch = [this](Cache::Batch batch) {
        batches.push_back(std::move(batch));
        return std::make_unique<Call>(isSlow);
    };
};

TEST_F(Caches, WhatIsQueuedGoesOutAsOneBatchAtATime)
{
    UserNameCache names(fetch);
    isSlow = true;
    names.Lookup(UserId(1));
    names.Lookup(UserId(2));
    names.Lookup(UserId(1));
    // Three lookups of two users make a batch of two, since a queued key is not queued again.
    Pass(0);
    ASSERT_EQ(batches.size(), 1u);
    EXPECT_EQ(batches[0].size(), 2u);

    names.Lookup(UserId(3));
    Pass(10);
    EXPECT_EQ(batches.size(), 1u);
    // Only user 1 gets an answer. When the call ends, user 2 is still open and goes out again,
    // together with user 3 who had to wait for the first call.
    names.MarkValid(*batches[0][1]);
    isSlow = false;
    Pass(0);
    ASSERT_EQ(batches.size(), 2u);
    EXPECT_TRUE(batches[1].size() == 2 && batches[1].count(2) && batches[1].count(3));

    // User 2 and user 3 again get no answer. The next try comes three seconds after the last
    // batch, not after two.
    Pass(2);
    EXPECT_EQ(batches.size(), 2u);
    Pass(1);
    EXPECT_EQ(batches.size(), 3u);
}

TEST_F(Caches, OldAndFailedEntriesAreServedAndFetchedAgain)
{
    UserNameCache names(fetch);
    names.SetUserName(UserId(1), u"Anna");
    // The job ends without filling anything. User 1 keeps the name he had and stays valid; user 2
    // never had one and becomes Failed.
    Cache::Batch batch = {{1, &names.QueueRefresh(UserId(1))}, {2, &names.Lookup(UserId(2))}};
    RefreshCacheAsync("Nothing", names, batch).Step();
    EXPECT_TRUE(names.Find(UserId(1))->IsValid() && names.Find(UserId(2))->state == State::Failed);

    // A failed entry is asked for again after more than 60 seconds, a valid one after more than
    // 7200. The waits add up: 60 + 1 + 7139 is exactly 7200 and still fresh, and one second more
    // makes it old.
    Pass(60);
    EXPECT_FALSE(names.Lookup(UserId(2)).isQueued);
    Pass(1);
    EXPECT_TRUE(names.Lookup(UserId(2)).isQueued);
    Pass(7200 - 61);
    EXPECT_FALSE(names.Lookup(UserId(1)).isQueued);
    Pass(1);
    EXPECT_TRUE(names.Lookup(UserId(1)).isQueued && names.Lookup(UserId(1)).name == u"Anna");
}

TEST_F(Caches, NamesAndIdsAnswerEachOther)
{
    UserNameCache names(fetch);
    UserIDCache ids(fetch);
    Heard<GetUserNameEvent> heard;
    // Marking the name entry valid also teaches the id cache, which then finds the user in any
    // case of letters without a fetch.
    UserNameEntry& entry = names.Lookup(UserId(42));
    entry.name = u"ar";
    names.MarkValid(entry);
    EXPECT_EQ(heard.size(), 1u);
    EXPECT_TRUE(ids.FindByName(u"AR").user.id == UserId(42) && ids.FindByName(u"AR").user.name == u"ar");
    EXPECT_FALSE(ids.HasQueued());

    // The rest needs two names that share a key. Should the key function change, this stops the
    // test until another such pair is put in.
    ASSERT_EQ(GetNameKey(u"ar"), GetNameKey(u"c0"));
    EXPECT_EQ(ids.FindByName(u"c0").user.id, UserId::None); // not the other user's
    EXPECT_TRUE(ids.HasQueued() && log.Contains("Collision on ar and c0."));
}

StatsEntry Line(uint8_t matchType, uint32_t level)
{
    // The level serves as a label that shows which entries survive a merge.
    return {.matchType = matchType, .army = 0, .level = level};
}

std::string Levels(const std::vector<StatsEntry>& entries)
{
    std::string text;
    for (const StatsEntry& entry : entries)
    {
        // Readable only with levels of one digit: 1, 2 and 3 give "123".
        text += std::to_string(entry.level);
    }
    return text;
}

TEST_F(Caches, ABestEntryJoinsFullStatistics)
{
    const std::vector<StatsEntry> held = {Line(1, 1), Line(2, 2), Line(2, 3)};
    const struct
    {
        // Held are level 1 of type 1 and levels 2 and 3 of type 2. A single Best entry goes to the
        // front of Full statistics: level 9 of type 2 drives out both entries of its type for a
        // user ("91"), but only the first for a party ("913"). A type not yet held drives out
        // none. Two Best entries at once, or an unknown kind, change nothing; in the other rows
        // the received list replaces the held one.
        StatsKind heldKind, kind;
        std::vector<StatsEntry> received;
        const char *ofUser, *ofParty;
    } cases[] = {{StatsKind::Full, StatsKind::Best, {Line(2, 9)}, "91", "913"},
                 {StatsKind::Full, StatsKind::Best, {Line(5, 9)}, "9123", "9123"},
                 {StatsKind::Full, StatsKind::Best, {Line(1, 8), Line(2, 9)}, "123", "123"},
                 {StatsKind::Full, StatsKind::Full, {Line(2, 9)}, "9", "9"},
                 {StatsKind::Best, StatsKind::Best, {Line(2, 9)}, "9", "9"},
                 {StatsKind::Best, StatsKind(7), {Line(2, 9)}, "123", "123"}};
    for (const auto& test : cases)
    {
        UserStatsCache users(fetch);
        PartyStatsCache parties(fetch);
        users.StoreStats({UserId(1), u"A", test.heldKind, held});
        users.StoreStats({UserId(1), u"A", test.kind, test.received});
        parties.StoreStats({1, {}, held, test.heldKind});
        parties.StoreStats({1, {}, test.received, test.kind});
        EXPECT_EQ(Levels(users.Find(UserId(1))->stats.entries), test.ofUser);
        EXPECT_EQ(Levels(parties.Find(1)->stats.entries), test.ofParty);
    }
}

TEST_F(Caches, FullStatisticsAreAskedForUntilTheyCome)
{
    UserStatsCache users(fetch);
    Heard<GetUserStatsEvent> heard;
    auto &wanted = users.FindStats(UserId(1), true), &other = users.FindStats(UserId(2), false);
    Pass(0);
    EXPECT_TRUE(wanted.requested == StatsKind::Full && other.requested == StatsKind::Best);
    for (const StatsKind kind : {StatsKind::Best, StatsKind::Full})
    {
        // A Best answer to a wish for Full is stored and announced, but the entry stays queued
        // until Full arrives. Hence two events.
        users.MergeStats({UserId(1), u"A", kind, {Line(1, 1)}}, wanted);
        users.MarkValid(wanted);
        EXPECT_EQ(wanted.isQueued, kind == StatsKind::Best);
    }
    EXPECT_EQ(heard.size(), 2u);

    // A failure also drops the wish for full statistics.
    users.FindStats(UserId(2), true);
    users.MarkFailed(other);
    EXPECT_FALSE(users.IsFullStatsKey(2));
}

TEST_F(Caches, NewsOutlastTheRunAndOnlyAddedOnesAreNew)
{
    // The two differ only in one capital letter, which is enough to make them different items.
    const NewsItem first{u"Patch", u"Soon", u"May", false}, second{u"Patch", u"soon", u"May", false};
    {
        NewsCache news(Store(), fetch);
        TipsCache tips(Store(), fetch);
        news.SetNews(news.Lookup(), {first});
        tips.Lookup().tips = {u"Take cover"};
    }
    NewsCache news(Store(), fetch);
    Heard<GetNewsEvent> heard;
    EXPECT_EQ(TipsCache(Store(), fetch).Lookup().tips, std::vector<std::u16string>{u"Take cover"});
    // News from the last run are served at once and yet asked for again. After loading they no
    // longer count as new.
    ASSERT_TRUE(news.Lookup().IsValid() && news.HasQueued());
    EXPECT_FALSE(news.Lookup().items.at(0).isNew);
    news.SetNews(news.Lookup(), {second, first});
    EXPECT_TRUE(heard.at(0).items.at(0).isNew && !heard.at(0).items.at(1).isNew);
}

TEST_F(Caches, PingsAreKeptForTwoWeeks)
{
    constexpr int64_t day = 24 * 60 * 60;
    // Each call is a run of its own: it loads the block, looks up and saves again. -1 means that
    // no ping was found.
    const auto load = [&](UserId user) {
        uint16_t ping = 0;
        return PingCache(Store(), fetch).FindPing(user, ping) ? int(ping) : -1;
    };
    {
        PingCache pings(Store(), fetch);
        pings.StorePing(UserId(1), 80);
        // Failed and unreachable users are remembered for this run only, so that the next one
        // tries them again.
        pings.MarkFailed(pings.Lookup(UserId(2)));
        pings.StorePing(UserId(3), SlotInfo::Unreachable);
        uint16_t ping = 0;
        EXPECT_TRUE(pings.FindPing(UserId(2), ping) && ping == SlotInfo::Unreachable);
    }
    EXPECT_EQ(load(UserId(2)), -1);
    EXPECT_EQ(load(UserId(3)), -1);
    Pass(13 * day);
    EXPECT_EQ(load(UserId(1)), 80);
    Pass(day);
    // The age is counted from the measurement, so the loads in between have not renewed it. This
    // save drops the entry, and the next load finds none.
    load(UserId(1)); // and saves
    EXPECT_EQ(load(UserId(1)), -1);

    PingCache(Store(), fetch).StorePing(UserId(1), 80);
    Plat::Options::Set("nopingcache");
    EXPECT_EQ(load(UserId(1)), -1);
    Plat::Options::Remove("nopingcache");
}

TEST_F(Caches, OfTooManyPingsTheNewestStay)
{
    {
        PingCache pings(Store(), fetch);
        // One second older than the others and one more than the 102,400 that are kept, so this is
        // the entry to go. Without the pause all would be equally old.
        pings.StorePing(UserId(200'000), 1);
        Pass(1);
        for (uint64_t user = 1; user <= 102'400; ++user)
        {
            pings.StorePing(UserId(user), 1);
        }
    }
    const PingCache pings(Store(), fetch);
    EXPECT_TRUE(!pings.Find(UserId(200'000)) && pings.CollectKeys().size() == 102'400);
}

TEST_F(Caches, DamagedBlocksLoadNothing)
{
    const ByteVector damaged[] = {
        {1}, {0x70, 0x11, 1, 0}, {1, 0, 0, 0, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9}, {255, 255, 255, 255}};
    for (const ByteVector& bytes : damaged)
    {
        Store().PutBlock(Datastore::Store::Global, {0, dbChannel("News"), 1, bytes});
        Store().PutBlock(Datastore::Store::Global, {0, dbChannel("Tips"), 1, bytes});
        Store().PutBlock(Datastore::Store::Pings, {0, dbChannel("Ping"), 1, bytes});
        // Cleared in each round, so that every block must bring its own messages.
        log.Clear();
        EXPECT_FALSE(NewsCache(Store(), fetch).Find() || TipsCache(Store(), fetch).Find());
        EXPECT_TRUE(PingCache(Store(), fetch).CollectKeys().empty());
        for (const char* line :
             {"NewsCache::NewsCache - skipping corrupt data", "TipsCache::TipsCache - skipping corrupt data",
              "PingCache::PingCache - skipping corrupt data block"})
        {
            EXPECT_TRUE(log.Contains(line)) << line;
        }
    }
}

TEST_F(Caches, ListedGamesKeepTheirPlaceAndTellWhoIsOnline)
{
    UserNameCache names(fetch);
    UserIDCache ids(fetch);
    UserStatusCache statuses(fetch);
    AdvertisementCache cache([](AdvertisementInfo& game) { game.maxPlayers = 5; }, fetch);
    Heard<GetAdvertisementsEvent> heard;
    // Clearing an empty list raises no event; the two counted below come from MarkValid and the
    // last Clear.
    cache.Clear();
    AdvertisementEntry& entry = cache.Lookup();
    AdvertisementInfo game;
    game.slots.resize(2);
    // The users become 100, 101, 102 and 103, as the list has 0, 1, 2 and 3 games before each
    // call. The second game 1 replaces the first in its place, which is why user 103 is expected
    // at the front.
    for (const uint64_t id : {1, 2, 3, 1})
    {
        game.matchId = id;
        game.slots[1].user = UserId(100 + entry.games.size());
        game.slots[1].name = u"Anna";
        entry.StoreAdvertisement(game);
    }
    // The order of these ids does not matter: game 2 goes, and 1 stays before 3.
    entry.KeepListed({3, 1});
    cache.MarkValid(entry);
    cache.Clear();

    ASSERT_EQ(heard.size(), 2u);
    const std::vector<AdvertisementInfo>& listed = heard[0].advertisements;
    ASSERT_EQ(listed.size(), 2u);
    EXPECT_TRUE(listed[0].matchId == 1 && listed[0].slots[1].user == UserId(103) &&
                listed[0].maxPlayers == 5);
    EXPECT_EQ(statuses.Lookup(UserId(102)).status, UserStatusEntry::Online);
    EXPECT_EQ(ids.FindByName(u"Anna").user.id, UserId::None) << "anybody may write that name into his game";
    EXPECT_TRUE(heard[1].list == GetAdvertisementsEvent::List::Emptied && entry.games.empty());
}

TEST_F(Caches, AccountsAreStoredWithoutTheirPasswords)
{
    AccountStore store(Store());
    AccountUsers account{u"Ann",
                         u"secret",
                         true,
                         {{UserId(7), u"P", true, true, 0, {UserId(7), u"P", StatsKind::Full, {}}}},
                         true};
    ASSERT_TRUE(store.SaveAccount(account));
    const Datastore::Block& block = Store().GetBlocks(Datastore::Store::Logins)[0];
    EXPECT_TRUE(block.kind == 0x41636374 && block.version == 6 && block.key == GetNameKey(u"ann"));
    // Compares the whole block, so any change of the stored format shows here.
    EXPECT_EQ(block.bytes,
              (ByteVector{3, 0,   0, 0, 'A', 0, 'n', 0, 'n', 0, 1, 0, 0, 0, 7, 0,   0, 0, 0, 0, 0, 0, 1, 0, 0,
                          0, 'P', 0, 7, 0,   0, 0,   0, 0,   0, 0, 1, 0, 0, 0, 'P', 0, 1, 0, 0, 0, 0, 1, 1}));

    // Too many entries to be saved. The block from the first save stays, as the load of Ann below
    // proves.
    account.profiles[0].stats.entries.resize(70000);
    EXPECT_FALSE(store.SaveAccount(account));
    Store().PutBlock(Datastore::Store::Logins, {GetNameKey(u"Old"), block.kind, 5, block.bytes});
    Store().PutBlock(Datastore::Store::Logins, {GetNameKey(u"Cut"), dbChannel("Acct"), 6, {3, 0, 0, 0, 'C'}});
    LoginResult result;
    // The key ignores case, but loading wants the exact spelling, so ANN fails. Ann comes last
    // because the checks below read the result that the loop leaves behind.
    for (const char16_t* name : {u"ANN", u"Old", u"Cut", u"Nobody", u"Ann"})
    {
        store.LoadAccount(result, name);
        EXPECT_EQ(result.HasSucceeded(), name == std::u16string(u"Ann"));
    }
    EXPECT_TRUE(result.account.isOffline && result.account.profiles.at(0).id == UserId(7));
    std::vector<AccountUsers> all;
    EXPECT_TRUE(store.LoadAllAccounts(all) && all.size() == 1);
    EXPECT_TRUE(store.IsOfflineAccount(u"ann") && !store.IsOfflineAccount(u"Cut"));
}

TEST_F(Caches, MutatedBlocksDoNoHarm)
{
    {
        NewsCache news(Store(), fetch);
        news.SetNews(news.Lookup(), {{u"Patch", u"Soon", u"May", false}});
        TipsCache(Store(), fetch).Lookup().tips = {u"Take cover", u"Dig in"};
        PingCache(Store(), fetch).StorePing(UserId(1), 80);
    }
    Mutator mutator;
    for (const auto store : {Datastore::Store::Global, Datastore::Store::Pings})
    {
        const auto blocks = Store().GetBlocks(store);
        ASSERT_FALSE(blocks.empty());
        for (int round = 0; round < Mutator::Rounds(1000); ++round)
        {
            // Each round changes a fresh copy of the intact blocks, so damage does not pile up.
            // There is nothing to compare afterwards: the test passes if loading and looking up
            // survive.
            for (Datastore::Block block : blocks)
            {
                block.bytes = mutator.Mutate(block.bytes);
                Store().PutBlock(store, block);
            }
            NewsCache(Store(), fetch).Lookup();
            TipsCache(Store(), fetch).Lookup();
            PingCache(Store(), fetch).Lookup(UserId(1));
        }
    }
}

}
}
