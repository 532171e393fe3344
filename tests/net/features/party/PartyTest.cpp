// Players who are logged in at a real service. That one knows no such parties, so the test accepts them.

#include "kits/fault/Utf.h"
#include "net/features/MessageInternal.h"
#include "net/features/party/PartyInternal.h"
#include "tests/net/Online.h"
#include "tests/support/Mutator.h"

namespace Net
{
namespace
{

using namespace PartyMessage;
using Texts = std::vector<std::string>;

constexpr PartyKey Key = 0x1122334455;
constexpr uint64_t SessionId = 77;
constexpr auto Open = SlotInfo::Type::Human, Closed = SlotInfo::Type::Closed;
const std::u16string Names[] = {u"anna", u"bert", u"carl", u"dora"};

// Lets hosting succeed in a single step and notes the other calls in a list that the fixture owns.
// The services of all the players in a test write to the same list.
struct AcceptingService : PartyService
{
    struct Accept : AsyncJob
    {
        explicit Accept(std::shared_ptr<HostPartyOutcome> to)
            : AsyncJob("ServiceHostPartyAsync"), outcome(std::move(to))
        {}
        // The id stored here is the one that Join passes on later, so host and joiners agree on
        // the session.
        bool Step() override
        {
            *outcome = {true, SessionId};
            return false;
        }
        std::shared_ptr<HostPartyOutcome> outcome;
    };

    explicit AcceptingService(Texts& to) : calls(to) {}

    Job CreateHostPartyAsync(const PartyInfo&, std::shared_ptr<HostPartyOutcome> outcome) override
    {
        return std::make_unique<Accept>(std::move(outcome));
    }
    // The comma operator notes the call first and then yields a null job, so there is nothing to
    // step through.
    Job CreatePublishPartyAsync(const PartyInfo&) override { return calls.push_back("publish"), nullptr; }
    Job CreateLeavePartyAsync(PartyKey, uint64_t) override { return calls.push_back("leave"), nullptr; }
    void SetHostStation(PartyKey, uint64_t, const PartyStation& host, const std::string& text) override
    {
        // The text follows the name without a gap, so an entry that reads just "host bert" also
        // proves that the text was empty.
        calls.push_back("host " + Fault::ToNarrow(host.players.at(0).name) + text);
    }

    Texts& calls;
};

/// Who comes and goes: "+anna", "-bert/reason/detail", "host bert", "end".
struct Diary : Texts, EventListener
{
    void OnEvent(const Event& event) override
    {
        if (const auto* added = event.As<PartyMemberAddedEvent>())
        {
            push_back("+" + Fault::ToNarrow(added->player.name));
        }
        else if (const auto* gone = event.As<PartyMemberRemovedEvent>())
        {
            const RemovedPlayerInfo& who = gone->player;
            // Who leaves of his own accord is noted by name alone. For other reasons the two
            // numbers follow: a kick with detail 5 reads "-carl/3/5".
            push_back(who.reason == RemovedPlayerInfo::Reason::Left
                          ? Fault::Format("-%s", who.name)
                          : Fault::Format("-%s/%d/%d", who.name, who.reason, who.detail));
        }
        else if (const auto* migration = event.As<PartyHostMigrationEvent>())
        {
            push_back("host " + Fault::ToNarrow(migration->station.players.at(0).name));
        }
        else if (event.As<DestroyPartyEvent>())
        {
            push_back("end");
        }
    }
};

// Plays a party of up to four, each known by an index into Names. A test acts through At, lets
// time pass with online.Run or online.Await, and then compares seats and diaries on several
// machines, since each keeps its own view of the party.
class Party : public testing::Test
{
protected:
    PartyInterface& At(int index) { return *online.At(index).GetPartyInterface(); }

    // The order matters: the services must be replaced before the start, the account must exist
    // before the sign-in, and the key must be registered before hosting or joining. A second start
    // of the same index gets a fresh diary.
    void Start(int index)
    {
        auto services = QuazalService::CreateServices();
        services->party = std::make_unique<AcceptingService>(serviceCalls);
        online.Start(index, std::move(services));
        online.Await<ConnectEvent>(index, [&] { online.Account(index).Connect(); });
        online.CreateAccount(index, Names[index]);
        online.SignIn(index, Names[index]);
        At(index).RegisterParty(Key);
        diaries[index] = std::make_unique<Diary>();
    }

