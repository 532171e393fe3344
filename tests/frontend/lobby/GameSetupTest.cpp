/*
 * Tests the form in which a match is set up, on several machines joined by a simulated network:
 * seats, maps, rules, chat, the countdown and the start. Machine 0 has the menus; the others act
 * as guests after HostHere and LetJoin, or machine 1 as the host after JoinThere. Run lets time
 * pass, in which changes travel between the machines and the countdown goes on. Seats are compared
 * as a string from DescribeSeats, and the start is checked in GameInfo or in the raw messages that
 * MakeStartMessage writes and SetupMessages reads.
 */
#include "LobbyRun.h"

#include "frontend/panels/OnlineChatHandler.h"
#include "tests/support/Mutator.h"

namespace
{
using Type = Net::SlotInfo::Type;
using GameSetup = LobbyRun;

/// One letter for each seat: human, open, closed, or the level of a computer.
std::string DescribeSeats(const Net::MatchInfo& match)
{
    // Seats 0 to 3 are one side and 4 to 7 the other. "Ho--11--" is a map for four: a human and an
    // open seat against two computers of level 1, with seats 2, 3, 6 and 7 closed. Computers are
    // tested first, and whatever is neither closed nor open counts as human. Levels must be single
    // digits.
    std::string seats;
    for (const Net::SlotInfo& slot : match.slots)
    {
        seats += slot.type == Type::Computer ? char('0' + slot.rankLevel)
                 : slot.type == Type::Closed ? '-'
                 : Lobby::IsOpen(slot)       ? 'o'
                                             : 'H';
    }
    return seats;
}

// Writes the type into the first four bytes and the record behind it, which is why the readers in
// these tests begin at offset 4.
ByteVector MakeStartMessage(const MatchStartRecord& record)
{
    ByteBuffer message;
    message.WriteU32(SetupMessage::SMT_StartGame_To_Everyone);
    record.Write(message);
    return message.GetBytes();
}

/// What a machine without menus hears of the start.
struct SetupMessages : Net::MessageListener
{
    // Listens on the network that is current at the moment of construction, so the place of its
    // declaration in a test matters.
    SetupMessages() : MessageListener(SetupMessage::Channel)
    {
        Net::NetworkManager::Get()->GetMessageInterface()->CreateChannel(SetupMessage::Channel, true, true);
    }

    void OnMessageEvent(const Net::MessageEvent& event) override
    {
        // Skips the four bytes of the type. Its first byte is the lowest, so comparing that one is
        // enough for small type numbers.
        ByteReader body(event.payload, 4);
        uint32_t seconds = 0;
        if (event.payload.at(0) == SetupMessage::SMT_StartGame_To_Everyone)
        {
            // A later start message replaces an earlier record, and one that can't be read fails
            // the test.
            EXPECT_TRUE(start.emplace().Read(body));
        }
        else if (body.ReadU32(seconds))
        {
            // Any message other than a start with four more bytes is taken for a countdown. A
            // stopped countdown arrives as 0xFFFFFFFF and becomes -1 here.
            counts.push_back(int(seconds));
        }
    }

    std::vector<int> counts;
    std::optional<MatchStartRecord> start;
};
}

