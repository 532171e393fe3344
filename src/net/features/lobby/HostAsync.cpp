#include "net/features/lobby/HostAsync.h"

#include "net/core/NetworkManager.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/lobby/JoinAsync.h"
#include "net/features/lobby/MatchInternal.h"
#include "net/features/lobby/Matchmaker.h"
#include "net/online/Requests.h"

namespace Net
{

HostAsync::HostAsync(AdvertisementService& service, AdvertisementInternal& advertisements,
                     MatchInternal& lobby, MatchInfo match)
    : AsyncJob(Name), mService(service), mAdvertisements(advertisements), mLobby(lobby),
      mMatch(std::move(match))
{}

bool HostAsync::Step()
{
    const Outcome outcome = (this->*mPhase)();
    if (outcome)
    {
        Complete(*outcome);
    }
    return !outcome;
}

HostAsync::Outcome HostAsync::FindObstacle()
{
    if (mLobby.IsDisconnecting())
    {
        dbTimeStampedTracefAux("host failure - in the middle of a disconnect");
        return HostEvent::Result::Disconnecting;
    }
    if (IsRequestRunning(Name, this))
    {
        dbTimeStampedTracefAux("currently midway through hosting (in another job), host failure");
        return HostEvent::Result::HostInProgress;
    }
    if (IsRequestRunning(JoinAsync::Name))
    {
        dbTimeStampedTracefAux("host failure - join is currently in progress");
        return HostEvent::Result::JoinInProgress;
    }
    if (mLobby.GetSession().GetState() != Session::State::Connected)
    {
        return std::nullopt;
    }
    if (mLobby.GetSession().IsHost())
    {
        dbTimeStampedTracefAux("host success - already hosting");
        return HostEvent::Result::Success;
    }
    dbTimeStampedTracefAux("host failure - we are already connected and not the host");
    return HostEvent::Result::InOtherMatch;
}

HostAsync::Outcome HostAsync::Begin()
{
    if (const Outcome obstacle = FindObstacle())
    {
        return obstacle;
    }
    mMatch.slots.assign(size_t(std::max(int32_t(mMatch.maxPlayers), 0)), {});
    mMatch.NumberSlots();
    mLobby.CreateMatchInfo(std::move(mMatch));
    const MatchInfo& match = *mLobby.GetDescription();
    if (!mLobby.CreatePeerAddInfo(match.password, {}, mJoinData))
    {
        dbTimeStampedTracefAux("host failure - Not logged in");
        return HostEvent::Result::NotLoggedIn;
    }
    dbTimeStampedTracefAux(AdvertisementService::IsUnlisted(match) ? "starting LAN hosting"
                                                                   : "starting online hosting");
    StartRequest(mService.CreateHostAsync(match, mListed));
    mPhase = &HostAsync::OpenSession;
    return std::nullopt;
}

HostAsync::Outcome HostAsync::OpenSession()
{
    if (IsRequestRunning(AdvertisementService::HostJobName))
    {
        return std::nullopt;
    }
    MatchInfo* match = mLobby.GetDescription();
    if (!match || mListed->matchId == AdvertisementInfo::NoMatch)
    {
        dbTimeStampedTracefAux("%s: online hosting failed", Name);
        return HostEvent::Result::ServiceFailed;
    }
    match->matchId = mListed->matchId;
    mLobby.OnJoinAdvertisementSuccess();
    mAdvertisements.OnAdvertisementUpdated(match->changeNumber);
    dbTimeStampedTracefAux("starting local hosting");
    if (!mLobby.GetSession().Host(match->matchId, match->url, std::move(mJoinData)))
    {
        dbTimeStampedTracefAux("%s: host failure - session.Host() call failed", Name);
        return HostEvent::Result::SessionFailed;
    }
    mPhase = &HostAsync::AwaitSession;
    return std::nullopt;
}

HostAsync::Outcome HostAsync::AwaitSession()
{
    Session& session = mLobby.GetSession();
    const Session::State state = session.GetState();
    if (state == Session::State::Connecting)
    {
        return std::nullopt;
    }
    MatchInfo* match = mLobby.GetDescription();
    if (state != Session::State::Connected || !match)
    {
        dbTimeStampedTracefAux("%s: host failure - the session is gone", Name);
        return HostEvent::Result::SessionFailed;
    }
    dbTimeStampedTracefAux("hosting - Session is connected");
    match->state = AdvertisementInfo::State::Setup;
    mAdvertisements.UpdateAdvertisementInfo(session, *match);
    session.SetVisible(match->service == AdvertisementInfo::Service::LocalNetwork);
    dbTimeStampedTracefAux("hosting completed successfully");
    return HostEvent::Result::Success;
}

void HostAsync::Complete(HostEvent::Result result)
{
    using enum HostEvent::Result;
    dbTimeStampedTracefAux("HostAsync - completed with HostResult = %d", result);
    if (result == NotLoggedIn || result == SessionFailed || result == ServiceFailed)
    {
        mLobby.PeerRemoveAll();
    }
    // The listeners find the lobby connected or idle, and can go on at once.
    NetworkManager::Get()->GetOnlineDriver().Remove(this);

    MatchInfo hosted;
    if (result == Success)
    {
        mLobby.GetMatchInfo(hosted);
    }
    DispatchEvent(HostEvent(result, hosted));
    for (Matchmaker* matchmaker : mLobby.GetMatchmakers())
    {
        matchmaker->OnHostComplete(result == Success);
    }
}

}
