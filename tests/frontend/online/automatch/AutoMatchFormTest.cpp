/*
 * Tests the automatch screen with one real set of menus, Anna's, while the test itself plays the
 * other machines through their network interfaces. SetUp writes the map list, starts the service
 * and four players, and leaves Anna in the browser; tests then click her widgets, send team
 * messages as someone else and compare short texts that describe the lists. The machines share one
 * process, so net->At chooses whose turn it is, and Run and Click switch back to Anna before they
 * act. Time passes only in Run and in the net's own calls, so an effect that needs the network
 * shows after one of these.
 */
#include "frontend/online/automatch/AutoMatchForm.h"
#include "frontend/Menus.h"

#include <fstream>

#include "tests/frontend/core/MenusRun.h"
#include "tests/net/Online.h"
#include "tests/support/Mutator.h"

#include "app/StatsReports.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/online/Invitations.h"
#include "frontend/setup/Lobby.h"
#include "frontend/setup/MatchSetupHelpers.h"
#include "kits/calc/Text.h"
#include "net/features/InvitationInterface.h"

namespace
{
constexpr const char *Screen = AutoMatchForm::Name, *Browser = "OnlineSelectGame", *Box = "MessageBoxPopup";
// Machine numbers, which also index Names.
constexpr int Anna = 0, Ben = 1, Cleo = 2, Dan = 3;
constexpr const char16_t* Names[] = {u"anna", u"ben", u"cleo", u"dan"};
constexpr int Allies = 0, Axis = 1, Vanguard = 3, Any = 255;
// Match types, as in the first column of maps.
constexpr int TeamOfTwo = 5, Operation = 11;

/// Anna has the menus and stands in the browser. The other machines have none: the test is their player.
class AutoMatchTest : public testing::Test
{
protected:
    // The order matters: the list must be written before the service starts, and each machine must
    // be the current one when it reports its version. A subclass changes maps in its constructor,
    // which runs before this.
    void SetUp() override
    {
        ASSERT_TRUE(StartMenus(run));
        GetMenus().ResetForms();

        Net::NetworkManager::Destroy();
        net.emplace();
        if (!maps.empty()) // else the service writes its examples
        {
            // The temporary stream closes at the end of the statement, so the file is complete
            // when the service starts.
            std::ofstream(net->GetServiceFolder() + "maps.txt") << maps;
        }
        net->StartService();
        for (int machine : {Dan, Cleo, Ben, Anna})
        {
            net->StartPlayer(machine, Names[machine]);
            net->At(machine);
            StatsReports::ReportVersionInfo(*GameAppData::Get());
        }
        // Listening begins before a test acts, so BenGot can look back over the whole test until
        // someone clears the list.
        bensData = net->Listen<Net::AutomatchReceivedPartyDataEvent>(Ben);
        net->At(Anna);
        GetMenus().EnterOnlineTabs(UIFrontEnd::GameList, TabBarForm::Games);
        Run(0.1f);
    }

    void TearDown() override
    {
        net->At(Anna);
        UI::ScreenManager::i()->DeactivateAllScreens();
    }

    static UIFrontEnd& GetMenus() { return *UIFrontEnd::Get(); }
    static AutoMatchForm& GetForm() { return *UIFrontEnd::Find<AutoMatchForm>(Screen); }
    static bool IsShown(const char* screen) { return MenusRun::IsShown(screen); }
    // Has a side effect: the given machine stays the current one until the next switch.
    Net::AutomatchInterface& Automatch(int machine) { return *net->At(machine).GetAutomatchInterface(); }
    // The log is the only sign used, and it stays true once the line is written, so from then on
    // Run does nothing.
    bool IsStarting() { return run.log.Contains("PopulateGameInfo - random seed"); }

    /// Ends early when a match is to start.
    void Run(float seconds)
    {
        // Time moves in steps of 0.05 seconds, so Run(1) is about 20 rounds of network and menus.
        constexpr float step = 0.05f;
        for (float left = seconds; left > 0 && !IsStarting(); left -= step)
        {
            net->At(Anna);
            net->Run(step);
            // Asked again because the step just made may have started the match; the menus then
            // get no further frame.
            if (!IsStarting())
            {
                run.RunFrame(0);
            }
            // A tip could lie over the widget that a test clicks next.
            UI::ScreenManager::i()->DeactivateScreen("ScreenTipPopup");
        }
    }

