#include "net/features/lobby/JoinAsync.h"

#include "net/core/Clock.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/AutomatchInterface.h"
#include "net/features/lobby/HostAsync.h"
#include "net/features/lobby/MatchInternal.h"
#include "net/features/lobby/Matchmaker.h"
#include "net/online/Requests.h"

namespace Net
{

JoinAsync::JoinAsync(AdvertisementService& service, AccountInterface& account, MatchInternal& lobby,
                     AdvertisementInfo game, std::u16string password)
    : AsyncJob(Name), mService(service), mAccount(account), mLobby(lobby), mGame(std::move(game)),
      mPassword(std::move(password))
{}

bool JoinAsync::Step()
{
    const Outcome outcome = (this->*mPhase)();
    if (outcome)
    {
        Complete(*outcome);
    }
    return !outcome;
}

void JoinAsync::SetJoinOperationInfo(const SessionOperationInfo& answer)
{
    dbTimeStampedTracefAux("JoinAsync - got operation info %d:%s", answer.code, answer.text);
    if (mPhase == &JoinAsync::AwaitHost)
    {
        mAnswer = answer.code;
    }
}

JoinAsync::Outcome JoinAsync::FindObstacle()
{
    const struct
    {
        bool applies;
        JoinEvent::Result result;
        const char* text;
    } obstacles[] = {
        {mLobby.IsDisconnecting(), JoinEvent::R_Disconnecting,
         "join failure - in the middle of a disconnect"},
        {IsRequestRunning(Name, this), JoinEvent::R_JoinInProgress, "Join process already running"},
        {!mAccount.HasSelectedProfile(LocalController), JoinEvent::R_NotLoggedIn,
         "Not logged in, join failure"},
        {IsRequestRunning(HostAsync::Name), JoinEvent::R_Hosting,
         "join failure - host operation in progress"},
        {mLobby.GetSession().GetState() == Session::State::Connected, JoinEvent::R_InMatch,
         "join failure - already in a match"}};
    for (const auto& obstacle : obstacles)
    {
        if (obstacle.applies)
        {
            dbTimeStampedTracefAux("%s", obstacle.text);
            return obstacle.result;
        }
    }
    return std::nullopt;
}

JoinAsync::Outcome JoinAsync::Begin()
{
    dbTimeStampedTracefAux("%s: Starting AsyncJob...", Name);
    if (const Outcome obstacle = FindObstacle())
    {
        return obstacle;
    }
    AutomatchInterface* automatch = NetworkManager::Get()->GetAutomatchInterface();
    MatchInfo match;
    static_cast<AdvertisementInfo&>(match) = mGame;
    match.password = mPassword; // for the day when this station is the host
    match.isAutomatch = automatch && automatch->IsPolling();
    mLobby.CreateMatchInfo(std::move(match));
    StartRequest(mService.CreateJoinAsync(mGame, mPassword, mFound));
    mPhase = &JoinAsync::AwaitService;
    return std::nullopt;
}

JoinAsync::Outcome JoinAsync::AwaitService()
{
    if (IsRequestRunning(AdvertisementService::JoinJobName))
    {
        return std::nullopt;
    }
    MatchInfo* match = mLobby.GetDescription();
    if (mFound->result != JoinOutcome::Result::Joined || !match)
    {
        dbTimeStampedTracefAux("OnlineJoinAsync failure");
        if (mFound->result == JoinOutcome::Result::MatchGone)
        {
            return JoinEvent::R_MatchExpired;
        }
        if (mFound->result == JoinOutcome::Result::WrongPassword)
        {
            return JoinEvent::R_PasswordMismatch;
        }
        if (mFound->result == JoinOutcome::Result::MatchFull)
        {
            return JoinEvent::R_NoSlotAvailable;
        }
        if (mFound->result == JoinOutcome::Result::HostUnreachable)
        {
            return JoinEvent::R_NATFailure;
        }
        return JoinEvent::R_ServerCallFailed;
    }
    dbTimeStampedTracefAux("OnlineJoinAsync success");
    mLobby.OnJoinAdvertisementSuccess();
    if (mFound->hostUrl.empty())
    {
        dbTimeStampedTracefAux("OnlineJoinAsync failed - empty url (game expired?)");
        return JoinEvent::R_MatchExpired;
    }
    match->url = mGame.url = mFound->hostUrl;
    return Connect();
}

JoinAsync::Outcome JoinAsync::Connect()
{
    ByteVector joinData;
    if (!mLobby.CreatePeerAddInfo(mPassword, mFound->pings, joinData))
    {
        dbTimeStampedTracefAux("Create CreatePeerAddInfo failed.");
        return JoinEvent::R_ConnectFailed;
    }
    static_assert(AdvertisementInfo::NoMatch == Session::AnySession);
    if (!mLobby.GetSession().Connect(mGame.matchId, mGame.url, mFound->stationUrls, std::move(joinData)))
    {
        return JoinEvent::R_ConnectFailed;
    }
    mWaitStart = GetSteadySeconds();
    mPhase = &JoinAsync::AwaitHost;
    return std::nullopt;
}

JoinAsync::Outcome JoinAsync::FindRefusal(std::optional<int> answer)
{
    if (!answer || *answer == SessionOperationInfo::Success)
    {
        return std::nullopt;
    }
    return *answer >= MatchCode::Password && *answer <= MatchCode::NotJoinable
               ? JoinEvent::Result(JoinEvent::R_PasswordMismatch + *answer - MatchCode::Password)
               : JoinEvent::R_ConnectFailed;
}

JoinAsync::Outcome JoinAsync::AwaitHost()
{
    if (const Outcome refusal = FindRefusal(mAnswer))
    {
        return refusal;
    }
    UserInfo user;
    if (mAnswer && !mAccount.GetLocalUser(LocalController, user))
    {
        return JoinEvent::R_NotLoggedIn;
    }
    if (PlayerInfo player; mAnswer && mLobby.GetPlayer(user.id, player))
    {
        return JoinEvent::R_Success;
    }
    // A station that is sent away while it is being let in gets no answer.
    if (!mLobby.GetDescription())
    {
        return JoinEvent::R_ConnectFailed;
    }
    if (GetSteadySeconds() - mWaitStart > HostResponseSeconds)
    {
        dbTimeStampedTracefAux(
            "%s : Host did not acknowledge our join. We might as well have failed, bailing out.", Name);
        mLobby.GetSession().Disconnect({MatchCode::Local, "JoinTimeout"});
        return JoinEvent::R_HostResponseTimeout;
    }
    return std::nullopt;
}

void JoinAsync::Complete(JoinEvent::Result result)
{
    const bool succeeded = result == JoinEvent::R_Success;
    if (!succeeded && mPhase != &JoinAsync::Begin) // before that the lobby was not this job's
    {
        mLobby.PeerRemoveAll();
    }
    if (succeeded)
    {
        mGame.matchId = mLobby.GetDescription()->matchId; // a join by address learns it only now
    }
    dbTimeStampedTracefAux("JoinAsync - completed with JoinResult = %d:%s", result,
                           JoinEvent::GetResultName(result));
    // The listeners find the lobby connected or idle, and can go on at once.
    NetworkManager::Get()->GetOnlineDriver().Remove(this);

    DispatchEvent(JoinEvent(result, mGame, mFound->pings));
    for (Matchmaker* matchmaker : mLobby.GetMatchmakers())
    {
        matchmaker->OnJoinComplete(mGame, succeeded);
    }
    dbTimeStampedTracefAux("%s: AsyncJob Complete...", Name);
}

}
