// What the shared parts of the menus do only for a player who is signed in at the service.

#include "ServedMenus.h"

#include "frontend/core/ProfileTable.h"
#include "frontend/menus/Rewards.h"
#include "net/features/Queries.h"

namespace
{
class SignedIn : public ServedMenusTest
{
protected:
    using Ids = std::vector<int>;

    // Texts of the items.
    static constexpr int Whisper = 558000, Ignore = 558001, Ask = 558002, Remove = 558003,
                         StopIgnoring = 558004, Cancel = 558005, Accept = 558006, Decline = 558007,
                         Statistics = 558008;

    static constexpr double Fetch = 6; // seconds: caches leave a gap between their batches

    void SignInInstead(int sample)
    {
        FEOnline::Account()->Logout(Net::LocalController);
        Run(2);
        SignIn(sample);
    }

    /// With few frames, and without the service.
    void Pass(int seconds)
    {
        while (seconds-- > 0)
        {
            run->RunFrame(1);
        }
    }

    // Built anew on each call, so it shows the relationship as it is known at that moment.
    DynamicPopupMenu GetMenu(const std::u16string& name, uint32_t groups = FEHelpers::AllPlayerItems)
    {
        return FEHelpers::BuildPlayerPopupMenu(run.GetMenus().GetPlayerActionContext(), name, groups);
    }

    // In the menu's order and by text id, so the comparisons don't depend on the language.
    Ids GetItems(const std::u16string& name, uint32_t groups = FEHelpers::AllPlayerItems)
    {
        Ids ids;
        for (const DynamicPopupMenuItem& item : GetMenu(name, groups).items)
        {
            ids.push_back(item.text.GetKey());
        }
        return ids;
    }

    // Runs the item's action directly, without opening the menu on screen. An item that isn't
    // offered fails the test.
    void Use(const std::u16string& name, int textId)
    {
        const DynamicPopupMenu menu = GetMenu(name);
        const auto item =
            std::ranges::find(menu.items, textId, [](const auto& each) { return each.text.GetKey(); });
        ASSERT_NE(item, menu.items.end()) << textId;
        item->action(0);
    }

    const std::u16string anna = SampleRanks::GetName(0), ben = SampleRanks::GetName(1);
};
}

TEST_F(SignedIn, ThePlayerMenuFollowsTheRelationship)
{
    EXPECT_EQ(GetItems(ben), Ids{}) << "without a profile";
    SignIn(0);
    // The name is recognised as the player's own in lower case too, and nobody can befriend or
    // ignore himself.
    EXPECT_EQ(GetItems(Ostra::ToLower(anna)), Ids{Statistics});
    EXPECT_EQ(GetItems(ben), (Ids{Statistics, Ask, Ignore, Whisper}));
    EXPECT_EQ(GetItems(ben, FEHelpers::ChatItems), (Ids{Ignore, Whisper}));

    Use(ben, Ignore); // whose id isn't known yet
    Run(Fetch);
    EXPECT_EQ(GetItems(ben), (Ids{Statistics, Ask, StopIgnoring}));
    Use(ben, StopIgnoring);
    EXPECT_TRUE(RunUntil([&] { return GetItems(ben) == Ids{Statistics}; }, 1))
        << "while the request is under way";
    Run(Fetch);
    Use(ben, Ask);
    Run(Fetch);
    EXPECT_EQ(GetItems(ben), (Ids{Statistics, Cancel, Ignore, Whisper}));

    // The request is now seen from the other side: what Anna could cancel, Ben can accept or
    // decline.
    SignInInstead(1);
    Run(Fetch);
    EXPECT_EQ(GetItems(anna), (Ids{Statistics, Decline, Accept, Ignore, Whisper}));
    Use(anna, Accept);
    Run(Fetch);
    // No comes first, because it must leave the friendship as it is for the second round; after
    // yes it can only be asked for again.
    for (const auto& [answer, item] : {std::pair{"btnNo", Remove}, {"btnYes", Ask}})
    {
        Use(anna, Remove);
        run.Settle();
        run.Click(Box, answer);
        Run(Fetch);
        EXPECT_EQ(GetItems(anna), (Ids{Statistics, item, Ignore, Whisper})) << answer;
    }
}

TEST_F(SignedIn, RewardsAreSwitchedForEachUserByHimself)
{
    const std::vector<std::string> escort = {"medalbps\\escort"};
    SignIn(0);
    Rewards::SetRewardActive(escort.front(), true);
    SignInInstead(1);
    // The reward switched on for the first user must not show up for the second, and must still be
    // there when the first returns.
    EXPECT_TRUE(Rewards::ReadRewards().empty());
    run.GetMenus().EnterOnlineTabs(UIFrontEnd::GameList, TabBarForm::Achievements);
    EXPECT_EQ(run.GetText("Achievements", "txtGamerTag"), ben);
    SignInInstead(0);
    EXPECT_EQ(Rewards::ReadRewards(), escort);
}

