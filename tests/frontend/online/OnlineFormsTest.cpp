/*
 * Tests the online forms with no service behind them. Most of what they react to is made here:
 * notifications are queued by hand and network events are dispatched directly. For invitations the
 * network manager is replaced by one whose feature keeps a list of what was received and notes
 * each reply, so a test can compare the replies and their order. Time passes in frames of a chosen
 * length, or by updating a single form.
 */
#include "tests/frontend/core/MenusRun.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/online/Invitations.h"
#include "frontend/online/OnlineWidget.h"
#include "net/StandardFeatures.h"
#include "net/core/NetworkManager.h"
#include "net/core/Text.h"
#include "net/features/AccountInterface.h"

namespace
{
using OnlineForms = MenusTest;
using Invitation = Net::InvitationInfo;

constexpr const char *Widget = "OnlineWidget", *Login = "OstraOnlineLogin";

struct NotedInvitations final : Net::InvitationInterface
{
    void ExtendInvitation(Kind, uint64_t, UserId, const std::u16string&, uint32_t) override {}
    void CancelInvitation(Kind, UserId) override {}
    void CancelInvitationsOfKind(Kind) override {}
    void ReplyToInvitation(Kind, UserId sender, uint32_t reply) override
    {
        replies.emplace_back(sender, reply);
    }
    bool GetSentInvitations(Kind, int, std::vector<Invitation>&) override { return false; }
    // Hands out the whole list whatever the kind, and nothing takes entries out of it, so
    // invitations already answered are still in it.
    bool GetReceivedInvitations(Kind, int, std::vector<Invitation>& list) override
    {
        list = received;
        return true;
    }

    // The invitation is in the list before the event goes out, so a handler that asks for the list
    // finds it there. The result is a copy, which stays valid when the list grows.
    Invitation Receive(Kind kind, int sender)
    {
        received.emplace_back().sender = {UserId(sender), u"Sender" + Localizer::Number(sender)};
        received.back().kind = kind;
        Net::DispatchEvent(Net::ExtendInvitationReceivedEvent(true, received.back()));
        return received.back();
    }

    std::vector<Invitation> received;
    // In the order they were given, which the tests compare as well.
    std::vector<std::pair<UserId, uint32_t>> replies;
};

struct WithInvitations final : Net::StandardFeatures
{
    Net::Feature<Net::InvitationInterface> CreateInvitation() override
    {
        return std::make_unique<NotedInvitations>();
    }
};
}

TEST_F(OnlineForms, WithoutAServiceThePlayerIsSignedInOnThisMachine)
{
    const UserId user = FEOnline::GetLocalUserId();
    EXPECT_NE(user, UserId::None);
    EXPECT_FALSE(FEOnline::IsConnected());
    EXPECT_EQ(run.GetText(Widget, "lblProfileName"), FEHelpers::GetLocalUserName() + u" (offline)");
    EXPECT_TRUE(UI::ArtLabel(Widget, "artRed").IsVisible());
    EXPECT_FALSE(UI::Button(Widget, "btnPlayNow").IsEnabled());

    // Trying the service again ends where it began, also from the tabs.
    run.Click(Main, "bttn_campaign");
    for (const char* tab : {"ChatTab", "NewsTab", "StatsTab"})
    {
        EXPECT_FALSE(UI::RadioButton(Tabs, tab).IsEnabled()) << tab;
    }
    // The tabs are open at this point, and the failed attempt must close them again and keep the
    // same user.
    run.Click(Widget, "btnSignIn");
    run.Click(Box, "btnYes");
    ASSERT_TRUE(run.RunUntilShown(Main));
    EXPECT_FALSE(run.IsShown(Tabs));
    EXPECT_FALSE(FEHelpers::IsWaitFormShowing());
    EXPECT_EQ(FEOnline::GetLocalUserId(), user);
}

TEST_F(OnlineForms, TheLoginWaitsForTheConnectionAndKeepsNoPasswordInTheClear)
{
    FEOnline::Account()->Logout(Net::LocalController);
    run.Settle();
    // The attempt has to be under way before the form is shown, so that the fields are filled in
    // while its outcome is still open.
    FEOnline::Account()->Connect();
    run.GetMenus().ShowForm(Login);
    ASSERT_TRUE(run.IsShown(Login));
    UI::EditText name(Login, "UsernameField"), password(Login, "PasswordField");
    name.SetText(u"Ann");
    password.SetText(u"secret");
    UI::CheckButton(Login, "RememberPasswordCheckBox").SetChecked(true);
    ASSERT_TRUE(run.RunUntilShown(Main)) << "when the attempt to connect has failed";
    // No login took place, yet the password to be remembered is stored, as its hash, and the field
    // is emptied.
    EXPECT_EQ(ProfileTable("ostra_online_info").GetString("password"), Net::HashPasswordMD5(u"secret"));
    EXPECT_TRUE(password.GetText().empty());
}

