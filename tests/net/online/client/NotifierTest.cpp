/*
 * Feeds hand-made chat messages and notification events straight into a RendezvousNotifier and
 * checks which events and cache entries come out. The fixture starts player 0 before a test
 * begins, and a test that expects events sets up its listeners before it feeds anything. The last
 * test sends random events and asks only that the account is still connected at the end.
 */
#include <random>

#include "../../Online.h"
#include "kits/fault/Utf.h"
#include "net/cache/PingCache.h"
#include "net/cache/StatsCaches.h"
#include "net/features/ChatInterface.h"
#include "net/online/client/RendezvousNotifier.h"

namespace Net
{
namespace
{

struct Notifier : testing::Test, Online
{
    using Online::Run;
    static constexpr uint32_t Sender = 77, Channel = 5;

    Notifier() { StartPlayer(0, u"anna"); }

    // The recipient's number is 5 even when its kind is a principal, so whispers differ from
    // channel texts by the kind alone.
    void Receive(uint32_t recipientKind, const std::u16string& subject, const std::u16string& body)
    {
        auto* message = new Quazal::TextMessage;
        message->recipient = {recipientKind, Channel};
        message->senderId = Sender;
        message->senderName = u"bert";
        message->subject = subject;
        message->body = body;
        notifier.ProcessMessage(RendezvousChatHandler::Message(message));
    }

    RendezvousNotifier notifier;
};

TEST_F(Notifier, ChannelTextsLoseTheirRunningNumber)
{
    // A null text stands for no event. "12" has a number but nothing after it and "hello there"
    // has no number, so both are dropped, while an empty body still gives one line with an empty
    // text.
    const std::pair<const char16_t*, const char16_t*> cases[] = {
        {u"12 hello there", u"hello there"}, {u"", u""}, {u"12", nullptr}, {u"hello there", nullptr}};
    for (const auto& [body, text] : cases)
    {
        // A new listener in each round counts the events of this body alone.
        const auto lines = Listen<ChatReceivedEvent>(0);
        Receive(Quazal::MessageRecipient::Channel, u"", body);
        ASSERT_EQ(lines->size(), text ? 1u : 0u);
        EXPECT_TRUE(!text || lines->front().line.text == text);
    }
}

TEST_F(Notifier, WhispersAreToldApartByTheirSubject)
{
    const auto whispers = Listen<WhisperReceivedEvent>(0);
    const auto systemWhispers = Listen<SystemWhisperReceivedEvent>(0);

    Receive(Quazal::MessageRecipient::Principal, u"", u"psst");
    // The part after "external_" comes out as the extra of a system whisper. A subject that is
    // neither empty nor known raises neither event.
    Receive(Quazal::MessageRecipient::Principal, u"external_userPing", u"1");
    Receive(Quazal::MessageRecipient::Principal, u"nobody knows this", u"2");

    ASSERT_EQ(whispers->size(), 1u);
    EXPECT_EQ(whispers->front().line.text, u"psst");
    ASSERT_EQ(systemWhispers->size(), 1u);
    EXPECT_EQ(systemWhispers->front().line.extra, u"userPing");
}

TEST_F(Notifier, ANewcomerTellsOnlyHisOwnStatistics)
{
    // The text claims to be about user 999 but is sent by 77, and must be filed under the sender.
    UserStats forged{UserId(999), u"carla", StatsKind::Best, {StatsEntry{.wins = 3}}};
    std::string text;
    ASSERT_TRUE(forged.ToString(text));

    Receive(Quazal::MessageRecipient::Channel, u"N:Jn", u"0 " + Fault::ToWide(text));

    EXPECT_FALSE(FindCache<UserStatsCache>()->Find(UserId(999)));
    ASSERT_TRUE(FindCache<UserStatsCache>()->Find(UserId(Sender)));
    EXPECT_EQ(FindCache<UserStatsCache>()->Find(UserId(Sender))->stats.entries.at(0).wins, 3u);
}

TEST_F(Notifier, ACountedMatchIsAnnouncedUnlessItsTextIsBroken)
{
    const auto results = Listen<WinLossEvent>(0);

    // The first text breaks off in a word and raises nothing. In the second, the fourth number, 5,
    // becomes the new level, and the closing -1 goes with a record without a party.
    notifier.ProcessNotificationEvent({0, 1000'002, 1, 3, u"1 x"});
    notifier.ProcessNotificationEvent({0, 1000'002, 1, 3, u"1 1 4 5 -1"});

    ASSERT_EQ(results->size(), 1u);
    const WinLossRecord& record = results->front().record;
    EXPECT_EQ(record.result, WinLossRecord::Result::Win);
    EXPECT_EQ(record.newLevel, 5u);
    EXPECT_EQ(record.party, PartyStats::NoParty);
}

TEST_F(Notifier, AReportedPingIsKept)
{
    uint16_t ping = 0;
    // The third value, 42, is the ping, and it is kept under the first, the sender.
    notifier.ProcessNotificationEvent({Sender, 1000'007, 42, 0, u"bert"});
    EXPECT_TRUE(FindCache<PingCache>()->FindPing(UserId(Sender), ping));
    EXPECT_EQ(ping, 42);
}

TEST_F(Notifier, SurvivesMutatedNotifications)
{
    // These are multiplied by 1000 and get 0 to 15 added, so 1000 covers the types 1'000'002 and
    // 1'000'007 used above. The largest, 4'000'000'015, still fits into 32 bits.
    const uint32_t kinds[] = {0, 1, 2, 3, 4, 1000, 1003, 1004, 1005, 4'000'000};
    const uint32_t numbers[] = {0, 1, 2, 255, 256, 0x7FFFFFFF, 0xFFFFFFFF};
    // Among them are a number too large for 64 bits, format specifiers and half a surrogate pair,
    // which is not valid UTF-16.
    const char16_t* words[] = {u"1",    u"-1",     u"99999999999999999999", u"%s%n",
                               u"bert", u"\xD800", u"udp:/PID=2;"};
    // It has its default seed, so each run of the test feeds the same sequence.
    std::minstd_rand random;
    const auto pick = [&](const auto& list) { return list[random() % std::size(list)]; };
    for (int i = 0; i < 5000; ++i)
    {
        std::u16string text;
        for (auto count = random() % 6; count > 0; --count)
        {
            text += pick(words) + std::u16string(u" ");
        }
        notifier.ProcessNotificationEvent({pick(numbers), pick(kinds) * 1000 + uint32_t(random() % 16),
                                           pick(numbers), pick(numbers), text});
        Run(0.01f);
    }
    // Gives whatever the events have set going another minute to show its effect.
    Run(60);
    EXPECT_TRUE(Account(0).IsConnected());
}

}
}
