#include "net/features/party/PartyJobs.h"

#include <algorithm>

#include "net/core/Clock.h"
#include "net/core/NetworkManager.h"
#include "net/features/lobby/JoinAsync.h"
#include "net/features/party/PartyContext.h"
#include "net/online/Requests.h"

namespace Net
{

PartyAsyncJob::PartyAsyncJob(const char* name, const std::shared_ptr<PartyContext>& party)
    : AsyncJob(name), key(party->GetKey()), mParty(party)
{}

std::vector<PartyAsyncJob*> FindPartyJobs(std::string_view name, PartyKey key)
{
    std::vector<PartyAsyncJob*> jobs;
    for (AsyncJob* job : FindRequests(name))
    {
        if (auto* partyJob = static_cast<PartyAsyncJob*>(job); partyJob->key == key)
        {
            jobs.push_back(partyJob);
        }
    }
    return jobs;
}

bool HasOtherPartyJob(std::string_view name, PartyKey key, const AsyncJob* except)
{
    return std::ranges::any_of(FindPartyJobs(name, key), [&](const AsyncJob* job) { return job != except; });
}

// Hosting

bool HostPartyAsync::Step()
{
    const std::shared_ptr<PartyContext> party = mParty.lock();
    const Outcome outcome = party ? (this->*mPhase)(*party) : HostEvent::Result::SessionFailed;
    if (outcome)
    {
        Complete(party.get(), *outcome);
    }
    return !outcome;
}

HostPartyAsync::Outcome HostPartyAsync::FindObstacle(PartyContext& party)
{
    using enum HostEvent::Result;
    const struct
    {
        bool applies;
        HostEvent::Result result;
        const char* text;
    } obstacles[] = {{party.IsLeaving(), Disconnecting, "host failure - in the middle of a disconnect"},
                     {HasOtherPartyJob(Name, key, this), HostInProgress,
                      "currently midway through hosting (in another job), host failure"},
                     {HasOtherPartyJob(JoinPartyAsync::Name, key), JoinInProgress,
                      "host failure - join is currently in progress"},
                     {party.IsSessionConnected() && party.GetSession().IsHost(), Success,
                      "host success - already hosting"},
                     {party.IsSessionConnected(), InOtherMatch,
                      "host failure - we are already connected and not the host"}};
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

HostPartyAsync::Outcome HostPartyAsync::Begin(PartyContext& party)
{
    if (const Outcome obstacle = FindObstacle(party))
    {
        return obstacle;
    }
    PartyInfo& info = party.CreatePartyInfo();
    info.description.maxPlayers = mMaxPlayers;
    ResizeSlots(info.description.slots, mMaxPlayers);
    if (!party.CreateJoinData({}, mJoinData))
    {
        dbTimeStampedTracefAux("host failure - Not logged in");
        return HostEvent::Result::NotLoggedIn;
    }
    mServiceJob = StartRequest(party.GetService().CreateHostPartyAsync(info, mAccepted));
    mPhase = &HostPartyAsync::OpenSession;
    return std::nullopt;
}

HostPartyAsync::Outcome HostPartyAsync::OpenSession(PartyContext& party)
{
    if (IsRequestRunning(mServiceJob))
    {
        return std::nullopt;
    }
    PartyInfo* info = party.GetInfo();
    if (!info || !mAccepted->succeeded)
    {
        dbTimeStampedTracefAux("%s: online hosting failed", Name);
        return HostEvent::Result::ServiceFailed;
    }
    info->description.sessionId = mAccepted->sessionId;
    party.OnServiceJoinSuccess();
    dbTimeStampedTracefAux("starting local hosting");
    if (!party.GetSession().Host(mAccepted->sessionId, info->description.address, std::move(mJoinData)))
    {
        dbTimeStampedTracefAux("%s: host failure - session.Host() call failed", Name);
        return HostEvent::Result::SessionFailed;
    }
    mPhase = &HostPartyAsync::AwaitSession;
    return std::nullopt;
}

HostPartyAsync::Outcome HostPartyAsync::AwaitSession(PartyContext& party)
{
    if (party.GetSession().GetState() == Session::State::Connecting)
    {
        return std::nullopt;
    }
    if (!party.IsSessionConnected() || !party.GetInfo())
    {
        dbTimeStampedTracefAux("%s: host failure - the session is gone", Name);
        return HostEvent::Result::SessionFailed;
    }
    dbTimeStampedTracefAux("hosting - Session is connected");
    dbTimeStampedTracefAux("hosting completed successfully");
    return HostEvent::Result::Success;
}

void HostPartyAsync::Complete(PartyContext* party, HostEvent::Result result)
{
    using enum HostEvent::Result;
    dbTimeStampedTracefAux("HostAsync - completed with HostResult = %d", result);
    // After the other failures the party is another job's.
    if (party && (result == NotLoggedIn || result == SessionFailed || result == ServiceFailed))
    {
        party->RemoveAllPeers();
    }
    HostPartyEvent event(result == Success);
    event.key = key;
    event.result = result;
    if (const PartyInfo* info = result == Success ? party->GetInfo() : nullptr)
    {
        event.description = info->description;
        StartRequest(party->GetService().CreatePublishPartyAsync(*info));
    }
    // The listeners find the party connected or idle, and can go on at once.
    NetworkManager::Get()->GetOnlineDriver().Remove(this);
    DispatchEvent(event);
}

// Joining

bool JoinPartyAsync::Step()
{
    const std::shared_ptr<PartyContext> party = mParty.lock();
    const Outcome outcome = !party ? JoinEvent::R_ConnectFailed : mStart ? AwaitHost(*party) : Begin(*party);
    if (!outcome)
    {
        return true;
    }
    JoinPartyEvent event(outcome == JoinEvent::R_Success);
    event.key = key;
    event.result = *outcome;
    dbTimeStampedTracefAux("JoinPartyAsync - completed with JoinResult = %d:%s", *outcome,
                           JoinEvent::GetResultName(*outcome));
    if (party && mStart && !event.success)
    {
        party->RemoveAllPeers();
    }
    NetworkManager::Get()->GetOnlineDriver().Remove(this);
    DispatchEvent(event);
    return false;
}

void JoinPartyAsync::SetOperationInfo(const SessionOperationInfo& answer)
{
    dbTimeStampedTracefAux("JoinPartyAsync - got operation info %d:%s", answer.code, answer.text);
    if (mStart)
    {
        mAnswer = answer.code;
    }
}

JoinPartyAsync::Outcome JoinPartyAsync::Begin(PartyContext& party)
{
    ByteVector joinData;
    const Outcome obstacle = party.IsLeaving()                             ? JoinEvent::R_Disconnecting
                             : HasOtherPartyJob(Name, key, this)           ? JoinEvent::R_JoinInProgress
                             : HasOtherPartyJob(HostPartyAsync::Name, key) ? JoinEvent::R_Hosting
                             : party.GetInfo()                             ? JoinEvent::R_InMatch
                             : !party.CreateJoinData(mGroup, joinData)     ? JoinEvent::R_NotLoggedIn
                                                                           : Outcome();
    if (obstacle)
    {
        return obstacle;
    }
    party.CreatePartyInfo().description.sessionId = mSessionId;
    mStart = GetSteadySeconds();
    return party.GetSession().Connect(mSessionId, mHostUrl, {}, std::move(joinData))
               ? Outcome()
               : JoinEvent::R_ConnectFailed;
}

JoinPartyAsync::Outcome JoinPartyAsync::AwaitHost(PartyContext& party)
{
    if (const Outcome refusal = JoinAsync::FindRefusal(mAnswer))
    {
        return refusal;
    }
    if (mAnswer && party.GetStation(party.GetLocalStationID()))
    {
        return JoinEvent::R_Success;
    }
    // A station that is sent away while it is being let in gets no answer.
    if (!party.GetInfo())
    {
        return JoinEvent::R_ConnectFailed;
    }
    return GetSteadySeconds() - *mStart > JoinAsync::HostResponseSeconds ? JoinEvent::R_HostResponseTimeout
                                                                         : Outcome();
}

// Leaving

bool LeavePartyAsync::Step()
{
    const std::shared_ptr<PartyContext> party = mParty.lock();
    if (!party || !mServiceJob)
    {
        return party && Begin(*party);
    }
    if (IsRequestRunning(*mServiceJob) || party->IsSessionAlive())
    {
        return true;
    }
    party->DestroyPartyInfo();
    return false;
}

bool LeavePartyAsync::Begin(PartyContext& party)
{
    if (HasOtherPartyJob(Name, key, this))
    {
        dbTimeStampedTracefAux("Disconnect process already running");
        return false;
    }
    if (!party.IsSessionAlive())
    {
        dbTimeStampedTracefAux("Disconnect process - nothing to do");
        return false;
    }
    party.GetSession().Disconnect({MatchCode::Local, "User_Disconnect"});
    mServiceJob = party.LeavePartyInternal();
    return true;
}

}
