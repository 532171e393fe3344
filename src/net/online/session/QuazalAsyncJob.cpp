#include "net/online/session/QuazalAsyncJob.h"

#include "kits/fault/Assert.h"

namespace Net
{

bool QuazalAsyncJob::CanCallServer(bool& keepRunning) const
{
    const RendezvousManager* manager = RendezvousManager::Instance();
    const bool hasSession = mCall.Get() && manager && !manager->HasFailed();
    if (hasSession && !manager->IsChangingSession())
    {
        return true;
    }
    keepRunning = hasSession;
    return false;
}

bool QuazalAsyncJob::IsLoggedIn(bool& keepRunning) const
{
    if (!CanCallServer(keepRunning))
    {
        return false;
    }
    if (!Session().IsLoggedIn())
    {
        keepRunning = false;
        return false;
    }
    return true;
}

RendezvousManager& QuazalAsyncJob::Session()
{
    RendezvousManager* manager = RendezvousManager::Instance();
    Assert(manager);
    return *manager;
}

}
