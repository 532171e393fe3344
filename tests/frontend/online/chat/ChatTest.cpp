// The chat tab and the list of friends against a real service.

#include "tests/frontend/lobby/LobbyRun.h"
#include "tests/net/Online.h"

#include "frontend/core/ProfileTable.h"
#include "frontend/online/chat/FriendsListPopup.h"
#include "frontend/online/chat/OstraOnlineChatScreen.h"
#include "net/features/InvitationInterface.h"
#include "net/features/Queries.h"
#include "net/features/account/AccountInternal.h"

namespace
{
using Lines = std::vector<std::u16string>;

/// Ann sits at the program and has opened the chat tab. Bob and Cyril are in her channel.
class OnlineChat : public LobbyRun
{
protected:
    static constexpr const char *Chat = "OstraOnlineChat", *Friends = "FriendsListPopup",
                                *Widget = "OnlineWidget", *Tabs = "OstraOnlineTabs";
    static constexpr int Ann = 0, Bob = 1, Cyril = 2;

    void StartNetwork() override
    {
        auto network = std::make_unique<Net::Online>();
        // The plain pointer stays valid because lan takes over the same object in the next line.
        // It is kept for calls such as StartService, which the tests make on the online network
        // itself.
        online = network.get();
        lan = std::move(network);
        online->StartPlayer(Ann, u"Ann");
        online->StartPlayer(Bob, u"Bob");
        online->StartPlayer(Cyril, u"Cyril");
    }

    void SetUp() override
    {
        // The base has to come first, as the widget, the machines and the menus used below are
        // expected to be there already.
        LobbyRun::SetUp();
        UI::ScreenManager::i()->ActivateScreen(Widget, 1, true);
        Run(2);
        ASSERT_NE(GetChannel(), Net::NoChatChannel) << "joined although the tab was never shown";
        for (const int other : {Bob, Cyril})
        {
            // Bob and Cyril join one after the other with a run in between, so the history names
            // them in a fixed order.
            ChatOf(other).JoinChannel(GetChannel());
            Run(1);
        }
        Click(Tabs, "ChatTab");
    }

    Net::ChatInterface& ChatOf(int machine) { return *lan->At(machine).GetChatInterface(); }
    Net::RelationshipInterface& FriendsOf(int machine)
    {
        return *lan->At(machine).GetRelationshipInterface();
    }
    // Asks the machine's own account who is signed in, so the tests need no fixed ids.
    UserId IdOf(int machine)
    {
        Net::UserInfo user;
        lan->Account(machine).GetLocalUser(Net::LocalController, user);
        return user.id;
    }
    static uint32_t GetChannel() { return GetMenus().FindForm<OstraOnlineChatScreen>(Chat)->GetChannel(); }

    // Enters the line the way a player would, then runs the programs so that the service's answer
    // can arrive before the caller looks at the screen.
    void Write(const std::u16string& line)
    {
        UI::EditText(Chat, "txtChatEntry").SetText(line);
        run.Press(Plat::Key_Enter);
        Run(2);
    }

    /// The history's lines since the last call.
    Lines Read()
    {
        Run(2);
        Lines lines;
        const int count = UI::CustomListBox(Chat, "clbChatHistory").GetCount();
        // A history that has become shorter pulls the mark back. With 5 lines read and 3 left,
        // mRead becomes 3, so the next two lines are returned and not skipped.
        for (mRead = std::min(mRead, count); mRead < count; ++mRead)
        {
            const auto text = [this](const char* widget) {
                return InRow<UI::TextLabel>(Chat, "clbChatHistory", mRead, widget)->GetText().str();
            };
            // The two labels are joined without a separator, so the colon in "Bob:hello" has to
            // come from the labels themselves.
            lines.push_back(text("btnPlayerName") + text("txtMessage"));
        }
        return lines;
    }

    static Lines GetMembers()
    {
        Lines names;
        for (int row = 0; row < UI::CustomListBox(Chat, "clbPlayerList").GetCount(); ++row)
        {
            names.push_back(InRow<UI::TextLabel>(Chat, "clbPlayerList", row, "txtPlayerListName_Channel")
                                ->GetText()
                                .str());
        }
        // Sorted, so that the tests compare who is there and not the order in which the list shows
        // them.
        std::ranges::sort(names);
        return names;
    }

