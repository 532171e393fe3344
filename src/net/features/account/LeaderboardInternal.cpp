/*
 * Answers statistics from caches and runs leaderboard queries as throttled requests. Asking for a
 * board only stores the query in mRequests; Step later passes it to the service through Send, and
 * the answer comes back through OnLeaderboard, where TakeAnswer decides whether it is still
 * wanted. The id from CreateRequest ties these steps together and travels with the job.
 * RNT_StatsUpdate takes the news of a counted match, queues the refreshes and tells the listeners.
 */
#include "net/features/account/LeaderboardInternal.h"

#include "kits/fault/Fault.h"
#include "net/core/Clock.h"
#include "net/core/Implementation.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/IdText.h"
#include "net/online/Requests.h"
#include "net/online/Services.h"

namespace Net
{

LeaderboardInternal& LeaderboardInternal::Get()
{
    return GetImplementation<LeaderboardInternal>(NetworkManager::Get()->GetLeaderboardInterface());
}

// mPartiesOfUsers is built on mParties, so mParties has to stay declared before it. The functions
// given to the caches capture this, which ties them to the address of the object.
LeaderboardInternal::LeaderboardInternal(LeaderboardService& service, AccountInterface& account)
    : AsyncJob("LeaderboardInternal"), mService(service), mAccount(account),
      mUsers(
          [this](Cache::Batch batch) { return mService.CreateGetUserStatsAsync(mUsers, std::move(batch)); }),
      mParties([this](Cache::Batch batch) {
          return mService.CreateGetPartyStatsAsync(mParties, std::move(batch));
      }),
      mPartiesOfUsers(mParties, [this](Cache::Batch batch) {
          return mService.CreateGetPartyStatsByUserIDAsync(mPartiesOfUsers, std::move(batch));
      })
{}

// Statistics

bool LeaderboardInternal::GetUserStats(UserId user, bool full, UserStats& stats)
{
    // Validity is not checked here, unlike for parties: the caller gets whatever the entry holds
    // at the moment.
    stats = mUsers.FindStats(user, full).stats;
    return true;
}

bool LeaderboardInternal::GetPartyStats(uint64_t party, PartyStats& stats)
{
    const auto& entry = mParties.FindStats(party, true);
    stats = entry.IsValid() ? entry.stats : PartyStats();
    return entry.IsValid();
}

bool LeaderboardInternal::GetPartyStatsForUser(UserId user, std::vector<PartyStats>& parties)
{
    parties.clear();
    const PartyByUserIDEntry& ofUser = mPartiesOfUsers.Lookup(user);
    if (!ofUser.IsValid())
    {
        return false;
    }
    // A party whose own statistics are not valid yet is left out, so of three parties with one
    // still missing the caller gets two, and true.
    for (const uint64_t party : ofUser.parties)
    {
        if (const auto& entry = mParties.FindStats(party, false); entry.IsValid())
        {
            parties.push_back(entry.stats);
        }
    }
    return true;
}

void LeaderboardInternal::RNT_StatsUpdate(WinLossRecord record, uint32_t winningTeam, uint32_t ownTeam)
{
    const bool hasWon = winningTeam == ownTeam;
    mAccount.GetUserName(record.user, record.name);
    record.result = hasWon ? WinLossRecord::Result::Win : WinLossRecord::Result::Loss;
    record.resultText = hasWon ? "Win" : "Loss";
    // The cast makes a drop readable: from level 6 to level 5 prints as -1.
    dbTimeStampedTracefAux("RNT_StatsUpdate: %s notification, userID %s, matchType=%d, race =%d, level+=%d",
                           record.resultText, FormatID(record.user), record.matchType, record.race,
                           int32_t(record.newLevel - record.oldLevel));
    mUsers.FindStats(record.user, true);
    mUsers.QueueRefresh(record.user);
    if (mParties.Find(record.party))
    {
        mParties.QueueRefresh(record.party);
    }
    // Moved only here because the lines above still read the record.
    DispatchEvent(WinLossEvent(std::move(record)));
}

// Boards

uint64_t LeaderboardInternal::CreateRequest()
{
    // The empty entry has nothing pending, so Step passes over it until a query is stored. Ids
    // count up from 0 and are not handed out twice.
    mRequests[mNextRequest];
    return mNextRequest++;
}

void LeaderboardInternal::RequestLeaderboard(uint64_t request, const LeaderboardQuery& query)
{
    // Replaces a query that has not been sent yet. One already in flight goes on, but TakeAnswer
    // will refuse its answer while this one waits.
    mRequests[request].pending = query;
}

void LeaderboardInternal::RequestLeaderboardNearUser(uint64_t request, const LeaderboardNearUserQuery& query)
{
    mRequests[request].pending = query;
}

void LeaderboardInternal::RequestLeaderboardForUsers(uint64_t request, const LeaderboardForUsersQuery& query)
{
    mRequests[request].pending = query;
}

bool LeaderboardInternal::Step()
{
    constexpr int64_t QuietSeconds = 2; // more than these pass between two queries of a request
    const int64_t now = GetSteadySeconds();
    for (auto& [id, request] : mRequests)
    {
        // Whole seconds are compared: after a send at 10 the next can go out at 13, since 12 - 10
        // is not more than 2.
        if (request.pending && !request.isInFlight &&
            (!request.lastSend || now - *request.lastSend > QuietSeconds))
        {
            request.lastSend = now;
            // The flag is cleared by TakeAnswer, so it may only be set when a job was really
            // started; otherwise the request could wait for good.
            request.isInFlight =
                std::visit([&, key = id](const auto& query) { return Send(key, query); }, *request.pending);
            // Cleared after the visit, which reads the query in place.
            request.pending.reset();
        }
    }
    return true;
}

namespace
{
template<class Answer> bool StartQuery(uint64_t request, std::unique_ptr<AsyncJob> job)
{
    // Read before the move, which leaves the pointer null.
    const bool hasJob = job != nullptr;
    StartRequest(std::move(job), Answer(false, {request, {}, 0, {}}));
    return hasJob;
}
}

bool LeaderboardInternal::Send(uint64_t request, const LeaderboardQuery& query)
{
    return StartQuery<GetLeaderboardEvent>(request, mService.CreateLeaderboardAsync(request, query));
}

bool LeaderboardInternal::Send(uint64_t request, const LeaderboardNearUserQuery& query)
{
    return StartQuery<GetLeaderboardNearUserEvent>(request,
                                                   mService.CreateLeaderboardNearUserAsync(request, query));
}

bool LeaderboardInternal::Send(uint64_t request, const LeaderboardForUsersQuery& query)
{
    return StartQuery<GetLeaderboardForUsersEvent>(request,
                                                   mService.CreateLeaderboardForUsersAsync(request, query));
}

bool LeaderboardInternal::TakeAnswer(uint64_t id)
{
    const auto found = mRequests.find(id);
    if (found == mRequests.end())
    {
        return false;
    }
    // Cleared even when the answer is outdated, so that Step can send the newer query that made it
    // so.
    found->second.isInFlight = false;
    return !found->second.pending;
}

}
