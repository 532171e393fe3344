/*
 * Sets up a match between three stations joined by a Hub and checks the dialogs that other players
 * and the online service bring up. The fixture fills in the GameInfo and starts the match itself,
 * in place of RunningMatch::Start; most tests then call Load. The game under test is station 1,
 * while stations 2 and 3 are listeners that record what the mod's channel brings them. News
 * arrives on two ways: peer messages travel through the hub and need Deliver, and service events
 * are dispatched directly with Net::DispatchEvent.
 */
#include "RunningMatch.h"

#include "kits/calc/ByteBuffer.h"
#include "match/lockstep/EchoSynchronization.h"
#include "match/peers/GameObjChat.h"
#include "match/peers/NetworkPeers.h"
#include "net/features/AccountInterface.h"
#include "net/features/ChatInterface.h"
#include "net/features/InvitationInterface.h"
#include "tests/match/Hub.h"
#include "tests/net/Lan.h"
#include "ui/LastWhisper.h"

namespace
{
/// Everybody is there at once.
class ReadyPeers : public NetworkPeers
{
public:
    using NetworkPeers::NetworkPeers;
    // Stations 2 and 3 run no game that could finish loading, so the load must not depend on them.
    bool IsAnyPeerLoading() const override { return false; }
};

/// Hears what a station is told.
class Ear : PeerLink::Listener
{
public:
    explicit Ear(PeerLink& link) : Listener(link) {}
    std::vector<std::vector<uint8_t>> messages; // of the mod's channel

private:
    void OnPeerMessage(uint32_t channel, StationId, PeerLink::Payload payload) override
    {
        // Traffic on other channels is dropped, because the tests count messages and compare their
        // bytes.
        if (channel == ModMessageController::Channel)
        {
            // The bytes are copied, since the tests look at them long after this call has
            // returned.
            messages.emplace_back(payload.begin(), payload.end());
        }
    }
    void OnStationLeft(StationId, bool, PeerLink::Cause) override {}
};

/// Station 1 is the player's. His team mate plays on 2, their enemy on 3.
class NetworkedMatch : public testing::Test
{
protected:
    NetworkedMatch()
    {
        GameObjChat::Register([](std::u16string_view) { return std::u16string(); });
        GameInfo& info = match.GetInfo();
        info.SetupFromScenario(WorldManager::Get()->FindScenarioDesc(-1, "4p_demo"));
        info.gameType = GameInfo::Multiplayer;
        info.localStationId = StationId(1);
        info.SetDefaultOptions();
        info.SetWinConditions({2});
        info.SetPlayerCount(3);
        // With i = 1 this gives "Player 2" on station 2 with profile 101 in team 0, the mate. With
        // i = 2 it gives "Player 3" on station 3 with profile 102 in team 1, the enemy. The tests
        // below use these stations, profiles and names as plain numbers and text.
        for (uint32_t i = 0; i < 3; ++i)
        {
            GameInfo::PlayerSlot& player = info.players[i];
            player.type = i == 0 ? GameInfo::LocalHuman : GameInfo::RemoteHuman;
            player.name = std::u16string(u"Player ") + char16_t(u'1' + i);
            player.stationId = StationId(i + 1);
            player.profileId = 100 + i;
            player.team = i / 2;
            player.raceName = i == 2 ? "axis" : "allies";
        }
        ModInterface::i()->SetupBegin(true);
        info.ApplyToModSetup();
        ModInterface::i()->SetupEnd();
        // Set by hand, because this match is started directly and not through a requested
        // transition.
        GameAppData::Get()->state = GameAppData::InMatch;
        match.GetMatch().StartGameObj(std::make_unique<EchoSynchronization>(),
                                      std::make_unique<ReadyPeers>(hub[1], match.GetMatch()));
    }
    ~NetworkedMatch() override { MatchChat::Register(nullptr); }

    Fault::TestLog quiet;
    std::optional<Net::Lan> lobby; // of the tests that need one; its machine 0 outlives the match
    // Declared before the ears and the match, which use its links, so that it is destroyed after
    // them.
    Hub hub{3};
    Ear mate{hub[2]}, enemy{hub[3]};
    RunningMatch match;
};
}