    /// "name/what he does" of each row.
    static Lines GetContacts(FriendsListPopup::Category category)
    {
        // The value of the category is used as the row of the outer list, and that row holds the
        // inner list with its players. The order of the enumeration must therefore match the order
        // of the rows.
        InRow<UI::CustomListBox> list(Friends, "FriendsListBox", category, "FriendsListBox_SubItemList");
        Lines rows;
        for (int row = 0; row < list->GetCount(); ++row)
        {
            UI::TextLabel name, status;
            UI::CustomListBoxItem item;
            // Both labels are registered before the item is bound to the row, since binding is
            // what connects them with that row's widgets. Their texts can be read only afterwards.
            item.RegisterProxy(name, "txtPlayerName");
            item.RegisterProxy(status, "txtPlayerStatus");
            list->BindCustomItem(row, item);
            rows.push_back(name.GetText().str() + u'/' + status.GetText().str());
        }
        return rows;
    }

    // Ann asks by command and Bob accepts at his own machine. The closing Read drops the lines
    // this has caused, so the caller's next Read starts with its own.
    void BefriendBob()
    {
        Write(u"/friend Bob");
        const UserId ann = IdOf(Ann);
        FriendsOf(Bob).AcceptFriend(Net::LocalController, ann);
        Read();
    }

    void LetBobHostWithPassword()
    {
        lan->Games(Bob).HostWithPassword(Net::AdvertisementInfo::Service::Online, u"Theirs", 0, u"4p_demo", 8,
                                         GetGoodSettings().ToString(), u"secret");
        Run(8);
    }

    /// False when it isn't shown within a minute.
    bool WaitForNotification(const std::u16string& text)
    {
        // Gives up after 60 rounds. The text is compared once more after the loop, so a
        // notification that appears in the last round still counts.
        for (int i = 0; i < 60 && GetText(Widget, "MsgButton") != text; ++i)
        {
            run.RunFrame(1);
            Run(1);
        }
        return GetText(Widget, "MsgButton") == text;
    }

    Net::Online* online = nullptr;

private:
    // The first row of the history that Read has not returned yet.
    int mRead = 0;
};
}

TEST_F(OnlineChat, LinesAndWhispersGoBothWays)
{
    EXPECT_EQ(Read(), (Lines{u"Ann has joined the channel.", u"Bob has joined the channel.",
                             u"Cyril has joined the channel."}));
    EXPECT_EQ(GetMembers(), (Lines{u"Ann", u"Bob", u"Cyril"}));

    // The listener is made right after Cyril's machine is chosen, so it collects the whispers that
    // reach him. It stays until the end of the exchange and must remain empty.
    lan->At(Cyril);
    const auto overheard = std::make_unique<Net::Heard<Net::WhisperReceivedEvent>>();
    // The percent signs look like placeholders; the line must come out as it was typed.
    Write(u"100%1% %s");
    ChatOf(Bob).SendText(GetChannel(), u"hello");
    EXPECT_EQ(Read(), (Lines{u"Ann:100%1% %s", u"Bob:hello"}));

    ChatOf(Bob).SendWhisperToName(u"Ann", u"psst");
    EXPECT_EQ(Read(), Lines{u"Bob whispers:psst"});
    EXPECT_EQ(GetText(Widget, "MsgButton"), u"") << "the chat is on the screen";
    // No name is given: /r answers Bob, who whispered last. The name in the next line is unknown
    // to the service, which leads to a notice and not to a whisper.
    Write(u"/r yes?");
    Write(u"/w Nobody hi");
    EXPECT_EQ(Read(), (Lines{u"To Bob:yes?", u"There is no player called Nobody."}));
    EXPECT_TRUE(overheard->empty());

    // With the chat off the screen, the same kind of whisper now has to appear on the widget's
    // button.
    Click(Tabs, "GameSetupTab");
    ChatOf(Bob).SendWhisperToName(u"Ann", u"still there?");
    EXPECT_TRUE(WaitForNotification(u"Bob: still there?"));
}

