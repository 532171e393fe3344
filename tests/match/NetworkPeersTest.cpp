// What the machines of a match tell each other beside the lock-step: one whole match against peers that only
// keep pace.

#include "match/peers/NetworkPeers.h"
#include "DemoMatch.h"
#include "Hub.h"
#include "kits/calc/ByteBuffer.h"
#include "kits/fault/Utf.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "match/MatchUI.h"
#include "match/PerformanceRecorder.h"
#include "match/lockstep/P2PNetworkSynchronization.h"
#include "match/lockstep/SyncMessages.h"
#include "match/peers/GameObjChat.h"
#include "match/replay/RecordedCommands.h"
#include "mods/halvorn/Hud.h"
#include "net/features/ChatInterface.h"
#include "tests/match/NullMatchUI.h"
#include "tests/support/Mutator.h"
#include "ui/LastWhisper.h"

namespace
{
// The ghosts keep what arrives on this channel, and PlayersTalk writes raw lines to it, past the
// chat of the game.
constexpr uint32_t Chat = dbChannel("GMCC");

/// The station of a player without a world.
class Ghost : public PeerLink::Listener
{
public:
    // All stations are registered before the first checksum and the first command. Exactly one of
    // them is marked as the local one, the same way PeerMatch does it for the real game.
    Ghost(PeerLink& link, const GameInfo& info) : Listener(link), mLockstep(link), mLoad(link, info)
    {
        for (const StationId station : link.GetStations())
        {
            mLockstep.RegisterPeer(station, station == link.GetLocalStation());
        }
        constexpr uint32_t none = 0;
        // A ghost computes no world that could be summed up, so it hands in zero here and again
        // after each frame it gets.
        mLockstep.SubmitChecksum(none);
    }

    // PeerMatch calls this after StartGameObj, when the game has its own NetworkPeers on the hub
    // and can take the reports in.
    void FinishLoad()
    {
        mLoad.ReportLocalProgress(1);
        mLoad.SetLocalLoadingDone(1);
    }

    // Sends at most one command and takes at most one frame per call, so a ghost keeps the pace of
    // the steps and can't run ahead of them.
    void Update()
    {
        if (mHasSurrendered)
        {
            return;
        }
        // The command carries a frame number but no orders. The same object then receives the
        // frame that is ready, so it can't be used for sending after that.
        SyncCommand command;
        command.frame = mNext;
        // The result counts as 0 or 1: a command that was refused is offered again under the same
        // number at the next update, and no frame is left out.
        mNext += mLockstep.SendSyncCommand(command);
        if (mLockstep.GetSyncCommand(command) == SynchronizationInterface::Ready)
        {
            mLockstep.SubmitChecksum(0);
            ++frames;
        }
    }

    /// Plays no longer, but watches.
    void Surrender()
    {
        // The lock-step ends but the link stays, so the station is still on the hub. The flag
        // keeps Update from sending to or reading from a lock-step that was stopped.
        mLockstep.Stop();
        mHasSurrendered = true;
    }

    // Writes the vote byte by byte instead of asking a game for it: the kind, the target in 64
    // bits, a zero byte, then 1 for sending him away or 0 for taking that back. The real station
    // counts it as a vote of this one, and other ghosts find it in heard.
    void Vote(StationId target, bool kick)
    {
        ByteBuffer message;
        message.WriteU32(ModMessageController::KickVote);
        message.WriteU64(uint64_t(target));
        message.WriteU8(0);
        message.WriteU32(kick);
        mLink.SendToAll(ModMessageController::Channel, message.GetBytes());
    }
    // Goes to the target alone and proves nothing by itself. The tests show when the real station
    // obeys: for Lagging when enough votes stand against it, for OutOfSync when the host is the
    // one who asks.
    void AskToLeave(StationId target, uint32_t reason = SyncMessage::DropRequestMessage::Lagging)
    {
        const SyncMessage::DropRequestMessage request{reason, 0};
        mLink.SendTo(target, SyncMessage::Channel, request.Write());
    }

