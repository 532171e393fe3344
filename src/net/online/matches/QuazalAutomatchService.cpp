#include "net/online/matches/QuazalAutomatchService.h"

#include "kits/fault/Fault.h"
#include "net/core/MatchTypeName.h"
#include "net/features/matchmaking/AutomatchInternal.h"
#include "net/online/protocols/MatchRecords.h"
#include "net/online/session/CallJob.h"

namespace Net
{

namespace
{

/// What the service answers about a search.
struct SearchState
{
    /// `call` is for the trace.
    AutomatchInfo ToInfo(const char* call) const
    {
        AutomatchInfo info{
            hostGathering != 0 ? hostGathering : AdvertisementInfo::NoMatch, poolCount, matchCount, {}};
        for (const Quazal::AutoMatchStats& pool : pools)
        {
            dbTimeStampedTracefAux("%s: hostGID=%d, matchType=%d, race=%d, count=%d, est.wait=%d", call,
                                   hostGathering, pool.matchType, pool.race, pool.count, pool.EstimatedWait);
            info.entries.push_back(
                {uint8_t(pool.matchType), uint8_t(pool.race), pool.count, pool.EstimatedWait});
        }
        return info;
    }

    uint32_t hostGathering = 0, poolCount = 0, matchCount = 0;
    std::vector<Quazal::AutoMatchStats> pools;
    bool isKnown = false;
};

class QuazalStartPollingAsync final : public OneCallJob
{
public:
    QuazalStartPollingAsync(MatchInfo game, std::vector<AutomatchRaceSelection> races,
                            std::vector<std::u16string> vetoedMaps)
        : OneCallJob(AutomatchService::StartJobName), mGame(std::move(game)), mRaces(std::move(races)),
          mVetoedMaps(std::move(vetoedMaps))
    {}

private:
    Quazal::GatheringHolder BuildWish() const
    {
        std::unique_ptr<Quazal::OstraMatchGame> game = BuildMatchGame(mGame, true);
        if (!mRaces.empty() && mRaces.front().army != SlotPreferences::Any)
        {
            game->AutomatchValue1 = mRaces.front().army;
        }
        if (!mVetoedMaps.empty())
        {
            game->AutomatchText1 = mVetoedMaps[0];
        }
        if (mVetoedMaps.size() > 1)
        {
            game->AutomatchText2 = mVetoedMaps[1];
        }
        return Quazal::GatheringHolder(game.release());
    }

    void StartCall() override
    {
        std::vector<Quazal::AutoMatchRaceSel> selections;
        for (const AutomatchRaceSelection& race : mRaces)
        {
            Quazal::AutoMatchRaceSel& selection = selections.emplace_back();
            selection.SelectionID = ToPrincipalId(race.user);
            selection.SelectionValue1 = race.side;
            selection.SelectionValue2 = race.army;
        }
        const auto type = uint16_t(mGame.matchType);
        Quazal::GatheringHolder ranking;
        Quazal::CallCreateAutoMatch(Begin(), Session().GetMatchProtocol(), selections, BuildWish(),
                                    MatchTypeName(type), BuildRankingHolder(ranking, type), &mId,
                                    &mState.hostGathering, &mState.poolCount, &mState.matchCount,
                                    &mState.pools, &mState.isKnown);
        TraceStart();
        DispatchEvent(AutomatchPollStartedEvent());
    }

    void Finish(bool succeeded) override
    {
        if (!succeeded)
        {
            return AutomatchInternal::Get().OnStartAsync(AutomatchInternal::NoId, false, nullptr);
        }
        const AutomatchInfo info = mState.ToInfo("CreateAutoMatch");
        AutomatchInternal::Get().OnStartAsync(mId, true, &info);
    }

