// A thousand players who call the online service 5,000 times a second, while others log in beside them.
// All stand on the leaderboards, and a hundred of them host games.

#include <benchmark/benchmark.h>
#include <netinet/in.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include <random>

#include "kits/fault/Utf.h"
#include "kits/host/Sockets.h"
#include "tools/service/Service.h"

namespace
{
using namespace Ostra;
using OnlineKit::Message;
using Clock = std::chrono::steady_clock;

// Puts load on a service that runs on a thread of its own in this process, while the benchmark's
// thread plays all the clients. FillBoards writes the ratings before the service starts; then
// every Caller makes an account and logs in, and the first hundred offer a game. In the timed part
// calls go out by the clock, whether or not earlier ones were answered, and the poller's handlers
// pair each reply with the time its call was sent. One extra caller changes its password and logs
// in over and over.
constexpr int Players = 1000, CallsPerSecond = 5000, Seconds = 5;
constexpr int Hosts = 100, Armies = 4, BoardRows = 50; // as many rows as the game asks for

/// Of somebody's password after so many changes.
String DigestOf(int changes)
{
    // Always 16 digits here: after two changes the text is 1234567890123458.
    return Fault::ToWide(std::to_string(1234567890123456 + changes));
}

// One client connection. Replies are paired with calls by order alone, so sentAt holds one time
// for each call still unanswered, oldest first, and is empty when nothing is outstanding.
struct Caller
{
    template<class Method> void Send(const auto&... parameters)
    {
        Message request = Message::Request();
        // Every call carries the number 1, so the number in a reply can't tell which call it
        // answers.
        WriteAll(request, uint8_t(Method::ProtocolId | OnlineKit::RequestBit), 1u, Method::Id, parameters...);
        sentAt.push_back(Clock::now());
        sock::Send(socket, request.Seal().data(), int(request.GetBytes().size()));
    }

    void LogIn(const String& user, const String& password)
    {
        Send<Methods::SessionLogin>(String(OnlineKit::AccessKey), user, password, OnlineKit::WireVersion);
    }

    void CreateAccount(const String& user)
    {
        Send<Methods::CreateAccount>(user, DigestOf(0), String(u"a@b"), Strings(), 1u, String(), String(),
                                     String(), String(), String(), false);
    }

    // Makes two calls. Once both are answered, results holds the reply to the second, with the id
    // of the game.
    void Offer(int map)
    {
        auto* offer = new Quazal::OstraMatchGame;
        offer->MaxParticipants = offer->SlotCount = 8;
        offer->Description = u"Four against four, all welcome";
        offer->MapName = Fault::ToWide("map" + std::to_string(map));
        offer->SlotsText = offer->MatchText = std::u16string(100, u'x');
        Send<Methods::RegisterLocalURLs>(0u, std::vector{Quazal::StationURL(u"udp:/port=6112")});
        Send<Methods::CreateMatch>(Quazal::GatheringHolder(offer), String(), Quazal::GatheringHolder(),
                                   String());
    }