    std::vector<ByteVector> heard; // chat and messages of the mod
    // The ghost itself only counts these. It does not leave, so a test can tell the request from
    // the removal that follows.
    int dropRequests = 0;
    int frames = 0; // that all were ready for

private:
    // Chat and messages of the mod share one list in the order of arrival, so a size of 1 also
    // proves that nothing of the other sort came. From the lock-step only requests to leave are
    // counted.
    void OnPeerMessage(uint32_t channel, StationId, PeerLink::Payload payload) override
    {
        if (channel == Chat || channel == ModMessageController::Channel)
        {
            heard.emplace_back(payload.begin(), payload.end());
        }
        else if (channel == SyncMessage::Channel && SyncMessage::GetKind(payload) == SyncMessage::DropRequest)
        {
            ++dropRequests;
        }
    }
    void OnStationLeft(StationId, bool, PeerLink::Cause) override {}

    P2PNetworkSynchronization mLockstep;
    LoadArbitrator mLoad;
    // Commands count from 1, and this grows only when one was really sent.
    uint32_t mNext = 1;
    bool mHasSurrendered = false;
};

/// Notes whom the player may vote on.
class NotedUI : public NullMatchUI
{
public:
    // A station that is offered twice is listed twice, so comparing with a list of one also checks
    // that the offer comes once.
    void AddPlayerToVoteOn(StationId, StationId station) override { lagging.push_back(station); }
    // Static because the game gets its UI from the factory and a test has no hold on that object.
    // It outlives a match, so PeerMatch empties it first.
    static inline std::vector<StationId> lagging;
};

/// Four players, two sides, on the stations 1 to 4. One of them is here; station 1 hosts.
class PeerMatch : public DemoMatch, private AppChatInterface::Observer
{
public:
    // No station has this number, nor 0, which as a sleeper means that nobody sleeps.
    static constexpr int Everyone = -1;

    /// sleeper: the station that gives no orders yet while all load.
    explicit PeerMatch(int here = 1, int sleeper = 0)
    {
        NotedUI::lagging.clear();
        MatchUI::Register([](GameObj&) { return std::unique_ptr<MatchUI>(std::make_unique<NotedUI>()); });
        // Stands in for the commands of the game: the answer appears as a line without a name, as
        // in ": ran /w Ann hi". The empty answer to "/quiet" shows no line at all.
        GameObjChat::Register([](std::u16string_view line) {
            return line == u"/quiet" ? std::u16string() : u"ran " + std::u16string(line);
        });
        info.gameType = GameInfo::Multiplayer;
        info.scenario = WorldManager::Get()->GetScenarioDesc("4p_demo", true, -1);
        info.SetPlayerCount(4);
        for (uint32_t i = 0; i < 4; ++i)
        {
            // Slot i belongs to station i + 1. The teams alternate: A and C on the stations 1 and
            // 3 are allies, B and D on 2 and 4 are axis. Several tests rely on this when they ask
            // who hears or sees something.
            GameInfo::PlayerSlot& slot = info.GetPlayer(i);
            slot.type = int(i) + 1 == here ? GameInfo::LocalHuman : GameInfo::RemoteHuman;
            slot.name = char16_t(u'A' + i);
            slot.team = i % 2;
            slot.raceName = i % 2 ? "axis" : "allies";
            slot.stationId = StationId(i + 1);
            slot.profileId = 100 + i;
            slot.ready = true;
        }
        info.localStationId = StationId(here);
        FillModSetup();
        auto lockstep = std::make_unique<P2PNetworkSynchronization>(hub[here]);
        for (int i = 1; i <= 4; ++i)
        {
            lockstep->RegisterPeer(StationId(i), i == here);
            if (i != here)
            {
                // The ghosts are on the hub before the game starts, so that what it sends while
                // starting finds a listener on the other stations.
                ghosts[i] = std::make_unique<Ghost>(hub[i], info);
            }
        }
        game.StartGameObj(std::move(lockstep), std::make_unique<NetworkPeers>(hub[here], game));
        for (const auto& [station, ghost] : ghosts)
        {
            ghost->FinishLoad();
        }
        for (int i = 0; i < 1000; ++i)
        {
            // Each question moves the clock on, here by 20 ms. TimeSpentLoadingHoldsNobodyUp needs
            // this time to have passed before the first command.
            clock.MonotonicMicroseconds(); // the load takes 20 s
        }
        // The bound turns a load that never ends into a failed expectation instead of a test that
        // hangs.
        for (int i = 0; i < 1000 && game.IsLoading(); ++i)
        {
            Step(sleeper);
        }
        EXPECT_FALSE(game.IsLoading());
        // Listens only from here on, so lines from the time of loading are not in the list.
        game.GetChat()->Attach(this);
    }
    ~PeerMatch()
    {
        // The game belongs to the base class and would outlive the hub, the ghosts and the lines,
        // which are destroyed first. So it is shut down here, while its link and its observer
        // still exist.
        game.ShutdownGameObj(false);
        NullMatchUI::Register();
        MatchChat::Register(nullptr);
    }

