#include "net/online/people/LeaderboardJobs.h"

#include <set>

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "net/cache/StatsCaches.h"
#include "net/cache/UserCaches.h"
#include "net/features/account/AccountInternal.h"
#include "net/features/account/LeaderboardInternal.h"
#include "net/online/people/Accounts.h"
#include "net/online/session/CallJob.h"

namespace Net
{

namespace
{

StatsEntry ToStatsEntry(const Quazal::HVN_MatchStats& received)
{
    return {.matchType = uint8_t(received.Value1),
            .army = uint8_t(received.Value2),
            .wins = received.Value3,
            .losses = received.Value4,
            .streak = int32_t(received.Value5),
            .drops = received.Value6,
            .rating = received.Value7,
            .position = received.Value8,
            .games = received.Value9,
            .level = received.Value10};
}

std::vector<NamedUserID> ToMembers(const std::vector<Quazal::StatsUser>& users)
{
    std::vector<NamedUserID> members;
    for (const Quazal::StatsUser& user : users)
    {
        members.push_back({UserId(user.UserID), user.UserName.GetText()});
    }
    return members;
}

UserStats ToStats(const Quazal::HVN_PlayerStats& player)
{
    const auto user = UserId(player.PlayerID);
    return {user, AccountInternal::Get().LookupUserName(user), StatsKind(player.Detail),
            ToStatsEntries(player.MatchStats)};
}

PartyStats ToStats(const Quazal::Stats& party)
{
    return {party.StatsID, ToMembers(party.Users), ToStatsEntries(party.MatchStats), StatsKind(party.Detail)};
}

// Statistics

/// Asks for each entry in the form that its cache wants.
template<class CacheType, class Record> class StatsJob : public BatchJob
{
protected:
    using BatchJob::BatchJob;
    using Entry = typename CacheType::Entry;

    /// What an answer has brought, for the log.
    struct Tally
    {
        std::string ids = "( ";
        int best = 0, full = 0;
    };

    std::vector<Quazal::HVN_StatsRequest> MakeRequests() const
    {
        std::vector<Quazal::HVN_StatsRequest> requests;
        for (const auto& [key, entry] : mBatch)
        {
            Quazal::HVN_StatsRequest& request = requests.emplace_back();
            request.ID = uint32_t(key);
            request.Detail = uint8_t(static_cast<Entry*>(entry)->requested);
        }
        return requests;
    }

    /// Completes the whole batch: what the answer leaves out has failed.
    Tally Merge(uint32_t Record::*id)
    {
        Tally tally;
        for (const Record& record : mRecords)
        {
            if (Entry* entry = Take<Entry>(record.*id))
            {
                tally.ids += std::to_string(record.*id) + ' ';
                tally.best += StatsKind(record.Detail) == StatsKind::Best;
                tally.full += StatsKind(record.Detail) == StatsKind::Full;
                CacheType::MergeStats(ToStats(record), *entry);
                mCache.MarkValid(*entry);
            }
        }
        while (!mBatch.empty())
        {
            mCache.MarkFailed(TakeFirst<Entry>());
        }
        tally.ids += ')';
        return tally;
    }

    std::vector<Record> mRecords;
};

class QuazalGetUserStatsAsync : public StatsJob<UserStatsCache, Quazal::HVN_PlayerStats>
{
public:
    QuazalGetUserStatsAsync(UserStatsCache& cache, Cache::Batch batch)
        : StatsJob("GetUserStatsAsync", "Net::QuazalGetUserStatsAsync - CallGetPlayerStats() failed", cache,
                   std::move(batch))
    {}

private:
    void StartCall() override
    {
        Quazal::CallGetPlayerStats(Begin(), Session().GetStatsProtocol(), MakeRequests(), &mRecords);
    }

    void StoreResults() override
    {
        const Tally tally = Merge(&Quazal::HVN_PlayerStats::PlayerID);
        dbTimeStampedTracefAux("GetUserStats requested stats for PIDs %s (best:%d, full:%d)", tally.ids,
                               tally.best, tally.full);
    }
};

class QuazalGetPartyStatsAsync : public StatsJob<PartyStatsCache, Quazal::Stats>
{
public:
    QuazalGetPartyStatsAsync(PartyStatsCache& cache, Cache::Batch batch)
        : StatsJob("GetPartyStatsAsync", "Net::QuazalGetPartyStatsAsync - CallGetStats() failed", cache,
                   std::move(batch))
    {}

private:
    void StartCall() override
    {
        Quazal::CallGetStats(Begin(), Session().GetStatsProtocol(), MakeRequests(), &mRecords);
    }