TEST_F(GameSetup, SetsUpASkirmishAndStartsItWithoutASession)
{
    HostHere(MatchCategory::Skirmish, "Skirmish_RadioButton");
    // A skirmish fills the other side with computers of level 1 by itself, one on the map for two
    // and two on the map for four.
    EXPECT_EQ(DescribeSeats(lan->Match(0)), "H---1---");
    ChooseMap("4p_demo");
    EXPECT_EQ(DescribeSeats(lan->Match(0)), "Ho--11--");

    // In these tests the menu texts 555026 to 555029 choose computers of level 0 to 3.
    ChooseForSeat(5, 555028); // a hard computer
    Click(InRow<UI::Button>(Setup, "PlayersList", 0, "RaceButton")->GetRect());
    Click(UI::CustomListBox("RaceSelectionPopup", "RaceList").GetItemRect(1));
    UI::TextComboBox(Setup, "cboOption1")->SelectItem(1);
    UI::TextComboBox(Setup, "cboWinCondition")->SelectItem(1);
    Run(1);
    EXPECT_FALSE(UI::TextComboBox(Setup, "cboOption2").IsVisible()) << "no points to count";
    // Another machine sees no game, since this skirmish is set up without a session.
    EXPECT_TRUE(lan->Listed(1).empty());

    Click(Setup, "StartButton");
    ASSERT_TRUE(IsStarting());
    const GameInfo& info = GetInfo();
    EXPECT_EQ(info.gameType, GameInfo::Skirmish);
    EXPECT_EQ(info.SyncLevel, 2);
    EXPECT_EQ(info.scenario.baseName, "4p_demo");
    EXPECT_EQ(info.FindOption(MatchSettings::Resources)->value, 1u);
    EXPECT_EQ(info.winConditions, std::vector<uint32_t>{2});
    EXPECT_EQ(info.players.at(0).type, GameInfo::LocalHuman);
    EXPECT_EQ(info.players.at(0).raceIndex, 2u);
    // Players are numbered without the closed seats: seats 0, 1, 4 and 5 become players 0 to 3.
    // The open seat 1 is thus the empty player 1, and the hard computer in seat 5 is player 3 with
    // difficulty 2.
    EXPECT_TRUE(info.players.at(1).IsEmpty());
    EXPECT_EQ(info.players.at(3).type, GameInfo::LocalComputer);
    EXPECT_EQ(info.players.at(3).aiDifficulty, 2u);
    EXPECT_EQ(info.players.at(3).team, 1u);
}

TEST_F(GameSetup, AFriendCanTakeTheFreeSeatOfASkirmish)
{
    HostHere(MatchCategory::Skirmish);
    GetMenus().SetRoute(UIFrontEnd::ToSkirmish);
    ChooseMap("4p_demo");
    EXPECT_EQ(DescribeSeats(lan->Match(0)), "Ho--11--");
    // The guest gets the open seat 1 beside the host, and choosing the map again must not push him
    // out.
    LetJoin(1);
    ChooseMap("4p_demo");
    EXPECT_EQ(DescribeSeats(lan->Match(0)), "HH--11--");
}

TEST_F(GameSetup, CannotStartWithoutAnOpponentAndRemembersTheMap)
{
    HostHere(MatchCategory::Classic);
    ChooseMap("4p_demo");
    EXPECT_FALSE(UI::Button(Setup, "StartButton").IsEnabled());

    // Without room for a human on the other side it is a skirmish.
    ChooseForSeat(4, 555026);
    // Closes seat 5. With a computer in seat 4 no human can join the other side any more, so the
    // host can start alone; opening the seat again makes the match Basic.
    ChooseForSeat(5, 555004);
    EXPECT_TRUE(UI::Button(Setup, "StartButton").IsEnabled());
    EXPECT_EQ(lan->Match(0).matchType, MatchType::CoopSkirmish);
    ChooseForSeat(5, 555003);
    EXPECT_EQ(lan->Match(0).matchType, MatchType::Basic);

    Click(Setup, "BackButton");
    Run(3);
    ASSERT_TRUE(IsShown(Browser));
    EXPECT_FALSE(IsShown(Box));
    HostHere(MatchCategory::Classic);
    EXPECT_EQ(lan->Match(0).mapName, u"4p_demo");
}

TEST_F(GameSetup, ChangingSidesKeepsTheHostsArmy)
{
    HostHere(MatchCategory::Classic);
    LetJoin(1);
    // Sides can be changed only with fixed locations, so the button wakes up after that option is
    // chosen.
    EXPECT_FALSE(UI::Button(Setup, "btnSwapSides").IsEnabled());
    UI::TextComboBox(Setup, "cboOption0")->SelectItem(MatchSettings::FixedLocations);
    Run(2);
    Click(Setup, "btnSwapSides");
    const Net::MatchInfo match = lan->Match(1);
    // The host moves from seat 0 to seat 4 but keeps army 0, while seat 0 now belongs to side 1.
    // The seats trade places and the armies go along with the players.
    EXPECT_EQ(match.slots.at(4).user, lan->User(0));
    EXPECT_EQ(match.slots.at(4).army, 0);
    EXPECT_EQ(match.slots.at(0).side, 1);
    lan->At(0);
    EXPECT_EQ(GetText(Setup, "lbAllies"), Text(559104));
}

