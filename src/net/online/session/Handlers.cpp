#include "net/online/session/Handlers.h"

#include <utility>

namespace Net
{

namespace
{
/// Far more than arrives during the longest load of a match. A service that floods us loses the rest.
constexpr size_t MaxQueued = 20'000;
}

void RendezvousNotificationHandler::Deliver(const Quazal::NotificationEvent& event)
{
    if (mQueue.size() < MaxQueued)
    {
        mQueue.push_back(event);
    }
}

std::vector<Quazal::NotificationEvent> RendezvousNotificationHandler::TakeAll()
{
    const OnlineKit::KitLock lock;
    return std::exchange(mQueue, {});
}

void RendezvousChatHandler::Deliver(Quazal::UserMessage* message)
{
    Message holder(message);
    if (mQueue.size() < MaxQueued)
    {
        mQueue.push_back(std::move(holder));
    }
}

std::vector<RendezvousChatHandler::Message> RendezvousChatHandler::TakeAll()
{
    const OnlineKit::KitLock lock;
    return std::exchange(mQueue, {});
}

}
