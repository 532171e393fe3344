/*
 * Runs a service and its game programs in one thread, talking to each other over 127.0.0.1. A call
 * leaves through one of a Program's clients, and Call then runs the service and the client side by
 * turns until the answer is there. Notifications that arrive meanwhile pile up in the Program
 * until Heard takes them. A program has to pass LogIn before its other clients are of use, since
 * that binds them to the station; Guest, Player and Host build on each other in this order. Time
 * is a fake clock shared by the whole fixture, and Pass moves it.
 */
#pragma once

#include <gtest/gtest.h>

#include <fstream>

#include "kits/fault/Format.h"
#include "kits/fault/TestLog.h"
#include "kits/fault/Utf.h"
#include "kits/host/Sockets.h"
#include "kits/host/TestHost.h"
#include "net/online/protocols/ProtocolClients.h"
#include "tools/service/Service.h"

using namespace Quazal;
using Ostra::Id, Ostra::Ids, Ostra::Numbers, Ostra::Strings;
namespace Result = OnlineKit::Result;

// CreateAccount takes Digest by default and Player logs in with it, so the two have to stay the
// same. OtherDigest merely has to differ from it.
constexpr char16_t Digest[] = u"1-23456789-10111213141516", OtherDigest[] = u"9999999999999999";

/// A game program, as far as the service can tell.
struct Program : NotificationEventHandler, MessagingNotificationHandler
{
    using NotificationEventHandler::operator new, NotificationEventHandler::operator delete;

    // Hangs the nine protocol clients on `status`, each under its own Id. LogIn therefore binds
    // `status` and none of these nine.
    Program()
    {
        for (const auto& [protocol, number] :
             std::initializer_list<std::pair<ClientProtocol*, uint8_t>>{{&accounts, accounts.Id},
                                                                        {&profiles, profiles.Id},
                                                                        {&matches, matches.Id},
                                                                        {&channels, channels.Id},
                                                                        {&requests, requests.Id},
                                                                        {&version, version.Id},
                                                                        {&stats, stats.Id},
                                                                        {&news, news.Id},
                                                                        {&simulations, simulations.Id}})
        {
            status.AddProtocol(protocol, number);
        }
        // Both get the address of this object, so a Program has to stay where it was made. The
        // fixture hands it round in a unique_ptr for that reason.
        backEnd.SetNotificationHandler(this);
        messaging.SetHandler(this);
    }

    void Deliver(const NotificationEvent& event) override { events.push_back(event); }
    void Deliver(UserMessage* message) override
    {
        // The message belongs to the handler: the unique_ptr frees it once its copy is in the
        // list. The cast isn't checked and relies on the message being a TextMessage.
        messages.push_back(*std::unique_ptr<TextMessage>(static_cast<TextMessage*>(message)));
    }

    RendezVous backEnd;
    MatchMakingClient lobby;
    MessagingClient messaging;
    FriendsClient friends;
    AccountManagementClient status;
    OstraOnlineAccountProtocolClient accounts;
    OstraProfileManagementProtocolClient profiles;
    OstraMatchBundlingProtocolClient matches;
    OstraMessagingProtocolClient channels;
    OstraFriendsProtocolClient requests;
    OstraVersionProtocolClient version;
    HVN_StatsProtocolClient stats;
    OstraNewsProtocolClient news;
    OstraStatsProtocolClient simulations;

    // 0 as long as no login has given credentials; a failed LogIn sets it back to 0.
    Id id = 0;
    std::u16string name;
    // Both lists grow in Deliver, which runs inside Call, and are emptied by Heard.
    std::vector<NotificationEvent> events;
    std::vector<TextMessage> messages;
};

/// A service in an empty folder, whose clock only the test moves.
class ServiceTest : public testing::Test
{
protected:
    using ProgramPtr = std::unique_ptr<Program>;
    using Lines = std::vector<std::string>;