TEST_F(GameSetup, CountsDownAndSpreadsTheComputersOverTheMachines)
{
    HostHere(MatchCategory::Classic);
    ChooseMap("4p_demo");
    LetJoin(1);
    ChooseForSeat(1, 555026);
    ChooseForSeat(5, 555029);
    EXPECT_EQ(DescribeSeats(lan->Match(1)), "H0--H3--");
    // Declared before the switch back to machine 0, because its constructor takes the network
    // manager of the moment.
    SetupMessages heard;
    lan->At(0);
    EXPECT_EQ(GetText(Setup, "StartButton"), Text(555022));

    // The guest stops it; so does a change of the rules.
    Click(Setup, "StartButton");
    EXPECT_FALSE(UI::Button(Setup, "BackButton").IsEnabled());
    // The four bytes are the message type alone, as cancelling needs no further data.
    SendSetupMessage(1, {SetupMessage::SMT_CancelCountDown_To_Host, 0, 0, 0});
    EXPECT_EQ(GetLastLine(), Text(555030));
    Click(Setup, "StartButton");
    UI::TextComboBox(Setup, "cboOption1")->SelectItem(1);
    Run(1);
    // One -1 for the guest's cancelling and one for the changed rule.
    EXPECT_EQ(std::ranges::count(heard.counts, -1), 2);

    heard.counts.clear();
    Click(Setup, "StartButton");
    Run(12);
    ASSERT_TRUE(IsStarting());
    lan->Run(1);
    // The count begins at 10 and the last number sent is 1; the start message takes the place of a
    // zero.
    EXPECT_EQ(heard.counts, (std::vector{10, 9, 8, 7, 6, 5, 4, 3, 2, 1}));
    ASSERT_TRUE(heard.start);
    ASSERT_EQ(heard.start->stations.size(), 2u);
    // Players 0 and 2 are the humans in seats 0 and 4, and the computers are players 1 and 3. Each
    // of the two machines gets one of them to run.
    EXPECT_EQ(heard.start->stations[0].computers, std::vector<uint32_t>{1});
    EXPECT_EQ(heard.start->stations[1].computers, std::vector<uint32_t>{3});

    const GameInfo& info = GetInfo();
    EXPECT_EQ(info.gameType, GameInfo::Multiplayer);
    EXPECT_EQ(uint32_t(info.randomSeed), heard.start->time);
    EXPECT_EQ(info.players.at(1).type, GameInfo::LocalComputer);
    // Seen from the host, computer 3 is remote and carries the guest's station id, because the
    // guest's machine runs it.
    EXPECT_EQ(info.players.at(3).type, GameInfo::RemoteComputer);
    EXPECT_EQ(info.players.at(3).stationId, info.players.at(2).stationId);
}

TEST_F(GameSetup, StartsAtOnceWhenTheLastGuestGetsReadyDuringTheCountDown)
{
    HostHere(MatchCategory::Classic);
    LetJoin(1);
    Click(Setup, "StartButton");
    const UserId guest = lan->User(1);
    lan->Lobby(1).SetReady(guest, true);
    // Two seconds are far less than the ten of the countdown, so only the guest's getting ready
    // can have caused the start.
    Run(2);
    EXPECT_TRUE(IsStarting());
}

TEST_F(GameSetup, TheCountDownEndsOnlyWhenEverybodyKnowsTheSameMatch)
{
    HostHere(MatchCategory::Classic);
    LetJoin(1);
    Click(Setup, "StartButton");
    // Two seconds remain when the connection is cut. The change made after that can't reach the
    // guest, so the countdown must not end, although 12 seconds have passed in all. Once connected
    // again, the match starts.
    Run(8);
    lan->network.SetConnected(lan->GetAddress(0), lan->GetAddress(1), false);
    lan->Lobby(0).ReportStationValue(50); // a change that doesn't stop the countdown
    Run(4);
    EXPECT_FALSE(IsStarting());
    lan->network.SetConnected(lan->GetAddress(0), lan->GetAddress(1), true);
    Run(4);
    EXPECT_TRUE(IsStarting());
}