    // Hits the middle of the rectangle, lets a frame handle it, then gives the network a second to
    // answer.
    void Click(const UI::Rect2f& rect)
    {
        net->At(Anna);
        run.Click((rect.xmin + rect.xmax) / 2, (rect.ymin + rect.ymax) / 2);
        run.RunFrame(0);
        Run(1);
    }
    void Click(const char* screen, const char* widget) { Click(UI::GenericWidget(screen, widget).GetRect()); }

    void Open() { Click("OstraOnlineTabs", "TeamMatchButton"); }

    // Looks the row up by its data, because the rows shift with the maps that are installed.
    void ChooseType(int matchType)
    {
        UI::CustomComboBox types(Screen, "MatchTypeListBox");
        types->SelectItem(types->FindItemData(uint32_t(matchType)));
        Run(1);
    }

    void ChooseArmy(int army)
    {
        const UI::CustomListBox list(Screen, "RaceListBox");
        Click(list.GetItemRect(list.FindItemData(uint32_t(army))));
    }

    // Rows count the maps that are shown for the chosen type, leaving out those that aren't
    // installed. A click turns the mark over, so a second one takes the veto back.
    void ClickMap(int row)
    {
        Click(InListRow<UI::CheckButton>(Screen, "MapVetoListBox", row, "MapCheckBox")->GetRect());
    }

    static std::vector<int> GetItems(const UI::ListBox& list)
    {
        std::vector<int> items;
        for (int i = 0; i < list.GetItemCount(); ++i)
        {
            items.push_back(int(list.GetItemData(i)));
        }
        return items;
    }
    static std::vector<int> GetArmies() { return GetItems(UI::CustomListBox(Screen, "RaceListBox")); }
    static int GetArmy()
    {
        // With nothing selected a negative index turns into a huge one, and at() throws instead of
        // reading outside the list.
        return GetArmies().at(size_t(UI::CustomListBox(Screen, "RaceListBox").GetSelectedIndex()));
    }

    /// "x" for each map that may be played, "-" for a veto.
    static std::string GetMaps()
    {
        std::string marks;
        for (int i = 0; i < UI::CustomListBox(Screen, "MapVetoListBox").GetItemCount(); ++i)
        {
            marks += InListRow<UI::CheckButton>(Screen, "MapVetoListBox", i, "MapCheckBox")->IsChecked()
                         ? 'x'
                         : '-';
        }
        return marks;
    }

    /// "+" for a free place, brackets around the invited.
    static std::string GetTeam()
    {
        std::string team;
        for (int i = 0; i < UI::CustomListBox(Screen, "TeamListBox").GetItemCount(); ++i)
        {
            InListRow<UI::TextLabel> name(Screen, "TeamListBox", i, "TeamPlayerName");
            const std::string text = ToUtf8(name->GetText().str());
            const bool isFree =
                InListRow<UI::Button>(Screen, "TeamListBox", i, "TeamInviteGroup")->IsVisible();
            // A team of two gives "anna (ben)" while Ben is invited, "anna ben" once he has joined
            // and "anna +" when the place is free.
            team += (i ? " " : "") + (isFree ? "+" : name->IsEnabled() ? text : "(" + text + ")");
        }
        return team;
    }

    // Needs at least one line in the history.
    static std::u16string GetLastLine()
    {
        const int count = UI::CustomListBox(Screen, "clbChatHistory").GetItemCount();
        return InListRow<UI::TextLabel>(Screen, "clbChatHistory", count - 1, "txtMessage")->GetText().str();
    }

    static bool CanSearch() { return UI::Button(Screen, "AutomatchButton").IsEnabled(); }

    // What Anna's machine calls its own version. Sent by Ben unchanged it matches hers, so a test
    // alters a single field to see whether that one matters.
    Net::ModInfo GetIdentity()
    {
        Net::ModInfo identity;
        net->Games(Anna).GetVersionInfo(identity);
        return identity;
    }