TEST_F(NetworkedMatch, TheLoadScreenShowsTheSeatsOfTheLobby)
{
    using Type = Net::SlotInfo::Type;
    Net::NetworkManager::Destroy();
    Net::Lan& lan = lobby.emplace();
    lan.Meet(3, 4);
    for (uint8_t seat = 0; seat < 4; ++seat)
    {
        // Seats 0 and 1 get 0 from seat / 2, seats 2 and 3 get 1. Seat 3 is the computer, which
        // makes it the second row of team 2.
        lan.Lobby(0).SetSlot(seat, seat < 3 ? Type::Human : Type::Computer, seat / 2, seat / 2, seat / 2, 2);
    }
    lan.Lobby(1).ReportStationValue(80);
    lan.Run(1);
    lan.At(0);
    match.GetInfo().SetPlayerCount(4);
    // The screen is closed and opened again so that it fills its lists from the four seats set up
    // above.
    UI::ScreenManager::i()->DeactivateScreen("GameLoadScreen");
    UI::ScreenManager::i()->ActivateScreen("GameLoadScreen");

    // Binds a widget of row 1, counted from 0, to a proxy and asks that proxy one question through
    // a member pointer. The proxy is taken by value and outlives the row, so no binding is left
    // over for the next question.
    const auto inSecondRow = [](const char* list, const char* widget, auto proxy, auto ask) {
        UI::CustomListBoxItem row;
        row.RegisterProxy(proxy, widget);
        UI::CustomListBox("GameLoadScreen", list).BindCustomItem(1, row);
        return (proxy.*ask)();
    };
    const auto getName = [&](const char* list, const char* label) {
        return inSecondRow(list, label, UI::TextLabel(), &UI::TextLabel::GetText).str();
    };
    const auto isShown = [&](const char* widget) {
        return inSecondRow("team1_list", widget, UI::GenericWidget(), &UI::GenericWidget::IsVisible);
    };
    EXPECT_EQ(getName("team2_list", "name2_txt"), Localizer::GetString(1311).str());
    EXPECT_EQ(getName("team1_list", "name1_txt"), lan.Match(0).slots[1].name);
    // The value 80, reported by machine 1, has to show the third progress mark of its row but not
    // the fourth. As a human's row it has a rank and no computer sign.
    EXPECT_TRUE(isShown("Progress13") && !isShown("Progress14") && isShown("rank1_art") &&
                !isShown("cpu1_art"));

    lan.Lobby(1).Disconnect();
    lan.Run(5);
    lan.At(0);
    // The screen stays open this time, so the update alone must turn the row of the player who
    // left into a computer's.
    UI::ScreenManager::i()->Update(0);
    EXPECT_EQ(getName("team1_list", "name1_txt"), Localizer::GetString(562150).str());
    EXPECT_TRUE(isShown("cpu1_art") && !isShown("grpProgressIcons1"));

    // With both axis slots hidden, the team's list must be empty and its title must vanish too.
    match.GetInfo().scenario.axisSlots = {ScenarioDesc::SlotAIHidden, ScenarioDesc::SlotHidden};
    UI::ScreenManager::i()->DeactivateScreen("GameLoadScreen");
    UI::ScreenManager::i()->ActivateScreen("GameLoadScreen");
    EXPECT_EQ(UI::CustomListBox("GameLoadScreen", "team2_list").GetItemCount(), 0);
    EXPECT_FALSE(UI::TextLabel("GameLoadScreen", "team2_title").IsVisible());
    EXPECT_TRUE(UI::TextLabel("GameLoadScreen", "team1_title").IsVisible());
}

TEST_F(NetworkedMatch, SlowPlayersAreVotedOn)
{
    match.Load();
    match.GetUI().AddPlayerToVoteOn(StationId(1), StationId(3));
    match.GetUI().AddPlayerToVoteOn(StationId(1), StationId(2));
    // Station 3 is named a second time and must not get a second row: three calls, two rows.
    match.GetUI().AddPlayerToVoteOn(StationId(1), StationId(3));
    UI::CustomListBox list("PlayerLagVoteForm", "LagVoteList");
    ASSERT_EQ(list.GetItemCount(), 2);
    EXPECT_FALSE(match.GetMatch().IsPaused());

    UI::CustomListBoxItem row;
    UI::CheckButton kick;
    row.RegisterProxy(kick, "kickCheckBox");
    // Row 0 belongs to station 3, which was added first. Ticking it must therefore count against
    // station 3 and leave station 2 at 0.
    list.BindCustomItem(0, row);
    kick.SetChecked(true);
    match.Click("PlayerLagVoteForm", "ConfirmButton");
    EXPECT_FALSE(match.IsShown("PlayerLagVoteForm"));
    EXPECT_EQ(match.GetMatch().CountKickVotes(StationId(3)), 1);
    EXPECT_EQ(match.GetMatch().CountKickVotes(StationId(2)), 0);
    // Messages wait in the hub until they are delivered, so the count is taken afterwards. The row
    // that was not ticked is sent as well, which makes two.
    hub.Deliver();
    EXPECT_EQ(mate.messages.size(), 2u); // a vote on each
}