    // Throws for the station that the real game plays on, since that one has no ghost.
    Ghost& Station(int station) { return *ghosts.at(station); }

    /// sleeper: the station that gives no orders.
    void Step(int sleeper = 0)
    {
        // The game goes first, then the ghosts, and the hub delivers last. What is sent in one
        // step is therefore handled at its end, and a command is taken by the others in the next
        // step at the earliest.
        game.Update(true, Frame);
        for (const auto& [station, ghost] : ghosts)
        {
            // A ghost that sleeps neither sends nor takes frames but still hears messages. One
            // that was removed from the hub is passed over, though its object stays and can be
            // asked for its counts.
            if (station != sleeper && sleeper != Everyone && hub.IsThere(StationId(station)))
            {
                ghost->Update();
            }
        }
        hub.Deliver();
    }

    Hub hub{4};
    std::map<int, std::unique_ptr<Ghost>> ghosts; // by station
    std::vector<std::string> lines;               // "name: text"; hidden ones in brackets

private:
    void OnChatMessage(const ChatLine& line, bool isVisible) override
    {
        // Lines of the game itself have an empty name and so begin with a colon, as in ": Waiting
        // for D: ".
        const std::string text = Fault::ToNarrow(line.name + u": " + line.text);
        lines.push_back(isVisible ? text : "(" + text + ")");
    }
};
}

// Half of the players must be against him: with four in the match one vote is too few, and two are
// enough.
TEST(NetworkPeers, WhoHoldsUpAllIsVotedOut)
{
    PeerMatch match;
    for (int i = 0; i < 20; ++i)
    {
        match.Step();
    }
    EXPECT_GT(match.game.GetCurrentFrame(), 10u);

    const StationId slow = StationId(4);
    float waited = 0;
    // Ends with the first offer to vote. The bound of 60 s lies far beyond the grace, so a missing
    // offer fails below instead of looping on.
    for (; NotedUI::lagging.empty() && waited < 60; waited += DemoMatch::Frame)
    {
        match.Step(4);
    }
    EXPECT_EQ(NotedUI::lagging, std::vector<StationId>{slow});
    EXPECT_NEAR(waited, 28, 2); // his grace
    ASSERT_FALSE(match.lines.empty());
    // Only the start is compared, since what follows differs with the time that is left.
    EXPECT_TRUE(match.lines.front().starts_with(": Waiting for D: ")) << match.lines.front();
    EXPECT_GT(match.game.GetLagVoteState(slow), 0);

    match.Station(2).Vote(slow, true);
    // The later vote of a station replaces its earlier one. With the vote of this player that
    // makes 0 + 1 = 1, where counting messages would give 2.
    match.Station(2).Vote(slow, false); // thinks better of it
    match.Step(4);
    match.game.VoteToKick(slow, true);
    match.Step(4);
    EXPECT_EQ(match.game.CountKickVotes(slow), 1);
    EXPECT_EQ(match.Station(4).dropRequests, 0);

    // The second vote that stands, two of four, is what sends the request.
    match.Station(3).Vote(slow, true);
    match.Step(4);
    EXPECT_EQ(match.Station(4).dropRequests, 1);

    // His machine hangs and does not obey, so the host removes it, and the others go on.
    const uint32_t frame = match.game.GetCurrentFrame();
    for (int i = 0; i < 100; ++i)
    {
        match.Step(4);
    }
    EXPECT_FALSE(match.hub.IsThere(slow));
    // Frames need the commands of all who still count, so progress shows that the three no longer
    // wait for station 4.
    EXPECT_GT(match.game.GetCurrentFrame(), frame + 10);
    EXPECT_EQ(match.lines.back(), ": D was removed from the match because the connection was too slow.");
}

