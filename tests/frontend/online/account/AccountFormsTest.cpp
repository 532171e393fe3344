/*
 * Plays the account menus as a user would, against a service that a test can end, and judges them
 * by the shown screen, the message box and the field texts. A test clicks or types through the
 * helpers, which wait until the wait form is gone, and then closes the message that the answer
 * brought. The helpers depend on order: CreateAnna ends at the profile list, where CreateProfile
 * and LogOut start, and LogIn needs the login screen that LogOut returns to.
 */
#include "tests/frontend/online/ServedMenus.h"

#include "frontend/core/ProfileTable.h"
#include "kits/calc/Text.h"
#include "net/core/Text.h"

namespace
{
constexpr const char *Login = "OstraOnlineLogin", *Create = "OstraOnlineAccountCreate",
                     *Terms = "OstraOnlineAgreement", *Profiles = "OstraOnlineProfileSelect",
                     *NewProfile = "OstraOnlineProfileCreate", *Details = "OstraOnlineAccountDetails",
                     *Password = "OstraOnlineChangePassword", *Main = "FE_mm_01", *Widget = "OnlineWidget";

// An ASSERT in a helper returns from that helper only, so the calling test still runs its next
// step.
class AccountForms : public ServedMenusTest
{
protected:
    /// Until the service has answered.
    void Wait()
    {
        // Settling first lets a request raise its wait form; checked straight after the click, the
        // condition could hold before the request had begun.
        run.Settle();
        ASSERT_TRUE(RunUntil([] { return !FEHelpers::IsWaitFormShowing(); }));
        run.Settle();
    }

    // Not for a step that must come before the answer; there run.Click is called directly.
    void Click(const char* screen, const char* widget)
    {
        run.Click(screen, widget);
        Wait();
    }

    /// Into the field that has the keyboard and those after it; then Enter.
    void Enter(std::initializer_list<const char*> texts)
    {
        // By reference, because the last text is found by its address, which a copy would not
        // share. Five texts give four tabs and one Enter; an empty text types nothing and leaves
        // its field as it was.
        for (const char* const& text : texts)
        {
            run->Type(text);
            run->Press(&text + 1 == texts.end() ? Plat::Key_Enter : Plat::Key_Tab);
        }
        Wait();
    }

    void Dismiss(int textId, const char* button = "btnAccept")
    {
        EXPECT_EQ(ToUtf8(run.GetMessage()), ToUtf8(Localizer::GetString(textId).str()));
        Click(Box, button);
    }

    // Replaces the whole text, whereas Enter adds to what the field holds.
    static void Set(const char* screen, const char* field, const char16_t* text)
    {
        UI::EditText(screen, field).SetText(text);
    }

    static std::u16string Get(const char* screen, const char* field)
    {
        return UI::EditText(screen, field).GetText();
    }

    // The click toggles, so this needs a box that isn't ticked, as it is when the form opens
    // again.
    void AcceptTerms()
    {
        Click(Terms, "chkAccept");
        Click(Terms, "OkButton");
    }

    /// Ends among its profiles.
    void CreateAnna()
    {
        Click(Login, "CreateAccountButton");
        // The question comes before the click on the name, since Enter types wherever the keyboard
        // is.
        run.Choose(Create, "SecretQuestionTextComboBox", 2);
        Click(Create, "NameField");
        // The stray characters are dropped on the way: later steps log in as anna and read the
        // address back without blanks.
        Enter({"an na!", "password1", "password1", " anna@example.org ", "rex"});
        AcceptTerms();
        Dismiss(555405);
        ASSERT_TRUE(run.IsShown(Profiles));
    }

    // Success and refusal both end at the profile list, so answerId may be the message for either.
    void CreateProfile(const char* name, int answerId)
    {
        Click(Profiles, "CreateNewProfileButton");
        Set(NewProfile, "ProfileNameField", u"");
        Enter({name});
        Dismiss(answerId);
    }