TEST_F(OnlineForms, NotificationsComeOneAfterTheOther)
{
    auto& widget = *run.GetMenus().FindForm<OnlineWidget>(Widget);
    const UI::Button message(Widget, "MsgButton");
    int clicks = 0;
    widget.AddActionNotification(LocString(u"first"), [&] { ++clicks; });
    widget.AddNotification(LocString(u"second"));
    std::vector<std::u16string> seen;
    for (int i = 0; i < 100; ++i)
    {
        run->RunFrame(0.2);
        const std::u16string text = message.IsVisible() ? message.GetText().str() : u"";
        // Notes a text only when it changes; a hidden button counts as an empty text. The click
        // follows in that case too, so a single counted click also shows that neither the second
        // message nor the hidden button runs the action.
        if (seen.empty() || seen.back() != text)
        {
            seen.push_back(text);
            run->RunFrame(0.2);
            run.Click(message.GetRect());
        }
    }
    EXPECT_EQ(seen, (std::vector<std::u16string>{u"first", u"second", u""}));
    EXPECT_EQ(clicks, 1);
}

TEST_F(OnlineForms, NobodyFillsTheQueueOfNotifications)
{
    auto& widget = *run.GetMenus().FindForm<OnlineWidget>(Widget);
    const UI::Button message(Widget, "MsgButton");
    widget.AddNotification(LocString(u"result"));
    // Nine strangers send two messages each, 18 besides the result. The second replaces the first
    // of the same sender, and only the last five senders remain, while the result, which has no
    // sender, is not pushed out.
    for (int stranger = 1; stranger <= 9; ++stranger)
    {
        for (const char16_t* text : {u" asks", u" withdraws"})
        {
            widget.AddActionNotification(Localizer::Number(stranger) + text, nullptr, UserId(stranger));
        }
    }
    std::vector<std::u16string> seen;
    for (int i = 0; i < 150; ++i)
    {
        run->RunFrame(0.2);
        if (message.IsVisible() && (seen.empty() || seen.back() != message.GetText().str()))
        {
            seen.push_back(message.GetText().str());
        }
    }
    EXPECT_EQ(seen, (std::vector<std::u16string>{u"result", u"5 withdraws", u"6 withdraws", u"7 withdraws",
                                                 u"8 withdraws", u"9 withdraws"}));
}

TEST_F(OnlineForms, TheWaitForAPromisedInvitationEnds)
{
    run.Click(Main, "bttn_campaign");
    const auto pass = [&](float seconds) {
        // Updates this form alone, so the seconds pass for its wait and for nothing else.
        run.GetMenus().FindForm<FrontEndForm>(Tabs)->OnUpdate(nullptr, seconds, false, true);
        run.Settle();
    };
    const Invitation request{{UserId(1), u"Anna"}, {UserId(2), u"Bert"}, Invitation::JoinRequest, 0, {}};
    Net::DispatchEvent(Net::ExtendInvitationEvent(true, request));
    // Accepting the request promises an invitation that never comes. The wait must still stand
    // after 40 seconds and be over after 50.
    Net::DispatchEvent(Net::ReplyToInvitationReceivedEvent(true, request, Invitations::Accept));
    pass(40);
    EXPECT_TRUE(run.IsShown(Box));
    pass(10);
    EXPECT_FALSE(run.IsShown(Box));
}

TEST_F(OnlineForms, OneInvitationIsAskedAboutAtATime)
{
    run.Click(Main, "bttn_campaign");
    // The old manager must go before the new one is created. The cast below holds because
    // WithInvitations makes exactly this type.
    Net::NetworkManager::Destroy();
    Net::NetworkManager::Create({}, std::make_unique<WithInvitations>());
    auto& feature = static_cast<NotedInvitations&>(*FEOnline::Invitations());
    using Replies = decltype(feature.replies);

    feature.Receive(Invitation::JoinRequest, 1);
    feature.Receive(Invitation::Party, 2);
    const Invitation third = feature.Receive(Invitation::Party, 3);
    // The third was turned down as busy already, so its withdrawal must not close the question
    // about the second.
    Net::DispatchEvent(Net::CancelInvitationReceivedEvent(true, third));
    run.Settle();
    EXPECT_NE(run.GetMessage().find(u"Sender2"), std::u16string::npos);
    run.Click(Box, "btnNo");
    // Not in order of arrival: the first is refused at once for want of a game, the third while
    // the question is open, and the second when the button is clicked. The exchange empties the
    // list for the comparison at the end.
    EXPECT_EQ(std::exchange(feature.replies, {}), (Replies{{UserId(1), Invitations::NotInGame},
                                                           {UserId(3), Invitations::Busy},
                                                           {UserId(2), Invitations::Decline}}));

    // Arrives and is withdrawn with no frame between.
    Net::DispatchEvent(Net::CancelInvitationReceivedEvent(true, feature.Receive(Invitation::Party, 4)));
    run.Settle();
    EXPECT_FALSE(run.IsShown(Box)) << "withdrawn";

    // Being asked about this one shows that the withdrawn question no longer counts as busy. The
    // fourth gets no reply at all.
    feature.Receive(Invitation::Party, 5);
    run.Settle();
    run.Click(Box, "btnYes");
    EXPECT_EQ(feature.replies, (Replies{{UserId(5), Invitations::Accept}}));
}
