#include "PeopleTest.h"
#include "net/cache/ChatChannelCache.h"

namespace Net
{
namespace
{

struct ChatJobs : PeopleTest
{
    using Names = std::vector<std::u16string>;

    JoinChannelEvent Enter(int index, uint32_t channel)
    {
        return Await<JoinChannelEvent>(index, [&] { Chat(index).JoinChannel(channel); });
    }

    Names Members(int index, uint32_t channel)
    {
        Run(0.2f);
        std::vector<UserInfo> users;
        Chat(index).GetChannelUsers(channel, users);
        Names names;
        std::ranges::transform(users, std::back_inserter(names), &UserInfo::name);
        return names;
    }

    WhisperSentEvent::Result Whisper(const std::u16string& name)
    {
        return Await<WhisperSentEvent>(0, [&] { Chat(0).SendWhisperToName(name, u"psst"); }).result;
    }
};

TEST_F(ChatJobs, PeopleMeetTalkAndPartInAChannel)
{
    StartPeople(3);
    std::vector<ChatChannelInfo> channels;
    Chat(0).GetChannels(channels);
    ASSERT_EQ(channels.size(), 3u);
    EXPECT_EQ(channels[1].name, u"two");
    const uint32_t channel = channels[1].id;
    const auto lines = Listen<ChatReceivedEvent>(1);
    const auto departures = Listen<UserLeftChannelEvent>(0);

    for (int i = 0; i < 3; ++i)
    {
        EXPECT_EQ(Enter(i, channel).joined, channel);
    }
    EXPECT_EQ(Members(0, channel), (Names{u"anna", u"bert", u"carl"}));
    EXPECT_EQ(Members(2, channel), (Names{u"anna", u"bert", u"carl"}));
    UserStats told;
    Boards(0).GetUserStats(Bert, false, told);
    EXPECT_EQ(told.kind, StatsKind::Full); // came with his notice

    EXPECT_TRUE(Await<SendTextEvent>(0, [&] { Chat(0).SendText(channel, u" 100%s 7 up "); }).success);
    Run(0.2f);
    ASSERT_EQ(lines->size(), 1u);
    EXPECT_EQ(std::tie(lines->front().line.name, lines->front().line.text),
              std::tuple(u"anna", u"100%s 7 up"));

    EXPECT_TRUE(Await<LeaveChannelEvent>(1, [&] { Chat(1).LeaveChannel(channel); }).success);
    EXPECT_EQ(Members(0, channel), (Names{u"anna", u"carl"}));
    EXPECT_EQ(Members(1, channel), Names{});
    Await<LogoutEvent>(2, [&] { Account(2).Logout(0); });
    EXPECT_EQ(Members(0, channel), Names{u"anna"});
    EXPECT_EQ(departures->size(), 2u);
}

TEST_F(ChatJobs, OfTwoJoinsOfOneChannelTheFirstGoesOn)
{
    StartPeople(1);
    const auto joins = Listen<JoinChannelEvent>(0);

    Chat(0).JoinChannel(1);
    Chat(0).JoinChannel(1);
    Run(1);

    ASSERT_EQ(joins->size(), 2u);
    EXPECT_EQ(joins->at(0).result, JoinChannelEvent::Result::InProgress);
    EXPECT_EQ(joins->at(1).result, JoinChannelEvent::Result::Joined);
}

TEST_F(ChatJobs, AChannelThatRefusesLeadsToAnotherUntilNoneIsLeft)
{
    StartPeople(1);
    std::vector<uint32_t> tried;
    uint32_t open = 0;
    service->GetCalls().Serve<Methods::Participate>([&](Ostra::Session&, uint32_t channel, auto&) {
        tried.push_back(channel);
        Ostra::Require(channel == open, OnlineKit::Result::AccessDenied);
    });

    const JoinChannelEvent nowhere = Enter(0, 2);
    EXPECT_TRUE(nowhere.result == JoinChannelEvent::Result::NoChannel && nowhere.joined == NoChatChannel);
    EXPECT_TRUE(tried.front() == 2 && std::ranges::is_permutation(tried, std::array{1u, 2u, 3u}));

    open = 3;
    const JoinChannelEvent elsewhere = Enter(0, 1);
    EXPECT_TRUE(elsewhere.success && elsewhere.requested == 1 && elsewhere.joined == 3);
}

TEST_F(ChatJobs, AMemberWhoCannotHaveTheListOfMembersKnowsWhereHeIs)
{
    StartPeople(1);
    service->GetCalls().Serve<Methods::GetChannelParticipants>(
        [](auto&&...) { throw Ostra::Refusal(OnlineKit::Result::AccessDenied); });
    const JoinChannelEvent join = Enter(0, 2);
    EXPECT_TRUE(join.result == JoinChannelEvent::Result::NoChannel && join.joined == 2);
}

TEST_F(ChatJobs, ChannelListsOfDifferentLengthsChangeNoChannel)
{
    StartPeople(1);
    Lie<Methods::GetChatChannels>({{7, 8}, {u"a"}, {0, 0, 0}});
    SelectMachine(0);
    FindCache<ChatChannelCache>()->QueueRefresh();
    Run(4);

    EXPECT_TRUE(log.Contains("chatChannelGIDS = [2], chatChannelNubmers = [3], chatChannels = [1]."));
    std::vector<ChatChannelInfo> channels;
    Chat(0).GetChannels(channels);
    EXPECT_EQ(channels.size(), 3u);
}

TEST_F(ChatJobs, AWhisperSaysWhyItHasNotArrived)
{
    using Result = WhisperSentEvent::Result;
    StartPeople(2);
    CreateAccount(1, u"carl");
    const auto whispers = Listen<WhisperReceivedEvent>(1);

    EXPECT_EQ(Whisper(u"Bert"), Result::Sent);
    EXPECT_EQ(Whisper(u"carl"), Result::NotOnline);
    EXPECT_EQ(Whisper(u"nobody"), Result::UnknownUser);
    ASSERT_EQ(whispers->size(), 1u);
    EXPECT_EQ(std::tie(whispers->front().line.user, whispers->front().line.text), std::tuple(Anna, u"psst"));

    Stop(1); // he still counts as online for a while
    Run(1);
    EXPECT_EQ(Whisper(u"bert"), Result::CallFailed);
}

TEST_F(ChatJobs, ProgramsWhisperUnseen)
{
    StartPeople(2);
    const auto sent = Listen<WhisperSentEvent>(0);

    const ChatLine line = Await<SystemWhisperReceivedEvent>(1, [&] {
                              Chat(0).SendEncodedWhispers({Bert}, u"userPing", u"ping");
                          }).line;
    Run(1);

    EXPECT_EQ(std::tie(line.user, line.extra, line.text), std::tuple(Anna, u"userPing", u"ping"));
    EXPECT_TRUE(sent->empty());
}

TEST_F(ChatJobs, EachEndsInItsEventWhenTheServiceIsKilled)
{
    StartPeople(2);
    Enter(0, 1);
    Run(1);
    const auto joins = Listen<JoinChannelEvent>(0);
    const auto texts = Listen<SendTextEvent>(0);
    const auto whispers = Listen<WhisperSentEvent>(0);
    isServiceHanging = true;
    Chat(0).JoinChannel(2);
    Chat(0).SendText(1, u"anybody?");
    Chat(0).SendWhisperToUser(Anna, u"me?");
    Run(1);

    service.reset();
    Run(1);

    EXPECT_FALSE(joins->at(0).success || texts->at(0).success || whispers->at(0).success);
    EXPECT_TRUE(Await<LeaveChannelEvent>(0, [&] { Chat(0).LeaveChannel(1); }).success);
    EXPECT_EQ(Members(0, 1), Names{});
}

TEST_F(ChatJobs, WhoWasThrownOutCanJoinHisChannelAgain)
{
    StartPeople(1);
    Enter(0, 1);
    StartGuest(1);
    Await<LogoutEvent>(0, [&] { Account(1).Login(0, u"anna", Password); });
    Run(1);

    ASSERT_TRUE(Await<ConnectEvent>(0, [&] { Account(0).Connect(); }).success);
    SignIn(0, u"anna");

    EXPECT_TRUE(Enter(0, 1).success);
}

TEST_F(ChatJobs, ChannelsAreJoinedAgainWhenTheServiceComesBack)
{
    StartPeople(2);
    Enter(0, 2);
    Enter(1, 2);
    const auto ofAnna = Listen<JoinChannelEvent>(0), ofBert = Listen<JoinChannelEvent>(1);

    StartService();
    ASSERT_TRUE(RunUntil([&] { return !ofAnna->empty() && !ofBert->empty(); }, 900));

    EXPECT_TRUE(ofAnna->front().success && ofAnna->front().isRejoin);
    EXPECT_TRUE(std::ranges::is_permutation(Members(0, 2), Names{u"anna", u"bert"}));
}

}
}
