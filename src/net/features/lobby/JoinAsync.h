#pragma once

#include <memory>
#include <optional>

#include "net/core/AsyncJob.h"
#include "net/online/AdvertisementService.h"
#include "net/session/SessionEvent.h"

namespace Net
{

class AccountInterface;
class MatchInternal;

/// Learns where the game's host is, connects to him and waits until his description has the local player.
/// Ends in one JoinEvent.
class JoinAsync : public AsyncJob
{
public:
    static constexpr char Name[] = "JoinAsync";
    static constexpr int64_t HostResponseSeconds = 60;

    JoinAsync(AdvertisementService& service, AccountInterface& account, MatchInternal& lobby,
              AdvertisementInfo game, std::u16string password);

    bool Step() override;

    /// The host's answer, or the session's that none came.
    void SetJoinOperationInfo(const SessionOperationInfo& answer);
    /// The failure that an answer code stands for. Empty without an answer, and for a success.
    static std::optional<JoinEvent::Result> FindRefusal(std::optional<int> answer);

private:
    /// Empty: it goes on.
    using Outcome = std::optional<JoinEvent::Result>;

    Outcome Begin();
    Outcome FindObstacle();
    Outcome AwaitService();
    Outcome Connect();
    Outcome AwaitHost();
    void Complete(JoinEvent::Result result);

    AdvertisementService& mService;
    AccountInterface& mAccount;
    MatchInternal& mLobby;
    AdvertisementInfo mGame;
    const std::u16string mPassword;
    std::shared_ptr<JoinOutcome> mFound = std::make_shared<JoinOutcome>();
    std::optional<int> mAnswer;
    int64_t mWaitStart = 0; // seconds
    Outcome (JoinAsync::*mPhase)() = &JoinAsync::Begin;
};

}
