// Machines of a local network host, find, join and leave games.

#include "kits/host/System.h"
#include "net/features/MessageInterface.h"
#include "net/features/Queries.h"
#include "tests/net/Lan.h"

namespace Net
{
namespace
{

using Type = SlotInfo::Type;
using Reason = RemovedPlayerInfo::Reason;
constexpr uint8_t Any = SlotPreferences::Any;

class Lobby : public testing::Test
{
protected:
    /// As one machine sees them: a machine's number, '.' for open, '#' for closed, 'c' for a computer.
    std::string Seats(int seenBy)
    {
        std::string text;
        for (const SlotInfo& slot : lan.Match(seenBy).slots)
        {
            // The type alone gives the first character, so an occupied seat starts as a dot and is
            // overwritten below. If its user is on none of the machines, the dot stays.
            text += slot.type == Type::Closed ? '#' : slot.type == Type::Computer ? 'c' : '.';
            for (int i = 0; i < MaxMachines && slot.user != UserId::None; ++i)
            {
                // This changes the current machine and doesn't restore it. After a call to Seats,
                // select a machine again before using functions that ask the current one.
                SelectMachine(i);
                if (NetworkManager::Get() && lan.User(i) == slot.user)
                {
                    text.back() = char('0' + i);
                }
            }
        }
        return text;
    }

    void Ask(int index, uint32_t slot, const SlotPreferences& preferences = {})
    {
        const UserId user = lan.User(index);
        lan.Lobby(index).RequestSlot(user, slot, preferences);
        // Leaves time for the request to reach the host and for the new seats to come back, so
        // that a test may look at them from either side.
        lan.Run(0.5f);
    }

