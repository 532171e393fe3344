// Two players go about their business at a real service, while a relay damages frames in both directions.

#include <list>

#include "kits/online/Line.h"
#include "net/features/AutomatchInterface.h"
#include "net/features/ChatInterface.h"
#include "net/features/InvitationInterface.h"
#include "net/features/LeaderboardInterface.h"
#include "net/features/NewsInterface.h"
#include "net/features/RelationshipInterface.h"
#include "tests/net/Online.h"
#include "tests/support/Mutator.h"

namespace Net
{
namespace
{

// Stands between the games and the service. Each connection accepted from a game gets a second one
// to the service; whole frames are taken from one side, offered to tamper, and sent on to the
// other.
class Relay
{
public:
    explicit Relay(uint16_t servicePort)
    {
        sock::Address own;
        EXPECT_TRUE(sock::ParseAddress("127.0.0.1:" + std::to_string(servicePort), mService));
        // Port 0 lets the system choose a free one, which GetLocal then reads back. The option set
        // from it sends games to the relay, so it must be in place before they connect.
        EXPECT_TRUE(sock::Bind(mListener, 0, false) && sock::Listen(mListener) &&
                    sock::SetNonBlocking(mListener) && sock::GetLocal(mListener, own));
        Plat::Options::Set("service", ("127.0.0.1:" + std::to_string(own.port)).c_str());
    }
    ~Relay() { sock::Close(mListener); }

    void Update()
    {
        sock::Address from;
        if (const sock::Socket game = sock::Accept(mListener, from); game != sock::kNone)
        {
            Pair& pair = mPairs.emplace_back();
            pair.game.socket = game;
            pair.service.socket = sock::Create(true);
            // Connects while the socket still blocks, so that the connection is settled before any
            // frame is passed; only then are both sockets made non-blocking.
            sock::Connect(pair.service.socket, mService);
            sock::SetNonBlocking(pair.game.socket);
            sock::SetNonBlocking(pair.service.socket);
        }
        // A pair goes as soon as either side has hung up. Destroying it closes both sockets, so
        // the other side notices as well.
        mPairs.remove_if(
            [this](Pair& pair) { return !Pass(pair.game, pair.service) || !Pass(pair.service, pair.game); });
    }

    void HangUp() { mPairs.clear(); }

    std::function<void(ByteVector& frame)> tamper;

private:
    struct End
    {
        ~End() { sock::Close(socket); }
        sock::Socket socket = sock::kNone;
        OnlineKit::FrameReader frames;
    };
    struct Pair
    {
        End game, service;
    };

    /// False when `from` has hung up.
    bool Pass(End& from, End& to)
    {
        uint8_t bytes[16384];
        const int count = sock::Receive(from.socket, bytes, sizeof bytes);
        // Zero means that the sender has closed; a negative count, as when there is nothing to
        // read yet, adds no bytes and keeps the pair. Incomplete frames wait in the reader for a
        // later call.
        from.frames.Add({bytes, size_t(std::max(count, 0))});
        for (OnlineKit::Message message; from.frames.Take(message);)
        {
            ByteVector frame(message.GetBytes().begin(), message.GetBytes().end());
            if (tamper)
            {
                tamper(frame);
            }
            ByteBuffer withLength;
            // The length is written anew from the damaged frame, so a change of size doesn't throw
            // the following frames out of step.
            withLength.WriteBytes(frame);
            sock::Send(to.socket, withLength.GetBytes().data(), int(withLength.GetBytes().size()));
        }
        return count != 0;
    }

    sock::Socket mListener = sock::Create(true);
    sock::Address mService;
    // A list, because its elements are never moved or copied: an End closes its socket when
    // destroyed, and a copy would close it twice.
    std::list<Pair> mPairs;
};

struct MutatedFrames : testing::Test, Fault::TestLog, Online
{
    using Online::Run;

    // The relay runs before and after the others, so requests can reach the service and its
    // answers can start back within one turn.
    void RunOthers() override
    {
        relay.Update();
        Online::RunOthers();
        relay.Update();
    }

    /// True when he plays under his profile; otherwise the next step towards that is taken.
    bool StaySignedIn(int who)
    {
        AccountInterface& account = Account(who);
        // While a request is under way, no new one is made. Each call takes at most one step, so a
        // player whom damage has thrown out works his way back over several rounds.
        if (account.IsConnecting() || account.IsLoggingIn() || account.IsSelectingProfile(0))
        {
            return false;
        }
        if (!account.IsConnected())
        {
            account.Connect();
        }
        else if (!account.IsLoggedIn(0))
        {
            account.Login(0, names[who], Password);
        }
        else if (!account.HasSelectedProfile(0))
        {
            account.SelectProfile(0, names[who]);
        }
        else
        {
            return true;
        }
        return false;
    }

