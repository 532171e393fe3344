// The features as they answer without an online service.

#include <fstream>

#include "kits/host/System.h"
#include "net/cache/AccountStore.h"
#include "net/features/LeaderboardInterface.h"
#include "net/features/NewsInterface.h"
#include "net/features/Queries.h"
#include "tests/net/Lan.h"
#include "tests/support/Mutator.h"

namespace Net
{
namespace
{

class Offline : public testing::Test
{
protected:
    // Declared before the machines, so it is destroyed after them and still records while they
    // shut down.
    Fault::TestLog log;
    Lan lan;
};

TEST_F(Offline, ConnectingFailsWithTheNextUpdate)
{
    NetworkManager& network = lan.Start(0);
    Heard<ConnectEvent> heard;
    lan.Account(0).Connect();
    EXPECT_TRUE(lan.Account(0).IsConnecting());
    // The failure is not reported from within Connect; it takes one update to arrive, and then
    // exactly one event.
    network.Update();
    EXPECT_TRUE(lan.Account(0).IsDisconnected());
    EXPECT_TRUE(heard.size() == 1 && !heard[0].success);
}

TEST_F(Offline, AnAccountKeepsItsUserFromRunToRun)
{
    lan.StartPlayers(2);
    const UserId user = lan.User(0);
    EXPECT_GT(uint64_t(user), UINT32_MAX);
    EXPECT_NE(user, lan.User(1)); // on one computer, in one second
    // The second run has only what the first one stored, so an equal id means that it was saved
    // and not made anew.
    lan.Stop(0);
    lan.Start(0);
    lan.LogIn(0);
    EXPECT_EQ(lan.User(0), user);
    EXPECT_TRUE(IsLocalUserID(user) && !CanPlayNow());
}

TEST_F(Offline, AnAccountOfAnEarlierVersionIsNamedAfterTheLoginAndKeepsItsUser)
{
    const std::u16string computer = Plat::System::GetComputerName();
    AccountUsers account;
    account.name = Lan::AccountName;
    account.isOffline = true;
    // The profile bears the computer's name. Logging in must replace that with the login name but
    // keep the id, 2 to the power of 40.
    account.profiles = {{UserId(1ull << 40), computer, true, true, NoController, {}}};
    // Has to be saved before the login, which would otherwise find no account to take over.
    ASSERT_TRUE(AccountStore(lan.Start(0).GetDatastore()).SaveAccount(account));
    lan.LogIn(0);
    UserInfo user;
    ASSERT_TRUE(lan.Account(0).GetLocalUser(LocalController, user));
    EXPECT_EQ(user.id, UserId(1ull << 40));
    EXPECT_EQ(user.name, Plat::System::GetLoginName());
}

TEST_F(Offline, OnlyKnownAccountsAndProfilesAreAccepted)
{
    lan.StartPlayers(1);
    AccountInterface& account = lan.Account(0);
    Heard<LoginEvent> logins;
    Heard<SelectProfileEvent> selections;
    Heard<LogoutEvent> logouts;
    UserInfo user;
    // Nobody has logged in on controller 1, so each question about it is answered with no.
    EXPECT_FALSE(account.GetLocalUser(1, user) || account.IsLoggedIn(1) || account.HasSelectedProfile(1));
    ASSERT_TRUE(account.GetLocalUser(LocalController, user));
    EXPECT_TRUE(user.isLocal && user.stats.kind == StatsKind::Full);

    account.Logout(LocalController);
    // An id counts as local only while its user is logged in, and the empty id never does.
    EXPECT_FALSE(account.IsLoggedIn(LocalController) || IsLocalUserID(user.id) ||
                 IsLocalUserID(UserId::None));
    // An unknown name, and a profile chosen while nobody is logged in. Both failures arrive as
    // events during the run below.
    account.Login(LocalController, u"stranger", u"");
    account.SelectProfile(LocalController, user.name);
    lan.Run(0.1f);
    EXPECT_EQ(logouts.at(0).info.profile.user, user.id);
    EXPECT_EQ(logins.at(0).result.code, LoginResult::Code::WrongNameOrPassword);
    EXPECT_FALSE(selections.at(0).success);

    // Any password will do for a known account here, but the profile's name has to match exactly.
    account.Login(LocalController, Lan::AccountName, u"anything");
    lan.Run(0.1f);
    account.SelectProfile(LocalController, user.name + u"2");
    lan.Run(0.1f);
    EXPECT_TRUE(account.IsLoggedIn(LocalController) && !account.HasSelectedProfile(LocalController));
}

TEST_F(Offline, EveryRequestToTheServiceEndsInOneFailure)
{
    // Listens to events of every type and counts them by success alone.
    struct Outcomes : EventListener
    {
        void OnEvent(const Event& event) override { ++(event.success ? successes : failures); }
        int successes = 0, failures = 0;
    };
    lan.StartPlayers(1);
    NetworkManager& network = lan.At(0);
    AccountManagementInterface& accounts = *network.GetAccountManagementInterface();
    RelationshipInterface& friends = *network.GetRelationshipInterface();
    // These outlive the loop because the requests take them by reference and may finish after the
    // call has returned.
    std::u16string terms;
    std::vector<SecretQuestion> questions;
    const std::function<void()> requests[] = {
        [&] { accounts.CreateAccount({}); },
        [&] { accounts.GetTermsAndConditions(terms); },
        [&] { accounts.GetSecretQuestionList(questions); },
        [&] { accounts.CreateProfile(0, u"a"); },
        [&] { accounts.DeleteProfile(0, u"a"); },
        [&] { accounts.ChangePassword(0, u"a", u"b"); },
        [&] { accounts.GetAccountDetails(0); },
        [&] { accounts.SetAccountDetails(0, {}); },
        [&] { accounts.GetSecretQuestion("a"); },
        [&] { accounts.ResetPassword("a", u"b", u"c"); },
        [&] { friends.AddFriendByName(0, u"a"); },
        [&] { friends.AddFriend(0, UserId(1)); },
        [&] { friends.AcceptFriend(0, UserId(1)); },
        [&] { friends.DeclineFriend(0, UserId(1)); },
        [&] { friends.Ignore(0, UserId(1)); },
        [&] { friends.ClearRelationship(0, UserId(1)); },
        [&] { network.GetChatInterface()->SendText(1, u"a"); },
        [&] { network.GetChatInterface()->SendWhisperToName(u"a", u"b"); },
        [&] { network.GetLeaderboardInterface()->RequestLeaderboard(0, {}); }};
    for (const auto& request : requests)
    {
        // A new counter for each request. An event that came later than the run of 0.1 seconds
        // would be charged to the next one.
        Outcomes outcomes;
        request();
        lan.Run(0.1f);
        EXPECT_TRUE(outcomes.failures == 1 && outcomes.successes == 0) << &request - requests;
    }
    // Presence differs from the requests above: it is refused directly by its return value.
    EXPECT_FALSE(friends.SetPresence(0, 2));
    EXPECT_TRUE(network.GetRunningJobNames().empty());
}

TEST_F(Offline, MutatedFilesCostAtMostWhatTheyHeld)
{
    lan.StartPlayers(1);
    // The files may be changed only while the machine is stopped, as it reads and writes them
    // itself.
    lan.Stop(0);
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(60); ++round)
    {
        for (const char* name : {"0_login_cache.bin", "0_global_cache.bin", "0_ping_cache.bin"})
        {
            // Read completely first, because opening the file for writing empties it. The stream
            // is a temporary and closes at the end of its statement, before the machine starts.
            // Each round mutates what the previous run left behind.
            const std::string bytes = mutator.Mutate(ReadSample(lan.folder + name));
            std::ofstream(lan.folder + name, std::ios::binary) << bytes;
        }
        lan.Start(0);
        lan.LogIn(0);
        // Whatever the damage, logging in must still yield a user, if need be a new one.
        ASSERT_NE(lan.User(0), UserId::None) << round;
        lan.Stop(0);
    }
}

TEST_F(Offline, TheFilterMasksWholeWords)
{
    ChatInterface& chat = *lan.Start(0).GetChatInterface();
    chat.SetFilterWords({u"abc", u"x"});
    // The std::pair in the first entry gives the others their type. Case does not matter, and each
    // letter becomes one star. Punctuation ends a word, so " a abc,X " becomes " a ***,* ", while
    // "abcd" and "xabc" only contain a listed word and stay as they are.
    for (const auto& [text, filtered] : {std::pair(u"abc", u"***"),
                                         {u"ABC!", u"***!"},
                                         {u"abcd xabc", u"abcd xabc"},
                                         {u" a abc,X ", u" a ***,* "},
                                         {u"", u""}})
    {
        EXPECT_EQ(chat.FilterText(text), filtered);
    }
}

}
}
