#pragma once

#include <memory>
#include <optional>

#include "net/core/AsyncJob.h"
#include "net/online/AdvertisementService.h"

namespace Net
{

class AdvertisementInternal;
class MatchInternal;

/// Gets the game an id, from the online service if it is to be listed there, and opens its session. Ends in
/// one HostEvent.
class HostAsync : public AsyncJob
{
public:
    static constexpr char Name[] = "HostAsync";

    HostAsync(AdvertisementService& service, AdvertisementInternal& advertisements, MatchInternal& lobby,
              MatchInfo match);

    bool Step() override;

private:
    /// Empty: it goes on.
    using Outcome = std::optional<HostEvent::Result>;

    Outcome Begin();
    Outcome FindObstacle();
    Outcome OpenSession();
    Outcome AwaitSession();
    void Complete(HostEvent::Result result);

    AdvertisementService& mService;
    AdvertisementInternal& mAdvertisements;
    MatchInternal& mLobby;
    MatchInfo mMatch; // until the lobby has it
    ByteVector mJoinData;
    std::shared_ptr<HostOutcome> mListed = std::make_shared<HostOutcome>();
    Outcome (HostAsync::*mPhase)() = &HostAsync::Begin;
};

}
