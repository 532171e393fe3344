/*
 * Plays both ends of an online connection in one process and checks how a call lives and ends. A
 * test starts a call, lets the scripted service send bytes, and drives the client with
 * RunPendingWork or with Wait. The outcome reaches the owner's variables when the owner asks the
 * call, not when the bytes arrive. The fixture logs in first, because the account client needs the
 * station that a login brings. Time is moved by hand, so limits are reached without waiting.
 */
#include "kits/host/Options.h"

#include "ScriptedService.h"

using namespace OnlineKit;
using namespace Quazal;

namespace
{
struct Inbox : NotificationEventHandler, MessagingNotificationHandler
{
    void Deliver(const NotificationEvent& event) override { events.push_back(event); }
    void Deliver(UserMessage* message) override { messages.emplace_back(message); }

    std::vector<NotificationEvent> events;
    std::vector<std::unique_ptr<UserMessage>> messages;
};

struct OnlineCalls : testing::Test
{
    OnlineCalls()
    {
        service.LogIn(backEnd);
        accounts.Bind(backEnd.GetStation());
    }

    /// Everything that the service has sent so far has arrived afterwards.
    void Settle()
    {
        // The connection keeps its order, so when this last answer has come, whatever was sent
        // before it has been handled too. The answer to SetStatusText begins with 0x8001,
        // little-endian.
        ProtocolCallContext last;
        accounts.SetStatusText(&last, u"");
        service.Answer(last, Hex("01800000"));
        last.Wait();
    }