// The clock ran for 20 s during the load and nobody has sent a command yet. If that time counted
// as waiting, a line about it could already be there.
TEST(NetworkPeers, TimeSpentLoadingHoldsNobodyUp)
{
    PeerMatch match(1, PeerMatch::Everyone);
    match.Step(PeerMatch::Everyone); // the first orders are still on their way
    match.Step(PeerMatch::Everyone);
    EXPECT_EQ(match.lines, std::vector<std::string>());
}

/// However well the match runs by then: those who voted late go on without him.
TEST(NetworkPeers, WhoIsVotedOutHereLeavesAtOnce)
{
    const StationId here = StationId(1);
    PeerMatch match;
    for (int i = 0; i < 20; ++i)
    {
        match.Step();
    }
    match.Station(2).AskToLeave(here); // he alone can't send anybody away
    // One of four is not half, so neither this vote nor the request before it has any effect.
    match.Station(2).Vote(here, true);
    match.Step();
    EXPECT_FALSE(match.game.IsMatchOver());
    // No new request is sent. This vote makes it two of four, and that tips it.
    match.Station(3).Vote(here, true);
    match.Step();
    EXPECT_TRUE(match.game.IsMatchOver());
    // He takes himself off the hub; no ghost removes him.
    EXPECT_FALSE(match.hub.IsThere(here));
    EXPECT_EQ(match.end.reason, MatchEnd::KickedOut);
}

/// They have finished without him. Only an opponent who said goodbye before that has really left.
TEST(NetworkPeers, WhoWasAwayForTooLongReadsSoAndHasNotWon)
{
    for (const bool hasSaidGoodbye : {false, true})
    {
        PeerMatch match;
        ModInterface::i()->SimInterface()->SetPlayerDropBehavior(int(DropBehavior::ComputerTakesOver));
        match.Step();
        // The text is static, and the first round leaves one behind that the second would take for
        // its own.
        NullMatchUI::lastMessage.clear();
        // Set before the others go, so that it is known by the time their departure is handled.
        match.hub[1].wasLeftBehind = true;
        for (const int station : {2, 3, 4})
        {
            if (hasSaidGoodbye)
            {
                // Recorded before the removal, for the team mate on 3 as well as for the opponents
                // on 2 and 4.
                match.game.RecordAnnouncedReason(StationId(station), GameObj::Surrender);
            }
            match.hub.Remove(StationId(station));
        }
        for (int i = 0; i < 30; ++i)
        {
            match.Step();
        }
        // Without a goodbye the match ends for him, he leaves the hub, has not won and reads why.
        // With it he has won, stays connected and sees no box.
        EXPECT_EQ(match.game.IsMatchOver(), !hasSaidGoodbye);
        EXPECT_EQ(ModInterface::i()->SimInterface()->HasPlayerWon(match.game.GetLocalPlayerId()),
                  hasSaidGoodbye);
        EXPECT_EQ(match.hub.IsThere(StationId(1)), hasSaidGoodbye);
        EXPECT_EQ(NullMatchUI::lastMessage,
                  hasSaidGoodbye ? u"" : u"Your computer stood still, and the others went on without you.");
    }
}

