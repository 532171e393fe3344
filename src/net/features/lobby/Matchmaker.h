#pragma once

#include "net/features/MatchInfo.h"

namespace Net
{

/// A feature that hosts and joins games by itself. It hears of each outcome right after the listeners.
class Matchmaker
{
public:
    virtual void OnHostComplete(bool succeeded) = 0;
    virtual void OnJoinComplete(const AdvertisementInfo& game, bool succeeded) = 0;
    /// True: it answers for the player, so he is not asked.
    virtual bool OnSwapSlotRequest(const SwapRequest& request) = 0;
    /// Not on the host.
    virtual void OnStartComplete() = 0;

protected:
    ~Matchmaker() = default;
};

}
