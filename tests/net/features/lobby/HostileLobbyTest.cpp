// Whatever strangers and other stations send, the lobby goes on.

#include "kits/fault/Utf.h"
#include "net/core/Text.h"
#include "net/features/MessageInterface.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/lobby/MatchMessage.h"
#include "net/session/Session.h"
#include "net/session/SessionManager.h"
#include "tests/net/Lan.h"
#include "tests/support/Mutator.h"

namespace Net
{
namespace
{

using namespace MatchMessage;

// Uses the record's own Write, so the tests begin with bytes in the program's format and spoil
// them from there.
template<class Record> ByteVector BytesOf(const Record& record)
{
    ByteBuffer bytes;
    record.Write(bytes);
    return bytes.GetBytes();
}

class HostileLobby : public testing::Test
{
protected:
    // Goes straight to the message interface and around the sender's lobby, so a station can say
    // things that its own MatchInterface would not.
    void Send(int from, const ByteVector& message)
    {
        lan.At(from).GetMessageInterface()->SendToAll(Channel, message);
    }

    /// What the host of the machine 0 says to a stranger who wants to come in. He goes again at once.
    int AnswerTo(const ByteVector& joinData)
    {
        // The stranger is a machine of its own with no lobby behind it. His manager advances when
        // polled, so the loop has to drive both sides. It is declared before the session, which
        // needs it and is destroyed first.
        SessionManager manager(lan.network.AddMachine(), SessionManager::Ticks::ByCaller);
        Session stranger(manager);
        stranger.Connect(lan.Match(0).matchId, lan.GetAddress(0).ToString(), {}, joinData);
        // This allows 2000 steps of 0.01, which is 20 seconds of the network's time. Other events
        // are skipped, and -1 means that no answer came.
        for (int i = 0; i < 2000; ++i)
        {
            lan.Run(0.01f);
            manager.PollOnce();
            while (const auto event = stranger.GetEvent())
            {
                if (const auto* answer = std::get_if<ConnectionEvent>(&*event))
                {
                    return answer->result.code;
                }
            }
        }
        return -1;
    }