    // The clock and channels.txt come before Restart, so that the first service already starts
    // with them.
    ServiceTest()
    {
        int low = 0, high = 0;
        sock::Startup(low, high);
        OnlineKit::SetAccessKey(OnlineKit::AccessKey);
        Plat::Time::SetClock(&clock);
        std::ofstream(folder / "channels.txt") << "one\ntwo\nthree\n";
        Restart();
    }

    ~ServiceTest() override
    {
        // The service ends first, because it works in the folder and by the clock that are taken
        // away next.
        service.reset();
        Plat::Time::SetClock(nullptr);
        remove_all(folder);
    }

    // The folder outlives the service, so the new one meets the files that the former one left.
    void Restart()
    {
        service.reset();
        service.emplace(Ostra::Service::Settings{folder, "127.0.0.1", 0, 10});
    }

    /// Makes a call with a stub or an operation that takes a context first, and waits for its end.
    OnlineKit::ResultCode Call(const auto& stub, auto& client, auto&&... arguments)
    {
        ProtocolCallContext call;
        // An operation such as &RendezVous::Login is called on the client itself, a stub such as
        // CallCreateAccount gets the client's address as its second argument. The reference has to
        // come off the type first, as the trait is false for references.
        if constexpr (std::is_member_function_pointer_v<std::remove_cvref_t<decltype(stub)>>)
        {
            (client.*stub)(&call, arguments...);
        }
        else
        {
            stub(&call, &client, arguments...);
        }
        // Nobody else runs the two sides, so both need a turn in each round: the service to
        // answer, then the client side to take the answer in.
        while (call.GetState() == call.CallInProgress)
        {
            service->Run(1), OnlineKit::RunPendingWork();
        }
        return call.GetResultCode();
    }

    /// For a call whose last argument is its only result that matters.
    template<class T> T Ask(const auto& stub, auto& client, auto&&... arguments)
    {
        // Starts as zero, so after a failed call the test goes on with a defined value.
        T result{};
        EXPECT_EQ(Call(stub, client, arguments..., &result), Result::Success);
        return result;
    }

    void Do(const auto& stub, auto& client, auto&&... arguments)
    {
        EXPECT_EQ(Call(stub, client, arguments...), Result::Success);
    }

    // The time jumps in one step and the service then runs once: Pass(10) moves the clock by 10000
    // ms without a run in between.
    void Pass(int seconds)
    {
        clock.Sleep(seconds * 1000);
        service->Run(0);
    }

    OnlineKit::ResultCode LogIn(Program& program, const std::u16string& name, const std::u16string& digest)
    {
        Credentials* credentials = nullptr;
        const OnlineKit::ResultCode code =
            Call(&RendezVous::Login, program.backEnd, name, Fault::ToNarrow(digest), u"127.0.0.1",
                 service->GetPort(), &credentials, nullptr);
        // No credentials means no id, even if the program had one from an earlier login.
        program.id = credentials ? credentials->principalId : 0;
        program.name = name;
        for (OnlineKit::ServiceClient* client : std::initializer_list<OnlineKit::ServiceClient*>{
                 &program.lobby, &program.messaging, &program.friends, &program.status})
        {
            client->Bind(program.backEnd.GetStation());
        }
        return code;
    }

    // LogIn takes wide text and narrows it again, so the guest's password is widened just for the
    // way there.
    ProgramPtr Guest()
    {
        ProgramPtr program = std::make_unique<Program>();
        EXPECT_EQ(LogIn(*program, OnlineKit::GuestName, Fault::ToWide(OnlineKit::GuestPassword)),
                  Result::Success);
        return program;
    }

    // The returned number is the service's own answer, and Player expects 0 for a new name. That
    // the call as such went through is checked in Ask.
    uint32_t CreateAccount(Program& guest, const String& name, const String& digest = Digest,
                           const String& email = u"a@b")
    {
        return Ask<uint32_t>(CallCreateAccount, guest.accounts, name, digest, email, Strings(), 2, u"Rex",
                             u"english", u"", u"", u"", false);
    }