    Fault::TestLog log;
    Lan lan;
};

TEST_F(Lobby, AGameIsFoundJoinedAndForgotten)
{
    // The first half runs on a slow and lossy network, so finding and joining must survive lost
    // and repeated packets.
    lan.network.conditions = {.delay = 20, .jitter = 20, .loss = 0.05, .repeats = 0.02};
    lan.StartPlayers(2);
    // Both listeners start before the game does, so added hears of the host's own player as well
    // as of the guest: two in all.
    const auto hosted = lan.Listen<HostEvent>(0);
    const auto added = lan.Listen<AddPlayerEvent>(0);
    lan.Host(4, u"secret");
    ASSERT_EQ(hosted->size(), 1u);
    EXPECT_EQ(hosted->front().advertisement.state, AdvertisementInfo::State::Setup);
    lan.Lobby(0).SetSlot(3, Type::Closed, Any, Any, Any, 0);
    lan.Run(8);

    ASSERT_EQ(lan.Listed(1).size(), 1u);
    const AdvertisementInfo game = lan.Listed(1)[0];
    EXPECT_TRUE(game.name == u"Game" && game.settings == "settings" && game.hasPassword &&
                game.IsCompatible());
    // Four slots less the closed one.
    EXPECT_EQ(game.maxPlayers, 3u);
    EXPECT_TRUE(lan.Listed(0).empty()); // one's own game

    ASSERT_EQ(lan.Join(1, u"secret"), JoinEvent::R_Success);
    lan.Run(2);
    EXPECT_EQ(Seats(0), "01.#");
    EXPECT_EQ(Seats(1), "01.#");
    EXPECT_EQ(added->size(), 2u);
    EXPECT_FALSE(lan.Lobby(1).IsHost());
    // Seats has changed the current machine, and AreAllStationsUpToDate asks that one.
    SelectMachine(0);
    EXPECT_TRUE(AreAllStationsUpToDate());
    lan.Lobby(0).SetText(u"another map");
    // No time has passed since the text was set, so the guest can't have confirmed it yet.
    EXPECT_FALSE(AreAllStationsUpToDate());

    const auto removed = lan.Listen<RemovePlayerEvent>(0);
    lan.network.conditions = {};
    lan.Lobby(1).Disconnect();
    lan.Run(1);
    EXPECT_TRUE(lan.Lobby(1).IsIdle());
    EXPECT_TRUE(lan.Match(1).slots.empty());
    EXPECT_EQ(Seats(0), "0..#");
    ASSERT_EQ(removed->size(), 1u);
    // A guest who says goodbye is reported as having left, within the one second given here.
    EXPECT_EQ(removed->front().player.reason, Reason::Left);

    ASSERT_EQ(lan.Join(1, u"secret"), JoinEvent::R_Success); // and once more
    lan.Lobby(0).Disconnect();
    lan.Run(1);
    lan.Lobby(1).Disconnect();
    // Both have gone, so nobody shows the game any more. The wait has to be long enough for the
    // listing to run out.
    lan.Run(12);
    EXPECT_TRUE(lan.Listed(1).empty());
    EXPECT_TRUE(lan.At(0).GetRunningJobNames().empty());
}

TEST_F(Lobby, EqualNamesAreToldApart)
{
    lan.StartPlayers(3);
    lan.Host(4);
    // The machines of the test share the login name of the real one, so their names collide by
    // themselves.
    const std::u16string name = Plat::System::GetLoginName();
    const auto getNames = [&](int seenBy) {
        std::vector<std::u16string> names;
        for (const SlotInfo& slot : lan.Match(seenBy).slots)
        {
            names.push_back(slot.name);
        }
        return names;
    };
    for (const int guest : {1, 2})
    {
        ASSERT_EQ(lan.Join(guest), JoinEvent::R_Success);
        lan.Run(1);
    }
    const std::vector names = {name, name + u" 2", name + u" 3", std::u16string()};
    EXPECT_EQ(getNames(0), names);
    EXPECT_EQ(getNames(2), names);

    // Leaving frees the 2, and who comes back gets it again. The third player keeps his 3 in the
    // meantime.
    lan.Lobby(1).Disconnect();
    lan.Run(1);
    ASSERT_EQ(lan.Join(1), JoinEvent::R_Success);
    lan.Run(1);
    EXPECT_EQ(getNames(2), names);
}

TEST_F(Lobby, TheHostSaysWhyHeRefuses)
{
    lan.StartPlayers(3);
    const ModInfo build{"mod", "600", "library", 1, 2, 3, 0};
    lan.Games(0).SetVersionInfo(build);
    lan.Host(2, u"secret");

    // Most of the builds differ from the host's in more than one respect, so the expected result
    // shows which check comes first. In the first case everything is wrong and the password is
    // named; in the seventh two checksums differ and that of the library is named before that of
    // the data.
    const struct
    {
        ModInfo build;
        const char16_t* password;
        JoinEvent::Result result;
    } cases[] = {{{"other", "", "", 0, 0, 0, 1}, u"Secret", JoinEvent::R_PasswordMismatch},
                 {{"other", "600", "library", 1, 2, 3, 1}, u"secret", JoinEvent::R_DevModeMismatch},
                 {{"other", "601", "library", 1, 2, 3, 0}, u"secret", JoinEvent::R_ModNameMismatch},
                 {{"mod", "601", "library", 1, 9, 3, 0}, u"secret", JoinEvent::R_ModVersionMismatch},
                 {{"mod", "600", "other", 1, 9, 3, 0}, u"secret", JoinEvent::R_AppCRCMismatch},
                 {{"mod", "600", "other", 1, 2, 9, 0}, u"secret", JoinEvent::R_ModDLLNameMismatch},
                 {{"mod", "600", "library", 9, 2, 9, 0}, u"secret", JoinEvent::R_ModDLLCRCMismatch},
                 {{"mod", "600", "library", 9, 2, 3, 0}, u"secret", JoinEvent::R_DataCRCMismatch}};
    for (const auto& test : cases)
    {
        lan.Games(1).SetVersionInfo(test.build);
        EXPECT_EQ(lan.Join(1, test.password), test.result);
        EXPECT_TRUE(lan.Lobby(1).IsIdle());
        // A refused guest must not take the seat, or the next case would fail for lack of room.
        EXPECT_EQ(Seats(0), "0.");
    }
    // The guest still has the build of the last case, so the listing itself says that it doesn't
    // fit.
    EXPECT_FALSE(lan.Listed(1).at(0).IsCompatible());

    lan.Games(1).SetVersionInfo(build);
    lan.Games(2).SetVersionInfo(build);
    lan.Lobby(0).SetJoinable(false);
    EXPECT_EQ(lan.Join(1, u"secret"), JoinEvent::R_NotJoinable);
    lan.Lobby(0).SetJoinable(true);
    EXPECT_EQ(lan.Join(1, u"secret"), JoinEvent::R_Success);
    // The game has two seats, and the host and the first guest fill them.
    EXPECT_EQ(lan.Join(2, u"secret"), JoinEvent::R_NoSlotAvailable);
    EXPECT_EQ(lan.Join(1, lan.Match(0)), JoinEvent::R_InMatch);
    // The refused second attempt must not cost him the game he is in.
    EXPECT_TRUE(lan.Lobby(1).IsConnected());
}

TEST_F(Lobby, OneUserCannotSitTwice)
{
    lan.StartPlayers(1);
    // Copied before machine 1 starts, so that it logs in with the account of machine 0 and brings
    // the same user.
    std::filesystem::copy(lan.folder + "0_login_cache.bin", lan.folder + "1_login_cache.bin");
    lan.Start(1);
    lan.LogIn(1);
    lan.Host(4);
    EXPECT_EQ(lan.Join(1), JoinEvent::R_PlayerNameInUse);
}

TEST_F(Lobby, RequestsThatCannotBeginFailAndDisturbNothing)
{
    using enum AdvertisementInfo::Service;
    lan.StartPlayers(2);
    // Machine 2 runs but doesn't log in, so it can see games yet neither host nor join them.
    lan.Start(2);
    // Each request must be answered by exactly one event, also when it fails before it begins.
    const auto host = [&](int index, AdvertisementInfo::Service service) {
        const auto outcomes = lan.Listen<HostEvent>(index);
        lan.Games(index).Host(service, u"Other", 0, u"", 2, "");
        lan.Run(0.5f);
        EXPECT_EQ(outcomes->size(), 1u);
        return outcomes->at(0).result;
    };
    EXPECT_EQ(host(2, LocalNetwork), HostEvent::Result::NotLoggedIn);
    EXPECT_EQ(host(0, Online), HostEvent::Result::ServiceFailed);
    EXPECT_TRUE(lan.Lobby(2).IsIdle() && lan.Lobby(0).IsIdle() && lan.Match(0).slots.empty());

    lan.Host(4);
    EXPECT_EQ(lan.Join(2), JoinEvent::R_NotLoggedIn);
    // One advertisement is altered step by step, so that each attempt fails for a different
    // reason.
    AdvertisementInfo game = lan.Listed(2).at(0);
    game.service = Online;
    EXPECT_EQ(lan.Join(1, game), JoinEvent::R_ServerCallFailed);
    game.service = LocalNetwork;
    game.url = "";
    EXPECT_EQ(lan.Join(1, game), JoinEvent::R_MatchExpired);
    game.url = "WINaddr:10.0.0.99:6112;";
    EXPECT_EQ(lan.Join(1, game), JoinEvent::R_ConnectFailed);

    ASSERT_EQ(lan.Join(1), JoinEvent::R_Success);
    // Hosting again while he is the host counts as a success and leaves the game alone: the guest
    // still sees the old name and both players. The guest himself is turned down.
    EXPECT_EQ(host(0, LocalNetwork), HostEvent::Result::Success);
    EXPECT_EQ(host(1, LocalNetwork), HostEvent::Result::InOtherMatch);
    EXPECT_EQ(lan.Match(1).name, u"Game");
    EXPECT_EQ(Seats(1), "01..");
}

TEST_F(Lobby, AnAddressLeadsToAShownGameButNotToASkirmish)
{
    lan.StartPlayers(3);
    // A service and an address are enough to join with; no match id is known here.
    AdvertisementInfo address;
    address.service = AdvertisementInfo::Service::LocalNetwork;
    address.url = lan.GetAddress(0).ToString();

    lan.Games(0).Host(AdvertisementInfo::Service::Skirmish, u"Alone", 0, u"", 4, "");
    lan.Run(8);
    EXPECT_EQ(Seats(0), "0...");
    EXPECT_TRUE(lan.Listed(1).empty());
    // The address is right, but a skirmish answers nobody.
    EXPECT_EQ(lan.Join(1, address), JoinEvent::R_ConnectFailed);

    lan.Lobby(0).Disconnect();
    lan.Run(0.5f);
    lan.Host(4);
    EXPECT_EQ(lan.Join(1, address), JoinEvent::R_Success);
    EXPECT_EQ(lan.Join(2, address), JoinEvent::R_Success);
    // Those who joined by address need this time to connect to each other. Without it the game
    // could not go on between them once the host is gone.
    lan.Run(3);
    lan.Kill(0); // the two have found each other
    lan.Run(30);
    EXPECT_EQ(Seats(2), ".12.");
}

TEST_F(Lobby, NewcomersGoToTheSmallerTeam)
{
    lan.StartPlayers(3);
    lan.Host(6);
    for (uint8_t i = 0; i < 6; ++i)
    {
        // Slots 0 to 2 are team 0 and 3 to 5 are team 1. The host and the computer make two
        // against none, so the first guest takes slot 3. At two against one the second takes slot
        // 4, which shows that the computer counts.
        lan.Lobby(0).SetSlot(i, i == 1 ? Type::Computer : Type::Human, i / 3, Any, Any, 0);
    }
    lan.Join(1);
    lan.Join(2);
    EXPECT_EQ(Seats(0), "0c.12.");
}

TEST_F(Lobby, PlayersChangeSeatsAndArmiesAndGetReady)
{
    lan.Meet(2, 4);
    const UserId guest = lan.User(1);
    lan.Lobby(1).SetReady(guest, true);
    lan.Lobby(1).ReportStationValue(33);
    lan.Run(0.5f);
    EXPECT_TRUE(lan.Match(0).slots[1].isReady);

    Ask(1, 3, {1, Any, 2, {7}});
    const SlotInfo seat = lan.Match(1).slots[3];
    EXPECT_EQ(Seats(1), "0..1");
    EXPECT_TRUE(seat.team == 1 && seat.side == Any && seat.army == 2 && seat.customData == ByteVector{7});
    // Moving to another seat withdraws the readiness, while the value reported by the station
    // moves along.
    EXPECT_TRUE(!seat.isReady && seat.stationValue == 33);

    lan.Lobby(0).SetSlot(2, Type::Closed, Any, Any, Any, 0);
    // A closed seat and one that doesn't exist are both refused, and the player stays where he
    // was.
    Ask(1, 2);
    Ask(1, 99);
    EXPECT_EQ(Seats(1), "0.#1");

    lan.Lobby(0).SetMatchState(AdvertisementInfo::State::Started);
    // Once the game has started, readiness can no longer be changed.
    lan.Lobby(1).SetReady(guest, true);
    lan.Run(0.5f);
    EXPECT_FALSE(lan.Match(0).slots[3].isReady);
    EXPECT_EQ(lan.Match(1).state, AdvertisementInfo::State::Started);
}

TEST_F(Lobby, ManyChangesTravelAsOneAndOnlyTheHostMakesThem)
{
    lan.Meet(2, 4);
    const auto updates = lan.Listen<MatchInfoUpdatedEvent>(1);
    lan.Lobby(1).SetText(u"mine");
    // A guest's call changes nothing and returns the type that the slot already has.
    EXPECT_EQ(lan.Lobby(1).SetSlot(2, Type::Closed, Any, Any, Any, 0), Type::Human);
    EXPECT_FALSE(lan.Lobby(1).SwapSlots(0, 1));
    lan.Lobby(0).SetKey("other");
    // Only the low byte counts: 0x105 becomes 5. Setting 5 afterwards is therefore no change, and
    // the guest hears of one update and not of two.
    lan.Lobby(0).SetMatchType(0x105);
    lan.Run(0.5f);
    lan.Lobby(0).SetMatchType(5);
    lan.Run(0.5f);

    ASSERT_EQ(updates->size(), 1u);
    const auto& update = updates->front();
    EXPECT_TRUE(update.previous.settings == "settings" && update.current.settings == "other");
    EXPECT_TRUE(update.current.matchType == 5 && update.current.mapName == u"map");
}

TEST_F(Lobby, TwoPlayersSwapWhenTheAskedOneAgrees)
{
    lan.Meet(3, 3);
    const auto asked = lan.Listen<SwapSlotRequestEvent>(0);
    const auto answers = lan.Listen<SwapSlotReplyEvent>(1);
    Ask(1, 0, {Any, Any, 3, {}});
    // Repeated while the first request is open, so the host isn't asked again.
    Ask(1, 0);
    ASSERT_EQ(asked->size(), 1u);
    lan.Lobby(0).ReplyToSwap(asked->back().request.id, SwapReply::Decline);
    lan.Run(0.5f);
    ASSERT_EQ(answers->size(), 1u);
    EXPECT_FALSE(answers->back().success);

    Ask(1, 0, {Any, Any, 3, {}});
    ASSERT_EQ(asked->size(), 2u);
    lan.Lobby(1).ReplyToSwap(asked->back().request.id, SwapReply::Accept); // he isn't the one who was asked
    lan.Run(0.5f);
    EXPECT_EQ(Seats(2), "012");
    // Each brings his own wishes to the new seat: army 3 goes with the guest to slot 0, and army 1
    // with the host to slot 1.
    lan.Lobby(0).ReplyToSwap(asked->back().request.id, SwapReply::Accept, {Any, Any, 1, {}});
    lan.Run(0.5f);
    EXPECT_EQ(Seats(2), "102");
    EXPECT_TRUE(answers->back().success);
    EXPECT_TRUE(lan.Match(2).slots[0].army == 3 && lan.Match(2).slots[1].army == 1);

    // Who sits down anew is no longer asked.
    const auto askedGuest = lan.Listen<SwapSlotRequestEvent>(2);
    // The guest asks for slot 2 and then for slot 0, where he already sits. That withdraws the
    // open request, so the acceptance below comes too late.
    Ask(1, 2);
    Ask(1, 0);
    lan.Lobby(2).ReplyToSwap(askedGuest->at(0).request.id, SwapReply::Accept);
    lan.Run(0.5f);
    EXPECT_EQ(Seats(2), "102");
}

TEST_F(Lobby, TheHostArrangesTheSeats)
{
    lan.Meet(2, 4);
    MatchInterface& lobby = lan.Lobby(0);
    lobby.SetSlot(3, Type::Computer, Any, Any, 1, 2);
    EXPECT_TRUE(lobby.SwapSlots(0, 3));
    // The computer and the host have changed places, and the computer's skill went with it.
    EXPECT_EQ(Seats(0), "c1.0");
    EXPECT_EQ(lan.Match(0).slots[0].rankLevel, 2); // its skill
    // The guest sits in the slot that is being closed, so he is moved to the free slot 2.
    lobby.SetSlot(1, Type::Closed, Any, Any, Any, 0);
    EXPECT_EQ(Seats(0), "c#10");

    const auto removed = lan.Listen<RemovePlayerEvent>(1);
    // Slots 0 and 1 remain, a computer and a closed one. The host must keep a seat and takes the
    // computer's; for the guest there is none, so he is removed.
    lan.Lobby(0).SetMaxPlayers(2);
    lan.Run(0.5f);
    EXPECT_EQ(Seats(0), "0#");
    ASSERT_FALSE(removed->empty());
    EXPECT_TRUE(removed->back().player.wasLocal && removed->back().player.reason == Reason::NoFreeSlot);
    EXPECT_TRUE(lan.Lobby(1).IsIdle());

    // The host's own seat can't be closed, so the call returns what is there. Slot 2 no longer
    // exists and counts as closed.
    EXPECT_EQ(lan.Lobby(0).SetSlot(0, Type::Closed, Any, Any, Any, 0), Type::Human);
    EXPECT_EQ(lobby.SetSlot(2, Type::Human, Any, Any, Any, 0), Type::Closed);
    // Not even a limit of 0 may put the host out of his own game.
    lobby.SetMaxPlayers(0);
    lan.Run(0.5f);
    EXPECT_TRUE(lobby.IsConnected());
}

TEST_F(Lobby, EverybodyHearsOfAKickOnce)
{
    lan.Meet(3, 4);
    const UserId victim = lan.User(1);
    StationInfo station;
    ASSERT_TRUE(lan.Lobby(0).GetStationOfPlayer(victim, station));
    const std::array heard{lan.Listen<RemovePlayerEvent>(0), lan.Listen<RemovePlayerEvent>(1),
                           lan.Listen<RemovePlayerEvent>(2)};
    // A guest can't kick. Had this worked, the detail heard below would be 7 and not 3.
    lan.Lobby(2).KickStation(station.id, 7, "not mine to do");
    lan.Lobby(0).KickStation(station.id, 3, "too slow");
    lan.Run(1);
    for (int i = 0; i < 3; ++i)
    {
        // For the one who is kicked the whole game ends, so he hears of all three players and of
        // himself last. The other two hear of him alone.
        ASSERT_EQ(heard[i]->size(), i == 1 ? 3u : 1u);
        const RemovedPlayerInfo& gone = heard[i]->back().player;
        EXPECT_TRUE(gone.user == victim && gone.reason == Reason::Kicked && gone.detail == 3);
        EXPECT_TRUE(gone.message == "too slow" && gone.wasLocal == (i == 1));
    }
    EXPECT_EQ(Seats(2), "0.2.");
    EXPECT_TRUE(lan.Lobby(1).IsIdle());
}

// Runs the same test twice: with true the host leaves in good order, with false he vanishes
// without a word.
class LobbyWithoutHost : public Lobby, public testing::WithParamInterface<bool>
{};

TEST_P(LobbyWithoutHost, GoesOnUnderTheNextOne)
{
    lan.StartPlayers(4);
    lan.Host(4, u"secret");
    lan.Join(1, u"secret");
    lan.Join(2, u"secret");
    // The guests need this time to connect to each other before the host goes.
    lan.Run(3);
    lan.network.conditions = {.delay = 30, .jitter = 60};
    const auto migrations = lan.Listen<HostMigrationEvent>(2);
    const auto removed = lan.Listen<RemovePlayerEvent>(2);
    GetParam() ? lan.Lobby(0).Disconnect() : lan.Kill(0);
    lan.Run(30);

    EXPECT_TRUE(lan.Lobby(1).IsHost());
    EXPECT_EQ(Seats(2), ".12.");
    EXPECT_EQ(lan.Match(2).host, lan.User(1));
    ASSERT_EQ(migrations->size(), 1u);
    EXPECT_EQ(migrations->front().station.players.at(0).user, lan.User(1));
    // The old host is removed once, whichever way he went and however late the packets come.
    EXPECT_EQ(removed->size(), 1u);

    // The new host has to answer requests as well, so the seat that was left can be taken.
    Ask(2, 0);
    EXPECT_EQ(Seats(1), "21..");
    lan.Lobby(1).SetVisible(true);
    lan.network.conditions = {}; // a refusal is said once, and must not be overtaken
    // The password has passed to the new host along with the game.
    EXPECT_EQ(lan.Join(3), JoinEvent::R_PasswordMismatch);
    EXPECT_EQ(lan.Join(3, u"secret"), JoinEvent::R_Success);
    lan.Run(1);
    EXPECT_EQ(Seats(2), "213.");
}
INSTANTIATE_TEST_SUITE_P(WhoLeftOrVanished, LobbyWithoutHost, testing::Bool());

TEST_F(Lobby, ChatGoesToAllOrToTheTeam)
{
    lan.Meet(3, 3);
    for (uint8_t i = 0; i < 3; ++i)
    {
        // Slots 0 and 1 become team 0 and slot 2 becomes team 1, so machine 0 is the sender's mate
        // and machine 2 the enemy.
        lan.Lobby(0).SetSlot(i, Type::Human, i == 2, Any, Any, 0);
    }
    lan.Run(0.5f);
    const auto mate = lan.Listen<SessionChatMessageEvent>(0), enemy = lan.Listen<SessionChatMessageEvent>(2);
    ChatInterface& chat = *lan.At(1).GetChatInterface();
    // The filter is set at the sender alone, so the others receive the text already masked. It
    // ignores case, and the spaces around the text are cut off.
    chat.SetFilterWords({u"darn"});
    chat.SetProfanityFilter(true);
    chat.SendMatchText(MatchChatKind::Everybody, u"  Darn it ");
    // Nothing is left of this after trimming, so it isn't sent: the mate counts two messages and
    // the enemy one.
    chat.SendMatchText(MatchChatKind::Everybody, u"  ");
    // This names no machine and speaks for the current one, so take care not to switch machines
    // between getting the chat and this call.
    SendTeamChat(u"left flank");
    lan.Run(0.5f);

    ASSERT_EQ(mate->size(), 2u);
    ASSERT_EQ(enemy->size(), 1u);
    EXPECT_TRUE(enemy->front().line.text == u"**** it" && enemy->front().line.user == lan.User(1));
    EXPECT_TRUE(mate->back().line.text == u"left flank" && mate->back().kind == MatchChatKind::Team);
}

TEST_F(Lobby, LoggingOutOrEndingTheProgramLeavesTheGame)
{
    lan.Meet(3, 3);
    lan.Account(1).Logout(LocalController);
    lan.Stop(2);
    lan.Run(1);
    // Both ways count as leaving, so one second is enough for the host to see the two seats free.
    // Compare the 30 seconds given after a Kill.
    EXPECT_EQ(Seats(0), "0..");
}

}
}