TEST(NetworkPeers, AnOldVoteSendsNobodyAwayWhenOthersLeave)
{
    const StationId unwanted = StationId(4);
    PeerMatch match;
    ModInterface::i()->SimInterface()->SetPlayerDropBehavior(int(DropBehavior::ComputerTakesOver));
    // One of four now, which is not enough. Once two have left, the same vote would be one of two,
    // and that must not take effect by itself.
    match.game.VoteToKick(unwanted, true);
    match.Step();
    match.hub.Remove(StationId(2));
    match.hub.Remove(StationId(3));
    // Long enough for the departures to be settled and for a vote that is counted anew to show its
    // effect.
    for (int i = 0; i < 200; ++i)
    {
        match.Step();
    }
    EXPECT_TRUE(match.hub.IsThere(unwanted));
    EXPECT_EQ(match.Station(4).dropRequests, 0);
    match.game.VoteToKick(unwanted, true); // one of two is half
    match.Step();
    EXPECT_EQ(match.Station(4).dropRequests, 1);
}

TEST(NetworkPeers, OfTwoWhoVoteEachOtherOutOneStays)
{
    // Both views of the same quarrel: once the real game is station 1, once it is station 4.
    for (const auto& [here, other] : {std::pair(1, 4), std::pair(4, 1)})
    {
        PeerMatch match(here);
        ModInterface::i()->SimInterface()->SetPlayerDropBehavior(int(DropBehavior::ComputerTakesOver));
        match.hub.Remove(StationId(2));
        match.hub.Remove(StationId(3));
        // The departures are settled first, so that each vote below is one of two and sufficient.
        match.Step();
        match.game.VoteToKick(StationId(other), true);
        match.Station(other).Vote(StationId(here), true);
        match.Station(other).AskToLeave(StationId(here));
        match.Step();
        // The request goes out even from the one who has to leave, so the two messages cross. The
        // lower number decides: seen from 1 he stays, seen from 4 he goes, and the match is never
        // left by both.
        EXPECT_EQ(match.Station(other).dropRequests, 1);
        EXPECT_EQ(match.hub.IsThere(StationId(here)), here < other);
        EXPECT_EQ(match.game.IsMatchOver(), here > other);
    }
}

// No votes are cast here. The same request is ignored from station 3 and obeyed from station 1,
// the host.
TEST(NetworkPeers, OnlyTheHostDeclaresAPeerOutOfSync)
{
    PeerMatch match(2);
    match.Station(3).AskToLeave(StationId(2), SyncMessage::DropRequestMessage::OutOfSync);
    match.Step();
    match.Step();
    EXPECT_FALSE(match.game.IsMatchOver());
    match.Station(1).AskToLeave(StationId(2), SyncMessage::DropRequestMessage::OutOfSync);
    match.Step();
    match.Step();
    EXPECT_TRUE(match.game.IsMatchOver());
}

TEST(NetworkPeers, WhoLosesHisAccountLeaves)
{
    // The first event shows that news about the account does not end a match as such; only the
    // second one does.
    constexpr int connected = 2, usedElsewhere = 1;
    PeerMatch match;
    Net::DispatchEvent(Net::AccountEvent(connected));
    match.Step();
    EXPECT_TRUE(match.hub.IsThere(StationId(1)));
    Net::DispatchEvent(Net::AccountEvent(usedElsewhere));
    match.Step();
    EXPECT_FALSE(match.hub.IsThere(StationId(1)));
    EXPECT_TRUE(match.game.IsMatchOver());
}

// To surrender is not to leave: the station stays on the hub, but its slot gets a new owner.
TEST(NetworkPeers, ForcesOfWhoSurrendersGoToOneWhoStillPlays)
{
    PeerMatch match(2);
    ModInterface::i()->SimInterface()->SetPlayerDropBehavior(int(DropBehavior::ComputerTakesOver));
    match.Station(1).Surrender();
    for (int i = 0; i < 20; ++i)
    {
        match.Step();
    }
    EXPECT_TRUE(match.hub.IsThere(StationId(1)));
    // Slot 0 goes to station 2, an opponent, although the team mate on 3 still plays too. It is a
    // computer player there and local to this machine.
    EXPECT_EQ(match.info.GetPlayer(0).stationId, StationId(2));
    EXPECT_EQ(match.info.GetPlayer(0).type, GameInfo::LocalComputer);
}

