#include <netinet/in.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include "kits/host/System.h"

#include "../../kits/online/ScriptedService.h"
#include "ServiceTest.h"
#include "tests/support/Mutator.h"
#include "tools/service/Upkeep.h"

namespace
{
/// A caller that keeps to no rules.
struct RawCaller
{
    RawCaller(Ostra::Service& running, uint16_t port, bool isTcp = true, uint8_t machine = 1)
        : service(running), socket(sock::Create(isTcp))
    {
        const sockaddr_in own{AF_INET, 0, {htonl(0x7F000000u + machine)}, {}};
        EXPECT_TRUE(machine == 1 || bind(socket, reinterpret_cast<const sockaddr*>(&own), sizeof own) == 0);
        sock::Address address;
        sock::ParseAddress("127.0.0.1:" + std::to_string(port), address);
        sock::Connect(socket, address);
        sock::SetNonBlocking(socket);
    }
    ~RawCaller() { sock::Close(socket); }

    void Send(const Bytes& bytes) { sock::Send(socket, bytes.data(), int(bytes.size())); }
    void SendFrame(const Bytes& bytes) { Send(BytesOf(uint32_t(bytes.size())) + bytes); }

    /// Fewer when the service hangs up.
    Bytes Receive(size_t count)
    {
        Bytes bytes(count);
        size_t size = 0;
        for (int tries = 0, got = -1; tries < 20'000 && size < count && got != 0; ++tries)
        {
            service.Run(1);
            got = sock::Receive(socket, &bytes[size], int(count - size));
            size += std::max(got, 0);
        }
        bytes.resize(size);
        return bytes;
    }

    OnlineKit::ResultCode TryLogIn(const String& name, const String& password)
    {
        SendFrame(Hex("81 01000000 01000000") + BytesOf(String(OnlineKit::AccessKey), name, password, 1u));
        const Bytes answer = Receive(13);
        OnlineKit::ResultCode code = 0;
        std::memcpy(&code, &answer.at(9), sizeof code);
        EXPECT_EQ(Receive(code == Result::Success ? 12 : 0).size(), code == Result::Success ? 12u : 0u);
        return code;
    }

    void LogIn(const String& name, const String& password)
    {
        EXPECT_EQ(TryLogIn(name, password), Result::Success);
    }

    Ostra::Service& service;
    sock::Socket socket;
};

struct Server : ServiceTest
{
    /// With a new account. Programs may tell their friends as much as they like.
    void Befriend(Program& program, const std::u16string& name)
    {
        ProgramPtr other = Player(name);
        Do(&FriendsClient::RequestFriendship, program.friends, name);
        Do(&FriendsClient::AcceptFriendship, other->friends, program.id);
        Kill(other);
        Heard(program);
    }