    const MatchInfo mGame;
    const std::vector<AutomatchRaceSelection> mRaces;
    const std::vector<std::u16string> mVetoedMaps;
    uint32_t mId = 0;
    SearchState mState;
};

class QuazalPollAutomatchAsync final : public OneCallJob
{
public:
    explicit QuazalPollAutomatchAsync(uint32_t id) : OneCallJob(AutomatchService::PollJobName), mId(id) {}

private:
    void StartCall() override
    {
        Quazal::CallPollAutoMatch(Begin(), Session().GetMatchProtocol(), mId, &mState.hostGathering,
                                  &mState.poolCount, &mState.matchCount, &mState.pools, &mState.isKnown);
        DispatchEvent(AutomatchPollStartedEvent());
    }

    void Finish(bool succeeded) override
    {
        if (!succeeded || !mState.isKnown)
        {
            return AutomatchInternal::Get().OnPollAsync(false, nullptr);
        }
        const AutomatchInfo info = mState.ToInfo("PollAutoMatch");
        AutomatchInternal::Get().OnPollAsync(true, &info);
    }

    const uint32_t mId;
    SearchState mState;
};

class QuazalAutomatchUpdateStatusAsync final : public OneCallJob
{
public:
    QuazalAutomatchUpdateStatusAsync(uint32_t id, uint32_t gathering, bool hasEntered)
        : OneCallJob(AutomatchService::UpdateStatusJobName), mId(id), mGathering(gathering),
          mHasEntered(hasEntered)
    {}

private:
    void StartCall() override
    {
        Quazal::CallAutomatchUpdateStatus(Begin(), Session().GetMatchProtocol(), mId, mGathering, mHasEntered,
                                          &mState.hostGathering, &mState.poolCount, &mState.matchCount,
                                          &mState.pools, &mState.isKnown);
        TraceStart();
    }

    void Finish(bool succeeded) override
    {
        if (succeeded)
        {
            mState.ToInfo("AutomatchUpdateStatus"); // for the trace: the feature goes by its polls
        }
        AutomatchInternal::Get().OnUpdateStatusAsync(succeeded);
    }

    const uint32_t mId, mGathering;
    const bool mHasEntered;
    SearchState mState;
};

class QuazalStopPollingAsync final : public OneCallJob
{
public:
    explicit QuazalStopPollingAsync(uint64_t id) : OneCallJob(AutomatchService::StopJobName), mId(id) {}

private:
    void StartCall() override
    {
        Quazal::CallStopPolling(Begin(), Session().GetMatchProtocol(), uint32_t(mId));
        TraceStart();
    }

    void Finish(bool succeeded) override
    {
        AutomatchInternal::Get().OnStopPollingAsync(succeeded ? mId : AutomatchInternal::NoId);
    }

    const uint64_t mId;
};

class QuazalCreatePartyAsync final : public OneCallJob
{
public:
    QuazalCreatePartyAsync() : OneCallJob(AutomatchService::CreatePartyJobName) {}

private:
    void StartCall() override
    {
        const Quazal::GatheringHolder party(new Quazal::Gathering);
        party.Get()->Description = u"AutomatchParty";
        party.Get()->MinParticipants = 1;
        party.Get()->MaxParticipants = 4;
        Quazal::CallCreateParty(Begin(), Session().GetMatchProtocol(), party, &mTeam);
        TraceStart();
    }

    void Finish(bool succeeded) override
    {
        AutomatchInternal::Get().OnCreatePartyAsync(succeeded ? mTeam : AutomatchInternal::NoId, succeeded);
    }

    uint32_t mTeam = 0;
};

class QuazalDestroyPartyAsync final : public OneCallJob
{
public:
    explicit QuazalDestroyPartyAsync(uint32_t team)
        : OneCallJob(AutomatchService::DestroyPartyJobName), mTeam(team)
    {}

private:
    void StartCall() override
    {
        Quazal::CallDestroyParty(Begin(), Session().GetMatchProtocol(), mTeam);
        TraceStart();
    }

    void Finish(bool) override { AutomatchInternal::Get().OnDestroyPartyAsync(); }