    sock::Socket socket = sock::Create(true);
    OnlineKit::FrameReader received;
    std::deque<Clock::time_point> sentAt;
    Message results; // of the last call
};

// Names count from 0, ids from 1: the player with id 1 is player0. The newcomer is player1000.
String NameOf(int player)
{
    return Fault::ToWide("player" + std::to_string(player));
}

/// Everybody has played one against one with every army.
void FillBoards(const std::filesystem::path& folder)
{
    Service({folder, "127.0.0.1", 0}); // makes the tables
    Database database(folder / "service.db", "");
    std::mt19937 random;
    for (Id player = 1; player <= Players; ++player)
    {
        for (Id army = 0; army < Armies; ++army)
        {
            // Ratings lie between 700 and 1299. The generator has its default seed, so each run
            // gets the same 4,000 rows.
            database.Execute("INSERT INTO ratings (kind, id, type, race, wins, losses, games, rating)"
                             " VALUES (?, ?, 1, ?, ?, ?, 100, ?)",
                             Ratings::Player, player, army, Id(random() % 50), Id(random() % 50),
                             Id(700 + random() % 600));
        }
    }
    database.Commit();
}

/// Six kinds in equal parts, and one call in a hundred for a page of a board.
void SendMixedCall(Caller& caller, std::mt19937& random)
{
    const Id other = 1 + random() % Players;
    if (random() % 100 == 0)
    {
        // The start is 0 to 949, so a page of 50 rows ends within the 1,000 players; other 960
        // gives 10.
        return caller.Send<Methods::GetLeaderboard>(other % (Players - BoardRows), Id(BoardRows),
                                                    String(u"race"), String(u"0"), String(u"gametype"),
                                                    String(u"1"), String(u"rank"), true);
    }
    switch (random() % 6)
    {
    case 0:
        return caller.Send<Methods::QueryStatus>(Ids{other, other + 1});
    case 1:
        return caller.Send<Methods::QueryMatch>(0u);
    case 2:
        return caller.Send<Methods::DeliverMessage>(1u, other, String(u"TextMessage"), String(),
                                                    String(u"hello"));
    case 3:
        return caller.Send<Methods::RequestFriendship>(NameOf(other - 1));
    case 4:
        return caller.Send<Methods::ListRelationships>(uint8_t(2));
    default:
        return caller.Send<Methods::GetPlayerStats>(1u, other, uint8_t(1));
    }
}

void ThousandPlayers(benchmark::State& state)
{
    // Both ends of each connection are in this process, which makes over 2,000 descriptors, more
    // than the usual soft limit of 1,024.
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
    dbSetStderr(false);
    std::string folder = std::filesystem::temp_directory_path() / "service-XXXXXX";
    // mkdtemp writes the final name into folder itself, so the uses below mean the directory just
    // made.
    FillBoards(mkdtemp(folder.data()));
    Service service({folder, "127.0.0.1", 0, 10'000}); // fewer rounds, or setting up takes minutes
    std::jthread serving([&](std::stop_token stop) {
        while (!stop.stop_requested())
        {
            service.Run(10);
        }
    });

    Poller poller;
    // Sized once and never grown, as the handlers below keep references to the elements.
    std::vector<Caller> callers(Players + 1);
    Caller& newcomer = callers.back();
    std::vector<double> delays;
    int refusals = 0;
    for (Caller& caller : callers)
    {
        // Each from an address of its own: one may not make so many accounts.
        const auto number = uint32_t(&caller - callers.data());
        // On Linux the whole loopback block is local, so bind takes these without setup. Port 0
        // lets the system choose.
        const sockaddr_in own{AF_INET, 0, {htonl(0x7F010000 + number)}, {}};
        bind(caller.socket, reinterpret_cast<const sockaddr*>(&own), sizeof own);
        // The constant is already in network order as a little-endian machine stores it, hence no
        // htonl.
        sock::Connect(caller.socket, {0x0100007F, service.GetPort()});
        poller.Add(caller.socket, [&] {
            uint8_t bytes[65536];
            // A failed read gives a negative number, which would become a huge size.
            caller.received.Add(
                {bytes, size_t(std::max(0, sock::Receive(caller.socket, bytes, sizeof bytes)))});
            for (Message frame; caller.received.Take(frame);)
            {
                // A push answers no call. Taking a time off the queue for it would pair all later
                // replies with the wrong calls.
                if (frame.GetBytes()[0] == OnlineKit::Push)
                {
                    continue;
                }
                // The newcomer's slow logins stay out of the delays, and so out of the counts that
                // the loops below wait for.
                if (&caller != &newcomer)
                {
                    delays.push_back(
                        std::chrono::duration<double, std::milli>(Clock::now() - caller.sentAt.front())
                            .count());
                }
                caller.sentAt.pop_front();
                uint8_t protocol = 0;
                uint32_t call = 0, method = 0;
                OnlineKit::ResultCode code{};
                ReadAll(frame, protocol, call, code, method);
                refusals += code != Result::Success;
                // Kept after the header has been read, so that the next Read begins at the
                // results.
                caller.results = frame;
            }
        });
        const String name = NameOf(int(&caller - callers.data()));
        // All three calls go out without waiting for replies, so they count on being handled in
        // order.
        caller.LogIn(OnlineKit::GuestName, Fault::ToWide(OnlineKit::GuestPassword));
        caller.CreateAccount(name);
        caller.LogIn(name, DigestOf(0));
    }
    // Three replies for each player. The newcomer's may still be on their way; its first password
    // change waits for them.
    while (delays.size() < 3 * Players)
    {
        poller.Wait(10);
    }
    for (int i = 0; i < Hosts; ++i)
    {
        const auto await = [&] {
            while (!callers[i].sentAt.empty())
            {
                poller.Wait(10);
            }
        };
        callers[i].Offer(i % 10);
        // The id is known only from the reply, and UpdateSessionURL needs it.
        await();
        Id game = 0;
        Read(callers[i].results, game);
        callers[i].Send<Methods::UpdateSessionURL>(game);
        await();
    }
    if (refusals > 0)
    {
        state.SkipWithError("The service refused an account or a game");
    }

    // The processor clock of the service's thread alone, so the work of the clients here isn't
    // counted. It must be read while that thread still runs.
    clockid_t serviceClock{};
    pthread_getcpuclockid(serving.native_handle(), &serviceClock);
    const auto getBusySeconds = [&] {
        timespec time{};
        clock_gettime(serviceClock, &time);
        return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
    };
    const double busyBefore = getBusySeconds();

    std::mt19937 random;
    int logins = 0;
    for (auto _ : state)
    {
        // Removes the delays of the setup, which would also count towards the end of the loop
        // below.
        delays.clear();
        const Clock::time_point start = Clock::now();
        for (int sent = 0; delays.size() < CallsPerSecond * Seconds; poller.Wait(1))
        {
            // Calls due by now: 500 after 0.1 s. If a round took long, the next one catches up, so
            // a slow service gets a queue and longer delays, not fewer calls.
            const double due = std::chrono::duration<double>(Clock::now() - start).count() * CallsPerSecond;
            for (; sent < std::min<double>(due, CallsPerSecond * Seconds); ++sent)
            {
                SendMixedCall(callers[random() % Players], random);
            }
            if (newcomer.sentAt.empty()) // a new password each time, or the service would know its hash
            {
                // The old password is the fresh one of the round before: first the digests for 0
                // and 1, then for 1 and 2.
                const String old = DigestOf(logins), fresh = DigestOf(++logins);
                newcomer.Send<Methods::ChangePassword>(NameOf(Players), old, fresh);
                newcomer.LogIn(NameOf(Players), fresh);
            }
        }
    }
    std::ranges::sort(delays);
    state.counters["median_ms"] = delays[delays.size() / 2];
    // Of 25,000 sorted delays, the one at index 24,750.
    state.counters["p99_ms"] = delays[delays.size() * 99 / 100];
    state.counters["logins"] = logins;
    state.counters["refused"] = refusals;
    // Seconds of work per second of the planned time: 2.5 s of work in 5 s gives 0.5 of a core.
    state.counters["core_share"] = (getBusySeconds() - busyBefore) / Seconds;
    // Assigning an empty jthread asks the old one to stop and joins it, so the service no longer
    // runs when its folder goes.
    serving = {};
    std::filesystem::remove_all(folder);
}
BENCHMARK(ThousandPlayers)->Iterations(1)->Unit(benchmark::kSecond);
}