    void StoreResults() override
    {
        const Tally tally = Merge(&Quazal::Stats::StatsID);
        dbTimeStampedTracefAux("GetStats requested stats for IDs %s (best:%d, full:%d)", tally.ids,
                               tally.best, tally.full);
    }
};

class QuazalGetPartyStatsByUserIDAsync : public BatchJob
{
public:
    /// The call takes one user. The others stay queued for the next batches.
    QuazalGetPartyStatsByUserIDAsync(PartyByUserIDCache& cache, const Cache::Batch& batch)
        : BatchJob("GetPartyStatsByUserIDAsync",
                   "Net::QuazalGetPartyStatsByUserIDAsync - CallGetStatsByUserID() failed", cache,
                   {*batch.begin()}),
          mUser(uint32_t(batch.begin()->first))
    {}

private:
    void StartCall() override
    {
        Quazal::CallGetStatsByUserID(Begin(), Session().GetStatsProtocol(), mUser, &mRecords);
    }

    void StoreResults() override
    {
        std::vector<PartyStats> parties;
        for (const Quazal::Stats& record : mRecords)
        {
            parties.push_back(ToStats(record));
        }
        static_cast<PartyByUserIDCache&>(mCache).StoreParties(TakeFirst<PartyByUserIDEntry>(), parties);
        dbTimeStampedTracefAux("GetPartyStatsByID found %u teams for user ID %u", parties.size(), mUser);
    }

    const uint32_t mUser;
    std::vector<Quazal::Stats> mRecords;
};

// Boards

/// The two calls that bring rows, and the page that is made of them.
class BoardPage
{
public:
    explicit BoardPage(uint64_t request, std::u16string user = {})
    {
        mPage.request = request;
        mPage.user.name = std::move(user);
    }

    void CallForRange(Quazal::ProtocolCallContext* context, const LeaderboardQuery& query)
    {
        Quazal::CallGetLeaderboard(context, GetProtocol(), query.firstRow, query.rowCount, u"race",
                                   Fault::ToWide(std::to_string(query.race)), u"gametype",
                                   Fault::ToWide(std::to_string(query.matchType)),
                                   Fault::ToWide(GetStatisticName(query.statistic)), true, &mTotal,
                                   &mEntries);
    }

    void CallForUsers(Quazal::ProtocolCallContext* context, const std::vector<uint32_t>& users,
                      const auto& query)
    {
        Quazal::CallGetLeaderboardForUsers(context, GetProtocol(), users, query.race, query.matchType,
                                           Fault::ToWide(GetStatisticName(query.statistic)), &mEntries);
    }

    /// Of the last call. The caches learn the names in them.
    std::vector<LeaderboardRow> TakeRows()
    {
        std::vector<LeaderboardRow> rows;
        for (const Quazal::LeaderboardEntry& entry : std::exchange(mEntries, {}))
        {
            rows.push_back(
                {entry.EntryID, entry.EntryValue, ToMembers(entry.Users), ToStatsEntry(entry.MatchStats)});
            std::ranges::for_each(rows.back().members, RememberUser);
        }
        return rows;
    }

    NamedUserID& GetUser() { return mPage.user; }

    template<class Answer> void Report(bool succeeded)
    {
        if (succeeded)
        {
            mPage.rows = TakeRows();
            mPage.total = mTotal;
        }
        LeaderboardInternal::Get().OnLeaderboard(Answer(succeeded, std::move(mPage)));
    }

private:
    static Quazal::HVN_StatsProtocolClient* GetProtocol()
    {
        return RendezvousManager::Instance()->GetStatsProtocol();
    }

    LeaderboardPage mPage;
    std::vector<Quazal::LeaderboardEntry> mEntries;
    uint32_t mTotal = 0;
};

class QuazalGetLeaderboardAsync : public OneCallJob
{
public:
    QuazalGetLeaderboardAsync(uint64_t request, const LeaderboardQuery& query)
        : OneCallJob("GetLeaderboardAsync", Needs::Profile,
                     "Net::QuazalGetLeaderboardAsync - CallGetLeaderboard() failed"),
          mQuery(query), mPage(request)
    {}

private:
    void StartCall() override { mPage.CallForRange(Begin(), mQuery); }
    void Finish(bool succeeded) override { mPage.Report<GetLeaderboardEvent>(succeeded); }

    const LeaderboardQuery mQuery;
    BoardPage mPage;
};

class QuazalGetLeaderboardForUsersAsync : public OneCallJob
{
public:
    QuazalGetLeaderboardForUsersAsync(uint64_t request, LeaderboardForUsersQuery query)
        : OneCallJob("GetLeaderboardForUsersAsync", Needs::ConnectionNow,
                     "Net::QuazalGetLeaderboardForUsersAsync - CallGetLeaderboardForUsers() failed"),
          mQuery(std::move(query)), mPage(request)
    {}

private:
    Readiness Prepare() override
    {
        // Names with the same key share an entry of the cache, so they are looked up one after the other.
        std::set<uint64_t> pending;
        std::erase_if(mQuery.names, [&](const std::u16string& name) {
            const uint64_t key = GetNameKey(name);
            if (pending.contains(key))
            {
                return false;
            }
            const UserIDEntry& entry = FindCache<UserIDCache>()->FindByName(name);
            if (entry.state == CacheEntry::State::Pending)
            {
                pending.insert(key);
                return false;
            }
            mUsers.push_back(ToPrincipalId(entry.user.id));
            return true;
        });
        return mQuery.names.empty() ? Readiness::Ready : Readiness::Wait;
    }

