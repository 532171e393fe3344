#include "net/features/matchmaking/QuickMatchInternal.h"

#include <algorithm>

#include "kits/host/Options.h"
#include "net/features/MessageInterface.h"
#include "net/features/Queries.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/lobby/MatchInternal.h"
#include "net/online/Requests.h"

namespace Net
{

namespace
{

constexpr size_t ExpectedPlayers = 2;

std::u16string GetQuickMatchPassword()
{
    std::u16string password;
    return Plat::Options::Get("quickmatchpassword", password) ? password : u"lumo";
}

auto CountUsers(const AdvertisementInfo& game)
{
    return std::ranges::count_if(game.slots, [](const SlotInfo& slot) { return slot.user != UserId::None; });
}

/// The first of the fullest.
const AdvertisementInfo& PickBestGame(const std::vector<AdvertisementInfo>& games)
{
    return *std::ranges::max_element(games, {}, CountUsers);
}

class DisconnectAndJoinAsync : public AsyncJob
{
public:
    static constexpr char Name[] = "DisconnectAndJoinAsync";

    DisconnectAndJoinAsync(AdvertisementInterface& advertisements, MatchInterface& lobby,
                           AdvertisementInfo game)
        : AsyncJob(Name), mAdvertisements(advertisements), mLobby(lobby), mGame(std::move(game))
    {
        mLobby.Disconnect();
    }

    bool Step() override
    {
        if (!mLobby.IsIdle())
        {
            return true;
        }
        mAdvertisements.JoinWithPassword(mGame, GetQuickMatchPassword());
        return false;
    }

private:
    AdvertisementInterface& mAdvertisements;
    MatchInterface& mLobby;
    const AdvertisementInfo mGame;
};

}

QuickMatchInternal::QuickMatchInternal(AdvertisementInternal& advertisements, MatchInternal& lobby,
                                       MessageInterface& messages)
    : AsyncJob("QuickMatchInternal"), MessageListener(Channel), mAdvertisements(advertisements),
      mLobby(lobby), mMessages(messages)
{
    mMessages.CreateChannel(Channel, true, true);
    mLobby.AddMatchmaker(*this);
}

QuickMatchInternal::~QuickMatchInternal()
{
    mLobby.RemoveMatchmaker(*this);
    mMessages.DestroyChannel(Channel);
}

void QuickMatchInternal::StartPolling(uint32_t matchType, const std::string& key)
{
    mMatchType = matchType;
    mKey = key;
    mState = State::Looking;
}

void QuickMatchInternal::StopPolling()
{
    dbTimeStampedTracefAux("QuickMatchInternal::StopPolling with state=%d", mState);
    if (mState != State::Started)
    {
        mLobby.Disconnect();
    }
    mIsAbandoned |= mState == State::Hosting || mState == State::Joining;
    mMatchType = 255;
    mKey.clear();
    mTriedGames.clear();
    mState = State::Stopped;
}

bool QuickMatchInternal::Step()
{
    switch (mState)
    {
    case State::Looking:
        LookForGame();
        break;
    case State::Hosting:
    case State::Joining:
        if (!IsRequestRunning(DisconnectAndJoinAsync::Name) && mLobby.IsIdle())
        {
            mState = State::Looking;
        }
        break;
    case State::InGame:
        if (!mLobby.IsConnected())
        {
            mState = State::Looking;
        }
        else if (!MoveToFullerGame())
        {
            StartWhenAllAreThere();
        }
        break;
    case State::Started:
        StopPolling();
        break;
    case State::Stopped:
        break;
    }
    return true;
}

bool QuickMatchInternal::GetQuickMatchGames(std::vector<AdvertisementInfo>& games)
{
    games.clear();
    AdvertisementCache& cache = *FindCache<AdvertisementCache>();
    const AdvertisementEntry& entry = cache.QueueRefresh();
    if (entry.state == CacheEntry::State::Pending || !cache.GetJobs().empty())
    {
        return true;
    }
    games = cache.GetPublicList(entry);
    std::erase_if(games, [this](const AdvertisementInfo& game) {
        return game.name != u"QUICKMATCH" || std::ranges::count(mTriedGames, game.matchId);
    });
    return false;
}

void QuickMatchInternal::LookForGame()
{
    std::vector<AdvertisementInfo> games;
    if (GetQuickMatchGames(games) || mIsAbandoned || mLobby.IsDisconnecting())
    {
        return;
    }
    if (games.empty())
    {
        mAdvertisements.HostQuickMatchGame(uint8_t(mMatchType), u"4p_SmokeTest", GetQuickMatchPassword(),
                                           mKey);
        mState = State::Hosting;
    }
    else
    {
        mAdvertisements.JoinWithPassword(PickBestGame(games), GetQuickMatchPassword());
        mState = State::Joining;
    }
}

bool QuickMatchInternal::MoveToFullerGame()
{
    std::vector<AdvertisementInfo> games;
    const MatchInfo* current = mLobby.GetDescription();
    if (GetQuickMatchGames(games) || games.empty() || !current)
    {
        return false;
    }
    const AdvertisementInfo& best = PickBestGame(games);
    if (best.matchId == current->matchId || CountUsers(best) <= CountUsers(*current))
    {
        return false;
    }
    StartRequest(std::make_unique<DisconnectAndJoinAsync>(mAdvertisements, mLobby, best));
    mState = State::Joining;
    return true;
}

void QuickMatchInternal::StartWhenAllAreThere()
{
    std::vector<PlayerInfo> players;
    mLobby.GetPlayers(players);
    if (mLobby.IsHost() && players.size() == ExpectedPlayers && AreAllStationsUpToDate())
    {
        constexpr uint8_t QuickMatchMessage[12] = {}; // kind 0 as 32 bits, and a value of 0 as 64
        mMessages.SendToAll(Channel, QuickMatchMessage);
        Start();
    }
}

void QuickMatchInternal::Start()
{
    mState = State::Started; // first: a listener that stops the search must not leave the game
    DispatchEvent(QuickMatchCompleteEvent());
}

void QuickMatchInternal::OnMessageEvent(const MessageEvent& event)
{
    const bool isFromHost = event.sender == StationId(mLobby.GetSession().GetHostPeerID());
    if (isFromHost && (mState == State::Joining || mState == State::InGame) && !event.payload.empty() &&
        event.payload.front() == 0)
    {
        Start();
    }
}

void QuickMatchInternal::LeaveAbandonedGame(bool isEntered)
{
    if (std::exchange(mIsAbandoned, false) && isEntered)
    {
        mLobby.Disconnect();
    }
}

void QuickMatchInternal::OnHostComplete(bool succeeded)
{
    LeaveAbandonedGame(succeeded);
    if (mState != State::Hosting)
    {
        dbTimeStampedTracefAux("QuickMatchInternal::OnHostComplete - Quickmatch not in host state.");
        return;
    }
    mState = succeeded ? State::InGame : State::Looking;
    if (succeeded)
    {
        DispatchEvent(QuickMatchPollEvent());
    }
}

void QuickMatchInternal::OnJoinComplete(const AdvertisementInfo& game, bool succeeded)
{
    LeaveAbandonedGame(succeeded);
    if (mState != State::Joining)
    {
        return;
    }
    if (!succeeded)
    {
        mTriedGames.push_back(game.matchId);
    }
    mState = succeeded ? State::InGame : State::Looking;
}

}
