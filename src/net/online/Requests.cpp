#include "net/online/Requests.h"

#include "net/core/NetworkManager.h"

namespace Net
{

int StartRequest(std::unique_ptr<AsyncJob> job)
{
    return job ? NetworkManager::Get()->GetOnlineDriver().StartDynamicOwned(std::move(job)) : -1;
}

bool IsRequestRunning(std::string_view name, const AsyncJob* except)
{
    return NetworkManager::Get()->GetOnlineDriver().HasOtherJobNamed(name, except);
}

bool IsRequestRunning(int number)
{
    return NetworkManager::Get()->GetOnlineDriver().IsRunning(number);
}

std::vector<AsyncJob*> FindRequests(std::string_view name)
{
    return NetworkManager::Get()->GetOnlineDriver().FindJobsByName(name);
}

}
