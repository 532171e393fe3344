#pragma once

#include <memory>
#include <string>
#include <vector>

#include "net/cache/Cache.h"
#include "net/features/AdvertisementInterface.h"

namespace Net
{

class AdvertisementCache;
class PingCache;

/// The result of a host job; the caller keeps it after the job.
struct HostOutcome
{
    uint64_t matchId = AdvertisementInfo::NoMatch; // none: the service hasn't listed the game
};

/// The result of a join job.
struct JoinOutcome
{
    enum class Result
    {
        Joined = 0,
        MatchGone = 1,
        HostUnreachable = 2,
        CallFailed = 3,
        WrongPassword,
        MatchFull
    };

    Result result = Result::CallFailed;
    std::string hostUrl;
    std::vector<std::string> stationUrls;
    std::vector<JoinPingResult> pings;
};

/// Lists games at the online service. Games of the local network and skirmishes are unlisted, and their jobs
/// are here: they need no server. For listed games there is no job.
class AdvertisementService : public NetworkMemoryPool
{
public:
    using Job = std::unique_ptr<AsyncJob>;

    // The features wait for jobs of these names.
    static constexpr char HostJobName[] = "OnlineHostAsync", JoinJobName[] = "OnlineJoinAsync",
                          UpdateJobName[] = "OnlineUpdateAdvertisementAsync",
                          LeaveJobName[] = "OnlineLeaveAdvertisementAsync";

    static bool IsUnlisted(const AdvertisementInfo& game)
    {
        return game.service != AdvertisementInfo::Service::Online;
    }

    virtual ~AdvertisementService() = default;

    virtual Job Create_FindAdvertisementsAsync(AdvertisementCache& cache, Cache::Batch batch);
    virtual Job CreateGetPingAsync(PingCache&, Cache::Batch) { return nullptr; }

    virtual Job CreateHostAsync(const MatchInfo& game, std::shared_ptr<HostOutcome> outcome);
    virtual Job CreateUpdateAdvertisementAsync(const MatchInfo&) { return nullptr; }
    virtual Job CreateUpdateStateAsync(const MatchInfo&) { return nullptr; }
    virtual Job CreateJoinAsync(const AdvertisementInfo& game, const std::u16string& password,
                                std::shared_ptr<JoinOutcome> outcome);
    virtual Job CreateLeaveAdvertisementAsync(const AdvertisementInfo& game);

    /// The next fetch of the list asks for this game in particular.
    virtual void WatchMatch(uint64_t /*matchId*/) {}
    virtual bool IsMatchWatched(uint64_t /*matchId*/) const { return false; }

    /// A user has left a game: a join that is under way need not reach him.
    virtual void AddCancelledParticipant(uint32_t /*gatheringId*/, const NamedUserID&) {}
};

}