TEST_F(OnlineChat, AWhisperGoesToTheAccountWhateverStrangersCallThemselves)
{
    Click(Tabs, "GameSetupTab");
    HostHere(MatchCategory::Classic, "Online_RadioButton");
    ChooseMap("4p_demo");
    const UserId cyril = IdOf(Cyril);
    // Cyril keeps his id and takes the name Bob, so a whisper sent by name could reach the wrong
    // one of the two.
    Net::AccountInternal::Get().OnSelectProfile({true, {Net::LocalController, cyril, u"Bob"}});
    std::vector<Net::AdvertisementInfo> games;
    online->RunUntil([&] {
        lan->Games(Cyril).GetAdvertisements(Net::AdvertisementInterface::Source::Online, games);
        return !games.empty();
    });
    lan->Games(Cyril).Join(games.at(0));
    Run(8);
    // Makes sure that Ann's match really knows Cyril as Bob; otherwise the rest would prove
    // nothing.
    ASSERT_EQ(lan->Match(Ann).FindSlot(cyril)->name, u"Bob");

    const auto bobHears = lan->Listen<Net::WhisperReceivedEvent>(Bob);
    const auto cyrilHears = lan->Listen<Net::WhisperReceivedEvent>(Cyril);
    // The listeners above belong to the other machines, so Ann's has to be chosen again before she
    // speaks.
    lan->At(Ann);
    Say(u"/whisper Bob psst");
    Run(3);
    // Nobody has whispered to Ann in this test, so /r goes to the player she whispered to last.
    // Both lines must reach the real Bob.
    Say(u"/r psst");
    Run(3);
    EXPECT_EQ(bobHears->size(), 2u);
    EXPECT_TRUE(cyrilHears->empty());
}

TEST_F(OnlineChat, ThePlayerChangesChannelsAndComesBackToTheLastOne)
{
    const uint32_t first = GetChannel();
    Read();
    // The box is ticked at first, so this click turns the lines about coming and going off. The
    // list of members must follow all the same.
    Click(Chat, "chkShowJoinQuits");
    ChatOf(Cyril).LeaveChannel(first);
    EXPECT_EQ(Read(), Lines{});
    EXPECT_EQ(GetMembers(), (Lines{u"Ann", u"Bob"}));

    // Joining the channel one is already in, by its shown name, must leave the channel as it is.
    Write(u"/join " + GetText(Tabs, "lbChannelName"));
    EXPECT_EQ(GetChannel(), first);

    // The open list stays as it is, whoever comes.
    UI::TextComboBox channels(Chat, "cboChannelList");
    // Takes the first entry that is not the current channel: entry 1 when Ann's is entry 0,
    // otherwise entry 0.
    const int own = channels->GetSelectedIndex(), other = own == 0 ? 1 : 0;
    Click(Chat, "cboChannelList");
    ChatOf(Cyril).JoinChannel(first);
    Run(2);
    // Cyril is back and makes three, but the open list still says two. Had it been rebuilt, the
    // entry could move away before the click below.
    EXPECT_TRUE(channels->GetItemText(own).str().ends_with(u" (2)"));
    Click(channels->GetItemRect(other));
    Run(2);
    const uint32_t second = GetChannel();
    EXPECT_EQ(second, channels->GetItemData(other));
    EXPECT_EQ(channels->GetSelectedIndex(), other);
    EXPECT_EQ(GetMembers(), Lines{u"Ann"});

    for (int visit = 0; visit < 8; ++visit) // chance would not find it so often
    {
        ChatOf(Ann).LeaveChannel(second);
        Run(1);
        // Being in no channel in between proves that the next update joins anew and doesn't just
        // find the old membership.
        ASSERT_EQ(GetChannel(), Net::NoChatChannel);
        GetMenus().UpdateOnlineTabs();
        Run(1);
        ASSERT_EQ(GetChannel(), second);
    }
    EXPECT_FALSE(UI::CheckButton(Chat, "chkShowJoinQuits").IsChecked());
}

TEST_F(OnlineChat, ContactsMoveThroughTheListOfFriends)
{
    using enum FriendsListPopup::Category;
    const UserId ann = IdOf(Ann);
    Read();
    Write(u"/friend Bob");
    FriendsOf(Cyril).AddFriendByName(Net::LocalController, u"Ann");
    // A request sent and a request received have different notices, and they end up in different
    // categories of the list.
    EXPECT_EQ(Read(), (Lines{u"You have asked Bob to be your friend.", u"Cyril wants to be your friend."}));
    EXPECT_EQ(GetContacts(RequestsSent).size(), 1u);
    EXPECT_EQ(GetContacts(RequestsReceived).size(), 1u);

    ASSERT_TRUE(WaitForNotification(u"Cyril wants to be your friend."));
    Click(Widget, "MsgButton");
    ASSERT_TRUE(IsShown("FriendRequest"));
    Click("FriendRequest", "btnAccept");
    // Ann accepted Cyril's request by hand; here Bob accepts hers, so both directions lead to the
    // same category.
    FriendsOf(Bob).AcceptFriend(Net::LocalController, ann);
    Run(2);
    FriendsOf(Bob).SetPresence(Net::LocalController, Presence::ReadingNews);
    Read();
    EXPECT_EQ(GetContacts(FriendsOnline), (Lines{u"Bob/Reading the news", u"Cyril/Online"}));
    EXPECT_EQ(InRow<UI::TextLabel>(Friends, "FriendsListBox", FriendsOnline, "CategoryName")->GetText().str(),
              u"Online (2)");

    lan->Stop(Cyril); // without a goodbye
    Run(2);
    // Other lines may come with it, so this one is counted: the loss of the connection must be
    // told exactly once.
    EXPECT_EQ(std::ranges::count(Read(), u"Cyril is offline."), 1);
    EXPECT_EQ(GetContacts(FriendsOffline), Lines{u"Cyril/Offline"});

    Write(u"/ignore Bob");
    Read();
    // Bob tries both ways, the channel and the whisper, because ignoring him has to silence the
    // two of them.
    ChatOf(Bob).SendText(GetChannel(), u"hello?");
    ChatOf(Bob).SendWhisperToName(u"Ann", u"hello?");
    EXPECT_EQ(Read(), Lines{});
    EXPECT_EQ(GetContacts(FriendsOnline), Lines{});
    EXPECT_EQ(GetContacts(IgnoredPlayers).size(), 1u);
}