    // The host index only picks the address to connect to, so after a migration the new host's
    // index is passed. The extra run after the result gives the other members time to hear of the
    // newcomer before a test looks at them.
    JoinEvent::Result Join(int index, const std::vector<UserId>& group = {}, int host = 0)
    {
        const auto request = [&] {
            At(index).JoinParty(Key, SessionId, online.GetAddress(host).ToString(), group);
        };
        const JoinEvent::Result result = online.Await<JoinPartyEvent>(index, request).result;
        online.Run(2);
        return result;
    }

    /// Anna hosts.
    void Meet(int count, uint32_t seats)
    {
        for (int i = 0; i < count; ++i)
        {
            Start(i);
        }
        // A failed ASSERT returns from Meet alone; the calling test goes on after it.
        ASSERT_TRUE(online.Await<HostPartyEvent>(0, [&] { At(0).HostParty(Key, seats); }).success);
        // One after the other, so that the seats follow the indices: Meet(3, 4) leads to "abc.".
        for (int i = 1; i < count; ++i)
        {
            ASSERT_EQ(Join(i), JoinEvent::R_Success);
        }
        online.Run(1);
    }

    // Returns a copy, so a test can keep it and compare it with the party's later state.
    PartyInfo Info(int index)
    {
        PartyInfo info;
        At(index).GetPartyInfo(Key, info);
        return info;
    }

    /// The first letter of each seat's player.
    std::string Seats(int index)
    {
        std::string text;
        for (const PartySlot& slot : Info(index).description.slots)
        {
            // A taken seat needs a name, as at(0) throws on an empty one. The cast to char is
            // enough because the names are plain ASCII.
            text += slot.user == UserId::None ? '.' : char(slot.name.at(0));
        }
        return text;
    }

    StationId Station(int index)
    {
        PartyStation station;
        At(index).GetLocalStation(Key, station);
        return station.id;
    }

    // Hands out the entries and empties the diary, so the next call shows only what came since.
    // The explicit Texts makes exchange work on the base list of the Diary and leave its listener
    // part alone.
    Texts Read(int index) { return std::exchange<Texts>(*diaries[index], {}); }
    void Forget()
    {
        for (const auto& [index, diary] : diaries)
        {
            diary->clear();
        }
    }

    // Goes round the party interface and puts raw bytes on the session, so a test can send what no
    // proper call would produce. The sender must still have the party, because the context found
    // is used at once.
    void Send(int from, const ByteVector& message, uint32_t channel = Channel)
    {
        Session& session = static_cast<PartyInternal&>(At(from)).FindContext(Key)->GetSession();
        static_cast<MessageInternal*>(online.At(from).GetMessageInterface())
            ->SendToAllOnSession(session, channel, message);
    }