TEST_F(GameSetup, AGuestWhoLeavesStopsTheCountDownAndMayComeBack)
{
    HostHere(MatchCategory::Classic);
    ChooseMap("4p_demo");
    LetJoin(1);
    LetJoin(2);
    for (const int guest : {1, 2})
    {
        Click(Setup, "StartButton");
        Run(5);
        lan->Lobby(guest).Disconnect();
        // With the 5 seconds before it this exceeds the whole countdown, so one that was still
        // running would have started the match.
        Run(12);
        EXPECT_FALSE(IsStarting());
        EXPECT_EQ(GetText(Setup, "StartButton"), Text(guest == 1 ? 555022 : 555024)); // alone at the end
        EXPECT_TRUE(UI::Button(Setup, "BackButton").IsEnabled());
    }
    // The seats of those who left are open again and not closed, so a guest can return.
    EXPECT_EQ(DescribeSeats(lan->Match(0)), "Ho--oo--");
    LetJoin(1);
    EXPECT_EQ(lan->Match(0).stations.size(), 2u);
}

TEST_F(GameSetup, LookingAtOtherKindsAndSizesOfMapsThrowsNobodyOut)
{
    HostHere(MatchCategory::Classic);
    ChooseMap("4p_demo");
    LetJoin(1);
    LetJoin(2);
    UI::CustomComboBox kinds(Setup, "GameTypeList");
    for (const int32_t kind : {MatchCategory::Assault, MatchCategory::Classic, MatchCategory::Skirmish})
    {
        // Looks the kind up by its data, as its position in the list isn't known here.
        kinds->SelectItem(kinds->FindItemData(uint32_t(kind)));
        Run(2);
        EXPECT_EQ(MatchSettings(lan->Match(0).settings).category, kind);
        EXPECT_EQ(lan->Match(0).stations.size(), 3u) << kind;
    }

    const std::u16string map = lan->Match(0).mapName;
    Click(Setup, "1v1_RadioButton");
    // The size buttons only filter the list of maps. A map for two has no room for three players,
    // so the match keeps its map until the host picks another.
    EXPECT_EQ(lan->Match(0).mapName, map);
    EXPECT_EQ(lan->Match(0).stations.size(), 3u);
    UI::CustomComboBox(Setup, "MapList")->SelectItem(0); // but he may want that map
    Run(2);
    EXPECT_NE(lan->Match(0).mapName, map);
}

TEST_F(GameSetup, LookingThroughTheMapsLeavesTheChosenOneAsItWasSetUp)
{
    HostHere(MatchCategory::Classic);
    ChooseMap("4p_demo");
    LetJoin(1);
    ChooseForSeat(1, 555004); // closed
    ChooseForSeat(5, 555029);
    UI::TextComboBox(Setup, "cboOptionWeather")->SelectItem(0);
    const UserId guest = lan->User(1);
    lan->Lobby(1).SetReady(guest, true);
    Run(2);
    const Net::MatchInfo match = lan->Match(0);
    EXPECT_EQ(DescribeSeats(match), "H---H3--");
    for (const char* filter : {"2v2_RadioButton", "3v3_RadioButton", "AllMaps_RadioButton"})
    {
        Click(Setup, filter);
        // An equal change number means that nothing in the match was touched, not even set to the
        // same value. A change would also have cost the guest his readiness.
        EXPECT_EQ(lan->Match(0).changeNumber, match.changeNumber) << filter;
    }
    EXPECT_TRUE(lan->Match(0).FindSlot(guest)->isReady);
}

TEST_F(GameSetup, AnotherMapKeepsTheComputersThatFitIt)
{
    HostHere(MatchCategory::Skirmish);
    ChooseMap("4p_demo");
    ChooseForSeat(1, 555026);
    ChooseForSeat(4, 555029);
    ChooseForSeat(5, 555028);
    EXPECT_EQ(DescribeSeats(lan->Match(0)), "H0--32--");
    // The map for two has only seats 0 and 4. The computer of level 3 in seat 4 stays with its
    // level, and those in seats 1 and 5 are dropped.
    ChooseMap("2p_demo");
    EXPECT_EQ(DescribeSeats(lan->Match(0)), "H---3---");
}