    // Stops the test with an exception if the message can't be written.
    void Send(int machine, const AutomatchMessage& message)
    {
        Automatch(machine).SendTeamData(WriteAutomatchMessage(message).value());
        Run(1);
    }

    /// The newest message of that kind that Ben has got.
    template<class T> T BenGot()
    {
        // Goes backwards, so a later message hides earlier ones of its kind. Finding none throws,
        // since a default value might pass for an answer.
        for (auto event = bensData->rbegin(); event != bensData->rend(); ++event)
        {
            if (const auto message = ReadAutomatchMessage(event->data);
                std::holds_alternative<T>(message.value()))
            {
                return std::get<T>(*message);
            }
        }
        throw std::runtime_error("Ben has got no such message");
    }

    void Answer(int machine, int leader, Invitations::Reply answer)
    {
        const UserId sender = net->User(leader);
        net->At(machine).GetInvitationInterface()->ReplyToInvitation(Net::InvitationInfo::Party, sender,
                                                                     answer);
        Run(2);
    }

    void InviteBen()
    {
        UserId ben = UserId::None; // she knows him, as she would a friend
        // The name is looked up over the network, so the question is repeated until the id is
        // there.
        ASSERT_TRUE(net->RunUntil([&] {
            net->Account(Anna).GetUserID(u"ben", ben);
            return ben != UserId::None;
        }));
        GetForm().BeginAutomatchSetup(AutoMatchRole::InviteToParty, {ben});
        Run(2);
        ASSERT_TRUE(IsShown(Screen));
        ASSERT_EQ(GetTeam(), "anna (ben)");
    }

    void LeadTeamWithBen()
    {
        InviteBen();
        Answer(Ben, Anna, Invitations::Accept);
        ASSERT_EQ(GetTeam(), "anna ben");
    }

    /// Anna's question is on the screen.
    void LetBenInvite()
    {
        const UserId anna = net->User(Anna);
        // The team needs its id before the invitation can name it, hence the pause between the
        // two.
        Automatch(Ben).CreateParty();
        Run(1);
        net->At(Ben).GetInvitationInterface()->ExtendInvitation(Net::InvitationInfo::Party,
                                                                Automatch(Ben).GetTeamID(), anna, {}, 0);
        Run(1);
        ASSERT_TRUE(IsShown(Box));
    }

    void JoinBensTeam()
    {
        LetBenInvite();
        Click(Box, "btnYes");
        ASSERT_TRUE(IsShown(Screen));
    }

    // Puts a machine without menus into the search, alone in a team of its own and with no vetoes.
    void Search(int machine, int matchType, int army)
    {
        net->At(Anna);
        // Built while Anna is current; the machine then searches with the same default settings as
        // hers.
        const std::string settings = MatchSetupHelpers::BuildDefaultSettings();
        Automatch(machine).CreateParty();
        Run(1);
        const Net::AutomatchRaceSelection race{net->User(machine), uint8_t(army)};
        ASSERT_TRUE(Automatch(machine).StartPolling(uint8_t(matchType), {race}, {}, settings));
        Run(0.2f);
    }

    // Each line is a match type, a tab and a map. Type 3 has only a map that isn't installed and
    // so is not offered, while type 5 keeps its other two. Team messages name a map by its line,
    // counted from 1: 6 is 4p_demo for type 5, and 7 is 8p_demo.
    std::string maps = "1\t2p_demo\n1\t4p_demo\n5\tnot here\n1\t8p_demo\n3\tnot here\n"
                       "5\t4p_demo\n5\t8p_demo\n6\t8p_demo\n11\t8p_demo\n";
    // Members are destroyed from the last to the first: the listener goes before the net it
    // listens to, and the application goes after both.
    RunningApp run{"nomovies"};
    std::optional<Net::Online> net;
    std::unique_ptr<Net::Heard<Net::AutomatchReceivedPartyDataEvent>> bensData;
};

// Its only map isn't installed, so there is no type to search for.
struct AutoMatchWithoutMaps : AutoMatchTest
{
    AutoMatchWithoutMaps() { maps = "1\tnot here\n"; }
};
}