    void Socialise(int who)
    {
        NetworkManager& network = At(who);
        ChatInterface& chat = *network.GetChatInterface();
        RelationshipInterface& friends = *network.GetRelationshipInterface();
        LeaderboardInterface& boards = *network.GetLeaderboardInterface();
        const UserId other = users[1 - who];
        // The default takes whatever cases 0 to 11 leave. The choice comes from the same mutator
        // as the damage, so one source of chance drives both.
        switch (mutator.Pick(13))
        {
        case 0:
            return chat.JoinChannel(1);
        case 1:
            return chat.SendText(1, u"hello");
        case 2:
            return chat.LeaveChannel(1);
        case 3:
            return chat.SendWhisperToName(names[1 - who], u"psst");
        case 4:
            return friends.AddFriend(0, other);
        case 5:
            return friends.AcceptFriend(0, other);
        case 6:
            return friends.ClearRelationship(0, other);
        case 7:
            return void(friends.SetPresence(0, 2));
        case 8:
            return boards.RequestLeaderboard(0, {Statistic::Rating, 0, 1, 0, 10});
        case 9:
            return boards.RequestLeaderboardNearUser(0, {names[who], Statistic::Wins, 0, 1, 2, 5});
        case 10:
            return boards.RequestLeaderboardForUsers(0, {{names[0], names[1]}, 0, 1, Statistic::Rating});
        case 11:
        {
            UserStats stats;
            std::vector<PartyStats> teams;
            // The results are dropped here and below; these calls are made for the requests that
            // they may cause.
            boards.GetUserStats(other, true, stats);
            return void(boards.GetPartyStatsForUser(other, teams));
        }
        default:
            std::vector<NewsItem> items;
            std::vector<std::u16string> tips;
            OnlineStats counters;
            NewsInterface& news = *network.GetNewsInterface();
            news.GetNews(items);
            news.GetTips(tips);
            news.GetOnlineStats(counters);
        }
    }

    void Play(int who)
    {
        using Kind = InvitationInfo::Kind;
        AutomatchInterface& automatch = *At(who).GetAutomatchInterface();
        InvitationInterface& invitations = *At(who).GetInvitationInterface();
        const UserId other = users[1 - who];
        std::vector<AdvertisementInfo> games;
        Games(who).GetAdvertisements(AdvertisementInterface::Source::Online, games);
        // The two players ask for different armies, 0 and 1.
        const auto army = uint8_t(who);
        switch (mutator.Pick(12))
        {
        case 0:
            return Games(who).Host(AdvertisementInfo::Service::Online, u"Game", 0, u"ford", 4, "fast");
        case 1:
            return void(Lobby(who).SetVisible(true));
        case 2:
            return void(Games(who).RefreshAdvertisements());
        case 3:
            // Joining needs a known game; with an empty list this choice does nothing.
            return games.empty() ? void() : void(Games(who).JoinWithPassword(games.front(), {}));
        case 4:
            return void(Lobby(who).Disconnect());
        case 5:
            return invitations.ExtendInvitation(Kind::Game, Match(who).matchId, other, {}, 0);
        case 6:
            return invitations.ReplyToInvitation(Kind::Game, other, 1);
        case 7:
            return void(automatch.CreateParty());
        case 8:
        // Two of the twelve choices lead here, so polling starts twice as often as any other
        // action.
        case 9:
            return void(automatch.StartPolling(1, {{users[who], army, army}}, {}, ""));
        case 10:
            return automatch.StopPolling();
        default:
            return automatch.LeaveParty();
        }
    }

    const std::u16string names[2] = {u"anna", u"bert"};
    UserId users[2] = {};
    Mutator mutator;
    // The service belongs to the base class and exists before this member is built. No game has
    // started by then, so all of them go through the relay.
    Relay relay{service->GetPort()};
};

TEST_F(MutatedFrames, HarmNeitherGamesNorService)
{
    // Both sign in before any damage begins, so that the user ids used by the actions are known to
    // be right.
    for (const int who : {0, 1})
    {
        StartPlayer(who, names[who]);
        users[who] = User(who);
    }
    int mutated = 0, actions = 0;
    relay.tamper = [&](ByteVector& frame) {
        // One frame in six is damaged, whichever way it travels. Of those, seven in eight keep
        // their first nine bytes, so that most of the damage reaches the code that reads records.
        if (mutator.Pick(6) == 0)
        {
            constexpr size_t head = 9; // damage to it loses the frame before a record is read
            frame = mutator.Mutate(frame, mutator.Pick(8) ? head : 0);
            ++mutated;
        }
    };
    for (int round = 0; round < Mutator::Rounds(4000); ++round)
    {
        const int who = round % 2;
        // Rounds 0 and 1, 400 and 401, and so on restart one player each. Without that, answers
        // already cached would keep many requests from being sent again.
        if (round % 400 < 2) // the caches ask anew
        {
            Stop(who);
            Start(who, QuazalService::CreateServices());
        }
        // A round spent on getting back in counts as no action, which is why the bound checked
        // below is far lower than the number of rounds.
        if (StaySignedIn(who))
        {
            mutator.Pick(2) ? Socialise(who) : Play(who);
            ++actions;
        }
        Run(0.2f);
        Clear();
    }
    // These bounds keep the test from passing emptily, with hardly a frame damaged or players who
    // never get signed in.
    EXPECT_GT(mutated, 300);
    EXPECT_GT(actions, 1000);

    // With the damage switched off, a freshly started player must be able to sign in again, which
    // shows that the service has come through in working order.
    relay.tamper = nullptr;
    Stop(0);
    StartGuest(0);
    SignIn(0, names[0]);
}

}
}