    std::string Fetch(const std::string& request)
    {
        RawCaller caller(*service, service->GetPatchPort());
        caller.Send({request.begin(), request.end()});
        const Bytes answer = caller.Receive(1 << 20);
        return {answer.begin(), answer.end()};
    }
};

TEST_F(Server, AnswersHaveTheirBytesAndKeepTheirOrder)
{
    CreateAccount(*Guest(), u"anna");
    RawCaller caller(*service, service->GetPort());
    caller.LogIn(OnlineKit::GuestName, Fault::ToWide(OnlineKit::GuestPassword));

    // The first waits for its hash; the others would be quick.
    caller.SendFrame(Hex("e8 07000000 0a000000") + BytesOf(String(u"anna"), String(Digest)) +
                     Hex("58020000 00000000 0000 0000"));
    caller.SendFrame(Hex("ee 08000000 01000000 0000 0000"));
    caller.SendFrame(Hex("ee 09000000 01000000 0000"));
    caller.SendFrame(Hex("ee 0a000000 63000000"));
    const Bytes expected =
        Hex("25000000 68 07000000 01000100 0a800000 00000000 02000000 00000000 01000000 00000000 00000000"
            "15000000 6e 08000000 01000100 01800000 58020000 00000000"
            "09000000 6e 09000000 0a000180"
            "09000000 6e 0a000000 02000180");
    EXPECT_EQ(caller.Receive(expected.size()), expected);
}

TEST_F(Server, StrangersHoldNeitherMemoryNorConnections)
{
    const ProgramPtr guest = Guest();
    RawCaller silent(*service, service->GetPort()), large(*service, service->GetPort());
    large.Send(Hex("01000100"));
    EXPECT_EQ(large.Receive(1), Bytes());
    EXPECT_EQ(service->CountConnections(), 2u);
    Pass(31);
    EXPECT_EQ(service->CountConnections(), 1u);
}

TEST_F(Server, ACallerThatNeverReadsIsNotServedOnAndNotFloodedOff)
{
    const ProgramPtr anna = Player(u"anna");
    Befriend(*anna, u"bert");
    RawCaller deaf(*service, service->GetPort());
    deaf.LogIn(u"bert", Digest);

    OnlineKit::ResultCode code = Result::Success;
    for (int i = 0; i < 2000 && code == Result::Success; ++i)
    {
        Pass(1);
        auto* message = new TextMessage;
        message->subject = u"R:FriendSetPr";
        message->body = std::u16string(16000, u'x');
        code = Call(&MessagingClient::Deliver, anna->messaging, MessageRecipient{1, 2},
                    CustomDataHolder<UserMessage>(message));
    }
    EXPECT_EQ(code, Result::InvalidPID);
    EXPECT_EQ(Ask<Numbers>(CallQueryStatus, anna->profiles, Ids{2}), Numbers{0});
    EXPECT_FALSE(Ask<bool>(CallExtendInvitation, anna->matches, u"bert", 0, u""));
}

TEST_F(Server, WhoFloodsAnotherIsSlowedDown)
{
    const ProgramPtr anna = Player(u"anna");
    Befriend(*anna, u"bert");
    RawCaller flooder(*service, service->GetPort());
    flooder.LogIn(u"bert", Digest);
    const Bytes whisper = Hex("83 01000000 01000000 01000000 01000000") +
                          BytesOf(String(u"TextMessage"), String(u"x"), String(std::u16string(16000, u'x')));
    size_t heard = 0;
    const auto listen = [&] {
        for (int i = 0; i < 10; ++i)
        {
            heard += Heard(*anna).size();
        }
    };
    for (int i = 0; i < 36; ++i)
    {
        flooder.SendFrame(whisper), listen();
    }
    EXPECT_EQ(heard, 33u) << "a megabyte";

    Pass(1), listen();
    EXPECT_EQ(heard, 35u);
}

TEST_F(Server, CallersTakeTurns)
{
    int served = 0;
    service->GetCalls().Serve<Ostra::Methods::GetTermsAndConditions>(
        [&](auto&&...) { ++served, clock.Sleep(5); });
    RawCaller greedy(*service, service->GetPort());
    greedy.LogIn(OnlineKit::GuestName, Fault::ToWide(OnlineKit::GuestPassword));
    const ProgramPtr guest = Guest();
    Bytes calls;
    for (int i = 0; i < 500; ++i)
    {
        calls = calls + Hex("0b000000 e6 01000000 01000000 0000");
    }
    greedy.Send(calls);

    Heard(*guest);
    EXPECT_LT(served, 100);
    EXPECT_EQ(greedy.Receive(500 * 19).size(), 500u * 19);
}

TEST_F(Server, OneMachineCannotTakeAllPlaces)
{
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
    if (limit.rlim_cur < 3 * Ostra::CallServer::MaxConnections)
    {
        GTEST_SKIP() << "too few descriptors";
    }

    std::deque<RawCaller> squatters;
    for (size_t i = 0; i < Ostra::CallServer::MaxConnections + 5; ++i)
    {
        squatters.emplace_back(*service, service->GetPort(), true, 2);
        if (i < Ostra::PatchServer::MaxTransfers + 5)
        {
            squatters.emplace_back(*service, service->GetPatchPort(), true, 2);
        }
        service->Run(0);
    }
    const ProgramPtr guest = Guest();
    EXPECT_EQ(service->CountConnections(), Ostra::CallServer::MaxConnections);
    EXPECT_TRUE(Fetch("GET / HTTP/1.0\n\n").starts_with("HTTP/1.0 404"));
}

TEST(Secrets, AddressesTakeTurnsAtTheSlowHash)
{
    Ostra::Poller poller;
    Ostra::Secrets secrets(poller, 100'000);
    std::vector<std::shared_ptr<Ostra::Secrets::Memo>> callers(200);
    size_t done = 0, placeOfLast = 0;
    for (auto& memo : callers)
    {
        const bool isLast = &memo == &callers.back();
        memo = std::make_shared<Ostra::Secrets::Memo>();
        memo->origin = isLast ? 1 : 2;
        memo->onReady = [&, isLast] { placeOfLast += isLast * ++done; };
        EXPECT_THROW(secrets.Hash(memo, "secret"), Ostra::Postponed);
    }
    while (placeOfLast == 0)
    {
        poller.Wait(100);
    }
    EXPECT_LT(placeOfLast, callers.size() / 2);
}

TEST(Sessions, EveryPartHearsOfALogoutThoughTheDatabaseFails)
{
    const Fault::TestLog shown;
    Ostra::Log log;
    Ostra::Sessions sessions(log);
    Ostra::Session session;
    bool hasHeard = false;
    sessions.OnLogOut([](const Ostra::User&) { throw Ostra::DatabaseError("the disk is full"); });
    sessions.OnLogOut([&](const Ostra::User&) { hasHeard = true; });
    sessions.LogIn(session, {1, 1, u"anna"});
    EXPECT_THROW(sessions.LogOut(session), Ostra::DatabaseError);
    EXPECT_TRUE(hasHeard);
}

TEST_F(Server, RandomAndMutatedCallsOfSeveralPlayersHarmNobody)
{
    const char16_t* const names[] = {u"anna", u"bert", u"carl"};
    std::vector<std::unique_ptr<RawCaller>> callers;
    for (const char16_t* name : names)
    {
        CreateAccount(*Guest(), name);
        callers.push_back(std::make_unique<RawCaller>(*service, service->GetPort()));
        callers.back()->LogIn(name, Digest);
    }
    Mutator mutator;
    Id gathering = 3;
    for (int i = 0; i < Mutator::Rounds(20'000); ++i)
    {
        // Parameters of the right types in a random order: enough of them fit.
        constexpr uint8_t protocols[] = {2, 2, 3, 4, 5, 107, 107, 107, 107, 111, 115};
        const uint8_t protocol = protocols[mutator.Pick(std::size(protocols))];
        const uint32_t method = 1 + mutator.Pick(protocol == 107 ? 21 : 7);
        Bytes frame = BytesOf(uint8_t(protocol | 0x80), 1u, method);
        gathering += i % 100 == 0;
        const Bytes pieces[] = {BytesOf(Id(mutator.Pick(4))),
                                BytesOf(Id(gathering - mutator.Pick(4))),
                                BytesOf(String(names[mutator.Pick(3)])),
                                BytesOf(Game(4, mutator.Pick(3))),
                                BytesOf(Game(4, 1), String(), GatheringHolder()),
                                BytesOf(std::vector{StationURL(u"udp:/port=1")}),
                                BytesOf(Id(mutator.Pick(1u << 31)))};
        for (int piece = 0; piece < 5; ++piece)
        {
            frame = frame + pieces[mutator.Pick(std::size(pieces))];
        }
        const size_t who = mutator.Pick(3);
        callers[who]->SendFrame(i % 3 ? frame : mutator.Mutate(frame, 9));
        Pass(i % 50 == 0);
        uint8_t answers[65536];
        sock::Receive(callers[who]->socket, answers, sizeof answers);
        if (i % 500 == 0)
        {
            callers[who] = std::make_unique<RawCaller>(*service, service->GetPort());
            callers[who]->LogIn(names[who], Digest);
        }
    }
    EXPECT_EQ(Ask<OstraOnlineStats>(CallGetOnlineStats, Player(u"dora")->news).Value1, 4u);
}

TEST_F(Server, WhoGuessesPasswordsWaitsLongerAndLongerAndNobodyElseDoes)
{
    CreateAccount(*Guest(), u"anna");
    RawCaller guesser(*service, service->GetPort(), true, 2), owner(*service, service->GetPort());
    for (int i = 0; i < 10; ++i)
    {
        EXPECT_EQ(guesser.TryLogIn(u"anna", OtherDigest), Result::InvalidPassword);
    }
    EXPECT_TRUE(log.Contains("127.0.0.2 wrong password for anna, number 10; the next is looked at in 1 s"));
    EXPECT_EQ(guesser.TryLogIn(u"anna", Digest), Result::AccessDenied);
    Pass(1);
    EXPECT_EQ(guesser.TryLogIn(u"anna", OtherDigest), Result::InvalidPassword);
    Pass(1);
    EXPECT_EQ(guesser.TryLogIn(u"anna", Digest), Result::AccessDenied);
    EXPECT_EQ(owner.TryLogIn(u"anna", Digest), Result::Success);

    Ostra::Upkeep::Unlock(folder, "anna");
    EXPECT_EQ(guesser.TryLogIn(u"anna", Digest), Result::ConcurrentLoginDenied);
    EXPECT_FALSE(log.Contains(Fault::ToNarrow(Digest)) || log.Contains(Fault::ToNarrow(OtherDigest)));
}

TEST_F(Server, NoAddressFillsTheLog)
{
    RawCaller noisy(*service, service->GetPort(), true, 2), quiet(*service, service->GetPort());
    CreateAccount(*Guest(), u"anna");
    log.Clear();
    for (int i = 0; i < 100; ++i)
    {
        noisy.TryLogIn(u"anna", Digest);
        noisy.TryLogIn(OnlineKit::GuestName, u"%s\n127.0.0.1 anna signed in");
    }
    for (int i = 0; i < 10; ++i)
    {
        quiet.TryLogIn(OnlineKit::GuestName, u"");
    }
    Pass(60);
    const std::vector<std::string> lines = log.Lines();
    ASSERT_EQ(lines.size(), 103u);
    EXPECT_EQ(lines[100], "127.0.0.1 a program gave a wrong guest password");
    EXPECT_EQ(lines[101], "127.0.0.1 caused 9 more lines like these");
    EXPECT_EQ(lines[102], "127.0.0.2 caused 200 more lines like these");
}

TEST_F(Server, TextsAreReadAgainWhileItRuns)
{
    const ProgramPtr anna = Player(u"anna");
    const auto write = [&](const char* name, const char* text) {
        std::ofstream(folder / name) << text;
        last_write_time(folder / name, std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
        Pass(1);
    };
    write("tips.txt", "Dig in.\n");
    EXPECT_EQ(Ask<Strings>(CallGetTips, anna->news, u""), Strings{u"Dig in."});
    write("maps.txt", "one\tford\n");
    EXPECT_TRUE(log.Contains("maps.txt:1: 'one' is no number"));
    EXPECT_GT(Ask<std::vector<AutoMatchMap>>(CallGetAutomatchMaps, anna->matches).size(), 1u);
}

TEST_F(Server, ItsFolderIsKeptInOrderWhileItRuns)
{
    using namespace Ostra;
    ProgramPtr anna = Player(u"anna");
    const ProgramPtr bert = Player(u"bert");
    Upkeep::BackUp(folder, folder / "copy.db");
    EXPECT_THROW(Upkeep::BackUp(folder, folder / "copy.db"), std::runtime_error);
    EXPECT_EQ(Database(folder / "copy.db", "").QueryOne<int>("SELECT count(*) FROM accounts"), 2);

    EXPECT_THROW(Upkeep::RemoveAccount(folder, "carl"), std::runtime_error);
    Pass(1);
    EXPECT_FALSE(log.Contains("The operator"));
    Upkeep::RemoveAccount(folder, "Anna");
    Pass(1), Pass(1);
    EXPECT_TRUE(log.Contains("The operator has removed or unlocked an account"));
    EXPECT_EQ(service->CountConnections(), 1u);
    EXPECT_EQ(Ask<Numbers>(CallQueryStatus, bert->profiles, Ids{1, 2}), (Numbers{~0u, 0}));
    EXPECT_EQ(CreateAccount(*Guest(), u"anna"), 0u);
}

TEST_F(Server, ABackupByRootBelongsToTheServicesUser)
{
    constexpr uid_t someUser = 4711;
    if (chown((folder / "service.db").c_str(), someUser, someUser) != 0)
    {
        GTEST_SKIP() << "only root can give files away";
    }
    Ostra::Upkeep::BackUp(folder, folder / "copy.db");
    struct stat copy
    {};
    ASSERT_EQ(stat((folder / "copy.db").c_str(), &copy), 0);
    EXPECT_EQ(copy.st_uid, someUser);
}

TEST_F(Server, TheLastPortLeavesNoneForPatches)
{
    service.reset();
    EXPECT_THROW(Ostra::Service({folder, "127.0.0.1", 65535, 10}), std::runtime_error);
    EXPECT_EQ(Ostra::FindAddress("localhost"), "127.0.0.1");
    EXPECT_THROW(Ostra::FindAddress("1.2.3.4.5"), std::runtime_error);
}

TEST_F(Server, AGameLearnsItsAddress)
{
    RawCaller game(*service, service->GetPort(), false);
    sock::Address own;
    sock::GetLocal(game.socket, own);
    game.Send(Hex("514e41 ff 484e5431 03000000 01000000 00000000"));
    game.Send(Hex("514e41 01 78 484e5431 03000000 2a000000 00000000"));
    EXPECT_EQ(game.Receive(26), (Hex("514e41 00 484e5431 04000000 2a000000 00000000 7f000001") +
                                 Bytes{uint8_t(own.port >> 8), uint8_t(own.port)}));
}

TEST_F(Server, APatchIsOfferedAndResumedAndNothingElseIsServed)
{
    const std::string patch = std::string(131072, 'a') + "0123456789";
    create_directory(folder / "patches");
    std::ofstream(folder / "patches/p.bin") << patch;
    std::ofstream(folder / "settings.txt") << "major\t601\npatch\tp.bin\n";
    Restart();

    String name;
    uint32_t size = 0, checksum = 0, first = 0;
    Do(CallGetNextPatch, Guest()->version, u"", u"", 600, 0, &name, &size, &checksum);
    std::memcpy(&first, Plat::Md5(patch.data(), 131072).data(), 4);
    const std::string url = Fault::Format("http://127.0.0.1:%u/patches/p.bin", service->GetPatchPort());
    EXPECT_TRUE(name == Fault::ToWide(url) && size == patch.size());
    EXPECT_EQ(checksum, first ^ 0x245e1e78); // the digest of the ten digits begins 78 1e 5e 24

    EXPECT_TRUE(Fetch("GET " + url + " HTTP/1.0\nHost:\n\n") ==
                "HTTP/1.0 200 OK\r\nContent-Length: 131082\r\n\r\n" + patch);
    EXPECT_EQ(Fetch("GET /patches/p.bin HTTP/1.0\r\nRange: bytes=131079-\r\n\r\n"),
              "HTTP/1.0 206 Partial Content\r\nContent-Range: bytes 131079-131081/131082\r\nContent-Length: "
              "3\r\n\r\n789");
    EXPECT_TRUE(Fetch("GET /patches/p.bin HTTP/1.0\nRange: bytes=131082-\n\n").starts_with("HTTP/1.0 416"));
    for (const std::string path :
         {"/patches/../service.db", "/patches/..", "http://host", "http://host/patches/../service.db",
          "/service.db", "/patches/", "/patches//etc/passwd"})
    {
        EXPECT_EQ(Fetch("GET " + path + " HTTP/1.0\n\n"),
                  "HTTP/1.0 404 Not Found\r\nContent-Length: 0\r\n\r\n");
    }

    create_symlink("../service.db", folder / "patches/link");
    EXPECT_TRUE(Fetch("GET /patches/link HTTP/1.0\n\n").starts_with("HTTP/1.0 404"));
    std::ofstream(folder / "settings.txt") << "patch\tlink\n";
    EXPECT_THROW(Restart(), std::runtime_error);
    std::ofstream(folder / "settings.txt") << "major\tsix\n";
    EXPECT_THROW(Restart(), std::runtime_error);
}

TEST_F(Server, MutatedRequestsGetAPatchOrNothing)
{
    create_directory(folder / "patches");
    std::ofstream(folder / "patches/p.bin") << "0123456789";
    const std::string good = "GET http://host/patches/p.bin HTTP/1.0\r\nHost: a\r\nRange: bytes=3-\r\n";
    Mutator mutator;
    RawCaller game(*service, service->GetPort(), false);
    int served = 0;
    for (int round = 0; round < Mutator::Rounds(300); ++round)
    {
        game.Send(mutator.Mutate(Hex("514e41 01 78 484e5431 03000000 2a000000 00000000")));
        const std::string answer = Fetch(mutator.MutateText(good) + "\r\n\r\n");
        const std::string body = answer.substr(std::min(answer.find("\r\n\r\n") + 4, answer.size()));
        EXPECT_TRUE(std::string("0123456789").ends_with(body)) << answer;
        served += !body.empty();
    }
    EXPECT_GT(served, 0);
}

TEST_F(Server, MutatedFilesOfTheOwnerAreReadOrRefusedByName)
{
    Mutator mutator;
    for (const std::string name : {"maps.txt", "news.txt", "settings.txt", "terms.txt", "channels.txt"})
    {
        const std::string good = ReadSample(folder / name);
        for (int round = 0; round < Mutator::Rounds(200); ++round)
        {
            std::ofstream(folder / name) << mutator.MutateText(good);
            try
            {
                const Ostra::Content content(folder);
            }
            catch (const std::runtime_error& error)
            {
                EXPECT_NE(std::string(error.what()).find(name), std::string::npos) << error.what();
            }
        }
        std::ofstream(folder / name) << good;
    }
}
}