TEST_F(GameSetup, ComputersMakeRoomWhereTheGuestsHaveToSit)
{
    HostHere(MatchCategory::Classic);
    ChooseMap("4p_demo");
    LetJoin(1);
    ChooseForSeat(1, 555026);
    EXPECT_EQ(DescribeSeats(lan->Match(0)), "H0--Ho--");
    UI::CustomComboBox kinds(Setup, "GameTypeList");
    kinds->SelectItem(kinds->FindItemData(uint32_t(MatchCategory::Skirmish)));
    Run(1);
    // In a skirmish the humans share a side, so the guest moves from seat 4 to seat 1 and the
    // computer there gives way. The other side is filled with level 1.
    EXPECT_EQ(DescribeSeats(lan->Match(0)), "HH--11--");

    ChooseMap("8p_demo");
    const UserId guest = lan->User(1);
    lan->Lobby(1).RequestSlot(guest, 3, {});
    Run(1);
    ChooseForSeat(1, 555026);
    ChooseForSeat(4, 555029);
    EXPECT_EQ(DescribeSeats(lan->Match(0)), "H0oH3111");
    ChooseMap("4p_demo");
    // Seat 3 doesn't exist on this map, so the guest takes seat 1 from the computer of level 0. On
    // the other side the computers of level 3 and 1 keep seats 4 and 5.
    EXPECT_EQ(DescribeSeats(lan->Match(0)), "HH--31--");
}

TEST_F(GameSetup, ComputersStayWhileTheHostLooksAtAnotherKindOfMatch)
{
    HostHere(MatchCategory::Classic);
    ChooseMap("8p_demo");
    ChooseForSeat(5, 555029);
    ChooseForSeat(6, 555027);
    UI::CustomComboBox kinds(Setup, "GameTypeList");
    // The skirmish fills the open seats 4 and 7 with level 1. Back in the classic match these two
    // go again, while the computer in seat 6 stays: it has the same level, but the host chose it.
    for (const auto& [kind, seats] :
         {std::pair{MatchCategory::Skirmish, "Hooo1311"}, {MatchCategory::Classic, "Hoooo31o"}})
    {
        kinds->SelectItem(kinds->FindItemData(uint32_t(kind)));
        Run(1);
        EXPECT_EQ(DescribeSeats(lan->Match(0)), seats);
    }
}

TEST_F(GameSetup, PlayersForWhomAKindOfMatchHasNoRoomKeepTheirs)
{
    constexpr int guests = 4;
    // Starts only the machines above Others, which the tests don't have running otherwise.
    for (int i = 1 + Others; i <= guests; ++i)
    {
        lan->Start(i);
        lan->LogIn(i);
        StatsReports::ReportVersionInfo(*GameAppData::Get());
    }
    lan->At(0);
    HostHere(MatchCategory::Classic);
    ChooseMap("8p_demo");
    // Five people in all, while one side has four seats, so they can't share a side in a skirmish.
    for (int i = 1; i <= guests; ++i)
    {
        LetJoin(i);
    }
    ChooseForSeat(7, 555029);
    UI::CustomComboBox kinds(Setup, "GameTypeList");
    for (const int32_t kind : {MatchCategory::Classic, MatchCategory::Assault})
    {
        kinds->SelectItem(kinds->FindItemData(uint32_t(kind)));
        Run(2);
        const Net::MatchInfo match = lan->Match(0);
        // A kind without enough room is refused as a whole: players, map and seats stay, the list
        // jumps back to the previous kind, and a chat line gives the reason.
        for (const int32_t narrow : {MatchCategory::Skirmish, MatchCategory::Stonewall})
        {
            kinds->SelectItem(kinds->FindItemData(uint32_t(narrow)));
            Run(2);
            EXPECT_EQ(lan->Match(0).stations.size(), size_t(1 + guests)) << narrow;
            EXPECT_EQ(lan->Match(0).mapName, match.mapName);
            EXPECT_EQ(DescribeSeats(lan->Match(0)), DescribeSeats(match));
            EXPECT_EQ(kinds->GetItemData(kinds->GetSelectedIndex()), uint32_t(kind));
            EXPECT_EQ(GetLastLine(), u"No map of this kind has room for all players.");
        }
    }
}