TEST_F(NetworkedMatch, NobodyVotesOnPlayersWhoHaveLeft)
{
    match.Load();
    for (const int station : {2, 3})
    {
        match.GetUI().AddPlayerToVoteOn(StationId(1), StationId(station));
    }
    // The row of station 2 must go at once, without a frame in between. Station 3 moves up to row
    // 0, and when it leaves too, the form closes.
    hub.Remove(StationId(2));
    UI::CustomListBox list("PlayerLagVoteForm", "LagVoteList");
    ASSERT_EQ(list.GetItemCount(), 1);
    EXPECT_TRUE(match.IsShown("PlayerLagVoteForm"));
    UI::CustomListBoxItem row;
    UI::TextLabel name;
    row.RegisterProxy(name, "playerNameLabel");
    list.BindCustomItem(0, row);
    EXPECT_EQ(name.GetText(), u"Player 3");

    hub.Remove(StationId(3));
    EXPECT_FALSE(match.IsShown("PlayerLagVoteForm"));
}

TEST_F(NetworkedMatch, TheVoteEndsWhenThisMachineLeaves)
{
    match.Load();
    match.GetUI().AddPlayerToVoteOn(StationId(1), StationId(3));
    hub.Remove(StationId(1));
    EXPECT_FALSE(match.IsShown("PlayerLagVoteForm"));
}