TEST_F(AutoMatchTest, OffersWhatIsInstalledAndRemembersTheChoices)
{
    LCSetInt(*ProfileTable("AutoMatch"), "Race", Vanguard);
    Open();
    EXPECT_EQ(GetItems(*UI::CustomComboBox(Screen, "MatchTypeListBox").GetCustomListBox()),
              (std::vector{1, 5, 6, 11}));
    EXPECT_EQ(GetArmies(), (std::vector{Any, 0, 1, 2, 3}));
    EXPECT_EQ(GetArmy(), Vanguard);
    EXPECT_EQ(GetTeam(), "anna");
    EXPECT_TRUE(CanSearch());
    EXPECT_FALSE(GetForm().ShowsChat());

    ChooseType(6);
    EXPECT_EQ(GetTeam(), "anna + +");
    // Type 6 has three places, and a team with free ones can't search. An operation can be
    // searched for alone.
    EXPECT_FALSE(CanSearch());
    EXPECT_TRUE(GetForm().ShowsChat());
    ChooseType(Operation);
    EXPECT_EQ(GetArmies(), (std::vector{Any, Allies, Axis}));
    EXPECT_FALSE(UI::Button(Screen, "btnCustomizeArmy").IsEnabled());
    EXPECT_TRUE(CanSearch());
    ClickMap(0); // the only one
    EXPECT_FALSE(CanSearch());

    ChooseType(1);
    ChooseArmy(Axis);
    // There are two vetoes for this type. Rows 2 and 0 use them up, so the click on row 1 changes
    // nothing.
    for (int row : {2, 0, 1})
    {
        ClickMap(row);
    }
    EXPECT_EQ(GetMaps(), "-x-");
    Click(Screen, "BackButton");
    EXPECT_TRUE(IsShown(Browser));
    EXPECT_FALSE(Automatch(Anna).IsInTeam());

    Open();
    EXPECT_EQ(GetArmy(), Axis);
    EXPECT_EQ(GetMaps(), "-x-");
    // Differs from what was stored on leaving, so the refilled lists must take the army from the
    // screen and not from the profile.
    ChooseArmy(Allies);
    Net::DispatchEvent(Net::GetAutomatchMapsEvent({})); // the old ones have been fetched anew
    EXPECT_EQ(GetArmy(), Allies);
    EXPECT_EQ(GetMaps(), "-x-");

    Click(Screen, "BackButton");
    // The entry tells whether the map may be played. With false here all three would be vetoed,
    // but rows 0 and 1 use up both vetoes and row 2 stays playable.
    LCSetBool(*ProfileTable("AutoMatch"), "Veto_4p_demo", false);
    Open();
    EXPECT_EQ(GetMaps(), "--x");
}

TEST_F(AutoMatchTest, PlayNowSearchesAndTheHostStartsAtOnce)
{
    // Cleo must not show in Anna's numbers: the axis pool stays 0 there, and the random pool holds
    // 1, Anna herself.
    Search(Cleo, Operation, Axis); // another pool
    Click("OnlineWidget", "btnPlayNow");
    Run(1);
    ASSERT_TRUE(IsShown(Screen));
    EXPECT_FALSE(IsShown(Box));
    EXPECT_TRUE(Automatch(Anna).IsPolling());

    // The same button stops a search and starts it. The maps are changed in between, leaving only
    // row 0, 2p_demo, which is then the map of the match.
    Click(Screen, "AutomatchButton");
    EXPECT_FALSE(Automatch(Anna).IsPolling());
    ClickMap(1);
    ClickMap(2);
    Click(Screen, "AutomatchButton");
    EXPECT_EQ(MenusRun::GetText("OstraOnlineTabs", "StatusRandomPoolSize_Num"), u"1");
    EXPECT_EQ(MenusRun::GetText("OstraOnlineTabs", "StatusAxisPoolSize_Num"), u"0");
    EXPECT_FALSE(UI::CustomListBox(Screen, "RaceListBox").IsEnabled());

    Search(Ben, 1, Vanguard);
    // An upper limit; Run returns as soon as the match starts.
    Run(30);
    ASSERT_TRUE(IsStarting());
    const GameInfo& info = GameAppData::Get()->gameInfo;
    EXPECT_TRUE(info.isAutomatch);
    EXPECT_EQ(info.matchCategory, 1);
    EXPECT_EQ(net->Match(Ben).mapName, u"2p_demo");
    EXPECT_EQ(GetMenus().GetRequest(), UIFrontEnd::StartMatch);
}