TEST_F(GameSetup, OneCanTalkToAPlayerOfTheSameName)
{
    JoinThere();
    ChooseForSeat(0, 558000); // whisper
    // The text begins with the user's own name, since the other player has the same one. It must
    // still mean the other player, whereas the local player's name is refused with text 557002.
    const std::u16string whisper = UI::EditText(Setup, "txtChatEntry").GetText();
    EXPECT_TRUE(whisper.starts_with(u"/whisper " + Lobby::GetLocalUser().name));
    const UI::CustomListBox lines(Setup, "clbChatHistory");
    const int count = lines.GetItemCount();
    Say(whisper + u"hello");
    EXPECT_NE(GetLastLine(), Text(557002)) << "not himself";
    EXPECT_EQ(lines.GetItemCount(), count + 1) << "that there is no service to bring it";
    Say(u"/whisper " + Lobby::GetLocalPlayer().name + u" hello");
    EXPECT_EQ(GetLastLine(), Text(557002));
}

TEST_F(GameSetup, AGuestIsReadyUntilSomethingChanges)
{
    JoinThere();
    // Asks the host's copy of the match and finds the slot by user each time, as the guest changes
    // seats later on.
    const auto isReady = [&] { return lan->Match(1).FindSlot(lan->User(0))->isReady; };
    Click(Setup, "StartButton");
    Run(3);
    EXPECT_TRUE(isReady());

    MatchSettings settings = GetGoodSettings();
    settings.SetOption(MatchSettings::Resources, 1);
    lan->Lobby(1).SetKey(settings.ToString());
    // Changed rules take back the guest's readiness, so he has to agree again.
    Run(2);
    EXPECT_FALSE(isReady());

    // On the other side the army is one of that side, and then all is quiet.
    ChooseForSeat(1, 555005);
    Run(2);
    const Net::MatchInfo match = lan->Match(1);
    EXPECT_EQ(DescribeSeats(match), "HH--oo--");
    EXPECT_EQ(match.slots[1].army, 0);
    Run(3);
    // A steady change number shows that the two machines don't keep correcting each other over the
    // army.
    EXPECT_EQ(lan->Match(1).changeNumber, match.changeNumber);
}

TEST_F(GameSetup, AsksBeforeASeatIsGivenAwayAndOnlyOnceAtATime)
{
    HostHere(MatchCategory::Classic);
    ChooseMap("4p_demo");
    LetJoin(1);
    LetJoin(2);
    const auto replies = lan->Listen<Net::SwapSlotReplyEvent>(2);
    for (const int machine : {1, 2})
    {
        const UserId user = lan->User(machine);
        lan->Lobby(machine).RequestSlot(user, 0, {});
        Run(1);
    }
    // The request of machine 1 has opened a question to the host. While that is open, machine 2 is
    // told Busy instead of having its request queued.
    ASSERT_EQ(replies->size(), 1u);
    EXPECT_EQ(replies->front().reply, Net::SwapReply::Busy);
    Click(Box, "btnYes");
    EXPECT_FALSE(IsShown(Box));
    EXPECT_EQ(lan->Match(0).slots.at(0).user, lan->User(1));

    // Who has gone no longer wants a seat.
    const UserId host = lan->User(0);
    // The host has moved, so his seat is searched for. The copy keeps the slots alive, and its
    // begin() turns the iterator into a seat number.
    const std::vector<Net::SlotInfo> slots = lan->Match(0).slots;
    const auto seat = std::ranges::find(slots, host, &Net::SlotInfo::user);
    const UserId guest = lan->User(2);
    lan->Lobby(2).RequestSlot(guest, uint32_t(seat - slots.begin()), {});
    Run(1);
    EXPECT_TRUE(IsShown(Box));
    lan->Lobby(2).Disconnect();
    Run(3);
    EXPECT_FALSE(IsShown(Box));
}

TEST_F(GameSetup, AGuestGoesBackToTheBrowserWhenTheHostLeavesOrSendsHimAway)
{
    // Pairs each way to end the guest's stay with the text he is shown; 0 means that he left by
    // himself and gets no box.
    const std::pair<std::function<void(StationId)>, int> ends[] = {
        {[&](StationId guest) { lan->Lobby(1).KickStation(guest, 0, ""); }, 6214},
        {[&](StationId) { lan->Lobby(1).SetMaxPlayers(1); }, 6215},
        {[&](StationId) { lan->Lobby(1).Disconnect(); }, 6213},
        {[&](StationId) { Click(Setup, "BackButton"); }, 0}};
    for (const auto& [end, reason] : ends)
    {
        SCOPED_TRACE(reason);
        JoinThere();
        end(Lobby::GetLocalStation().id);
        Run(10);
        EXPECT_TRUE(IsShown(Browser) && !IsShown(Setup));
        EXPECT_TRUE(lan->Lobby(0).IsIdle());
        ASSERT_EQ(IsShown(Box), reason != 0);
        if (reason != 0)
        {
            EXPECT_EQ(GetText(Box, "txtMsg"), Text(reason));
            Click(Box, "btnAccept");
        }
        // The host may still have his game open, as after sending the guest away, and the next
        // round has to begin with a new one.
        lan->Lobby(1).Disconnect();
        Run(15); // until the game is off the list
    }
}