TEST_F(SignedIn, ARememberedPasswordGivesWayToWhatIsTypedAnywhereInIt)
{
    constexpr const char* login = "OstraOnlineLogin";
    // The table lives only inside this block, so it is let go before the forms are shown. The
    // login is then opened afresh and fills its fields from it.
    if (const ProfileTable table("ostra_online_info"); table)
    {
        LCSetWString(*table, "player_name", u"Ann");
        table->SetString("password", "digest");
    }
    run.GetMenus().ShowForm("FE_mm_01");
    run.GetMenus().ShowForm(login);
    Run(0.2);
    const UI::EditText name(login, "UsernameField"), password(login, "PasswordField");
    // The field shows a word in place of the stored digest.
    ASSERT_EQ(password.GetText(), u"password");
    const UI::Rect2f field = password.GetRect();
    // The click puts the caret between the letters, yet the one letter typed next must replace
    // them all and not be inserted.
    run.Click(std::lerp(field.xmin, field.xmax, 0.15f), (field.ymin + field.ymax) / 2); // among the stars
    run->Type("s");
    run.Settle();
    EXPECT_EQ(password.GetText(), u"s");

    // The name is ordinary text: Jo typed at its start goes in front of Ann and replaces nothing.
    run->Press(Plat::Key_Tab);
    run->Press(Plat::Key_Home);
    run->Type("Jo");
    run.Settle();
    EXPECT_EQ(name.GetText(), u"JoAnn") << "the caret stays where it is";
}

TEST_F(SignedIn, ALobbyOutlivesTheServiceAndThePlayerIsToldUntilHeHasReadIt)
{
    constexpr const char *setup = "OnlineGameSetup", *widget = "OnlineWidget";
    const UI::Button message(widget, "MsgButton");
    SignIn(0);
    run.Click("FE_mm_01", "bttn_skirmish");
    ASSERT_TRUE(RunUntil([] { return MenusRun::IsShown(setup); }));
    // Moves away from the games' tab, so that the return to it after the loss can be seen.
    run.Click(Tabs, "StatsTab");
    EXPECT_EQ(run.GetText(widget, "lblProfileName"), anna);

    service.reset();
    ASSERT_TRUE(RunUntil([] { return !FEOnline::IsConnected(); }));
    // Half a minute must neither end the match nor take the message away; only the click on it
    // does.
    Run(30);
    EXPECT_TRUE(run.IsShown(setup) && FEOnline::IsInMatch());
    EXPECT_EQ(run.GetMenus().GetCurrentTab(), TabBarForm::Games) << "the other tab is no use now";
    EXPECT_EQ(message.GetText(), Localizer::GetString(562051));
    EXPECT_EQ(run.GetText(widget, "lblProfileName"), anna + u" (offline)");
    EXPECT_TRUE(message.IsVisible());
    run.Click(widget, "MsgButton");
    Run(2);
    EXPECT_FALSE(message.IsVisible());

    StartService();
    // A quarter of an hour with the service started again: while the lobby is open the program
    // must not connect. Leaving the lobby is what brings the connection back, with no further
    // click.
    Pass(900);
    EXPECT_FALSE(FEOnline::IsConnected()) << "the lobby would lose its host";
    run.Click(setup, "BackButton");
    EXPECT_TRUE(RunUntil([] { return FEOnline::IsConnected() && MenusRun::IsShown("FE_mm_01"); }));
}

TEST_F(SignedIn, ALoginElsewhereEndsAFilmAndWhatWasToFollowIt)
{
    SignIn(0);
    run.Click("FE_mm_01", "bttn_extras");
    ASSERT_TRUE(run.IsShown("MovieScreen"));
    // Called while the film is playing.
    run.GetMenus().LeaveToLogin(true);
    Run(1);
    EXPECT_FALSE(UI::MovieWidget("MovieScreen", "ctmMovie").IsPlaying());
    // Long enough for anything still due after the film to show itself; the login must stay on
    // screen with its message.
    Pass(300);
    EXPECT_TRUE(run.IsShown("OstraOnlineLogin"));
    EXPECT_EQ(run.GetMessage(), Localizer::GetString(559023).str());
}

TEST_F(SignedIn, ALoginElsewhereClosesEverythingAndSaysWhy)
{
    SignIn(0);
    run.GetMenus().EnterOnlineTabs(UIFrontEnd::GameList, TabBarForm::Statistics);
    FEHelpers::ShowPlayerStats(anna, 0, true);
    // The handler returns false for whatever event it gets, so the form must be closed from
    // outside.
    FEHelpers::ShowWaitForm(559030, 559030, [](const Net::Event&) { return false; });
    // The event is dispatched by hand, with no second login involved. Tabs, statistics and wait
    // form are stacked by now, and all of them must go, along with the connection.
    Net::DispatchEvent(Net::AccountUsedRemotelyEvent({}));
    Run(2);
    EXPECT_EQ(run.GetMessage(), Localizer::GetString(559023).str());
    EXPECT_FALSE(run.IsShown(Tabs) || run.IsShown("OstraOnlineStatsPopup") || FEHelpers::IsWaitFormShowing());
    EXPECT_FALSE(FEOnline::IsConnected());
}