TEST(NetworkPeers, WhoIsDefeatedHoldsUpNobody)
{
    PeerMatch match;
    for (int i = 0; i < 20; ++i)
    {
        match.Step();
    }
    match.game.GetLocalPlayer()->Kill(uint32_t(PlayerResult::Killed));
    match.Step();
    EXPECT_TRUE(match.game.IsMatchOver());

    // A ghost counts a frame only when all were ready for it. So more than 30 in 40 steps show
    // that station 2 no longer waits for the defeated player.
    const int frames = match.Station(2).frames;
    for (int i = 0; i < 40; ++i)
    {
        match.Step();
    }
    EXPECT_GT(match.Station(2).frames, frames + 30);
    EXPECT_TRUE(match.hub.IsThere(StationId(1))); // he may still talk to them
}

TEST(NetworkPeers, ASlowMachineIsTheBusinessOfThoseWhoWaitForIt)
{
    const auto isNoticed = [](bool isAlone) {
        PeerMatch match;
        ModInterface::i()->SimInterface()->SetPlayerDropBehavior(int(DropBehavior::ComputerTakesOver));
        // The loop runs only when he is to be alone; otherwise the three others stay and wait for
        // his machine.
        for (int station = 2; isAlone && station <= 4; ++station)
        {
            match.hub.Remove(StationId(station));
        }
        // A hundred frames of half a second each. The clock has to agree with what the recorder is
        // told: 25 questions of 20 ms make 0.5 s.
        for (int frame = 0; frame < 100; ++frame)
        {
            match.game.GetPerformanceRecorder().AddFrame(1, 0.5f, 0);
            for (int i = 0; i < 25; ++i)
            {
                match.clock.MonotonicMicroseconds(); // runs on with each question
            }
        }
        match.Step();
        const auto& hud = static_cast<const Halvorn::Hud&>(*ModInterface::i()->GuiInterface());
        // Looks the text up by its number, so that the test holds in whatever language is loaded.
        return hud.GetBannerText().find(Localizer::GetString(5306).str()) != std::u16string::npos;
    };
    EXPECT_FALSE(isNoticed(true));
    EXPECT_TRUE(isNoticed(false));
}

TEST(NetworkPeers, PlayersTalk)
{
    PeerMatch match;
    MatchChat& chat = *match.game.GetChat();
    // Blanks around a line are cut off, and a line of nothing but blanks is not sent at all: the
    // ghost below has heard one message, not two.
    chat.SendLine(true, u"  hi  ");
    chat.SendLine(false, u"   ");
    match.Step();
    EXPECT_EQ(match.lines, std::vector<std::string>{"A: hi"});
    const uint32_t id = match.info.GetPlayer(0).simPlayerId;
    // Four zero bytes, the id of the player with its low byte first, 1 for the team, the length 2,
    // then two characters of two bytes each: 17 bytes in all. The id has to fit into 16 bits.
    const ByteVector expected{0, 0, 0, 0, uint8_t(id), uint8_t(id >> 8), 0, 0, 1, 2, 0, 0, 0, 'h', 0, 'i', 0};
    ASSERT_EQ(match.Station(3).heard.size(), 1u);
    EXPECT_EQ(match.Station(3).heard[0], expected);

    // To the team or to all, from the player of another station; and from one who says that he is another.
    std::u16string said(200, u'x');
    // Sends from one station in the name of a player that may belong to another. The text is taken
    // by reference, so a new value of said is used by the next call. Older lines are dropped
    // first, so the answer is from this message.
    const auto say = [&](int station, int player, bool toTeam) {
        ByteBuffer message;
        message.WriteU32(0);
        message.WriteU32(match.info.GetPlayer(uint32_t(player)).simPlayerId);
        message.WriteBool(toTeam);
        message.WriteWideString(said);
        match.hub[station].SendToAll(Chat, message.GetBytes());
        match.lines.clear();
        match.Step();
        return match.lines.empty() ? "" : match.lines[0];
    };
    // Of the 200 characters 95 are left, whatever the sending station lets through.
    const std::string text(95, 'x');
    EXPECT_EQ(say(2, 1, false), "B: " + text);
    // B is on the other side, so his line to the team arrives but stays hidden. C is on the side
    // of A and is seen.
    EXPECT_EQ(say(2, 1, true), "(B: " + text + ")");
    EXPECT_EQ(say(3, 2, true), "C: " + text);
    // Player 1 belongs to station 2, so station 3 can't speak for him and no line appears, not
    // even a hidden one.
    EXPECT_EQ(say(3, 1, false), "");
    // With 81 characters it is not cut. The line break becomes a blank and the 60 blanks shrink to
    // one, so nothing can be moved to where a line of A would begin.
    said = u"I\nA: give up" + std::u16string(60, u' ') + u"A: really";
    EXPECT_EQ(say(2, 1, false), "B: I A: give up A: really") << "not like lines of A";
}

