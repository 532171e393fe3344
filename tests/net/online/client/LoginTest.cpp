/*
 * Takes accounts through login, choice of a profile, logout and lost connections, and checks that
 * requests end in their events and leave the right state. A player is a simulated machine with an
 * index, and the rendezvous manager belongs to the machine currently selected, so that choice
 * comes before any look at it. The later tests break the line at chosen moments, by dropping the
 * service or by letting it hang, and expect a reported failure instead of silence.
 */
#include "../../Online.h"
#include "net/online/session/RendezvousManager.h"

namespace Net
{
namespace
{

struct Login : testing::Test, Online
{
    using Online::Run;

    // Leaves the given machine selected, so Instance() afterwards refers to it too. A machine
    // without a manager counts as uninitialized.
    RendezvousManager::State State(int index)
    {
        SelectMachine(index);
        const RendezvousManager* manager = RendezvousManager::Instance();
        return manager ? manager->GetState() : RendezvousManager::STATE_UNINITIALIZED;
    }

    LoginResult LogInAs(int index, const std::u16string& name, const std::u16string& password)
    {
        return Await<LoginEvent>(index, [&] { Account(index).Login(0, name, password); }).result;
    }

    bool Select(int index, const std::u16string& name)
    {
        return Await<SelectProfileEvent>(index, [&] { Account(index).SelectProfile(0, name); }).success;
    }

    /// Only the online layer has noticed.
    void LoseTheLine()
    {
        // Runs only the pending network work, not the game's frames, until the connection is seen
        // to be gone. The layers above still believe in it when this returns, and a manager must
        // exist.
        service.reset();
        while (RendezvousManager::Instance()->IsRendezvousStillConnected())
        {
            OnlineKit::RunPendingWork();
        }
    }