    void LogOut()
    {
        Click(Profiles, "LogOutButton");
        Dismiss(559001, "btnYes");
        // A following LogIn needs the connection as well as the screen.
        ASSERT_TRUE(RunUntil([] { return MenusRun::IsShown(Login) && FEOnline::IsConnected(); }));
    }

    void LogIn(const char16_t* password)
    {
        Set(Login, "UsernameField", u"anna");
        Set(Login, "PasswordField", password);
        run.Settle();
        Click(Login, "LoginButton");
    }

    static int CountProfiles() { return UI::ListBox(Profiles, "ProfileListBox").GetItemCount(); }
};
}

TEST_F(AccountForms, WhatIsTypedIsCheckedInOrderAndKeptUntilTheAccountExists)
{
    Click(Login, "CreateAccountButton");
    // The form accepts this name and only the service refuses it, after the terms. The string must
    // outlive checks, which holds a pointer into it.
    const std::u16string taken = SampleRanks::GetName(0);
    const struct
    {
        const char* field;
        const char16_t *wrong, *right;
        int message;
    } checks[] = {{"NameField", u"ab", taken.c_str(), 555419},
                  {"PasswordField0", u"seven77", u"eight888", 555421},
                  {"PasswordField1", u"Eight888", u"eight888", 555423},
                  {"EmailField", u"a@b.", u"a@b.c", 555417},
                  {"SecretAnswerField", u"", u"x", 555413}};
    // The rows stand in the order of checking: when one is tried, those above it are right
    // already, so its message is the first to come up. Seven characters fail as a password and
    // eight pass; the repeated password differs only in case.
    for (const auto& check : checks)
    {
        Set(Create, check.field, check.wrong);
        Click(Create, "CreateAccountButton");
        Dismiss(check.message);
        EXPECT_TRUE(UI::EditText(Create, check.field).IsCapturing()) << check.field;
        Set(Create, check.field, check.right);
    }
    EXPECT_TRUE(UI::GenericWidget(Create, "grpHelpBaloon_3").IsVisible());

    Click(Create, "CreateAccountButton");
    ASSERT_TRUE(RunUntil([] { return UI::ListBox(Terms, "AgreementText").GetItemCount() == 1; }));
    Click(Terms, "OkButton");
    EXPECT_TRUE(run.IsShown(Terms)) << "not accepted yet";
    Click(Terms, "chkAccept");
    Click(Terms, "BackButton");
    Click(Create, "CreateAccountButton");
    EXPECT_FALSE(UI::Button(Terms, "OkButton").IsEnabled());
    AcceptTerms();
    Dismiss(555407);

    // Only the name is replaced. The other entries have survived the refusal, and the password is
    // emptied once the account exists.
    Set(Create, "NameField", u"abc");
    Click(Create, "CreateAccountButton");
    AcceptTerms();
    Dismiss(555405);
    EXPECT_EQ(Get(Create, "PasswordField0"), u"");
    Click(Profiles, "SelectProfileButton");
    EXPECT_TRUE(run.IsShown(Main));
    EXPECT_EQ(FEHelpers::GetLocalUserName(), u"abc");
}

TEST_F(AccountForms, AServiceThatDiesLeadsBackToTheLoginWithNothingLeftInTheFields)
{
    Click(Login, "CreateAccountButton");
    Enter({"anna", "password1", "password1", "a@b.c", "rex"});
    Click(Terms, "chkAccept");
    // Click would wait for the answer and the account would exist; here the service has to go
    // while the request is under way.
    run.Click(Terms, "OkButton");
    service.reset();
    ASSERT_TRUE(RunUntil([] { return !MenusRun::IsShown(Create) && !FEHelpers::IsWaitFormShowing(); }));
    EXPECT_EQ(Get(Create, "PasswordField0"), u"");
    EXPECT_TRUE(run.IsShown(Main)) << "which has signed in this machine's account";
}

