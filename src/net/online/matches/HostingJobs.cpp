#include "net/online/matches/HostingJobs.h"

#include "kits/fault/Fault.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/lobby/MatchInternal.h"
#include "net/online/matches/StationProbes.h"
#include "net/online/protocols/MatchRecords.h"

namespace Net
{

// Hosting

QuazalHostAsync::QuazalHostAsync(MatchInfo game, std::shared_ptr<HostOutcome> outcome)
    : AsyncJob(AdvertisementService::HostJobName), QuazalAsyncJob(GetName()), mGame(std::move(game)),
      mOutcome(std::move(outcome))
{}

bool QuazalHostAsync::Step()
{
    if (bool keepRunning = true; !IsLoggedIn(keepRunning))
    {
        if (!keepRunning)
        {
            dbTimeStampedTracefAux("CreateMatch - lost connection to server");
        }
        return keepRunning;
    }
    return mCall.IsInProgress() || (this->*mStage)();
}

bool QuazalHostAsync::Create()
{
    mStage = &QuazalHostAsync::FetchURL;
    if (mGame.isAutomatch)
    {
        mGathering = uint32_t(mGame.matchId);
        dbTimeStampedTracefAux("%s: automatch online entry was precreated as gid=%d\n", GetName(),
                               mGathering);
        return FetchURL();
    }
    dbTimeStampedTracefAux("%s: initiating CallCreateMatch\n", GetName());
    mGame.matchId = 0;
    Quazal::GatheringHolder ranking;
    Quazal::CallCreateMatch(Begin(), Session().GetMatchProtocol(),
                            Quazal::GatheringHolder(BuildMatchGame(mGame, false).release()), u"BASIC_MATCH",
                            BuildRankingHolder(ranking, 0), mGame.password, &mGathering);
    return true;
}

bool QuazalHostAsync::FetchURL()
{
    if (!mGame.isAutomatch)
    {
        if (!mCall.HasSucceeded())
        {
            return Fail("HostAsync - CallCreateMatch() failed");
        }
        dbTimeStampedTracefAux("%s: created gid=%d\n", GetName(), mGathering);
    }
    FetchPublicURL(Session(), mCall);
    mStage = &QuazalHostAsync::RegisterURLs;
    return true;
}

bool QuazalHostAsync::RegisterURLs()
{
    if (!mCall.HasSucceeded())
    {
        return Fail("HostAsync - FetchPublicURL failed");
    }
    const std::optional<Quazal::StationURL> url = Session().PublishLocalURLs(mCall, mGathering);
    if (!url)
    {
        dbTimeStampedTracefAux("%s - GetPublicURL failed", GetName());
        return false;
    }
    mSessionURL = *url;
    mStage = &QuazalHostAsync::Open;
    return true;
}

bool QuazalHostAsync::Open()
{
    if (!mCall.HasSucceeded())
    {
        return Fail("Net::QuazalHostAsync - RegisterLocalURLs failed");
    }
    Quazal::MatchMakingClient& client = *Session().GetMatchMakingClient();
    const std::u16string url = mSessionURL.GetText().GetText();
    if (mGame.isAutomatch)
    {
        dbTimeStampedTracefAux("%s: initiating LaunchSession [gid=%u, url=%ws]", GetName(), mGathering, url);
        client.LaunchSession(Begin(), mGathering, mSessionURL);
    }
    else
    {
        dbTimeStampedTracefAux("%s: initiating UpdateSessionURL [gid=%u, url=%ws]", GetName(), mGathering,
                               url);
        client.UpdateSessionURL(Begin(), mGathering);
    }
    mStage = &QuazalHostAsync::Finish;
    return true;
}

bool QuazalHostAsync::Finish()
{
    if (!mCall.HasSucceeded())
    {
        return Fail("HostAsync - UpdateSessionURL/LaunchSession failed");
    }
    mOutcome->matchId = mGathering;
    return false;
}

bool QuazalHostAsync::Fail(const char* failure) const
{
    mCall.LogResult(failure);
    return false;
}

// The listing

QuazalUpdateAdvertisementAsync::QuazalUpdateAdvertisementAsync(MatchInfo game)
    : OneCallJob(AdvertisementService::UpdateJobName), mGame(std::move(game))
{}

OneCallJob::Readiness QuazalUpdateAdvertisementAsync::Prepare()
{
    if (!mGame.isAutomatch)
    {
        return Readiness::Ready;
    }
    dbTimeStampedTracefAux("%s: Updating the listing on the server for an automatch session is a big no no",
                           GetName());
    return Readiness::Refused;
}

void QuazalUpdateAdvertisementAsync::StartCall()
{
    const Quazal::GatheringHolder game(
        BuildMatchGame(mGame, AdvertisementInternal::Get().IsAdvertised()).release());
    Session().GetMatchMakingClient()->UpdateGathering(Begin(), game);
    dbTimeStampedTracefAux("UpdateMatch: Call to UpdateGathering started, matchTypeID = %u.",
                           mGame.matchType);
}

void QuazalUpdateAdvertisementAsync::GiveUp()
{
    dbTimeStampedTracefAux("UpdateMatch - lost connection to server");
    Finish(false);
}

/// What has failed is not sent again before the next change: the service would refuse it again, and it
/// forgets the game together with the connection.
void QuazalUpdateAdvertisementAsync::Finish(bool)
{
    // A late answer must not make the next game's changes look old.
    const MatchInfo* current = MatchInternal::Get().GetDescription();
    if (current && current->matchId == mGame.matchId)
    {
        AdvertisementInternal::Get().OnAdvertisementUpdated(mGame.changeNumber);
    }
}

// The start

QuazalUpdateStateAsync::QuazalUpdateStateAsync(const AdvertisementInfo& game)
    : OneCallJob("OnlineUpdateStateAsync"), mGathering(uint32_t(game.matchId)),
      mHasStarted(game.state == AdvertisementInfo::State::Started)
{}

void QuazalUpdateStateAsync::StartCall()
{
    using Client = Quazal::MatchMakingClient;
    const uint32_t state = mHasStarted ? Client::Started : Client::NotStarted;
    dbTimeStampedTracefAux("%s: initiating state change, id = %d, state=%d\n", GetName(), mGathering, state);
    Session().GetMatchMakingClient()->SetGatheringState(Begin(), mGathering, state);
}

void QuazalUpdateStateAsync::Finish(bool succeeded)
{
    if (succeeded)
    {
        dbTimeStampedTracefAux("%s: updated state for gid=%d\n", GetName(), mGathering);
    }
}

// Leaving

QuazalLeaveAdvertisementAsync::QuazalLeaveAdvertisementAsync(const AdvertisementInfo& game)
    : OneCallJob(AdvertisementService::LeaveJobName), mGathering(uint32_t(game.matchId)), mState(game.state)
{}

OneCallJob::Readiness QuazalLeaveAdvertisementAsync::Prepare()
{
    if (mState != AdvertisementInfo::State::Started)
    {
        return Readiness::Ready;
    }
    dbTimeStampedTracefAux("%s: Match id = %d started, nothing to do", GetName(), mGathering);
    return Readiness::Refused;
}

void QuazalLeaveAdvertisementAsync::StartCall()
{
    Quazal::CallLeaveMatch(Begin(), Session().GetMatchProtocol(), mGathering, true, {});
    dbTimeStampedTracefAux("%s: Call to LeaveMatch id = %d, cancel = %d, badPids = %d, matchState = %d",
                           GetName(), mGathering, 1, 0, mState);
}

}