TEST(NetworkPeers, CommandsAndWhispersStayOnThisMachine)
{
    using Result = Net::WhisperSentEvent::Result;
    const std::u16string longText(200, u'x');
    const auto line = [&](const char16_t* name) {
        return Net::ChatLine{UserId(7), name, longText, Net::NoChatChannel, {}};
    };
    PeerMatch match;
    match.game.GetChat()->SendLine(false, u"/w Ann hi");
    match.game.GetChat()->SendLine(true, u"/quiet");
    Net::DispatchEvent(Net::WhisperReceivedEvent(line(u"Ann")));
    EXPECT_EQ(LastWhisperPartner(), u"Ann");
    Net::DispatchEvent(Net::WhisperSentEvent(line(u"Bob"), Result::Sent));
    // A whisper that did not arrive leaves the partner as he was, which is why Bob is still the
    // last one.
    Net::DispatchEvent(Net::WhisperSentEvent(line(u"Cy"), Result::NotOnline));
    EXPECT_EQ(LastWhisperPartner(), u"Bob");
    // Of these two notices only the one with 7 gets a line.
    Net::DispatchEvent(Net::ServiceNoticeEvent(line(u"Di"), 7));
    Net::DispatchEvent(Net::ServiceNoticeEvent(line(u"Ed"), 8));
    match.Step();

    // Whispers are shown with all 200 characters, while a notice is cut to 95 like the chat of the
    // match.
    const std::string whole(200, 'x'), cut(95, 'x');
    EXPECT_EQ(match.lines, (std::vector<std::string>{": ran /w Ann hi", "Ann: " + whole, "Bob: " + whole,
                                                     ": Cy is not online.", "Di: " + cut}));
    EXPECT_TRUE(match.Station(3).heard.empty());

    // nor do others read the whispers in a recording that they are given
    for (int i = 0; i < 20; ++i)
    {
        match.Step();
    }
    EXPECT_TRUE(match.recorder.WriteRecordingFile());
    GameRecorder replay;
    GameInfo info;
    EXPECT_GT(replay.OpenPlayback("playback:temp.rec", info), 0u);
    std::vector<std::string> recorded;
    // Goes through the whole recording and picks the commands that hold a line of chat; the others
    // give no value here.
    for (PlaybackRecord record; replay.ReadNext(record);)
    {
        if (const auto said = RecordedCommands::ReadChatLine(record.gameObjCommand))
        {
            recorded.push_back(Fault::ToNarrow(said->name + u": " + said->text));
        }
    }
    // The same list without Ann and Bob. The note that Cy is not online remains, since it holds
    // nothing of what was whispered.
    EXPECT_EQ(recorded, (std::vector<std::string>{": ran /w Ann hi", ": Cy is not online.", "Di: " + cut}));
}