struct AutoMatchLackingAMap : AutoMatchTest
{
    AutoMatchLackingAMap() { maps = "1\t4p_demo\n1\t8p_demo\n1\tnot here\n1\t2p_demo\n5\tnor here\n"; }
};

// Two vetoes exist, and one that the player leaves over goes to the map that isn't installed. With
// only 4p_demo vetoed the list sent is 4p_demo and "not here"; once 8p_demo is vetoed too, no room
// is left for it.
TEST_F(AutoMatchLackingAMap, ItIsAvoidedWhereThePlayersVetoesLeaveRoom)
{
    Open();
    for (const auto& vetoes :
         {std::vector<std::u16string>{u"4p_demo", u"not here"}, {u"4p_demo", u"8p_demo"}})
    {
        // The comparison serves as the row: 0 in the first round, 1 in the second. The first veto
        // stays, so they add up.
        ClickMap(vetoes[1] == u"8p_demo");
        Click(Screen, "AutomatchButton");
        Net::AutomatchPartySettings settings;
        Net::AutomatchInfo info;
        ASSERT_TRUE(Automatch(Anna).GetStatus(settings, info));
        EXPECT_EQ(settings.vetoedMaps, vetoes);
        EXPECT_EQ(MenusRun::GetText("OstraOnlineTabs", "Status_EstimatedTime_Num"), u"?"); // no match yet
        Click(Screen, "AutomatchButton");
    }
}

struct AutoMatchWithExampleMaps : AutoMatchTest
{
    AutoMatchWithExampleMaps() { maps.clear(); }
};

TEST_F(AutoMatchWithExampleMaps, EveryTypeIsOffered)
{
    Open();
    EXPECT_EQ(GetItems(*UI::CustomComboBox(Screen, "MatchTypeListBox").GetCustomListBox()),
              (std::vector{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13}));
}

TEST_F(AutoMatchWithoutMaps, PlayNowGivesUp)
{
    Click("OnlineWidget", "btnPlayNow");
    // The box is still up after 50 seconds and has closed without a click by 62.
    Run(50);
    EXPECT_TRUE(IsShown(Box));
    Run(12);
    EXPECT_FALSE(IsShown(Box));
    EXPECT_FALSE(IsShown(Screen));
    EXPECT_FALSE(Automatch(Anna).IsInTeam());
}

TEST_F(AutoMatchTest, HostOfAnOperationAddsComputersAndStartsOverWhenAPlayerGoes)
{
    Open();
    ChooseType(Operation);
    ChooseArmy(Allies);
    Click(Screen, "AutomatchButton");
    Search(Ben, Operation, Allies);
    Search(Cleo, Operation, Axis);
    Search(Dan, Operation, Axis);
    // Waits up to 30 seconds for the host to fill the lobby to eight places.
    for (int i = 0; i < 60 && net->Match(Anna).slots.size() != 8; ++i)
    {
        Run(0.5f);
    }

    std::string seats;
    for (const Net::SlotInfo& slot : net->Match(Anna).slots)
    {
        const bool isComputer = slot.type == Net::SlotInfo::Type::Computer && slot.rankLevel == 1;
        // One mark for each place: h for a player, c for a computer of rank 1, a dash for the
        // rest, then the team. Each side should have two players, an empty place and a computer.
        seats += Fault::Format("%s%d ", isComputer ? "c" : slot.IsOccupied() ? "h" : "-", slot.team);
    }
    EXPECT_EQ(seats, "h0 h0 -0 c0 h1 h1 -1 c1 ");
    EXPECT_FALSE(IsStarting()); // the others have to be ready again

    // One player fewer ends the whole lobby: Anna leaves it and searches again, without starting a
    // match with those who remain.
    net->Lobby(Dan).Disconnect();
    Run(5);
    EXPECT_FALSE(IsStarting());
    EXPECT_TRUE(net->Lobby(Anna).IsIdle());
    EXPECT_TRUE(Automatch(Anna).IsPolling());
}