TEST_F(AccountForms, WhenTheServiceDiesAtTheLoginThePlayerGoesOnOffline)
{
    // The refusal leaves the player at the login, so that the loss of the service is met there.
    LogIn(u"wrong");
    Dismiss(555401);
    EXPECT_TRUE(run.IsShown(Login));
    service.reset();
    ASSERT_TRUE(RunUntil([] { return MenusRun::IsShown(Main); }));
    EXPECT_TRUE(FEOnline::HasSelectedProfile());
    EXPECT_FALSE(run.IsShown(Box));
}

TEST_F(AccountForms, ProfilesAreMadeRememberedAndDeleted)
{
    CreateAnna();
    CreateProfile("anna", 555431);
    CreateProfile("two", 555425);
    // Moves from row 0 to row 1, the profile two, which the check box then marks for later logins.
    run->Press(Plat::Key_Down);
    Click(Profiles, "AlwaysUseThisProfileCheckBox");
    LogOut();

    LogIn(u"password1");
    ASSERT_TRUE(RunUntil([] { return MenusRun::IsShown(Main); }));
    EXPECT_EQ(FEHelpers::GetLocalUserName(), u"two");

    Click(Widget, "btnSettings");
    ASSERT_TRUE(run.IsShown(Profiles)) << "it chooses once for each login";
    CreateProfile("three", 555425);
    ASSERT_EQ(CountProfiles(), 3);
    EXPECT_EQ(UI::ListBox(Profiles, "ProfileListBox").GetSelectedIndex(), 1) << "the one to use always";
    // Each row gets its own answer and the count falls from 3 to 2, so only one profile goes. Row
    // 2 can be last because the first two attempts are refused; had either removed a row, index 2
    // would lie past the end.
    for (const auto& [row, answer] : {std::pair{1, 559214}, {0, 559215}, {2, 559045}})
    {
        UI::ListBox(Profiles, "ProfileListBox").SelectItem(row);
        Click(Profiles, "DeleteProfileButton");
        Click(Box, "btnYes");
        Dismiss(answer);
    }
    EXPECT_EQ(CountProfiles(), 2);
    Click(Profiles, "BackButton");
    EXPECT_TRUE(run.IsShown(Main));
}

TEST_F(AccountForms, OpenedFromTheTabsItHidesTheirBarAndLeadsBackToThem)
{
    CreateAnna();
    CreateProfile("two", 555425);
    Click(Profiles, "SelectProfileButton");
    Click(Main, "bttn_multiplayer");
    const UI::Screen& bar = *run.GetMenus().GetTabBar()->GetScreen();

    Click(Widget, "btnSettings");
    Click(Profiles, "ChangePasswordButton");
    EXPECT_TRUE(bar.IsHidden());
    EXPECT_FALSE(UI::Button(Widget, "btnSettings").IsEnabled());
    Click(Password, "BackButton");
    Click(Profiles, "BackButton");
    EXPECT_EQ(run.GetMenus().GetTopFormName(), "OnlineSelectGame");
    EXPECT_FALSE(bar.IsHidden());

    Click(Widget, "btnSettings");
    // Picks the second profile by keyboard alone: Enter with one empty text is just the key.
    run->Press(Plat::Key_Down);
    Enter({""});
    EXPECT_EQ(FEHelpers::GetLocalUserName(), u"two");
    EXPECT_EQ(run.GetMenus().GetTopFormName(), "OnlineSelectGame");
    EXPECT_FALSE(bar.IsHidden());
}