    void AddProfile(int index, const std::u16string& name)
    {
        const auto request = [&] { At(index).GetAccountManagementInterface()->CreateProfile(0, name); };
        ASSERT_TRUE(Await<CreateProfileEvent>(index, request).success);
    }
};

TEST_F(Login, LeadsFromTheGuestToAProfileAndBack)
{
    StartGuest(0);
    CreateAccount(0, u"anna");
    EXPECT_EQ(LogInAs(0, u"anna", u"wrong").code, LoginResult::Code::WrongNameOrPassword);

    const LoginResult login = LogInAs(0, u"anna", Password);
    ASSERT_EQ(login.code, LoginResult::Code::Validated);
    ASSERT_EQ(login.account.profiles.size(), 1u);
    EXPECT_NE(login.account.password, Password);
    // A login only validates the account and lists its profiles; the state stays at guest until
    // one of them is selected.
    EXPECT_EQ(State(0), RendezvousManager::STATE_GUEST);

    ASSERT_TRUE(Select(0, u"anna"));
    EXPECT_EQ(State(0), RendezvousManager::STATE_LOGGED_IN);
    EXPECT_EQ(User(0), login.account.profiles[0].id);
    EXPECT_NE(RendezvousManager::Instance()->GetPublicURL().find("10.0.0.1"), std::string::npos);

    Await<LogoutEvent>(0, [&] { Account(0).Logout(0); });
    EXPECT_EQ(State(0), RendezvousManager::STATE_GUEST);
    EXPECT_TRUE(Account(0).IsConnected());
}

TEST_F(Login, SwitchesFromOneProfileToAnother)
{
    StartPlayer(0, u"anna");
    const UserId first = User(0);
    AddProfile(0, u"annette");

    ASSERT_TRUE(Select(0, u"annette"));

    // Selecting a second profile needs no logout in between, and the user id changes with it.
    EXPECT_NE(User(0), first);
    EXPECT_EQ(RendezvousManager::Instance()->GetProfileName(), u"annette");
}

TEST_F(Login, ASecondOneThrowsTheFirstOut)
{
    StartPlayer(0, u"anna");
    const auto seized = Listen<AccountUsedRemotelyEvent>(0);
    const auto logouts = Listen<LogoutEvent>(0);
    StartGuest(1);

    SignIn(1, u"anna");
    // Long enough for a reconnection to show itself. If the first player signed in again, the two
    // would throw each other out in turn and the counts would exceed one.
    Run(900);

    EXPECT_EQ(seized->size(), 1u);
    EXPECT_EQ(logouts->size(), 1u);
    EXPECT_TRUE(Account(0).IsDisconnected()) << "and it doesn't fight back";
    EXPECT_EQ(State(1), RendezvousManager::STATE_LOGGED_IN);
}

TEST_F(Login, AProfileThatPlaysElsewhereIsRefused)
{
    StartGuest(0);
    CreateAccount(0, u"anna");
    LogInAs(0, u"anna", Password);
    StartGuest(1);
    // Player 0 is validated but has not selected the profile when player 1 takes it. The late
    // selection fails and leaves him a guest instead of throwing the other out.
    SignIn(1, u"anna");

    EXPECT_FALSE(Select(0, u"anna"));
    EXPECT_EQ(State(0), RendezvousManager::STATE_GUEST);
}

TEST_F(Login, ALostConnectionIsReportedOnceAndComesBackByItself)
{
    StartPlayer(0, u"anna");
    const UserId user = User(0);
    const auto connects = Listen<ConnectEvent>(0);

    // Starting the service anew cuts the old connection. Nobody calls Connect after this: the
    // first event reports the loss, the second the return, with the same user signed in.
    StartService();
    Run(415);
    ASSERT_EQ(connects->size(), 1u);
    EXPECT_FALSE(connects->back().success);
    EXPECT_TRUE(Account(0).IsDisconnected());

    ASSERT_TRUE(RunUntil([&] { return connects->size() > 1; }, 460));
    EXPECT_TRUE(connects->back().success);
    EXPECT_EQ(State(0), RendezvousManager::STATE_LOGGED_IN);
    EXPECT_EQ(User(0), user);
}

// The network thread may lose the line at any moment of a frame.

TEST_F(Login, ASessionThatEndsJustAsTheLineHasGoneIsLost)
{
    StartPlayer(0, u"anna");
    const ConnectEvent event = Await<ConnectEvent>(0, [&] {
        LoseTheLine();
        // The session is ended on a line that is already dead, and the outcome must be a failed
        // ConnectEvent.
        RendezvousManager::Instance()->EndSession();
    });
    EXPECT_FALSE(event.success);
}

TEST_F(Login, NobodyIsSelectedWhenTheLineGoesAtTheLastCall)
{
    StartGuest(0);
    CreateAccount(0, u"anna");
    LogInAs(0, u"anna", Password);
    bool isAtLastCall = false;
    // Replaces the service's handler with one that only raises a flag, so the test can stop just
    // when this call arrives.
    service->GetCalls().Serve<Ostra::Methods::SetStatusText>([&](auto&&...) { isAtLastCall = true; });
    const auto selections = Listen<SelectProfileEvent>(0);
    Account(0).SelectProfile(0, u"anna");
    // Steps of a hundredth, at most 100 seconds in all, so that the loop stops before the
    // selection has reported its result.
    for (int i = 0; i < 10'000 && !isAtLastCall; ++i)
    {
        Run(0.01f);
    }
    ASSERT_TRUE(isAtLastCall && selections->empty());

    LoseTheLine();
    At(0).GetOnlineDriver().Update();

    ASSERT_EQ(selections->size(), 1u);
    EXPECT_FALSE(selections->front().success);
}

/// The service dies, or stops answering, after each number of steps in turn.
TEST_F(Login, EveryRequestEndsInItsEventWheneverTheServiceFails)
{
    StartGuest(0);
    CreateAccount(0, u"anna");
    Stop(0);
    // Odd counts drop the service, even ones make it hang, each after steps / 2 short frames. With
    // 7, for instance, three frames run and then the service is gone.
    for (int steps = 0; steps < 2 * 36; ++steps)
    {
        SCOPED_TRACE(steps);
        StartService();
        isServiceHanging = false;
        StartGuest(0);
        const auto logins = Listen<LoginEvent>(0);
        const auto selections = Listen<SelectProfileEvent>(0);
        Account(0).Login(0, u"anna", Password);
        bool isSelecting = false;
        for (int i = 0; i < steps / 2; ++i)
        {
            Run(0.01f);
            // The exchange returns the old value, so the profile is selected once, in the first
            // frame after the login event.
            if (!logins->empty() && !std::exchange(isSelecting, true))
            {
                Account(0).SelectProfile(0, u"anna");
            }
        }
        steps % 2 ? service.reset() : void(isServiceHanging = true);

        constexpr float patience = 120; // seconds, for several calls one after the other
        // The bool counts as 0 or 1: a selection must end in exactly one event if it was begun,
        // and in none if the service failed before that.
        EXPECT_TRUE(
            RunUntil([&] { return logins->size() == 1 && selections->size() == isSelecting; }, patience));
        // Logging out must succeed even though the service is dead or silent.
        EXPECT_TRUE(Await<LogoutEvent>(0, [&] { Account(0).Logout(0); }).success);
        Stop(0);
    }
}

}
}
