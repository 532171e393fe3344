// The features against services that answer at once, as the test wants it.

#include "net/cache/ChatChannelCache.h"
#include "net/features/Queries.h"
#include "net/features/account/AccountInternal.h"
#include "net/features/account/ChatInternal.h"
#include "net/features/account/LeaderboardInternal.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "tests/net/Lan.h"

namespace Net
{
namespace
{

// Logins knows a single profile, Anna's, so she is the local user throughout. The other three are
// defined by the lists in Relationships: Pal is her friend, Pest is ignored, and Suitor has sent
// her a request that is still open.
constexpr UserId Anna = UserId(7), Pal = UserId(8), Pest = UserId(9), Suitor = UserId(10);

/// A job of any base that does one thing.
template<class Base, class... Arguments>
std::unique_ptr<Base> Once(std::function<void()> work, Arguments&&... arguments)
{
    struct Job : Base
    {
        // The argument types are those of Once, not deduced anew, and given has a name, so Base
        // receives lvalues and nothing is moved out of the caller's arguments.
        Job(std::function<void()> what, Arguments&&... given) : Base(given...), work(std::move(what)) {}
        bool Step() override
        {
            work();
            // False after the first step keeps the work from being done a second time.
            return false;
        }
        std::function<void()> work;
    };
    return std::make_unique<Job>(std::move(work), std::forward<Arguments>(arguments)...);
}

ChatInternal& Chat()
{
    // The manager is looked up at each call and not kept, because the jobs below call this when
    // they run, which is later than when they were made. The cast is unchecked and relies on the
    // interface being a ChatInternal.
    return static_cast<ChatInternal&>(*NetworkManager::Get()->GetChatInterface());
}

struct Logins : LoginService
{
    std::unique_ptr<AsyncJob> Connect(bool isAutomatic) override
    {
        ConnectInfo info;
        info.isAutomatic = isAutomatic;
        // The assignment inside the argument sets the flag and passes true on. The service
        // therefore counts as online from the moment the job runs, not from the call to Connect.
        return Once<AsyncJob>([=, this] { ReportConnect(isOnline = true, info); }, ConnectJobName);
    }
    std::unique_ptr<LoginAsync> Login(const LoginResult& request) override
    {
        LoginResult result = request;
        // The verdict is fixed when the login is asked for. A test that changes password has to do
        // so before the login begins; a change while the job waits has no effect on it.
        result.code = request.account.password == password ? LoginResult::Code::Validated
                                                           : LoginResult::Code::WrongNameOrPassword;
        // The profile is filled in whatever the verdict, so the code alone tells success from
        // failure.
        result.account.profiles = {{Anna, u"Anna", false, false, 0, {}}};
        return Once<LoginAsync>([=, this] { mObserver->OnLogin(LoginEvent(result)); }, *mObserver, request);
    }
    std::unique_ptr<SelectProfileAsync> SelectProfile(const ProfileSelection& request) override
    {
        // The request is copied into the job, but refusesProfiles is read through this when the
        // job runs, so a test can still switch it after the profile was asked for.
        const auto work = [=, this] {
            refusesProfiles
                ? mObserver->OnSelectProfileRefused(request)
                : mObserver->OnSelectProfile({true, {0, Anna, request.name, request.isAutomatic}});
        };
        return Once<SelectProfileAsync>(work, *mObserver, request);
    }
    void Disconnect() override { isOnline = false; }
    bool IsOnline() const override { return isOnline; }

    void LoseAndRegainConnection()
    {
        // The loss is reported first and the new attempt is marked as automatic. A listener thus
        // hears a failure and then, once the job from Connect has run, a success whose info says
        // isAutomatic.
        ReportConnect(false, {});
        mObserver->StartConnect(true);
    }

    std::u16string password = u"secret";
    bool isOnline = false, refusesProfiles = false;
};

struct Channels : ChatService
{
    Job CreateChatChannelsAsync(ChatChannelCache& cache, Cache::Batch) override
    {
        // The reference captured here is to the cache itself, which must outlive the job. The list
        // is stored before the entry is marked valid, so a valid entry never shows the old
        // channels.
        return Once<AsyncJob>([&] { cache.Find()->channels = listed, cache.MarkValid(*cache.Find()); },
                              "Channels");
    }
    std::unique_ptr<JoinChannelAsyncJob> CreateJoinChannelAsync(uint32_t id, bool isRejoin) override
    {
        const JoinChannelEvent joined(id, id, isRejoin, JoinChannelEvent::Result::Joined);
        return Once<JoinChannelAsyncJob>(
            [=] {
                // The one member reported is Anna, so guests have to be added by the tests through
                // OnUserJoined.
                Chat().OnJoinComplete(joined, {{Anna, u"Anna"}});
            },
            id, isRejoin);
    }
    Job CreateSendWhisperAsync(const ChatLine& line) override
    {
        // Recorded when asked for, before the job runs, so the tests see the whispers in the order
        // in which the service was given them.
        whispers.push_back(line);
        return Once<AsyncJob>([=] { Chat().OnWhisperSent(line, WhisperSentEvent::Result::Sent); }, "Whisper");
    }