TEST_F(NetworkedMatch, TeamMatesHearWhatFollowsARemoval)
{
    match.Load();
    // The notice is built as it goes over the wire, field by field in this order. Profile 101 is
    // the mate's, and station 2 sends it to station 1.
    ByteBuffer notice;
    notice.WriteU32(ModMessageController::DepartureNotice);
    notice.WriteU64(2);
    notice.WriteU64(101);
    notice.WriteU8(uint8_t(DropReason::Kicked));
    hub[2].SendTo(StationId(1), ModMessageController::Channel, notice.GetBytes());
    hub.Deliver();
    ASSERT_TRUE(match.IsShown("TeamMateKickedPopup"));

    match.Click("TeamMateKickedPopup", "btnKeepPlaying");
    EXPECT_FALSE(match.IsShown("TeamMateKickedPopup"));
    EXPECT_TRUE(match.GetInfo().onlyReportOnWin);
    hub.Deliver();
    ASSERT_EQ(mate.messages.size(), 1u);
    // Thirteen bytes: the message kind 4 in four bytes, lowest first, then the player's profile
    // 100 in eight, then the answer in one. The 0 at the end stands for playing on.
    EXPECT_EQ(mate.messages[0], (std::vector<uint8_t>{4, 0, 0, 0, 100, 0, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_TRUE(enemy.messages.empty());
}

TEST_F(NetworkedMatch, ResigningAfterARemovalEndsTheMatch)
{
    match.Load();
    // The popup is opened directly, without a notice from a peer, since its button is what matters
    // here.
    UI::ScreenManager::i()->ActivateScreen("TeamMateKickedPopup", 1, false);
    match.Click("TeamMateKickedPopup", "btnResign");
    hub.Deliver();
    ASSERT_FALSE(mate.messages.empty());
    EXPECT_EQ(mate.messages[0].back(), uint8_t(TeamMateAnswer::Resigns));
    // The mate gets the answer first and then what the enemy hears as well, hence one message
    // more.
    EXPECT_EQ(enemy.messages.size(), mate.messages.size() - 1) << "he only hears of the departure";
    EXPECT_TRUE(match.GetMatch().IsMatchOver());
}

TEST_F(NetworkedMatch, WhispersDuringTheLoadAreShownOnceWhenItIsOver)
{
    const auto whisper = [](const char16_t* name, const char16_t* text) {
        Net::DispatchEvent(Net::WhisperReceivedEvent({UserId(7), name, text, Net::NoChatChannel, {}}));
    };
    const auto shown = [] { return UI::TextLabel("halvorn_hud", "chat_box").GetText().str(); };
    // Sent before the match has a chat, so this whisper has to be kept until there is one.
    whisper(u"Ann", u"early");
    while (!match.GetMatch().GetChat())
    {
        match.run.RunFrame(0.125);
    }
    std::u16string expected = u"Ann whispers: early";
    // At most 200 frames of 0.125 s, or 25 seconds, so a load that hangs fails the comparison
    // below and doesn't run forever.
    for (int step = 0; step < 200 && match.GetMatch().IsLoading(); ++step)
    {
        // The second whisper must come once the chat box exists but while the load still runs. The
        // partner's name serves as a mark: it is set to Cy after the whisper, so later frames
        // don't send another.
        if (UI::TextLabel("halvorn_hud", "chat_box").IsBound() && LastWhisperPartner() != u"Cy")
        {
            whisper(u"Bob", u"late");
            expected += u"\nBob whispers: late";
            LastWhisperPartner() = u"Cy";
        }
        match.run.RunFrame(0.125);
    }
    EXPECT_EQ(shown(), expected);
    // The mark Cy must have been replaced: showing the kept whispers at the end of the load makes
    // Bob the last partner again.
    EXPECT_EQ(LastWhisperPartner(), u"Bob");
}

TEST_F(NetworkedMatch, OnlyATeamMatesAnswerToAPingAsksHowToGoOn)
{
    match.Load();
    // Returns whether the popup is up after the answer. The refused cases come first, because a
    // popup that is open would make the later ones look accepted.
    const auto answer = [](int user, const char16_t* subject) {
        Net::DispatchEvent(
            Net::SystemWhisperReceivedEvent({UserId(user), {}, u"pong", Net::NoChatChannel, subject}));
        return RunningMatch::IsShown("TeamMateKickedPopup");
    };
    EXPECT_FALSE(answer(102, u"userPing")) << "an enemy";
    EXPECT_FALSE(answer(999, u"userPing")) << "a stranger";
    EXPECT_FALSE(answer(100, u"userPing")) << "the player himself";
    EXPECT_FALSE(answer(101, u"other"));
    match.GetMatch().MigrateAIPlayer(1, StationId(1), true); // faster than the way through the service
    EXPECT_TRUE(answer(101, u"userPing"));
}

TEST_F(NetworkedMatch, GoesOnWhenTheServiceIsLost)
{
    match.Load();
    Net::DispatchEvent(Net::ConnectEvent(false, {}));
    match.Play(0.5);
    ASSERT_TRUE(match.IsShown("MessageBoxPopup"));
    match.Click("MessageBoxPopup", "btnAccept");
    match.Play(0.5);
    EXPECT_FALSE(match.IsShown("MessageBoxPopup"));
    EXPECT_FALSE(match.GetMatch().IsMatchOver());
    // The link between the players is separate from the service, so losing the latter must leave
    // station 1 in the hub.
    EXPECT_TRUE(hub.IsThere(StationId(1)));
}

TEST_F(NetworkedMatch, WhoSignsInElsewhereIsNotToldThatItGoesOn)
{
    match.Load();
    // The order counts: the news of the other sign-in comes first and has to silence the message
    // about the lost connection.
    Net::DispatchEvent(Net::AccountUsedRemotelyEvent({}));
    Net::DispatchEvent(Net::ConnectEvent(false, {}));
    EXPECT_FALSE(match.IsShown("MessageBoxPopup"));
}

TEST_F(NetworkedMatch, InvitationsAreTurnedDown)
{
    match.Load();
    // Listens from before the invitation is sent, so that a reply given at once is caught too.
    Net::Heard<Net::ReplyToInvitationEvent> replies;
    Net::DispatchEvent(Net::ExtendInvitationReceivedEvent(
        true, {{UserId(7), u"Ann"}, {}, Net::InvitationInfo::Party, 0, {}}));
    match.Play(0.5);
    // Half a second is four frames, and in that time exactly one refusal may go out.
    ASSERT_EQ(replies.size(), 1u);
    EXPECT_EQ(replies[0].reply, 3u);
    EXPECT_EQ(replies[0].invitation.sender.id, UserId(7));
    EXPECT_EQ(replies[0].invitation.kind, Net::InvitationInfo::Party);
}