TEST(NetworkPeers, CarryTheMessagesOfTheMod)
{
    PeerMatch match;
    MessageInterface& messages = *match.game.GetPeers()->GetMessages();
    const ByteVector data(1025, 7);
    const uint32_t to[] = {5, 6};
    // Refused for its length, the next one for having no recipients. Neither reaches the hub, as
    // the single message heard below shows.
    EXPECT_FALSE(messages.SendModMessage(9, data.data(), 1025, to, 2));
    EXPECT_FALSE(messages.SendModMessage(9, data.data(), 1, to, 0));
    EXPECT_TRUE(messages.SendModMessage(9, data.data(), 2, to, 2));
    match.Step();
    // Kind 0, type 9, two recipients, 5 and 6, then the size 2 and the data: 26 bytes, with each
    // number in four bytes, low byte first.
    const ByteVector sent{0, 0, 0, 0, 9, 0, 0, 0, 2, 0, 0, 0, 5, 0, 0, 0, 6, 0, 0, 0, 2, 0, 0, 0, 7, 7};
    ASSERT_EQ(match.Station(2).heard.size(), 1u);
    EXPECT_EQ(match.Station(2).heard[0], sent);

    // One for 2 alone, one that was cut short, one for 1 and 2: who asks for 1 gets the last.
    const auto send = [&](uint32_t type, std::vector<uint32_t> recipients, size_t missing) {
        ByteBuffer message;
        message.WriteU32(ModMessageController::ModMessage);
        message.WriteU32(type);
        message.WriteU32List(recipients);
        message.WriteBytes(ByteVector{uint8_t(type)});
        ByteVector bytes(message.GetBytes().begin(), message.GetBytes().end());
        bytes.resize(bytes.size() - missing);
        match.hub[2].SendToAll(ModMessageController::Channel, bytes);
    };
    send(31, {2}, 0);
    send(33, {1}, 1);
    send(32, {1, 2}, 0);
    match.Step();
    ByteVector received;
    uint32_t type = 0;
    EXPECT_TRUE(messages.ReceiveModMessage(1, received, type));
    EXPECT_EQ(type, 32u);
    EXPECT_EQ(received, ByteVector{32});
    // Nothing is left for 2 on this machine: neither 31, which named it alone, nor 32, which 1 has
    // just taken.
    EXPECT_FALSE(messages.ReceiveModMessage(2, received, type));

    // What one does after a team mate was removed concerns the team only.
    match.game.GetPeers()->TellTeam(TeamMateAnswer::Resigns);
    match.Step();
    EXPECT_EQ(match.Station(2).heard.size(), 1u);
    // Kind 4, then 100 in eight bytes, the profile of A, and one byte for the answer. Only the
    // last message is compared, because station 3 has also heard those that station 2 sent to all.
    EXPECT_EQ(match.Station(3).heard.back(), (ByteVector{4, 0, 0, 0, 100, 0, 0, 0, 0, 0, 0, 0, 1}));
}

TEST(NetworkPeers, MutatedMessagesEndAMatchAtWorst)
{
    const Fault::TestLog log;
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(4); ++round)
    {
        PeerMatch match;
        std::map<uint32_t, std::vector<ByteVector>> samples; // by channel
        // Collects real messages as patterns. It has to be switched off before the mutated ones
        // are sent, or they would be added to the lists while the loop below goes through them.
        match.hub.overhears = [&](uint32_t channel, const ByteVector& payload) {
            samples[channel].push_back(payload);
        };
        const uint32_t to[] = {5, 6};
        match.game.GetChat()->SendLine(true, u"hi");
        match.game.GetPeers()->GetMessages()->SendModMessage(9, to, 4, to, 2);
        match.Station(3).Vote(StationId(4), false);
        match.Step();
        match.hub.overhears = nullptr;
        // Chat, the mod with its message and the vote, and the commands of the lock-step: each
        // channel must have a pattern.
        ASSERT_EQ(samples.size(), 3u);

        // Either outcome is fine, a match that goes on or one that is over, so nothing is expected
        // after the loop.
        for (int frame = 0; frame < 100 && !match.game.IsMatchOver(); ++frame)
        {
            for (const auto& [channel, payloads] : samples)
            {
                // these get him sent away
                const bool isPatient = channel == SyncMessage::Channel && frame < 50;
                for (int i = 0; i < 10 && !isPatient; ++i)
                {
                    match.hub[2].SendTo(StationId(1), channel,
                                        mutator.Mutate(payloads[mutator.Pick(payloads.size())]));
                }
            }
            match.Step();
        }
    }
}