    /// With a new account, logged in, and reachable on the port that is his id.
    ProgramPtr Player(const std::u16string& name)
    {
        // The account is made through a guest's login, then the same program logs in anew. Its id
        // is now that of the account, which is why the URL is registered last.
        ProgramPtr program = Guest();
        EXPECT_EQ(CreateAccount(*program, name), 0u);
        EXPECT_EQ(LogIn(*program, name, Digest), Result::Success);
        // The URL claims the PID 999, while UrlOf has the program's id in that place. A test that
        // compares with UrlOf thus sees whether the claim was replaced.
        Do(&MatchMakingClient::RegisterLocalURLs, program->lobby, 0,
           std::vector{StationURL(Fault::ToWide("udp:/PID=999;port=" + std::to_string(program->id)))});
        return program;
    }

    // For the id 7 this is "udp:/port=7;PID=7". It is compared as text, so the order of the parts
    // counts.
    static String UrlOf(const Program& program)
    {
        const std::string id = std::to_string(program.id);
        return Fault::ToWide("udp:/port=" + id + ";PID=" + id);
    }

    /// The program vanishes, and the service has noticed.
    void Kill(ProgramPtr& program)
    {
        // Counted before the program goes, as the loop waits for this number to change. The
        // program must therefore still be connected; afterwards the pointer is null.
        const size_t before = service->CountConnections();
        program.reset();
        while (service->CountConnections() == before)
        {
            service->Run(1);
        }
    }

    /// The notifications since the last time, as "kind/subtype source parameter parameter text".
    Lines Heard(Program& program)
    {
        // The answer doesn't matter. Waiting for it runs both sides, so that notifications under
        // way reach Deliver before the lists are read.
        Do(CallGetCurrentVersion, program.version, u"", u"", nullptr, nullptr);
        Lines lines;
        for (const NotificationEvent& event : std::exchange(program.events, {}))
        {
            // The type holds kind and subtype in one number: 3012 becomes "3/12".
            lines.push_back(Fault::Format("%u/%u %u %u %u %S", event.type / 1000, event.type % 1000,
                                          event.source, event.parameter1, event.parameter2,
                                          event.text.GetText()));
        }
        // Messages are listed after the events, whichever came first.
        for (const TextMessage& message : std::exchange(program.messages, {}))
        {
            lines.push_back(Fault::Format("%u %S [%S] %S", message.senderId, message.senderName.GetText(),
                                          message.subject.GetText(), message.body.GetText()));
        }
        return lines;
    }

    static GatheringHolder Game(uint16_t seats, uint16_t type = 0, Id id = 0, const String& veto = u"")
    {
        auto* game = new OstraMatchGame;
        game->ID = id;
        game->MaxParticipants = game->SlotCount = seats;
        game->MatchTypeID = type;
        game->MapName = u"ford";
        game->AutomatchText1 = veto;
        return GatheringHolder(game);
    }

    // CreateMatch gives the id that UpdateSessionURL needs, hence the order.
    Id Host(Program& host, uint16_t seats = 4, const String& password = u"", uint16_t type = 0)
    {
        const Id match =
            Ask<Id>(CallCreateMatch, host.matches, Game(seats, type), u"", GatheringHolder(), password);
        Do(&MatchMakingClient::UpdateSessionURL, host.lobby, match);
        return match;
    }

    static std::filesystem::path MakeTemporaryFolder()
    {
        // mkdtemp writes the final name over the X's, so it needs a buffer of its own that can be
        // changed.
        std::string name = (std::filesystem::temp_directory_path() / "service-XXXXXX").string();
        return mkdtemp(name.data());
    }

    Fault::TestLog log;
    Plat::FakeClock clock;
    const std::filesystem::path folder = MakeTemporaryFolder();
    // Optional, so that Restart and the destructor can end the service at a moment of their
    // choice.
    std::optional<Ostra::Service> service;
};