    void StartCall() override { mPage.CallForUsers(Begin(), mUsers, mQuery); }
    void Finish(bool succeeded) override { mPage.Report<GetLeaderboardForUsersEvent>(succeeded); }

    LeaderboardForUsersQuery mQuery; // with the names that have no id yet
    std::vector<uint32_t> mUsers;
    BoardPage mPage;
};

class QuazalGetLeaderboardNearUserAsync : public CallJob<>
{
public:
    QuazalGetLeaderboardNearUserAsync(uint64_t request, LeaderboardNearUserQuery query)
        : CallJob(Needs::Profile, "GetLeaderboardNearUserAsync"), mQuery(std::move(query)),
          mPage(request, mQuery.name)
    {}

private:
    enum class Stage
    {
        FindingUser,
        FindingRow,
        FetchingPage
    };

    bool Advance() override
    {
        if (mStage == Stage::FindingUser)
        {
            return FindUser();
        }
        if (mStage == Stage::FindingRow)
        {
            return FetchPage();
        }
        return End(CheckCall("Net::QuazalGetLeaderboardNearUserAsync - CallGetLeaderboard() failed"));
    }

    void GiveUp() override { End(false); }

    bool FindUser()
    {
        const UserIDEntry& entry = FindCache<UserIDCache>()->FindByName(mQuery.name);
        if (entry.state == CacheEntry::State::Failed)
        {
            return End(true); // there is no such user, and so no page
        }
        if (entry.IsValid())
        {
            mPage.GetUser().id = entry.user.id;
            mPage.CallForUsers(Begin(), {ToPrincipalId(entry.user.id)}, mQuery);
            mStage = Stage::FindingRow;
        }
        return true;
    }

    bool FetchPage()
    {
        const std::vector<LeaderboardRow> own = mPage.TakeRows();
        if (!mCall.HasSucceeded() || own.empty())
        {
            return End(false);
        }
        const uint32_t first = own.front().position - std::min(own.front().position, mQuery.rowsAbove);
        mPage.CallForRange(Begin(),
                           {mQuery.statistic, mQuery.race, mQuery.matchType, first, mQuery.rowCount});
        mStage = Stage::FetchingPage;
        return true;
    }

    bool End(bool succeeded)
    {
        mPage.Report<GetLeaderboardNearUserEvent>(succeeded);
        return false;
    }

    const LeaderboardNearUserQuery mQuery;
    BoardPage mPage;
    Stage mStage = Stage::FindingUser;
};

}

std::vector<StatsEntry> ToStatsEntries(const std::vector<Quazal::HVN_MatchStats>& received)
{
    std::vector<StatsEntry> entries;
    std::ranges::transform(received, std::back_inserter(entries), ToStatsEntry);
    return entries;
}

FeatureService::Job QuazalLeaderboardService::CreateGetUserStatsAsync(UserStatsCache& cache,
                                                                      Cache::Batch batch)
{
    return std::make_unique<QuazalGetUserStatsAsync>(cache, std::move(batch));
}

FeatureService::Job QuazalLeaderboardService::CreateGetPartyStatsAsync(PartyStatsCache& cache,
                                                                       Cache::Batch batch)
{
    return std::make_unique<QuazalGetPartyStatsAsync>(cache, std::move(batch));
}

FeatureService::Job QuazalLeaderboardService::CreateGetPartyStatsByUserIDAsync(PartyByUserIDCache& cache,
                                                                               Cache::Batch batch)
{
    return std::make_unique<QuazalGetPartyStatsByUserIDAsync>(cache, batch);
}

FeatureService::Job QuazalLeaderboardService::CreateLeaderboardAsync(uint64_t request,
                                                                     const LeaderboardQuery& query)
{
    return std::make_unique<QuazalGetLeaderboardAsync>(request, query);
}

FeatureService::Job
QuazalLeaderboardService::CreateLeaderboardNearUserAsync(uint64_t request,
                                                         const LeaderboardNearUserQuery& query)
{
    return std::make_unique<QuazalGetLeaderboardNearUserAsync>(request, query);
}

FeatureService::Job
QuazalLeaderboardService::CreateLeaderboardForUsersAsync(uint64_t request,
                                                         const LeaderboardForUsersQuery& query)
{
    return std::make_unique<QuazalGetLeaderboardForUsersAsync>(request, query);
}

}