TEST_F(AutoMatchTest, GuestWhoLeavesTheScreenLeavesTheLobby)
{
    // Ben searches first and so becomes the host, which makes Anna the client.
    Search(Ben, 1, Axis);
    Open();
    Click(Screen, "AutomatchButton");
    Run(20); // Ben's machine never starts
    ASSERT_TRUE(run.log.Contains("automatch successful as Client"));
    Click(Screen, "BackButton");
    Run(3);
    EXPECT_TRUE(net->Lobby(Anna).IsIdle());
}

TEST_F(AutoMatchTest, LeaderGoesOnAloneWhenTheInvitedFriendDeclines)
{
    InviteBen();
    EXPECT_FALSE(CanSearch());
    Answer(Ben, Anna, Invitations::Decline);
    EXPECT_EQ(GetTeam(), "anna +");
    EXPECT_FALSE(CanSearch());
    // A declined invitation leaves the team of two with a free place; only a type for one player
    // lets her search alone.
    ChooseType(1);
    EXPECT_TRUE(CanSearch());
}

TEST_F(AutoMatchTest, LeaderCollectsTheArmiesAndTellsEveryChangeOnce)
{
    LeadTeamWithBen();
    EXPECT_EQ(BenGot<TeamAutomatchUIInfo>().matchType, TeamOfTwo);
    EXPECT_FALSE(CanSearch()); // Ben has not told his army

    Net::ModInfo identity = GetIdentity();
    // This field may differ without costing Ben his place, unlike the data checksum.
    identity.modDllFile = "other";
    Send(Ben, AutomatchRequestInfo{identity, 20, Any, {}});
    EXPECT_TRUE(CanSearch());

    // From here three messages are due: for Anna's army, for Ben's new army and for the veto. His
    // repeated request changes nothing, and the team settings he sends are ignored because he
    // doesn't lead.
    bensData->clear();
    ChooseArmy(Axis);
    EXPECT_EQ(BenGot<TeamAutomatchUIInfo>().factionID, 1);
    // Her choice of army calls for a new one from Ben, so his entry asks for it; the entry no
    // longer does after he has answered with Vanguard.
    EXPECT_TRUE(BenGot<TeamAutomatchUIInfo>().members.at(1).renew);
    Send(Ben, AutomatchRequestInfo{identity, 20, Vanguard, {}});
    Send(Ben, AutomatchRequestInfo{identity, 20, Vanguard, {}});
    Send(Ben, TeamAutomatchUIInfo{identity, 6, 0, {}, {}});
    ClickMap(1);
    EXPECT_EQ(bensData->size(), 3u);
    const auto info = BenGot<TeamAutomatchUIInfo>();
    EXPECT_EQ(info.matchType, TeamOfTwo);
    EXPECT_EQ(info.vetoedMaps, std::vector{7u});
    EXPECT_EQ(info.members.at(1), (AutomatchMemberRequest{net->User(Ben), 20, Vanguard, {}, false}));

    Click(Screen, "AutomatchButton");
    EXPECT_TRUE(Automatch(Ben).IsPolling());
    EXPECT_EQ(MenusRun::GetText("OstraOnlineTabs", "StatusAxisPoolSize_Num"), u"1"); // team, not players
    // A member's leaving stops the search but keeps the leader's army and vetoes.
    Automatch(Ben).LeaveParty();
    Run(2);
    EXPECT_FALSE(Automatch(Anna).IsPolling());
    EXPECT_EQ(GetTeam(), "anna +");
    EXPECT_EQ(GetArmy(), Axis);
    EXPECT_EQ(GetMaps(), "x-");
    EXPECT_EQ(GetLastLine(), Localizer::FormatText(563115, u"ben").str());
}

TEST_F(AutoMatchTest, MemberWithOtherFilesIsRemoved)
{
    LeadTeamWithBen();
    Net::ModInfo identity = GetIdentity();
    // Other data means another game, so the leader removes him as soon as his request arrives.
    ++identity.dataCRC;
    Send(Ben, AutomatchRequestInfo{identity, 20, Any, {}});
    EXPECT_EQ(GetTeam(), "anna +");
    EXPECT_EQ(GetLastLine(), Localizer::FormatText(563114, u"ben").str());
    EXPECT_FALSE(Automatch(Ben).IsInTeam());
}

