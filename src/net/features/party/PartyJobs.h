#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "net/core/AsyncJob.h"
#include "net/online/Services.h"
#include "net/session/SessionEvent.h"

/// The requests that begin and end a party on this station.
namespace Net
{

class PartyContext;

class PartyAsyncJob : public AsyncJob
{
public:
    const PartyKey key;

protected:
    PartyAsyncJob(const char* name, const std::shared_ptr<PartyContext>& party);

    std::weak_ptr<PartyContext> mParty; // its key may be unregistered at any time
};

std::vector<PartyAsyncJob*> FindPartyJobs(std::string_view name, PartyKey key);
bool HasOtherPartyJob(std::string_view name, PartyKey key, const AsyncJob* except = nullptr);

/// Has the service accept the party, and opens its session. Ends in one HostPartyEvent.
class HostPartyAsync : public PartyAsyncJob
{
public:
    static constexpr char Name[] = "HostPartyAsync";

    HostPartyAsync(const std::shared_ptr<PartyContext>& party, uint32_t maxPlayers)
        : PartyAsyncJob(Name, party), mMaxPlayers(maxPlayers)
    {}

    bool Step() override;

private:
    /// Empty: it goes on.
    using Outcome = std::optional<HostEvent::Result>;

    Outcome FindObstacle(PartyContext& party);
    Outcome Begin(PartyContext& party);
    Outcome OpenSession(PartyContext& party);
    Outcome AwaitSession(PartyContext& party);
    void Complete(PartyContext* party, HostEvent::Result result);

    const uint32_t mMaxPlayers;
    ByteVector mJoinData;
    std::shared_ptr<HostPartyOutcome> mAccepted = std::make_shared<HostPartyOutcome>();
    int mServiceJob = -1;
    Outcome (HostPartyAsync::*mPhase)(PartyContext&) = &HostPartyAsync::Begin;
};

/// Connects to the host and waits until his description has the local station. Ends in one JoinPartyEvent.
class JoinPartyAsync : public PartyAsyncJob
{
public:
    static constexpr char Name[] = "JoinPartyAsync";

    JoinPartyAsync(const std::shared_ptr<PartyContext>& party, uint64_t sessionId, std::string hostUrl,
                   std::vector<UserId> group)
        : PartyAsyncJob(Name, party), mSessionId(sessionId), mHostUrl(std::move(hostUrl)),
          mGroup(std::move(group))
    {}

    bool Step() override;

    /// The host's answer, or the session's that none came.
    void SetOperationInfo(const SessionOperationInfo& answer);

private:
    using Outcome = std::optional<JoinEvent::Result>;

    Outcome Begin(PartyContext& party);
    Outcome AwaitHost(PartyContext& party);

    const uint64_t mSessionId;
    const std::string mHostUrl;
    const std::vector<UserId> mGroup;
    std::optional<int64_t> mStart; // seconds; from then on the party is this job's
    std::optional<int> mAnswer;
};

class LeavePartyAsync : public PartyAsyncJob
{
public:
    static constexpr char Name[] = "LeavePartyAsync";

    explicit LeavePartyAsync(const std::shared_ptr<PartyContext>& party) : PartyAsyncJob(Name, party) {}

    bool Step() override;

private:
    bool Begin(PartyContext& party);

    std::optional<int> mServiceJob; // empty until it has begun
};

}