    std::vector<ChatChannelInfo> listed = {{1, u"Lobby", false, false, 5}, {2, u"Help", false, false, 0}};
    std::vector<ChatLine> whispers;
};

struct Relationships : RelationshipService
{
    Job CreateGetRelationshipAsync(RelationshipCache& cache, Cache::Batch) override
    {
        // The lists are read when the job runs. A test can therefore change them and queue a
        // refresh to have the new ones taken over.
        return Once<AsyncJob>([&] { cache.Find(Anna)->lists = lists, cache.MarkValid(*cache.Find(Anna)); },
                              "Lists");
    }
    Job CreateAcceptFriendAsync(UserId owner, UserId other, bool) override
    {
        return Once<AsyncJob>([=] { DispatchEvent(AcceptFriendEvent(true, {owner, other, {}})); }, "Accept");
    }

    using enum Relationship::Type;
    // The place in the outer list decides the kind: requests received are at index 2, friends at 3
    // and ignored users at 4. AnIgnoredUserIsNotLetIn relies on this when it writes to
    // lists[4][0].
    RelationshipLists lists = {
        {{}, {}, {{Anna, Suitor, RequestReceived}}, {{Anna, Pal, Friend, 1}}, {{Anna, Pest, Ignored}}}};
};

struct Boards : LeaderboardService
{
    Job CreateLeaderboardAsync(uint64_t, const LeaderboardQuery& query) override
    {
        asked.push_back(query.firstRow);
        // The job does nothing, so no page arrives by itself. The test hands in its answers
        // through OnLeaderboard and decides when they come.
        return Once<AsyncJob>([] {}, "Board");
    }
    std::vector<uint32_t> asked;
};

struct Listings : AdvertisementService
{
    Job CreateHostAsync(const MatchInfo& game, std::shared_ptr<HostOutcome> outcome) override
    {
        // An unlisted game is left to the base class. A listed one gets its id through the
        // outcome, which the job shares, so it stays alive until the id is written.
        return IsUnlisted(game) ? AdvertisementService::CreateHostAsync(game, outcome)
                                : Once<AsyncJob>([=] { outcome->matchId = 55; }, HostJobName);
    }
    Job CreateUpdateAdvertisementAsync(const MatchInfo& game) override;
    Job CreateLeaveAdvertisementAsync(const AdvertisementInfo&) override
    {
        // Leaves are counted when the job runs, while updates are counted as soon as they are
        // asked for.
        return Once<AsyncJob>([this] { ++leaves; }, LeaveJobName);
    }
    int updates = 0, leaves = 0;
};

AdvertisementService::Job Listings::CreateUpdateAdvertisementAsync(const MatchInfo& game)
{
    ++updates;
    auto* games = static_cast<AdvertisementInternal*>(NetworkManager::Get()->GetAdvertisementInterface());
    // The number is taken now, not when the job runs. If the game changes in between, the answer
    // confirms the older state and not the newer one.
    return Once<AsyncJob>([games, number = game.changeNumber] { games->OnAdvertisementUpdated(number); },
                          UpdateJobName);
}

class Online : public testing::Test
{
protected:
    Online()
    {
        // The fakes already exist here, since members are initialized before the constructor's
        // body. From now on the service layer owns them, and the raw pointers merely let the tests
        // look in.
        auto services = std::make_unique<ServiceLayer>();
        services->login.reset(logins);
        services->chat.reset(channels);
        services->relationship.reset(relationships);
        services->leaderboard.reset(boards);
        services->advertisement.reset(listings);
        lan.Start(0, std::move(services));
        // Connecting, logging in and choosing a profile build on each other, and each is answered
        // by a job. Time must pass after each call, or the next would come before its answer.
        Account().Connect();
        lan.Run(0.1f);
        Account().Login(LocalController, u"anna", u"secret");
        lan.Run(0.1f);
        Account().SelectProfile(LocalController, u"Anna");
        lan.Run(0.1f);
        // Both results are dropped: the two queries are made for what they set going, and the last
        // run gives that time to finish before a test starts.
        GetOnlineFriendIDs();
        IsJoiningAnyChatChannel();
        lan.Run(0.1f);
    }

