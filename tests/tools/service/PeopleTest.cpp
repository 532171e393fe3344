#include "ServiceTest.h"

namespace
{
struct People : ServiceTest
{
    Ids List(Program& program, uint8_t kind)
    {
        Ids ids;
        for (const auto& each :
             Ask<std::vector<OnlineKit::Friend>>(&FriendsClient::ListRelationships, program.friends, kind))
        {
            ids.push_back(each.principalId);
        }
        return ids;
    }

    Ids Requests(Program& program)
    {
        return Ask<Ids>(CallGetRelationships, program.requests, program.id, nullptr);
    }

    OnlineKit::ResultCode Say(Program& program, MessageRecipient to, const String& subject,
                              const String& body = u"")
    {
        auto* message = new TextMessage;
        message->subject = subject;
        message->body = body;
        message->senderName = u"somebody else";
        return Call(&MessagingClient::Deliver, program.messaging, to, CustomDataHolder<UserMessage>(message));
    }

    ProgramPtr anna = Player(u"anna"), bert = Player(u"bert"), carl = Player(u"carl");
};

TEST_F(People, FriendshipTakesTwoAndOutlastsTheLine)
{
    EXPECT_EQ(Call(&FriendsClient::AcceptFriendship, anna->friends, bert->id), Result::InvalidPID);
    Do(&FriendsClient::RequestFriendship, anna->friends, u"Bert");
    EXPECT_EQ(std::tuple(List(*anna, 2), Requests(*bert), List(*bert, 1)), std::tuple(Ids{2}, Ids{1}, Ids{}));
    EXPECT_EQ(Call(CallGetRelationships, carl->requests, bert->id, nullptr, nullptr), Result::AccessDenied);
    Do(&FriendsClient::AcceptFriendship, bert->friends, anna->id);
    EXPECT_EQ(std::tuple(List(*anna, 1), List(*bert, 1), Requests(*bert)), std::tuple(Ids{2}, Ids{1}, Ids{}));

    EXPECT_EQ(Ask<String>(&AccountManagementClient::GetStatusText, bert->status, 1), u"Online");
    Do(&AccountManagementClient::SetStatusText, anna->status, u"3");
    EXPECT_EQ(Ask<String>(&AccountManagementClient::GetStatusText, bert->status, 1), u"3");
    Kill(anna);
    EXPECT_EQ(Heard(*bert), Lines{"1 anna [R:FriendOff] "});
    EXPECT_EQ(Heard(*carl), Lines{});
    EXPECT_EQ(Ask<String>(&AccountManagementClient::GetStatusText, bert->status, 1), u"");
    EXPECT_EQ(List(*bert, 1), Ids{1});
}

TEST_F(People, WhoIsIgnoredCannotUndoIt)
{
    Do(&FriendsClient::RequestFriendship, anna->friends, u"bert");
    Do(&FriendsClient::RequestFriendship, bert->friends, u"anna");
    Do(&FriendsClient::Ignore, anna->friends, u"bert");
    EXPECT_EQ(List(*bert, 1), Ids{});

    Do(&FriendsClient::ClearRelationship, bert->friends, anna->id);
    Do(&FriendsClient::RequestFriendship, bert->friends, u"anna");
    EXPECT_FALSE(Ask<bool>(CallExtendInvitation, bert->matches, u"anna", 0, u""));
    EXPECT_EQ(std::tuple(List(*anna, 3), Requests(*anna)), std::tuple(Ids{2}, Ids{}));
}

TEST_F(People, ChatReachesTheChannelUnderTheTrueName)
{
    const MessageRecipient channel{MessageRecipient::Channel, 1};
    Do(&MatchMakingClient::Participate, anna->lobby, channel.id, u"");
    Do(&MatchMakingClient::Participate, bert->lobby, channel.id, u"");
    EXPECT_EQ(Ask<Numbers>(CallGetChatChannels, carl->channels, nullptr, nullptr), (Numbers{2, 0, 0}));

    EXPECT_EQ(Say(*anna, channel, u"", u"1 %s"), Result::Success);
    EXPECT_EQ(Say(*carl, channel, u"", u"1 from outside"), Result::AccessDenied);
    EXPECT_EQ(Say(*carl, {MessageRecipient::Principal, 9}, u""), Result::InvalidPID);
    EXPECT_EQ(Say(*carl, {MessageRecipient::Principal, 2}, u"", u"psst"), Result::Success);
    EXPECT_EQ(Heard(*anna), Lines{"1 anna [] 1 %s"});
    EXPECT_EQ(Heard(*bert), (Lines{"1 anna [] 1 %s", "3 carl [] psst"}));

    Kill(anna);
    EXPECT_EQ(Heard(*bert), Lines{"1003/1 1 1 1 anna"});
    EXPECT_EQ(
        Ask<std::vector<ParticipantEntry>>(CallGetChannelParticipants, bert->matches, channel.id).size(), 1u);
}

TEST_F(People, NobodyFloodsTheChatOrStrangers)
{
    const MessageRecipient channel{MessageRecipient::Channel, 1},
        toBert{MessageRecipient::Principal, bert->id}, toCarl{MessageRecipient::Principal, carl->id};
    Do(&MatchMakingClient::Participate, anna->lobby, channel.id, u"");
    Do(&FriendsClient::RequestFriendship, anna->friends, u"bert");
    Do(&FriendsClient::AcceptFriendship, bert->friends, anna->id);
    const auto count = [&](MessageRecipient to, const String& subject) {
        int sent = 0;
        while (sent < 100 && Say(*anna, to, subject, u"1 hello") == Result::Success)
        {
            ++sent;
        }
        return sent;
    };
    EXPECT_EQ(Say(*anna, channel, u"", std::u16string(1025, u'x')), Result::InvalidArgument);
    EXPECT_EQ(count(channel, u""), 30);
    EXPECT_EQ(count(toBert, u""), 0);
    Pass(2);
    EXPECT_EQ(count(toBert, u""), 2);

    EXPECT_EQ(count(toCarl, u"R:AddFr"), 20);
    EXPECT_EQ(count(toCarl, u"r:addfr"), 0);
    EXPECT_FALSE(Ask<bool>(CallExtendInvitation, anna->matches, u"carl", 0, u""));
    EXPECT_TRUE(Ask<bool>(CallExtendInvitation, anna->matches, u"bert", 0, u""));
    EXPECT_EQ(count(toBert, u"R:FriendOn"), 100);
}
}
