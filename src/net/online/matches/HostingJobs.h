#pragma once

#include "net/online/AdvertisementService.h"
#include "net/online/session/CallJob.h"

/// The jobs that follow a game from its listing to its end at the service.
namespace Net
{

/// Creates the game at the service, unless the automatcher has, and tells where its host is reached. The
/// outcome gets the match id only when all of that has worked.
class QuazalHostAsync final : public AsyncJob, private QuazalAsyncJob
{
public:
    QuazalHostAsync(MatchInfo game, std::shared_ptr<HostOutcome> outcome);

    bool Step() override;

private:
    // Each runs when the call before it has ended, and answers whether the job goes on.
    bool Create();
    bool FetchURL();
    bool RegisterURLs();
    bool Open();
    bool Finish();

    bool Fail(const char* failure) const;

    MatchInfo mGame;
    const std::shared_ptr<HostOutcome> mOutcome;
    bool (QuazalHostAsync::*mStage)() = &QuazalHostAsync::Create;
    uint32_t mGathering = 0;
    Quazal::StationURL mSessionURL;
};

/// Sends the description anew. A hidden game goes without its seats, by which the lists know it.
class QuazalUpdateAdvertisementAsync final : public OneCallJob
{
public:
    explicit QuazalUpdateAdvertisementAsync(MatchInfo game);

private:
    Readiness Prepare() override;
    void StartCall() override;
    void GiveUp() override;
    void Finish(bool succeeded) override;

    const MatchInfo mGame;
};

/// A game that has started leaves the list, and the service expects its results.
class QuazalUpdateStateAsync final : public OneCallJob
{
public:
    explicit QuazalUpdateStateAsync(const AdvertisementInfo& game);

private:
    void StartCall() override;
    void Finish(bool succeeded) override;

    const uint32_t mGathering;
    const bool mHasStarted;
};

/// Leaves a lobby. A match that has started is left by reporting its results.
class QuazalLeaveAdvertisementAsync final : public OneCallJob
{
public:
    explicit QuazalLeaveAdvertisementAsync(const AdvertisementInfo& game);

private:
    Readiness Prepare() override;
    void StartCall() override;

    const uint32_t mGathering;
    const AdvertisementInfo::State mState;
};

}