    // Fetched anew at each call, since a test may stop and start machine 0.
    AccountInternal& Account() { return static_cast<AccountInternal&>(lan.Account(0)); }

    // Declared before lan and so destroyed after it, which lets the log still take what the
    // machines report while they shut down.
    Fault::TestLog log;
    Lan lan;
    // Like the four below, to be treated as gone once machine 0 has been stopped.
    Logins* logins = new Logins; // the manager's
    Channels* channels = new Channels;
    Relationships* relationships = new Relationships;
    Boards* boards = new Boards;
    Listings* listings = new Listings;
};

TEST_F(Online, AValidatedAccountLogsInWithoutTheServiceLater)
{
    EXPECT_TRUE(CanPlayNow());
    lan.Stop(0);
    // This time no service layer is given, so the answer has to come from what the first run kept.
    // It carries the code Offline and the profile that Logins had supplied.
    lan.Start(0);
    Heard<LoginEvent> heard;
    Account().Login(LocalController, u"anna", u"");
    lan.Run(0.1f);
    const LoginResult& result = heard.at(0).result;
    EXPECT_TRUE(result.code == LoginResult::Code::Offline && result.account.profiles.at(0).id == Anna);
}

TEST_F(Online, AValidatedAccountOutlastsAProgramThatIsKilled)
{
    // Machine 0 is still running here, so the account must have been written at login and not at
    // shutdown.
    Datastore disk(std::make_unique<StandardFileAccessor>(lan.folder + "0_"));
    std::vector<AccountUsers> accounts;
    ASSERT_TRUE(AccountStore(disk).LoadAllAccounts(accounts));
    EXPECT_EQ(accounts.at(0).name, u"anna");
}

TEST_F(Online, AnOfflineAccountEndsTheConnection)
{
    AccountCreateInfo offline;
    offline.name = Lan::AccountName;
    offline.isOffline = true;
    lan.At(0).GetAccountManagementInterface()->CreateAccount(offline);
    lan.Run(0.1f);
    AccountUsers held;
    Account().Login(LocalController, Lan::AccountName, u"");
    lan.Run(0.1f);
    EXPECT_TRUE(Account().IsDisconnected() && Account().GetAccount(LocalController, held) && held.isOffline);
}

TEST_F(Online, AConnectionThatComesBackRestoresEverythingQuietly)
{
    Chat().JoinChannel(1);
    Account().UpdatePasswordHash(LocalController, "new");
    // The account and the service must both learn the new password, since the login after the
    // reconnect compares the two.
    logins->password = u"new";
    lan.Run(0.1f);
    Heard<ConnectEvent> connects;
    Heard<LoginEvent> heardLogins;
    Heard<JoinChannelEvent> joins;
    logins->LoseAndRegainConnection();
    lan.Run(0.1f);
    ASSERT_EQ(connects.size(), 2u);
    EXPECT_TRUE(!connects[0].success && connects[1].success && connects[1].info.isAutomatic);
    // The first join was over before joins began to listen, so its first entry is the rejoin. That
    // no LoginEvent was heard shows that the login was repeated without telling anybody.
    EXPECT_TRUE(heardLogins.empty() && joins.at(0).isRejoin && CanPlayNow());

    logins->refusesProfiles = true;
    logins->LoseAndRegainConnection();
    lan.Run(0.1f);
    // A refused profile must end the attempt and not leave it waiting.
    EXPECT_FALSE(Account().IsConnecting());

    logins->password = u"changed elsewhere";
    logins->LoseAndRegainConnection();
    lan.Run(0.1f);
    // A wrong password ends the connection, yet the local login stays.
    EXPECT_TRUE(Account().IsDisconnected() && Account().IsLoggedIn(LocalController));
}

TEST_F(Online, WhoLogsInElsewhereIsLoggedOutHere)
{
    Heard<AccountUsedRemotelyEvent> heard;
    Heard<LogoutEvent> logouts;
    Account().OnLinkSeize();
    // The second notice finds nothing left to end, so there is one event of each kind.
    Account().OnLinkSeize();
    lan.Run(0.1f);
    EXPECT_TRUE(heard.size() == 1 && logouts.size() == 1 && Account().IsDisconnected());
}

TEST_F(Online, AChannelKeepsItsMembersAndTheLastLines)
{
    Heard<JoinChannelEvent> joins;
    Heard<UserLeftChannelEvent> leaves;
    std::vector<ChatLine> lines;
    std::vector<UserInfo> users;
    Chat().JoinChannel(1);
    // No time has passed since the call, so the join is still under way and there is no history to
    // give.
    EXPECT_TRUE(IsJoiningAnyChatChannel() && !Chat().GetChannelHistory(1, lines));
    lan.Run(0.1f);
    Chat().JoinChannel(1);
    lan.Run(0.1f);
    EXPECT_EQ(joins.at(1).result, JoinChannelEvent::Result::AlreadyJoined);

    // This sends 201 lines from users 0 to 200. The history holds 200, so the line of user 0 drops
    // out and that of user 1 comes first. The guests alternate between 20 and 21, so 201 arrivals
    // make two members.
    for (int i = 0; i <= 200; ++i)
    {
        Chat().OnChatLine({UserId(i), u"", u"", 1, u""});
        Chat().OnUserJoined(1, {UserId(20 + i % 2), u"Guest"});
    }
    Chat().OnUserLeft(1, {UserId(20), u"Guest"});
    // Repeated on purpose: the second departure raises no event, and Anna and guest 21 remain.
    Chat().OnUserLeft(1, {UserId(20), u"Guest"});
    EXPECT_TRUE(Chat().GetChannelHistory(1, lines) && lines.size() == 200 && lines[0].user == UserId(1));
    EXPECT_TRUE(Chat().GetChannelUsers(1, users) && users.size() == 2 && users[0].isLocal &&
                users[1].id == UserId(21) && leaves.size() == 1);

    // Channel 1 comes back renamed and in second place. It must keep its joined mark and still be
    // listed before channel 3.
    channels->listed = {{3, u"New", false, false, 0}, {1, u"Hall", false, false, 9}};
    Chat().RefreshChannels();
    lan.Run(4);
    std::vector<ChatChannelInfo> listed;
    Chat().GetChannels(listed);
    ASSERT_EQ(listed.size(), 2u);
    EXPECT_TRUE(listed[0].name == u"Hall" && listed[0].isJoined && listed[1].id == 3);
    Chat().OnChannelLeft(1);
    Chat().OnUserLeft(1, {UserId(21), u"Guest"}); // told too late
    Chat().GetChannels(listed);
    EXPECT_GT(listed[0].memberCount, 0u);
}

TEST_F(Online, WhispersBetweenProgramsAreNotShown)
{
    Heard<WhisperSentEvent> sent;
    Chat().SendEncodedWhispers({Pal, Suitor}, u"ping", u"text");
    Chat().SendWhisperToUser(Pal, u" hello ");
    lan.Run(0.1f);
    EXPECT_TRUE(sent.size() == 1 && sent[0].line.text == u"hello");
    ASSERT_EQ(channels->whispers.size(), 3u);
    // The third whisper is an encoded one although the plain text was asked for last, so the order
    // of asking is not the order of sending. StripEncodedPrefix changes its argument, which is why
    // a copy is passed.
    std::u16string extra = channels->whispers[2].extra, other = u"exit";
    EXPECT_TRUE(Chat().StripEncodedPrefix(extra) && extra == u"ping" && !Chat().StripEncodedPrefix(other));
}

TEST_F(Online, RelationshipsFollowRequestsAndNews)
{
    Heard<AcceptFriendEvent> accepted;
    Heard<RelationshipsMarkedEvent> marks;
    Heard<FriendOfflineReceivedEvent> gone;
    Heard<AddFriendReceivedEvent> asked;
    EXPECT_TRUE(IsRelationshipType(Pest, Relationship::Type::Ignored) &&
                !IsRelationshipType(Anna, Relationship::Type::None));
    // Suitor's own request is open, so asking him for friendship accepts it, and the answer is an
    // AcceptFriendEvent.
    lan.At(0).GetRelationshipInterface()->AddFriend(LocalController, Suitor);
    lan.Run(0.1f);
    EXPECT_TRUE(accepted.size() == 1 && marks.size() == 1);

    auto& statuses = *FindCache<UserStatusCache>();
    // Pal is marked twice but reported offline once, as the second mark brings no change. Pest is
    // no friend, so nothing is said of him.
    for (const UserId user : {Pal, Pal, Pest})
    {
        statuses.MarkValid(statuses.Lookup(user));
    }
    EXPECT_TRUE(gone.size() == 1 && GetOnlineFriendIDs().empty());

    auto& cache = *FindCache<RelationshipCache>();
    // The notification is held back until the lists have been fetched again. Four seconds alone do
    // not release it; the refresh does.
    cache.QueueNotification(Anna, std::make_unique<AddFriendReceivedEvent>(UserId(11)));
    lan.Run(4);
    EXPECT_TRUE(asked.empty());
    cache.QueueRefresh(Anna);
    lan.Run(4);
    EXPECT_EQ(asked.size(), 1u);
}

TEST_F(Online, AnIgnoredUserIsNotLetIn)
{
    lan.Start(1);
    lan.LogIn(1);
    // The ignored entry, Pest until now, becomes the user of machine 1. The refresh is needed
    // because the cache still holds the earlier lists, and machine 0 must be selected for
    // FindCache to reach its cache.
    relationships->lists[4][0].other = lan.User(1);
    SelectMachine(0);
    FindCache<RelationshipCache>()->QueueRefresh(Anna);
    lan.Run(4);
    lan.Host(2);
    EXPECT_EQ(lan.Join(1), JoinEvent::R_Ignored);
}

TEST_F(Online, OnlyTheLatestQueryOfABoardIsAnswered)
{
    auto& leaderboards = static_cast<LeaderboardInternal&>(*lan.At(0).GetLeaderboardInterface());
    Heard<GetLeaderboardEvent> pages;
    const uint64_t request = leaderboards.CreateRequest();
    const auto answer = [&] { leaderboards.OnLeaderboard(GetLeaderboardEvent(true, {request, {}, 0, {}})); };
    // Row 10 is asked for at once. Rows 20 and 30 follow too soon and wait, and 30 replaces 20, so
    // the service sees 10 and then 30.
    for (const uint32_t row : {10, 20, 30})
    {
        leaderboards.RequestLeaderboard(request, {.firstRow = row});
        lan.Run(0.1f);
    }
    // An answer that comes while a newer query waits is dropped. The same call after row 30 was
    // sent is heard, and after DestroyRequest it is ignored again.
    answer();
    lan.Run(1);
    EXPECT_TRUE(pages.empty() && boards->asked.size() == 1);
    lan.Run(2);
    answer();
    EXPECT_EQ(boards->asked, (std::vector<uint32_t>{10, 30}));
    EXPECT_TRUE(leaderboards.DestroyRequest(request));
    answer();
    EXPECT_EQ(pages.size(), 1u);

    Heard<WinLossEvent> results;
    leaderboards.RNT_StatsUpdate({}, 1, 1);
    // The two calls differ in the last argument alone, and 0 gives the text "Loss".
    leaderboards.RNT_StatsUpdate({}, 1, 0);
    EXPECT_TRUE(results.at(0).success && results.at(1).record.resultText == "Loss");
}

TEST_F(Online, AListedGameIsKeptCurrentWhileItIsShown)
{
    MatchInterface& lobby = lan.Lobby(0);
    // Returns how many updates the service was asked for after one change. The text is the same
    // each time, so the counts differ because of the visibility set before.
    const auto change = [&] {
        const int before = listings->updates;
        lobby.SetText(u"a");
        lan.Run(2);
        return listings->updates - before;
    };
    lan.Games(0).Host(AdvertisementInfo::Service::Online, u"Game", 0, u"", 2, "");
    lan.Run(0.5f);
    EXPECT_EQ(lan.Match(0).matchId, 55u);
    EXPECT_EQ(change(), 0);
    lobby.SetVisible(true);
    EXPECT_EQ(change(), 1);
    lobby.SetVisible(false);
    // Hiding the game still costs one update, and after that changes stay at home.
    EXPECT_EQ(change(), 1);
    EXPECT_EQ(change(), 0);

    lobby.SetVisible(true);
    lobby.Disconnect();
    lan.Run(0.5f);
    EXPECT_EQ(listings->leaves, 1);
    ASSERT_EQ(channels->whispers.size(), 1u); // friends are told once
    // Pal is the one friend in the lists, so he gets the single whisper although the game was
    // shown twice.
    EXPECT_TRUE(channels->whispers[0].user == Pal && channels->whispers[0].extra == u"AdS:D");
}

}
}