TEST_F(GameSetup, AGuestLeavesAGameWithRulesThatCannotBeRead)
{
    JoinThere();
    const auto lines = lan->Listen<Net::SessionChatMessageEvent>(1);
    // The third number is beyond the range of a signed 32-bit integer, whose highest value is
    // 2147483647.
    lan->Lobby(1).SetKey("0 0 4000000000 1 1");
    Run(5);
    EXPECT_EQ(GetText(Box, "txtMsg"), Text(559102));
    // The guest tells the others why he goes, with a single notice.
    ASSERT_EQ(lines->size(), 1u);
    EXPECT_EQ(lines->front().kind, Net::MatchChatKind::Notice);
    Click(Box, "btnAccept");
    EXPECT_TRUE(IsShown(Browser));
}

TEST_F(GameSetup, WildNumbersFromTheHostAreShownHarmlesslyAndStartNothing)
{
    // Each entry spoils one thing in the rules, the record or the seats. All of them must end
    // alike: no start, box 6200, and the guest back in the browser.
    const std::function<void(MatchSettings&, MatchStartRecord&)> faults[] = {
        [](MatchSettings&, MatchStartRecord& record) {
            // Far beyond the number of players, so it must be checked before it serves as an
            // index.
            record.stations = {{StationId(1), {4000}}};
        },
        [](MatchSettings&, MatchStartRecord& record) {
            record.stations = {{StationId(1), {2}}};
        }, // a human
        [](MatchSettings&, MatchStartRecord& record) {
            // No such station takes part in the match, so nobody would run computer 1.
            record.stations = {{StationId(77), {1}}};
        },
        [](MatchSettings&, MatchStartRecord& record) { record.syncLevel = 200; },
        [](MatchSettings& settings, MatchStartRecord&) {
            settings.SetOption(MatchSettings::Resources, -7);
            settings.winCondition = settings.atmosphere = settings.category = 1 << 30;
            // One below the first seat, one above the last, which is 7, and one far away.
            settings.fixedSlots = {-1, 8, 1 << 30};
        },
        [this](MatchSettings&, MatchStartRecord&) {
            lan->Lobby(1).SetSlot(1, Type::Computer, 0, 9, 200, 250);
        },
        [this](MatchSettings&, MatchStartRecord&) { lan->Lobby(1).SetSlot(4, Type::Human, 77, 1, 1, 0); }};
    for (const auto& spoil : faults)
    {
        SCOPED_TRACE(&spoil - faults);
        JoinThere();
        MatchSettings settings = GetGoodSettings();
        MatchStartRecord record;
        // Makes player 1 a computer, so that a record can name it. It comes before spoil, whose
        // own change to a slot must have the last word.
        lan->Lobby(1).SetSlot(1, Type::Computer, 0, 0, 0, 0);
        spoil(settings, record);
        lan->Lobby(1).SetKey(settings.ToString());
        // The rules and seats have to reach the guest before the start message does.
        Run(2);
        SendSetupMessage(1, MakeStartMessage(record));
        ASSERT_FALSE(IsStarting());
        EXPECT_EQ(GetText(Box, "txtMsg"), Text(6200));
        Click(Box, "btnAccept");
        Run(3);
        ASSERT_TRUE(IsShown(Browser));
    }
}

TEST(MatchStartRecord, AMutatedOneHasNoMoreStationsThanBytes)
{
    MatchStartRecord good;
    good.stations = {{StationId(1), {2, 3}}, {StationId(2), {}}};
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(3000); ++round)
    {
        const ByteVector bytes = mutator.Mutate(MakeStartMessage(good), 4);
        ByteReader reader(bytes, 4);
        MatchStartRecord record;
        // The result is ignored, since many mutated records can't be read. What counts is that a
        // false station count doesn't create more entries than the data could hold.
        record.Read(reader);
        EXPECT_LT(record.stations.size(), bytes.size());
    }
}

