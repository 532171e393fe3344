// The service goes and comes back while the player is at one of its screens.

#include "ServedMenus.h"

#include "kits/calc/Text.h"

namespace
{
constexpr const char *Login = "OstraOnlineLogin", *Create = "OstraOnlineAccountCreate",
                     *Terms = "OstraOnlineAgreement", *Profiles = "OstraOnlineProfileSelect",
                     *NewProfile = "OstraOnlineProfileCreate", *Main = "FE_mm_01", *Widget = "OnlineWidget",
                     *Games = "OnlineSelectGame";

class LostService : public ServedMenusTest
{
protected:
    // Also waits, for up to 20 seconds of the program's time, until the wait form is gone. Where a
    // request has to stay unanswered the tests use run.Click instead, because the service only
    // works inside RunUntil.
    void Click(const char* screen, const char* widget)
    {
        run.Click(screen, widget);
        RunUntil([] { return !FEHelpers::IsWaitFormShowing(); }, 20);
        run.Settle();
    }

    // Tab moves on after each text, so the texts must come in the order of the fields, with the
    // keyboard in the first one.
    void Type(std::initializer_list<const char*> texts)
    {
        for (const char* text : texts)
        {
            run->Type(text);
            run->Press(Plat::Key_Tab);
        }
        run.Settle();
    }

    void LogIn()
    {
        UI::EditText(Login, "UsernameField").SetText(SampleRanks::GetName(0));
        UI::EditText(Login, "PasswordField").SetText(SampleRanks::Password);
        run.Settle();
        Click(Login, "LoginButton");
        ASSERT_TRUE(RunUntil([] { return MenusRun::IsShown(Profiles); }));
    }

    // The first second lets the logout reach the service before the forms are reset. Afterwards
    // the login is on screen, where each round of the test begins.
    void LogOut()
    {
        FEOnline::Account()->Logout(Net::LocalController);
        Run(1);
        run.GetMenus().ResetForms();
        run.GetMenus().ShowFormOverMovie(Login);
        Run(1);
    }

    // Stops with the terms ticked but not confirmed, so that the caller can let the service go
    // before or after the final click.
    void FillInAccount()
    {
        Click(Login, "CreateAccountButton");
        Type({"bert", "password1", "password1", "a@b.c", "rex"});
        Click(Create, "CreateAccountButton");
        Click(Terms, "chkAccept");
    }

    void OpenTab(const char* tab)
    {
        SignIn(0);
        Click(Main, "bttn_multiplayer");
        Click(Tabs, tab);
    }

    /// As a player would, from where he is.
    void GoOnline()
    {
        // Choosing the profile again is enough from here; the test itself waits for the connection
        // and the login to return.
        if (run.IsShown(Profiles))
        {
            Click(Profiles, "SelectProfileButton");
            return;
        }
        if (!run.IsShown(Login))
        {
            Click(Widget, "btnSignIn");
            Click(Box, "btnYes");
            // All three must hold in the same frame, since LogIn needs the form free and a
            // connection behind it.
            ASSERT_TRUE(RunUntil([] {
                return MenusRun::IsShown(Login) && FEOnline::IsConnected() && !FEHelpers::IsWaitFormShowing();
            }));
            Run(1);
        }
        LogIn();
    }
};
}

TEST_F(LostService, NobodyIsStuckOrLeftInTheDarkAndWhoSignsInAgainIsOnline)
{
    constexpr int notCreated = 555449, noProfile = 562121;
    // A message of 0 means that no text may be shown. The two account cases differ only in when
    // the terms are confirmed: after the service has gone, or just before, with the request still
    // unanswered.
    const struct
    {
        const char* name;
        std::function<void()> open, goOn; // before and after the service has gone
        const char* screen;               // where he is then
        int message;
    } places[] = {
        {"login", [] {}, [] {}, Login, 0},
        {"terms", [&] { FillInAccount(); }, [&] { run.Click(Terms, "OkButton"); }, Login, notCreated},
        {"new account", [&] { FillInAccount(), run.Click(Terms, "OkButton"); }, [] {}, Login, notCreated},
        {"profiles", [&] { LogIn(); }, [&] { Click(Profiles, "SelectProfileButton"); }, Main, 0},
        {"profiles, and back", [&] { LogIn(); }, [] {}, Profiles, 0},
        {"new profile", [&] { LogIn(), Click(Profiles, "CreateNewProfileButton"); },
         [&] { Type({"two"}), Click(NewProfile, "CreateButton"); }, Profiles, noProfile},
        {"main menu", [&] { SignIn(0); }, [] {}, Main, 0},
        {"news", [&] { OpenTab("NewsTab"); }, [] {}, "OstraOnlineNewsScreen", 0},
        {"chat", [&] { OpenTab("ChatTab"); }, [] {}, Games, 0},
        {"boards", [&] { OpenTab("StatsTab"); }, [] {}, Games, 0},
        {"automatch", [&] { OpenTab("TeamMatchButton"); }, [] {}, Games, 0}};

    LogIn(); // from now on he has an account here
    LogOut();
    for (const auto& place : places)
    {
        SCOPED_TRACE(place.name);
        place.open();
        service.reset();
        // With the service reset, only frames of the program pass here, until it notices the loss
        // by itself.
        RunUntil([] { return !FEOnline::IsConnected(); });
        Run(1);
        place.goOn();
        Run(2);
        EXPECT_TRUE(run.IsShown(place.screen)) << run.GetMenus().GetTopFormName();
        EXPECT_EQ(ToUtf8(run.GetMessage()),
                  place.message ? ToUtf8(Localizer::GetString(place.message).str()) : "");
        // The box has to go first, or it would be in the way of GoOnline's clicks.
        if (run.IsShown(Box))
        {
            Click(Box, "btnAccept");
        }
        // Holds both ways: the tabs and the main menu need a profile, also an offline one, while
        // the login and the profile screens must leave none selected.
        EXPECT_EQ(FEOnline::HasSelectedProfile(), run.IsShown(Tabs) || run.IsShown(Main));

        // The new service may listen on another port, which StartService puts into the program's
        // options.
        StartService();
        GoOnline();
        EXPECT_TRUE(RunUntil([] { return FEOnline::IsConnected() && FEOnline::IsLoggedIn(); }, 20));
        LogOut();
    }
}