    const uint32_t mTeam;
};

/// A member who is gone already is no failure.
class QuazalRemovePartyMemberAsync final : public CallJob<>
{
public:
    QuazalRemovePartyMemberAsync(uint32_t team, UserId member, bool isKicked)
        : CallJob(Needs::Profile, "QuazalRemovePartyMemberAsync"), mTeam(team), mMember(member),
          mIsKicked(isKicked)
    {}

private:
    bool Advance() override
    {
        if (std::exchange(mIsStarted, true))
        {
            return false;
        }
        Quazal::CallRemovePartyMember(Begin(), Session().GetMatchProtocol(), mTeam, ToPrincipalId(mMember),
                                      mIsKicked, 0);
        return true;
    }

    void GiveUp() override {}

    const uint32_t mTeam;
    const UserId mMember;
    const bool mIsKicked;
    bool mIsStarted = false;
};

class QuazalGetAutomatchMapAsync final : public BatchJob
{
public:
    static constexpr char Name[] = "GetAutomatchMapAsync";

    QuazalGetAutomatchMapAsync(AutomatchMapCache& cache, Cache::Batch batch)
        : BatchJob(Name, Name, cache, std::move(batch))
    {}

private:
    void StartCall() override { Quazal::CallGetAutomatchMaps(Begin(), Session().GetMatchProtocol(), &mMaps); }

    void StoreResults() override
    {
        constexpr uint32_t teams = 2;
        dbTimeStampedTracefAux("GetAutomatchMaps: Got [%d] maps\n", mMaps.size());
        auto& entry = TakeFirst<AutomatchMapEntry>();
        entry.maps.clear();
        for (const Quazal::AutoMatchMap& map : mMaps)
        {
            entry.maps.push_back(
                {map.MapID, map.MapName.GetText(), teams, teams * map.TeamSize, map.TeamSize});
        }
        mCache.MarkValid(entry);
    }

    std::vector<Quazal::AutoMatchMap> mMaps;
};

}

AutomatchService::Job
QuazalAutomatchService::CreateStartPollingAsync(const MatchInfo& game,
                                                const std::vector<AutomatchRaceSelection>& races,
                                                const std::vector<std::u16string>& vetoedMaps)
{
    return std::make_unique<QuazalStartPollingAsync>(game, races, vetoedMaps);
}

AutomatchService::Job QuazalAutomatchService::CreatePollAutomatchAsync(uint64_t automatchId)
{
    return std::make_unique<QuazalPollAutomatchAsync>(uint32_t(automatchId));
}

AutomatchService::Job QuazalAutomatchService::CreateStopPollingAsync(uint64_t automatchId)
{
    return std::make_unique<QuazalStopPollingAsync>(automatchId);
}

AutomatchService::Job QuazalAutomatchService::CreateUpdateStatusAsync(uint64_t automatchId, uint64_t matchId,
                                                                      bool succeeded)
{
    return std::make_unique<QuazalAutomatchUpdateStatusAsync>(uint32_t(automatchId), uint32_t(matchId),
                                                              succeeded);
}

AutomatchService::Job QuazalAutomatchService::CreatePartyAsync()
{
    return std::make_unique<QuazalCreatePartyAsync>();
}

AutomatchService::Job QuazalAutomatchService::CreateDestroyPartyAsync(uint64_t team)
{
    return std::make_unique<QuazalDestroyPartyAsync>(uint32_t(team));
}

AutomatchService::Job QuazalAutomatchService::CreateGetAutomatchMapAsync(AutomatchMapCache& cache,
                                                                         Cache::Batch batch)
{
    return std::make_unique<QuazalGetAutomatchMapAsync>(cache, std::move(batch));
}

AutomatchService::Job QuazalAutomatchService::CreateRemovePartyMemberAsync(uint64_t team, UserId member,
                                                                           bool isKicked)
{
    return std::make_unique<QuazalRemovePartyMemberAsync>(uint32_t(team), member, isKicked);
}

}