TEST_F(OnlineChat, AllRequestsAreDeclinedAtOnce)
{
    FriendsOf(Bob).AddFriendByName(Net::LocalController, u"Ann");
    FriendsOf(Cyril).AddFriendByName(Net::LocalController, u"Ann");
    // Drops the notices about the two requests, so that the Read below returns just the answers.
    Read();
    Click(Chat, "ContactsButton");
    Click(Chat, "PendingFriendsListButton");
    Click(Chat, "DeclineAllPending");
    EXPECT_EQ(Read(), (Lines{u"You have declined Bob's request.", u"You have declined Cyril's request."}));
    EXPECT_EQ(GetContacts(FriendsListPopup::RequestsReceived), Lines{});
}

TEST_F(OnlineChat, AnInvitationLeadsIntoTheFriendsLockedGame)
{
    BefriendBob();
    LetBobHostWithPassword();
    // The id and the password of the match travel with the invitation, so Ann can enter the locked
    // game without typing anything. A failed ASSERT in here leaves the lambda, not the test.
    const auto invite = [this] {
        const UserId ann = IdOf(Ann);
        Net::MatchInfo match;
        ASSERT_TRUE(lan->Lobby(Bob).GetMatchInfo(match));
        lan->At(Bob).GetInvitationInterface()->ExtendInvitation(Net::InvitationInfo::Game, match.matchId, ann,
                                                                match.password, 1);
        Run(2);
    };
    // Ann's answers go back to the one who invited, so the listener is made at Bob's machine
    // before the first invitation.
    lan->At(Bob);
    const auto replies = std::make_unique<Net::Heard<Net::ReplyToInvitationReceivedEvent>>();
    invite();
    ASSERT_TRUE(IsShown(Box));
    Click(Box, "btnNo");
    invite();
    Click(Box, "btnYes");
    Run(8);
    ASSERT_EQ(replies->size(), 2u);
    // The button No arrives as reply 2 and Yes as reply 1.
    EXPECT_EQ(replies->at(0).reply, 2u);
    EXPECT_EQ(replies->at(1).reply, 1u);
    EXPECT_TRUE(IsShown(Setup));
    EXPECT_EQ(GetMenus().GetCurrentTab(), TabBarForm::Games);
}

TEST_F(OnlineChat, TheChatGoesOnWhenTheServiceIsBack)
{
    const uint32_t channel = GetChannel();
    BefriendBob();
    online->service.reset();
    Run(5);
    online->StartService();
    // The service has only just started and Ann is not signed in again, so the tab has to stay
    // shut for now.
    EXPECT_FALSE(GetMenus().CanSelectTab(TabBarForm::Chat));
    online->Run(900); // the programs come back one by one
    Click(Tabs, "ChatTab");
    EXPECT_EQ(GetChannel(), channel);
    EXPECT_EQ(GetMenus().GetCurrentTab(), TabBarForm::Chat);
    EXPECT_EQ(GetMembers(), (Lines{u"Ann", u"Bob", u"Cyril"}));
    EXPECT_EQ(GetContacts(FriendsListPopup::FriendsOnline).size(), 1u);
    // Drops the lines written during the break, so that the last check sees the new line alone.
    Read();
    Write(u"back");
    EXPECT_EQ(Read(), Lines{u"Ann:back"});
}
