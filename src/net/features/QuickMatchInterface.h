#pragma once

#include <cstdint>
#include <string>

#include "net/core/Event.h"

namespace Net
{

/// The local machine hosts a quick match now.
using QuickMatchPollEvent = NumberedEvent<QuickMatchEvent, 0>;

/// The match is to start. Its success flag has no meaning and is never set.
struct QuickMatchCompleteEvent : NumberedEvent<QuickMatchEvent, 2>
{
    QuickMatchCompleteEvent() : NumberedEvent(false) {}
};

/// Joins the fullest test game of the online service, or hosts one, until two players have met.
class QuickMatchInterface : public NetworkMemoryPool
{
public:
    virtual ~QuickMatchInterface() = default;

    virtual void StartPolling(uint32_t matchType, const std::string& key) = 0;
    virtual bool IsPolling() = 0;
    /// Leaves the game unless it has started.
    virtual void StopPolling() = 0;
};

}