    HandClock clock;
    ScriptedService service;
    RendezVous backEnd;
    AccountManagementClient accounts;
    ProtocolCallContext call;
    // Method id 0x8002, then a text of two units counting its terminator, which reads as u"1".
    const Bytes statusAnswer = Hex("02800000 0200 3100 0000");
};

TEST(OnlineLogin, SendsItsBytesToTheHostOfTheOption)
{
    ScriptedService service;
    RendezVous backEnd;
    ProtocolCallContext call;
    Credentials* credentials = nullptr;
    String message;
    SetAccessKey(u"k");
    // The option wins over the address given to Login. It can go right after the call, so Login
    // must have read it before it returns.
    Plat::Options::Set("service", ("localhost:" + std::to_string(service.port)).c_str());
    ASSERT_TRUE(backEnd.Login(&call, u"a", "p", u"192.0.2.1", 1, &credentials, &message));
    Plat::Options::Remove("service");

    // The length 0x1f is 31: the byte 0x81, 4 bytes of call id, 4 of method id, three texts of 6
    // bytes and a last number of 4. It does not count itself.
    EXPECT_EQ(service.Hear(), Hex("1f000000 81") + BytesOf(call.GetCallId()) +
                                  Hex("01000000 0200 6b00 0000 0200 6100 0000 0200 7000 0000 01000000"));
    service.Answer(call, Hex("01800000 2a000000 0200 6800 0000"));
    call.Wait();
    ASSERT_EQ(call.GetResultCode(), Result::Success);
    EXPECT_TRUE(credentials->principalId == 42 && credentials->name == u"a" && message == u"h");
    EXPECT_EQ(backEnd.GetStation()->principalId, 42u);
}

TEST(OnlineLogin, FailsSoonWithoutAService)
{
    // The temporary service closes its listener at the end of this statement, which leaves a port
    // where nobody listens.
    const uint16_t closedPort = ScriptedService().port;
    RendezVous backEnd;
    ProtocolCallContext call;
    backEnd.Login(&call, u"a", "p", u"127.0.0.1", closedPort, nullptr, nullptr);
    call.Wait();
    EXPECT_EQ(call.GetResultCode(), Result::ConnectionFailure);
    EXPECT_FALSE(backEnd.GetStation());

    ASSERT_TRUE(call.MakeAvailable() && backEnd.Logout(&call, nullptr));
    EXPECT_EQ(call.GetState(), call.CallSuccess);
}

TEST(OnlineLogin, NeverWaitsForTheAddressOfAHost)
{
    RendezVous backEnd;
    ProtocolCallContext call;
    EXPECT_TRUE(backEnd.Login(&call, u"a", "p", u"no such host", 1, nullptr, nullptr));
    EXPECT_EQ(call.GetState(), call.CallInProgress);
    call.Wait();
    EXPECT_EQ(call.GetResultCode(), Result::ConnectionFailure);
}

TEST_F(OnlineCalls, ResultsAreWrittenOnlyWhenTheOwnerAsks)
{
    String text = u"old";
    ASSERT_TRUE(accounts.GetStatusText(&call, 9, &text));
    EXPECT_FALSE(accounts.GetStatusText(&call, 9, &text) || call.MakeAvailable());
    service.Answer(call, statusAnswer);
    Settle();
    EXPECT_EQ(text, u"old");

    // An answer that has come outlasts its time limit and the connection.
    clock.now += 60'000;
    service.HangUp();
    // The loop looks only at the station, because asking the call for its state would already
    // write the text.
    while (backEnd.GetStation())
    {
        RunPendingWork();
    }
    EXPECT_EQ(call.GetState(), call.CallSuccess);
    EXPECT_EQ(text, u"1");
}

TEST_F(OnlineCalls, AnAnswerToADeletedCallGoesNowhere)
{
    struct Job
    {
        ProtocolCallContext call;
        String text;
    };
    // Call and text share one block, so a late write would hit freed memory. Nothing drives the
    // client between the answer and the reset, so the answer is handled after its call is gone.
    auto job = std::make_unique<Job>();
    accounts.GetStatusText(&job->call, 9, &job->text);
    service.Answer(job->call, statusAnswer);
    job.reset();
    Settle();
    EXPECT_TRUE(backEnd.GetStation());
}

TEST_F(OnlineCalls, EveryCallEnds)
{
    accounts.GetStatusText(&call, 9, nullptr);
    // The limit is 20,000 milliseconds: at 19,999 the call still waits, and one more ends it.
    clock.now += 19'999;
    RunPendingWork();
    EXPECT_EQ(call.GetState(), call.CallInProgress);
    clock.now += 1;
    RunPendingWork();
    EXPECT_EQ(call.GetResultCode(), Result::CallTimeout);

    // Each row holds the results, the code sent and the code expected. The service's own error
    // passes through, 0x8001 is not the id that answers GetStatusText, and the last text claims 9
    // units but brings 1.
    const std::tuple<Bytes, ResultCode, ResultCode> answers[] = {
        {{}, Result::InvalidPID, Result::InvalidPID},
        {Hex("01800000 0200 3100 0000"), Result::Success, Result::NotImplemented},
        {Hex("02800000 0900 3100"), Result::Success, Result::InvalidArgument}};
    for (const auto& [results, sent, expected] : answers)
    {
        ASSERT_TRUE(call.MakeAvailable() && accounts.GetStatusText(&call, 9, nullptr));
        service.Answer(call, results, sent);
        call.Wait();
        EXPECT_EQ(call.GetResultCode(), expected);
    }

    ASSERT_TRUE(call.MakeAvailable() && accounts.GetStatusText(&call, 9, nullptr));
    service.SendRaw(Hex("01004000")); // one byte more than a frame may have
    call.Wait();
    EXPECT_EQ(call.GetResultCode(), Result::ConnectionFailure);
    EXPECT_FALSE(call.MakeAvailable() && accounts.GetStatusText(&call, 9, nullptr));
    EXPECT_EQ(call.GetState(), call.CallFailure);
}

TEST_F(OnlineCalls, AnotherConnectionCannotAnswer)
{
    ScriptedService stranger;
    RendezVous other;
    stranger.LogIn(other);
    AccountManagementClient otherAccounts;
    otherAccounts.Bind(other.GetStation());
    ProtocolCallContext otherCall;

    accounts.GetStatusText(&call, 9, nullptr);
    otherAccounts.GetStatusText(&otherCall, 9, nullptr);
    // This answer bears the right call id but comes over the wrong connection. It goes out ahead
    // of the answer to otherCall, so it has been handled when that Wait returns.
    stranger.Answer(call, statusAnswer);
    stranger.Answer(otherCall, statusAnswer);
    otherCall.Wait();
    EXPECT_EQ(call.GetState(), call.CallInProgress);
}

TEST_F(OnlineCalls, PushesReachTheirHandlersAndBrokenOnesNobody)
{
    Inbox inbox;
    MessagingClient messaging;
    messaging.Bind(backEnd.GetStation());
    messaging.SetHandler(&inbox);
    backEnd.SetNotificationHandler(&inbox);
    const Bytes event = Hex("7f 01 05000000 ee420f00 06000000 07000000 0200 7800 0000");
    const Bytes fields = Hex("02000000 03000000 04000000 0200 7300 0000 0200 6e00 0000 0200 6200 0000");
    const Bytes message = Hex("7f 02") + BytesOf(String(u"TextMessage"), uint32_t(fields.size())) + fields;
    for (const Bytes& push : {event, message})
    {
        // Each push is cut at every length from 0 up to the whole. The event has 24 bytes, so 25
        // frames go out and only the last is complete.
        for (size_t size = 0; size <= push.size(); ++size)
        {
            service.SendFrame({push.begin(), push.begin() + size});
        }
    }
    Settle();

    ASSERT_EQ(inbox.events.size(), 1u);
    EXPECT_EQ(NotificationEvent::Fields(inbox.events[0]), std::tuple(5, 1000174, 6, 7, u"x"));
    ASSERT_EQ(inbox.messages.size(), 1u);
    EXPECT_EQ(TextMessage::Fields(dynamic_cast<TextMessage&>(*inbox.messages[0])),
              std::tuple(2, 3, 4, u"s", u"n", u"b"));
}

TEST_F(OnlineCalls, CallsComeAndGoWhileAnotherThreadDoesTheWork)
{
    SetMultiThreaded(true);
    {
        const std::jthread network([](std::stop_token stop) {
            while (!stop.stop_requested())
            {
                RunPendingWork(), std::this_thread::yield();
            }
        });
        for (int i = 0; i < 100; ++i)
        {
            String text;
            ProtocolCallContext each;
            accounts.GetStatusText(&each, 9, &text);
            service.Answer(each, statusAnswer);
            // Odd rounds destroy the call while its answer may still be on the way. The text is
            // declared before the call and so outlives it.
            if (i % 2)
            {
                continue;
            }
            each.Wait();
            EXPECT_EQ(text, u"1");
        }
    }
    SetMultiThreaded(false);
}
}