TEST_F(AutoMatchTest, TeamChatsButKeepsCommandsToItself)
{
    LeadTeamWithBen();
    const auto heard = net->Listen<Net::AutomatchReceivedPartyTextEvent>(Ben);
    // The unknown command and the blanks are not sent. The last line must arrive unchanged, with
    // its spaces, and its percent sign must not be taken for a format.
    for (const char16_t* line : {u"/nonsense", u"  ", u" 100%s "})
    {
        UI::EditText(Screen, "txtChatEntry").SetText(line);
        Click(Screen, "btnSend");
    }
    ASSERT_EQ(heard->size(), 1u);
    EXPECT_EQ(heard->front().text, u" 100%s ");
    EXPECT_EQ(GetLastLine(), u" 100%s ");

    Automatch(Ben).SendTeamText(u"here");
    Run(1);
    EXPECT_EQ(GetLastLine(), u"here");
}

TEST_F(AutoMatchTest, MemberFollowsTheLeaderAndNobodyElse)
{
    JoinBensTeam();
    const UserId anna = net->User(Anna), ben = net->User(Ben), cleo = net->User(Cleo);
    // The leader names only himself, with Axis, and vetoes map 6, the first row of type 5. Anna
    // may then choose just Axis or Vanguard, and she reports her army because his list doesn't
    // hold it yet.
    TeamAutomatchUIInfo info{GetIdentity(), TeamOfTwo, 1, {6}, {{ben, 10, Axis, {}}}};
    Send(Ben, info);
    EXPECT_EQ(GetTeam(), "ben anna");
    EXPECT_EQ(GetForm().GetSelectedMatchType(), TeamOfTwo);
    EXPECT_EQ(GetMaps(), "-x");
    EXPECT_EQ(GetArmies(), (std::vector{Axis, Vanguard}));
    EXPECT_EQ(BenGot<AutomatchRequestInfo>().army, Vanguard);
    EXPECT_FALSE(CanSearch());

    ChooseArmy(Axis);
    EXPECT_EQ(BenGot<AutomatchRequestInfo>().army, Axis);
    bensData->clear();
    // Now the leader's list holds what Anna has chosen. An answer to that would keep the two
    // sending for ever.
    info.members.push_back({anna, 10, Axis, {}});
    Send(Ben, info);
    EXPECT_TRUE(bensData->empty()); // the two agree

    net->At(Ben).GetInvitationInterface()->ExtendInvitation(Net::InvitationInfo::Party,
                                                            Automatch(Ben).GetTeamID(), cleo, {}, 0);
    Run(1);
    Answer(Cleo, Ben, Invitations::Accept);
    // Cleo is in the team but doesn't lead it, so neither her match type nor her claim of a
    // missing route may move Anna.
    Send(Cleo, TeamAutomatchUIInfo{GetIdentity(), 2, 0, {}, {}});
    Send(Cleo, AutomatchSystemMessage{{anna, u"anna"}, AutomatchSystemMessage::NoRoute, {{ben, u"ben"}}});
    EXPECT_TRUE(IsShown(Screen));
    EXPECT_FALSE(IsShown(Box));

    info.matchType = 2; // has no map
    Send(Ben, info);
    EXPECT_TRUE(IsShown(Browser));
}