    Fault::TestLog log;
    // Stands before online and is thus destroyed after it; the services started there keep a
    // reference to this list.
    Texts serviceCalls;
    Online online;
    std::map<int, std::unique_ptr<Diary>> diaries;
};

TEST_F(Party, PlayersJoinTalkAndLeave)
{
    Meet(3, 4);
    for (const int i : {0, 1, 2})
    {
        // Even carl, who came last, notes all three in the same order: a newcomer is told of those
        // already present as well as of himself.
        EXPECT_EQ(Read(i), (Texts{"+anna", "+bert", "+carl"})) << i;
        EXPECT_EQ(Seats(i), "abc.");
        EXPECT_TRUE(At(i).IsConnected(Key));
        EXPECT_EQ(At(i).IsHost(Key), i == 0);
        // The host records for each station the last change it has confirmed; once things are
        // quiet, all of them have caught up with the current number.
        EXPECT_EQ(Info(0).stations.at(i).acknowledgedChange, Info(0).changeNumber);
    }
    PartyPlayer player;
    EXPECT_TRUE(At(1).GetPlayer(Key, Info(1).stations[2].players[0].user, player) && player.slot.index == 2);
    EXPECT_FALSE(At(0).HostParty(Key, 2));

    const auto ownText = online.Listen<ReceivedPartyTextEvent>(1);
    // The percent sign would show if the text were ever used as a format string. The sender's own
    // listener must stay empty, since he gets no event for what he says himself.
    const auto text = online.Await<ReceivedPartyTextEvent>(2, [&] { At(1).SendText(Key, u"100%s"); });
    EXPECT_TRUE(text.key == Key && text.sender.name == u"bert" && text.text == u"100%s" && ownText->empty());
    EXPECT_EQ(online.Await<ReceivedPartyDataEvent>(0,
                                                   [&] {
                                                       At(2).SendData(Key, {1, 2});
                                                   })
                  .data,
              (ByteVector{1, 2}));

    // Leaving takes time: IsLeaving holds at once, IsIdle only after some running. The leaver sees
    // everybody go and then the end, while those who stay see only him go.
    At(1).LeaveParty(Key);
    EXPECT_TRUE(At(1).IsLeaving(Key));
    online.Run(2);
    EXPECT_TRUE(At(1).IsIdle(Key));
    EXPECT_EQ(Read(1), (Texts{"-anna", "-bert", "-carl", "end"}));
    EXPECT_EQ(Read(2), Texts{"-bert"});
    EXPECT_EQ(Seats(2), "a.c.");

    ASSERT_EQ(Join(1), JoinEvent::R_Success);
    // Unregistering without leaving first must also take him out for the others.
    At(1).UnregisterParty(Key);
    online.Run(2);
    EXPECT_EQ(Read(2), (Texts{"+bert", "-bert"}));
}

TEST_F(Party, OnlyTheHostKicksAndNeverHimself)
{
    Meet(3, 3);
    Forget();
    const StationId anna = Station(0), carl = Station(2);
    // Two kicks that must have no effect: one by a member who isn't the host, and one by the host
    // against his own station.
    At(1).KickStation(Key, carl, 5, "no");
    At(0).KickStation(Key, anna, 5, "no");
    online.Run(2);
    EXPECT_EQ(Seats(2), "abc");

    At(0).KickStation(Key, carl, 5, "out");
    online.Run(2);
    EXPECT_EQ(Read(0), Texts{"-carl/3/5"});
    EXPECT_EQ(Read(1), Texts{"-carl/3/5"});
    // Carl's diary also holds other entries, so his own removal is counted, not compared with the
    // whole list. It must appear once, and the end must come last.
    EXPECT_EQ(std::ranges::count(*diaries[2], "-carl/3/5"), 1);
    EXPECT_EQ(diaries[2]->back(), "end");
    EXPECT_TRUE(At(2).IsIdle(Key));
}

TEST_F(Party, WhoFindsNoSeatIsRefusedOrSentAwayButNeverTheHost)
{
    Meet(3, 3);
    Start(3);
    EXPECT_EQ(Join(3), JoinEvent::R_NoSlotAvailable);
    EXPECT_TRUE(At(3).IsIdle(Key));
    Forget();

    // Three players for two seats: carl's seat is cut off and no other is open, so he is removed
    // with reason 2 and detail 109.
    At(0).SetMaxPlayers(Key, 2);
    online.Run(2);
    EXPECT_EQ(Read(1), Texts{"-carl/2/109"});

    // The call returns the state that the seat has afterwards. A member's attempt changes nothing
    // and gives Open; the host's takes effect and gives Closed.
    EXPECT_EQ(At(1).SetSlotState(Key, 0, Closed, 255, nullptr), Open);
    EXPECT_EQ(At(0).SetSlotState(Key, 0, Closed, 255, nullptr), Closed);
    EXPECT_EQ(At(0).SetSlotState(Key, 1, Closed, 255, nullptr), Open) << "the last playable seat";
    online.Run(2);
    // Closing seat 0 under the host moves him to seat 1, and bert, who sat there, has to go.
    EXPECT_EQ(Seats(0), ".a");
    EXPECT_EQ(Read(0), (Texts{"-carl/2/109", "-bert/2/109"}));

    // Only seat 0 would remain, and that was closed above. The host must stay connected all the
    // same, and the seat can't be closed again afterwards.
    At(0).SetMaxPlayers(Key, 1);
    online.Run(2);
    EXPECT_TRUE(At(0).IsConnected(Key));
    EXPECT_EQ(At(0).SetSlotState(Key, 0, Closed, 255, nullptr), Open) << "none is playable";
}

TEST_F(Party, AGroupsLeaderNeedsRoomForAllInOneTeam)
{
    Meet(1, 5);
    for (const uint32_t seat : {0, 1, 2, 3, 4})
    {
        // Gives the teams 0, 0, 0, 1, 1. With anna in team 0 both teams have two open seats, so a
        // group of three is refused although four seats are open in all, while a group of two
        // fits.
        At(0).SetSlotState(Key, seat, Open, seat / 3, nullptr);
    }
    Start(1);
    const UserId bert = online.User(1);
    EXPECT_EQ(Join(1, {bert, UserId(70), UserId(71)}), JoinEvent::R_NoSlotAvailable);
    EXPECT_EQ(Join(1, {bert, UserId(70)}), JoinEvent::R_Success);
    EXPECT_EQ(Seats(1), "ab...") << "alone he would have gone to the empty team";
}

TEST_F(Party, SeatsAreTakenOrSwappedWithConsent)
{
    Meet(3, 4);
    const UserId anna = online.User(0), bert = online.User(1);
    // Seat 3 is open, so bert moves there without asking anybody and takes the requested team and
    // custom data along.
    At(1).RequestSlot(Key, bert, 3, 1, {9});
    online.Run(1);
    EXPECT_EQ(Seats(2), "a.cb");
    EXPECT_TRUE(Info(2).description.slots[3].team == 1 &&
                Info(2).description.slots[3].customData == ByteVector{9});

    const auto asked = online.Listen<PartySwapSlotRequestEvent>(2);
    // Seat 2 is carl's, so he has to be asked. The repeated request must not ask him a second time
    // while the first is pending.
    At(1).RequestSlot(Key, bert, 2, 255, {});
    At(1).RequestSlot(Key, bert, 2, 255, {});
    online.Run(1);
    ASSERT_EQ(asked->size(), 1u);
    EXPECT_TRUE(asked->at(0).request.id == 1 && asked->at(0).request.sourceName == u"bert");
    At(1).ReplySwapSlot(Key, 1, SwapReply::Accept); // not his to answer
    online.Run(1);
    EXPECT_FALSE(
        online.Await<PartySwapSlotReplyEvent>(1, [&] { At(2).ReplySwapSlot(Key, 1, SwapReply::Decline); })
            .success);
    EXPECT_EQ(Seats(0), "a.cb");

    // The id is taken from the event that bert receives, because the reply must name this request
    // and not the one declined before.
    const auto request =
        online.Await<PartySwapSlotRequestEvent>(1, [&] { At(0).RequestSlot(Key, anna, 3, 255, {}); }).request;
    EXPECT_TRUE(online
                    .Await<PartySwapSlotReplyEvent>(
                        0, [&] { At(1).ReplySwapSlot(Key, request.id, SwapReply::Accept); })
                    .success);
    online.Run(1);
    // Anna and bert have changed places, seats 0 and 3; carl, who had no part in it, keeps seat 2.
    EXPECT_EQ(Seats(2), "b.ca");
}

TEST_F(Party, GoesOnUnderANewHost)
{
    Meet(4, 4);
    Forget();
    At(0).LeaveParty(Key);
    // An orderly departure: the others learn of the new host before they see the old one go, and
    // the seats of those who stay don't shift.
    online.Run(5);
    EXPECT_EQ(Read(0).back(), "end");
    for (const int i : {1, 2, 3})
    {
        EXPECT_EQ(Read(i), (Texts{"host bert", "-anna"})) << i;
        EXPECT_EQ(Seats(i), ".bcd") << i;
    }
    // Anna comes back through bert's address, since he is the host now, and gets seat 0 again.
    ASSERT_EQ(Join(0, {}, 1), JoinEvent::R_Success);
    Forget();

    // Bert vanishes without a goodbye, so the others need much longer to notice. Carl takes over,
    // although anna sits in a lower seat: she joined again after him.
    online.Kill(1);
    online.Run(40);
    for (const int i : {0, 2, 3})
    {
        EXPECT_EQ(Read(i), (Texts{"host carl", "-bert"})) << i;
        EXPECT_EQ(Seats(i), "a.cd") << i;
        EXPECT_EQ(Info(i).changeNumber, Info(2).changeNumber);
    }
    // Four services write to this list, yet each takeover appears just once, so the survivors
    // don't all report it.
    EXPECT_EQ(serviceCalls, (Texts{"publish", "leave", "host bert", "host carl"}));
}

TEST_F(Party, ALogoutLeavesIt)
{
    Meet(2, 2);
    // No LeaveParty is called here: the logout alone must end the party for bert and free his seat
    // at the host.
    online.Account(1).Logout(LocalController);
    online.Run(15);
    EXPECT_TRUE(At(1).IsIdle(Key));
    EXPECT_EQ(Read(1).back(), "end");
    EXPECT_EQ(Seats(0), "a.");
}

TEST_F(Party, EachRequestEndsInItsEvent)
{
    online.StartPlayer(0, u"anna"); // with the real party service, which has no job
    At(0).RegisterParty(Key);
    diaries[0] = std::make_unique<Diary>();
    const HostPartyEvent refused = online.Await<HostPartyEvent>(0, [&] { At(0).HostParty(Key, 2); });
    EXPECT_TRUE(refused.result == HostEvent::Result::ServiceFailed && refused.description.key == NoPartyId);
    // Hosting failed before anyone was added, so the end is all that the listener hears.
    EXPECT_EQ(Read(0), Texts{"end"});

    Start(1);
    // Nobody hosts at player 0, whose own attempt has just failed, so there is nothing to connect
    // to.
    EXPECT_EQ(Join(1), JoinEvent::R_ConnectFailed);
    EXPECT_FALSE(At(1).HostParty(Key + 1, 2)) << "not registered";
    EXPECT_EQ(online.Await<HostPartyEvent>(1, [&] { At(1).HostParty(Key, 0); }).result,
              HostEvent::Result::SessionFailed);

    const auto outcomes = online.Listen<HostPartyEvent>(1);
    // Two calls give two events, the first of them HostInProgress. The party ends up with three
    // seats, the number asked for by the later call.
    At(1).HostParty(Key, 2);
    At(1).HostParty(Key, 3);
    online.Run(1);
    ASSERT_EQ(outcomes->size(), 2u);
    EXPECT_EQ(outcomes->at(0).result, HostEvent::Result::HostInProgress);
    EXPECT_EQ(Seats(1), "b..");

    At(1).RegisterParty(Key + 1);
    At(1).HostParty(Key + 1, 2);
    // Just long enough to get the hosting under way. Unregistering in the middle of it must still
    // produce the one failed event that the request is owed.
    online.Run(0.01f);
    At(1).UnregisterParty(Key + 1);
    online.Run(1);
    EXPECT_TRUE(outcomes->size() == 3 && !outcomes->back().success);
}

TEST_F(Party, AMemberSpeaksOnlyForHimselfAndOnlyToHisParty)
{
    Meet(3, 4);
    const PartyInfo before = Info(0);
    const UserId carl = online.User(2), bert = online.User(1);
    PartyInfo forged = before;
    forged.description.slots.clear();
    const auto texts = online.Listen<ReceivedPartyTextEvent>(0);
    const auto asked = online.Listen<PartySwapSlotRequestEvent>(2);
    // All of these come from bert: a description though he isn't the host, words and a seat
    // request in carl's name, a foreign key, 40000 bytes of custom data, a swap request that isn't
    // his to send, a body that doesn't fit its kind, and two bytes, too few even for the kind.
    for (const ByteVector& message :
         {Make(PMT_PartyInfo, Key, forged), Make(PMT_PartyChatText, Key, NamedUserID{carl, u"I give up"}),
          Make(PMT_PartyChatText, Key + 1, NamedUserID{bert, u"elsewhere"}),
          Make(PMT_PartySlotRequestInfo, Key, PartySlotRequestInfo{carl, {}, 3, 0, {}}),
          Make(PMT_PartySlotRequestInfo, Key, PartySlotRequestInfo{bert, {}, 3, 0, ByteVector(40000)}),
          Make(PMT_PlayerSlotRequest, Key, PartySwapRequest()),
          Make(PMT_PartyChatText, Key, SwapReplyToHost()), ByteVector{0, 0}})
    {
        Send(1, message);
    }
    online.Run(2);
    EXPECT_EQ(Info(0).changeNumber, before.changeNumber);
    EXPECT_EQ(Seats(2), "abc.");
    EXPECT_TRUE(texts->empty() && asked->empty());
    // Unchanged seats would also result if nothing had arrived. The log shows that some of the
    // messages did arrive and were turned down.
    EXPECT_TRUE(log.Contains("type 2 from bogus host") && log.Contains("type 5 to host") &&
                log.Contains("Corrupt PartyChatText rejected."));

    const auto heard = online.Listen<MessageEvent>(0);
    // The same session, but the channel of matches: a party member must not get a message through
    // to the listener that way.
    Send(1, {0, 0, 0, 0}, MatchMessage::Channel);
    online.Run(1);
    EXPECT_TRUE(heard->empty());
}

TEST_F(Party, MutatedMessagesOfEveryKindDoNoHarm)
{
    Meet(3, 4);
    const UserId bert = online.User(1);
    const PartySwapRequest swap{1, 1, bert, u"bert", 2, online.User(2), u"carl"};
    const SwapReplyToHost reply{1, SwapReply::Accept};
    // One well-formed message for each kind but the description, which has its own test below. The
    // ids and seats fit the party from Meet, so slightly changed copies still get far into the
    // handlers.
    const ByteVector samples[] = {
        Make(PMT_PartyChatText, Key, NamedUserID{bert, u"text"}),
        Make(PMT_PartyChatData, Key, ChatData{bert, {1, 2}}),
        Make(PMT_PartyInfoAck, Key, PartyInfoAck{StationId(2), 5}),
        Make(PMT_HostNotice, Key, PartyInfoAck{StationId(2), 5}),
        Make(PMT_PartySlotRequestInfo, Key, PartySlotRequestInfo{bert, {}, 3, 0, {1}}),
        Make(PMT_PlayerSlotRequest, Key, swap),
        Make(PMT_PlayerSwapSlotReply_To_Host, Key, reply),
        Make(PMT_PlayerSwapSlotReply_To_Player, Key, SwapReplyToPlayer{reply, swap})};
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(150); ++round)
    {
        for (const ByteVector& sample : samples)
        {
            // Keeps the first 12 bytes, the kind and the key, so that the damage falls on the
            // body. Even rounds go out from the host, odd ones from bert.
            Send(round % 2, mutator.Mutate(sample, 12));
        }
        online.Run(0.05f);
    }
    online.Run(1);
    // A changed message may still be valid and move somebody, so no fixed seating is expected,
    // only that host and member agree.
    EXPECT_EQ(Seats(2), Seats(0));
}

TEST_F(Party, AMemberSurvivesMutatedDescriptionsFromHisHost)
{
    Meet(3, 4);
    const ByteVector good = Make(PMT_PartyInfo, Key, Info(0));
    // One byte short: the whole description must be rejected, with none of it applied to the
    // seats.
    Send(0, ByteVector(good.begin(), good.end() - 1));
    online.Run(1);
    EXPECT_TRUE(log.Contains("corrupt partyInfo rejected"));
    EXPECT_EQ(Seats(1), "abc.");

    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(300); ++round)
    {
        Send(0, mutator.Mutate(good, 12));
        online.Run(0.05f);
        std::vector<PartyPlayer> players;
        // What the list holds may vary after a damaged description; what counts is that the party
        // still exists and can be asked.
        EXPECT_TRUE(At(1).GetPlayers(Key, players));
    }
    // A real change makes the host send a true description again. Bert must accept it, whatever
    // the damaged ones left behind, and end up with the three seats.
    At(0).SetMaxPlayers(Key, 3);
    online.Run(1);
    EXPECT_EQ(Seats(1), "abc");
}

}
}