TEST_F(AccountForms, DetailsNeedThePasswordAndTheAnswer)
{
    CreateAnna();
    Click(Profiles, "EditAccountDetailsButton");
    // Wrong by one character. The 1 typed after the message completes it, so both the text and the
    // keyboard must have stayed with the field.
    Enter({"password"});
    Dismiss(559051);
    Enter({"1"}); // the field has the keyboard again
    ASSERT_TRUE(run.IsShown(Details));
    EXPECT_EQ(Get(Details, "EmailField"), u"anna@example.org");
    EXPECT_EQ(UI::TextComboBox(Details, "SecretQuestionTextComboBox")->GetSelectedIndex(), 2);

    Enter({"x", "  "});
    Dismiss(555413);
    run.Choose(Details, "SecretQuestionTextComboBox", 1);
    Set(Details, "SecretAnswerField", u"york");
    Click(Details, "UpdateButton");
    Dismiss(559041);

    Click(Profiles, "EditAccountDetailsButton");
    Enter({"password1"});
    EXPECT_EQ(Get(Details, "EmailField"), u"anna@example.orgx");
    EXPECT_EQ(UI::TextComboBox(Details, "SecretQuestionTextComboBox")->GetSelectedIndex(), 1);

    // Losing the service here costs the form but not the profile list, which stays with its
    // account button disabled.
    service.reset();
    Enter({"", "york"});
    Dismiss(562131);
    EXPECT_FALSE(UI::Button(Profiles, "EditAccountDetailsButton").IsEnabled());
}

TEST_F(AccountForms, AChangedPasswordIsRememberedOnlyForItsOwnAccount)
{
    const auto remembered = [] { return ProfileTable("ostra_online_info").GetString("password"); };
    // The remembered login belongs to another account, so changing anna's password must leave its
    // 123 alone.
    LCSetWString(*ProfileTable("ostra_online_info"), "player_name", u"bert");
    ProfileTable("ostra_online_info")->SetString("password", "123");
    CreateAnna();
    Click(Profiles, "ChangePasswordButton");
    Enter({"password", "password2", "password2"});
    Dismiss(559048);
    Enter({"1"});
    Dismiss(559029);
    EXPECT_EQ(remembered(), "123");

    // Differs from anna only in case and still counts as the same account, so now the hash of the
    // new password is stored.
    LCSetWString(*ProfileTable("ostra_online_info"), "player_name", u"Anna");
    Click(Profiles, "ChangePasswordButton");
    Enter({"password2", "password3", "password3"});
    Dismiss(559029);
    EXPECT_EQ(remembered(), Net::HashPasswordMD5(u"password3"));

    LogOut();
    // Nothing is typed: the remembered hash has to be enough to log in.
    Click(Login, "LoginButton");
    EXPECT_TRUE(run.IsShown(Profiles));
    EXPECT_FALSE(run->log.Contains("password3") || run->log.Contains(remembered()));
}

TEST_F(AccountForms, AForgottenPasswordIsResetWithTheSecretAnswer)
{
    CreateAnna();
    LogOut();
    Click(Login, "ResetPasswordButton");
    Enter({"nobody"});
    Dismiss(559037);
    Click("OstraOnlineResetPassword", "BackButton");

    // A wrong answer is reported only after the new passwords have been sent, so both rounds walk
    // through the same forms and differ in the closing message.
    for (const auto& [answer, message] : {std::pair{"tom", 559039}, {"rex", 559029}})
    {
        Click(Login, "ResetPasswordButton");
        Set("OstraOnlineResetPassword", "NameField", u"");
        Enter({"anna"});
        EXPECT_EQ(run.GetText("OstraOnlineResetPasswordAnswer", "QuestionLabel"),
                  u"What was the first game that you finished?");
        Enter({answer});
        Enter({"", "", "password2", "password2"}); // the tab key passes the field that is hidden
        Dismiss(message);
    }
    LogIn(u"password");
    Dismiss(555401);
    // The 2 has to land behind the text that LogIn set, making password2, the one from the second
    // round.
    UI::EditText(Login, "PasswordField").MoveCaretToEnd();
    Enter({"2"}); // the field has the keyboard again
    EXPECT_TRUE(run.IsShown(Profiles));
}