TEST_F(AutoMatchTest, MutatedWordsOfTheTeamLeaveTheMenusUsable)
{
    const UserId anna = net->User(Anna), ben = net->User(Ben);
    const ByteVector samples[] = {
        *WriteAutomatchMessage(TeamAutomatchUIInfo{
            GetIdentity(), TeamOfTwo, 1, {6}, {{ben, 10, Axis, {}}, {anna, 10, Axis, {}}}}),
        *WriteAutomatchMessage(
            AutomatchSystemMessage{{ben, u"ben"}, AutomatchSystemMessage::PartyChanged, {{anna, u"anna"}}})};
    Mutator mutator;
    const auto send = [&](const ByteVector& good) {
        constexpr size_t behindIdentity = 50; // bytes from the end: a member with other files must go
        // Spares the front of the message: one of 200 bytes gets offset 150, one of 40 bytes gets
        // 4, so at least the first four bytes stay.
        Automatch(Ben).SendTeamData(
            mutator.Mutate(good, good.size() - std::min(good.size() - 4, behindIdentity)));
        Run(0.05f);
    };
    for (int round = 0; round < Mutator::Rounds(100); ++round)
    {
        // A changed message can make Anna leave, for example by naming a type without maps. She
        // has to be back in the team before the next one can reach her.
        if (!IsShown(Screen)) // the leader wanted what isn't installed here
        {
            Automatch(Ben).LeaveParty();
            Run(1);
            JoinBensTeam();
        }
        send(samples[round % 2]);
    }
    Automatch(Ben).LeaveParty();
    Run(2);
    ASSERT_TRUE(IsShown(Browser));

    LeadTeamWithBen();
    // Ends early if the leader has removed Ben; LeaveParty below covers the case where he is still
    // there.
    for (int round = 0; round < Mutator::Rounds(50) && Automatch(Ben).IsInTeam(); ++round)
    {
        // The 40 bytes at the end give the mutator material behind the identity, which has to stay
        // whole.
        send(*WriteAutomatchMessage(AutomatchRequestInfo{GetIdentity(), 20, Any, ByteVector(40)}));
    }
    Automatch(Ben).LeaveParty();
    Run(2);
    EXPECT_EQ(GetTeam(), "anna +");
}

TEST_F(AutoMatchTest, MemberTakesTheLeadersWordThatCameBeforeTheScreen)
{
    Open();
    Click(Screen, "BackButton");
    LetBenInvite();
    const UserId ben = net->User(Ben);
    // Answered directly and not through Answer, which would run frames. The leader's message has
    // to arrive before the screen has had one.
    net->At(Anna).GetInvitationInterface()->ReplyToInvitation(Net::InvitationInfo::Party, ben,
                                                              Net::InvitationInfo::Accepted);
    GetForm().BeginAutomatchSetup(AutoMatchRole::JoinParty, {});
    net->Run(1); // no frame meanwhile
    const TeamAutomatchUIInfo info{GetIdentity(), TeamOfTwo, 1, {6}, {{ben, 10, Axis, {}}}};
    Automatch(Ben).SendTeamData(WriteAutomatchMessage(info).value());
    net->Run(1);
    // The first frames since joining: the form has to catch up with the settings received before
    // them.
    Run(1);
    EXPECT_EQ(GetMaps(), "-x");
    EXPECT_EQ(BenGot<AutomatchRequestInfo>().army, Vanguard);
}

TEST_F(AutoMatchTest, MemberIsBackInTheBrowserWhenRemovedOrLeftAlone)
{
    JoinBensTeam();
    Automatch(Ben).LeaveParty();
    Run(2);
    EXPECT_TRUE(IsShown(Browser));
    EXPECT_FALSE(IsShown(Box));

    JoinBensTeam();
    const UserId anna = net->User(Anna);
    // Being removed brings a message, while a team that its leader has left just closes the
    // screen.
    Automatch(Ben).RemoveMember(anna);
    Run(2);
    EXPECT_TRUE(IsShown(Browser));
    EXPECT_EQ(MenusRun::GetMessage(), Localizer::GetString(563111).str());
}

TEST_F(AutoMatchTest, MemberWhoCannotReachTheLeaderLeaves)
{
    // Cut before the invitation, which still arrives; only the direct way between the two machines
    // is missing. Anna leaves by herself within 15 seconds and tells Ben why.
    net->network.SetConnected(net->GetAddress(Anna), net->GetAddress(Ben), false);
    JoinBensTeam();
    Run(15);
    EXPECT_TRUE(IsShown(Browser));
    EXPECT_EQ(MenusRun::GetMessage(), Localizer::FormatText(563113, u"ben").str());
    EXPECT_EQ(BenGot<AutomatchSystemMessage>().type, AutomatchSystemMessage::NoRoute);
}