TEST_F(GameSetup, OnlyTheHostStartsAndAShortRecordWillDo)
{
    JoinThere();
    LetJoin(2);
    // Machine 2 is a guest, so its start and its countdown of 5 are ignored. So is the host's
    // message of type 9.
    SendSetupMessage(2, MakeStartMessage({}));
    SendSetupMessage(2, {SetupMessage::SMT_UpdateCountDown_To_Everyone, 0, 0, 0, 5, 0, 0, 0});
    SendSetupMessage(1, {9, 0, 0, 0});
    EXPECT_FALSE(IsStarting());
    EXPECT_EQ(GetText(Setup, "StartButton"), Text(555020));

    // The record begins with 42, 0, 0, 0, lowest byte first, which gives the seed 42. It breaks
    // off two bytes later and still starts the match.
    SendSetupMessage(1, {SetupMessage::SMT_StartGame_To_Everyone, 0, 0, 0, 42, 0, 0, 0, 1, 2});
    ASSERT_TRUE(IsStarting());
    EXPECT_EQ(GetInfo().randomSeed, 42);
    EXPECT_EQ(GetInfo().SyncLevel, 1);
}

TEST_F(GameSetup, TalksToAllOrToTheTeamAndKeepsCommandsAndFloodsAtHome)
{
    HostHere(MatchCategory::Classic);
    ChooseMap("4p_demo");
    LetJoin(1); // the other team
    LetJoin(2);
    const auto opponent = lan->Listen<Net::SessionChatMessageEvent>(1);
    const auto mate = lan->Listen<Net::SessionChatMessageEvent>(2);
    Run(0.1f);

    Say(u"  hello %1% %s ");
    // Spaces at both ends are cut off, while "%1%" and "%s" stay as typed and aren't filled in.
    EXPECT_EQ(GetLastLine(), u"hello %1% %s");
    Click(Setup, "TeamRadioButton");
    Say(u"left flank");
    Say(u"   ");
    // Commands are answered on this machine alone, the incomplete and unknown ones too, so the
    // counts of lines below don't grow with them.
    const std::pair<const char16_t*, int> commands[] = {
        {u"/", 557011},       {u"/dance", 557011},   {u"/W Anna", 557000}, {u"/r hello", 557018},
        {u"/join", 557004},   {u"/ignored", 557008}, {u"/friend", 557020}, {u"/unfriend", 557021},
        {u"/invite", 557027}, {u"/ask Anna", 557032}};
    for (const auto& [command, answer] : commands)
    {
        Say(command);
        EXPECT_EQ(GetLastLine(), Text(answer)) << answer;
    }
    // The other team got only the first line. The mate also got "left flank", and the blank line
    // went to nobody.
    ASSERT_EQ(opponent->size(), 1u);
    ASSERT_EQ(mate->size(), 2u);
    EXPECT_EQ(mate->back().line.text, u"left flank");

    // Two lines and ten commands make 12, as the blank line doesn't count, and these nine make 21.
    // The last is refused, so the mate gets 8 more, 10 in all.
    for (int i = 0; i < 9; ++i) // the twenty-first line within half a minute
    {
        Say(u"again");
    }
    EXPECT_EQ(GetLastLine(), Text(556005));
    EXPECT_EQ(mate->size(), 10u);
    // Lets the half minute pass, so that the next two results depend on length alone: 256
    // characters are too many and 255 still pass.
    Run(31);
    EXPECT_TRUE(OnlineChatHandler::CountRecentMessages(std::u16string(256, u'a')));
    EXPECT_FALSE(OnlineChatHandler::CountRecentMessages(std::u16string(255, u'a')));

    std::u16string answer;
    OnlineChatHandler::ParseChatCommand(u"/help", answer, true);
    EXPECT_EQ(answer, Text(556009));

    lan->At(1).GetChatInterface()->SendMatchText(Net::MatchChatKind::Everybody, u"good luck");
    Run(1);
    EXPECT_EQ(GetLastLine(), u"good luck");
}