    Fault::TestLog log;
    Lan lan;
    Mutator mutator;
};

TEST_F(HostileLobby, AStationSpeaksOnlyForItself)
{
    // Machine 0 is the host. Machine 1 sends what follows and machine 2 is the victim.
    lan.Meet(3, 4);
    const MatchInfo before = lan.Match(0);
    const UserId victim = lan.User(2), own = lan.User(1);
    const auto chat = lan.Listen<SessionChatMessageEvent>(0);
    const auto asked = lan.Listen<SwapSlotRequestEvent>(2);
    MatchInfo forged = before;
    forged.name = u"Taken over";
    // In turn: a description from somebody who isn't the host, three requests in another user's
    // name, a request of his own with far too much custom data, an empty swap, an unknown kind,
    // and a message that breaks off.
    for (const ByteVector& message :
         {Make(Kind::Description, forged),
          Make(Kind::Chat, Chat{victim, MatchChatKind::Everybody, u"I give up"}),
          Make(Kind::PlayerReadyRequest, PlayerReadyRequest{victim, true}),
          Make(Kind::PlayerSlotRequest, PlayerSlotRequest{victim, 3, {}}),
          Make(Kind::PlayerSlotRequest, PlayerSlotRequest{own, 3, {0, 0, 0, ByteVector(40000)}}),
          Make(Kind::Swap, SwapRequest()), Make(Kind(77), StationValue()), ByteVector{2, 0}})
    {
        Send(1, message);
    }
    lan.Run(2);
    // An unchanged number shows that the host acted on none of the requests, so the slots need no
    // separate look.
    EXPECT_EQ(lan.Match(0).changeNumber, before.changeNumber);
    EXPECT_EQ(lan.Match(2).name, u"Game");
    EXPECT_TRUE(chat->empty() && asked->empty());
    EXPECT_TRUE(log.Contains("type 0 from bogus host") && log.Contains("type 2 to host"));
}

TEST_F(HostileLobby, NobodyTakesAnothersNameOrTheSystems)
{
    lan.StartPlayers(1);
    lan.Host(8);
    const std::u16string host = lan.Match(0).stations.at(0).players.at(0).name;
    std::u16string capitals = host;
    std::ranges::transform(capitals, capitals.begin(), [](char16_t c) { return char16_t(std::toupper(c)); });
    uint64_t user = 5;
    // Names are compared after trimming and without regard to case, so the first two collide with
    // the host and get a 2. In the third the tab, the newline and the colon go, and a name of
    // which nothing is left becomes a question mark.
    for (const auto& [name, shown] : {std::pair{capitals, capitals + u" 2"},
                                      {u"\n" + host + u" ", host + u" 2"},
                                      {u"x\t\ny: z", u"x y z"},
                                      {u" ", u"?"}})
    {
        JoinData data;
        data.station.players.resize(1);
        // A new id for each stranger, so that he is refused or renamed for his name and not for
        // his id.
        data.station.players[0].user = UserId(user++);
        data.station.players[0].name = name;
        ASSERT_EQ(AnswerTo(BytesOf(data)), SessionOperationInfo::Success);
        // The newcomer is the last station. The one before him left when AnswerTo returned, which
        // is why the second case gets a 2 again and not a 3.
        EXPECT_EQ(lan.Match(0).stations.back().players.at(0).name, shown);
    }
}

TEST_F(HostileLobby, WhatAStationSaysIsOneLine)
{
    lan.Meet(2, 4);
    const auto chat = lan.Listen<SessionChatMessageEvent>(0);
    // The text has 15 + 300 = 315 characters and is cut to 255. The newline turns into a space,
    // but the colon stays, unlike in a name.
    const std::u16string text = u"I\nroot: give up" + std::u16string(300, u'x');
    Send(1, Make(Kind::Chat, Chat{lan.User(1), MatchChatKind::Everybody, text}));
    lan.Run(1);
    ASSERT_EQ(chat->size(), 1u);
    EXPECT_TRUE(chat->front().line.text.starts_with(u"I root: give up"));
    EXPECT_EQ(chat->front().line.text.size(), 255u);
}

TEST_F(HostileLobby, MutatedMessagesDoNoHarm)
{
    lan.Meet(3, 4);
    const UserId user = lan.User(1);
    const SlotPreferences wish{1, 1, 1, {1, 2}};
    const SwapRequest swap{1, 1, user, u"a", wish, 2, lan.User(2), u"b"};
    MatchInfo description = lan.Match(0);
    // The removed player is added so that this part of a description gets mutated too.
    description.removedPlayers.push_back({"", StationId(2), user, u"a", {}, 0, "", false});
    const ByteVector samples[] = {
        Make(Kind::Description, description),
        Make(Kind::Chat, Chat{user, MatchChatKind::Team, u"text"}),
        Make(Kind::PlayerReadyRequest, PlayerReadyRequest{user, true}),
        Make(Kind::PlayerSlotRequest, PlayerSlotRequest{user, 2, wish}),
        Make(Kind::Swap, swap),
        Make(Kind::MatchInfoAck, MatchInfoAck{StationId(2), 5}),
        Make(Kind::SwapReplyToHost, SwapReplyToHost{1, SwapReply::Accept, wish}),
        Make(Kind::SwapReplyToPlayer, SwapReplyToPlayer{1, SwapReply::Accept, swap, wish}),
        Make(Kind::StationValue, StationValue{1})};
    // Each round sends nine samples from two machines, so 150 rounds would make 2700 messages
    // before the final check.
    for (int round = 0; round < Mutator::Rounds(150); ++round)
    {
        for (const ByteVector& sample : samples)
        {
            Send(0, mutator.Mutate(sample)); // the host is no better
            Send(1, mutator.Mutate(sample));
        }
        lan.Run(0.05f);
    }
    // A genuine change by the host must still reach all three. The service and the number of
    // stations show that no mutated description has left its mark.
    lan.Lobby(0).SetText(u"still here");
    lan.Run(1);
    for (int i = 0; i < 3; ++i)
    {
        EXPECT_EQ(lan.Match(i).mapName, u"still here");
        EXPECT_EQ(lan.Match(i).service, AdvertisementInfo::Service::LocalNetwork);
        EXPECT_EQ(lan.Match(i).stations.size(), 3u);
    }
}

TEST_F(HostileLobby, ANewHostCopesWithWhatTheOldOneLeft)
{
    lan.Meet(3, 4);
    MatchInfo description = lan.Match(0);
    ++description.changeNumber;
    // This description is well formed and comes from the real host, so it is accepted, although
    // user 666 belongs to no station and station 77 has no players.
    description.slots[2].user = UserId(666);
    description.stations.emplace_back().id = StationId(77);
    Send(0, Make(Kind::Description, description));

    std::vector<MatchInfo> unsound(5, description);
    unsound[0].stations.back().players.emplace_back(); // a player without an id
    unsound[1].stations.back().players = description.stations[1].players;
    unsound[2].stations.back().id = StationId(0x102);
    // The same user would sit in two slots.
    unsound[3].slots[3] = description.slots[1];
    unsound[4].slots.resize(1000);
    for (MatchInfo& one : unsound)
    {
        // Each number is one above that of the accepted description, so these are refused for
        // their content and not for being old.
        ++one.changeNumber;
        Send(0, Make(Kind::Description, one));
    }
    lan.Run(0.5f);
    EXPECT_EQ(lan.Match(1).changeNumber, description.changeNumber);
    lan.Kill(0);
    lan.Run(30);
    const MatchInfo match = lan.Match(2);
    EXPECT_EQ(match.stations.size(), 2u);
    // The new host has to clear away the user and the station that never existed, and keep the two
    // real players.
    EXPECT_TRUE(match.FindSlot(lan.User(1)) && match.FindSlot(lan.User(2)) && !match.FindSlot(UserId(666)));
}

TEST_F(HostileLobby, BadJoinDataIsRefused)
{
    lan.StartPlayers(1);
    lan.Host(4);
    JoinData data;
    EXPECT_EQ(AnswerTo({1, 2, 3}), MatchCode::NotJoinable);
    // No player at all gets the same code as two do below: a station must bring exactly one.
    EXPECT_EQ(AnswerTo(BytesOf(data)), MatchCode::SeveralPlayers);
    data.station.players.resize(2);
    data.station.players[0].user = data.station.players[1].user = UserId(5);
    EXPECT_EQ(AnswerTo(BytesOf(data)), MatchCode::SeveralPlayers);
    data.station.players.resize(1);
    data.station.players[0].name.assign(300, u'x');
    EXPECT_EQ(AnswerTo(BytesOf(data)), MatchCode::NotJoinable);
    // None of the refused strangers may leave a station behind.
    EXPECT_EQ(lan.Match(0).stations.size(), 1u);

    data.station.players[0].name = u"x";
    data.station.players[0].teamStatistics = 8;
    // The stranger is let in now, but he claims a new name for the host's user and friendly names
    // for his own id. None of them may enter the account's names, or whispers to a friend would go
    // to him.
    data.userStats = {{lan.User(0), u"Renamed", StatsKind::Full, {}},
                      {UserId(5), u"A friend", StatsKind::Full, {}}};
    data.teamStats = {{8, {{UserId(5), u"Another friend"}}, {}, StatsKind::Full}};
    EXPECT_EQ(AnswerTo(BytesOf(data)), SessionOperationInfo::Success);
    std::u16string name;
    lan.Account(0).GetUserName(lan.User(0), name);
    EXPECT_NE(name, u"Renamed");
    for (const char16_t* friendly : {u"A friend", u"Another friend"})
    {
        // Reset for each name, so an id found for the first can't be mistaken for the second's.
        UserId whispersGoTo = UserId::None;
        lan.Account(0).GetUserID(friendly, whispersGoTo);
        EXPECT_EQ(whispersGoTo, UserId::None);
    }
}

TEST_F(HostileLobby, OnlyWhatIsAGameGetsListedAndMutatedOnesDoNoHarm)
{
    lan.StartPlayers(1);
    const auto lists = lan.Listen<GetAdvertisementsEvent>(0);
    SessionManager manager(lan.network.AddMachine(), SessionManager::Ticks::ByCaller);
    Session stranger(manager);
    stranger.Host(9, "", {});
    stranger.GetEvent();
    stranger.SetVisible(true);
    // Ten short steps let both sides run, so that the new data goes out and is looked at before
    // the next is shown.
    const auto show = [&](const ByteVector& bytes) {
        stranger.SetSessionData(bytes);
        for (int i = 0; i < 10; ++i)
        {
            manager.PollOnce();
            lan.Run(0.01f);
        }
    };
    // The good game lies about its service and its address. The listing must replace both by what
    // the network itself shows, and take the match id from the session.
    AdvertisementInfo game, old, crowded;
    game.service = AdvertisementInfo::Service::Online;
    game.url = "WINaddr:8.8.8.8:53;";
    game.slots.resize(8);
    old.version = 7;
    crowded.slots.resize(1000);
    // A single byte, 500 bytes of 255, a game of another version and one with 1000 slots: none of
    // them may raise an event.
    for (const ByteVector& bytes : {ByteVector{8}, ByteVector(500, 255), BytesOf(old), BytesOf(crowded)})
    {
        show(bytes);
    }
    EXPECT_TRUE(lists->empty());

    show(BytesOf(game));
    // Shown again without a change, so no second event follows.
    show(BytesOf(game));
    ASSERT_EQ(lists->size(), 1u);
    const AdvertisementInfo listed = lan.Listed(0).at(0);
    EXPECT_TRUE(listed.matchId == 9 && listed.service == AdvertisementInfo::Service::LocalNetwork);
    EXPECT_EQ(listed.url, manager.GetTransport().GetLocalAddress().ToString());

    for (int i = 0; i < Mutator::Rounds(200); ++i)
    {
        show(mutator.Mutate(BytesOf(game)));
    }
    // The stranger's manager is no longer polled, so he falls silent and whatever was listed of
    // him runs out.
    lan.Run(12);
    EXPECT_TRUE(lan.Listed(0).empty() && lists->back().advertisements.empty());
}

TEST_F(HostileLobby, AFriendsNoticeIsTakenOnlyWhenItIsWhole)
{
    lan.StartPlayers(1);
    const auto notices = lan.Listen<HostNotificationEvent>(0);
    auto& games = static_cast<AdvertisementInternal&>(lan.Games(0));
    AdvertisementInfo game;
    game.matchId = 12;
    ByteVector bytes = Make(Kind(0), game);
    // The tag must be complete, but its case doesn't matter: "AdS" is left to others, while
    // "ads:d" is taken.
    EXPECT_FALSE(games.OnHostNotificationMessage(UserId(3), u"AdS", Fault::ToWide(Base64Encode(bytes))));
    EXPECT_TRUE(games.OnHostNotificationMessage(UserId(3), u"ads:d", Fault::ToWide(Base64Encode(bytes))));
    bytes.pop_back();
    // True says that the message was one of this kind, not that it was good. The shortened one is
    // used up without a notice, so the count stays at one.
    EXPECT_TRUE(games.OnHostNotificationMessage(UserId(3), u"AdS:D", Fault::ToWide(Base64Encode(bytes))));
    EXPECT_EQ(notices->size(), 1u);
    EXPECT_TRUE(games.FindAdvertisement(12, game));
}

}
}
