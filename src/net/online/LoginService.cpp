#include "net/online/LoginService.h"

#include "net/cache/GameCaches.h"

namespace Net
{

namespace
{

/// Under the name of every connect job: waiting for the attempt to end includes this one.
class NullConnectAsync : public AsyncJob
{
public:
    NullConnectAsync(LoginService& service, bool isAutomatic)
        : AsyncJob(LoginService::ConnectJobName), mService(service)
    {
        mInfo.isAutomatic = isAutomatic;
    }

    bool Step() override
    {
        mService.ReportConnect(false, mInfo);
        return false;
    }

private:
    LoginService& mService;
    ConnectInfo mInfo;
};

}

void LoginAsync::Complete(LoginResult::Code code, std::vector<UserInfo> profiles)
{
    mRequest.code = code;
    mRequest.account.profiles = std::move(profiles);
    mObserver.OnLogin(LoginEvent(mRequest));
}

std::unique_ptr<AsyncJob> LoginService::Connect(bool isAutomatic)
{
    return std::make_unique<NullConnectAsync>(*this, isAutomatic);
}

void LoginService::ReportConnect(bool succeeded, const ConnectInfo& info)
{
    if (auto* games = FindCache<AdvertisementCache>(); games && !succeeded)
    {
        games->Clear();
    }
    mObserver->OnConnect(ConnectEvent(succeeded, info));
}

}
