#include "net/online/client/QuazalLoginService.h"

#include "kits/fault/Fault.h"
#include "kits/fault/Rand.h"
#include "kits/fault/Utf.h"
#include "kits/host/Options.h"
#include "net/core/Lock.h"
#include "net/core/NetworkManager.h"
#include "net/core/Text.h"
#include "net/online/client/LoginJobs.h"
#include "net/online/client/RendezvousNotifier.h"

namespace Net
{

namespace
{
constexpr char ServerHost[] = "localhost"; // the option "service" leads the online layer elsewhere
constexpr uint32_t ReconnectSeconds = 420;
}

std::unique_ptr<AsyncJob> QuazalLoginService::Connect(bool isAutomatic)
{
    std::string address = Fault::Format("%s:%hd", ServerHost, OnlineKit::ServicePort);
    Plat::Options::Get("service", address);
    dbTimeStampedTracefAux("QuazalLoginService - *** Connecting to server: %s", address);
    return std::make_unique<QuazalConnectAsync>(*this, isAutomatic, ServerHost, OnlineKit::ServicePort);
}

std::unique_ptr<LoginAsync> QuazalLoginService::Login(const LoginResult& request)
{
    const AccountUsers& account = request.account;
    dbTimeStampedTracefAux("Logging in %ws on controller:%d", account.name, request.controller);
    mUserName = account.name;
    mPasswordHash =
        account.isPasswordHashed ? Fault::ToNarrow(account.password) : HashPasswordMD5(account.password);
    return std::make_unique<QuazalLoginAsync>(*mObserver, request, mPasswordHash);
}

std::unique_ptr<SelectProfileAsync> QuazalLoginService::SelectProfile(const ProfileSelection& request)
{
    return std::make_unique<QuazalSelectProfileAsync>(*mObserver, request, mPasswordHash);
}

std::unique_ptr<LogoutAsync> QuazalLoginService::Logout(const LogoutInfo& info)
{
    TellFriends(info.profile.user, RelationshipCode::FriendOffline);
    mPasswordHash.clear();
    return std::make_unique<QuazalLogoutAsync>(*mObserver, info, std::exchange(mUserName, {}));
}

void QuazalLoginService::Disconnect()
{
    if (RendezvousManager::Instance())
    {
        RendezvousManager::Shutdown();
    }
}

bool QuazalLoginService::IsOnline() const
{
    const RendezvousManager* session = RendezvousManager::Instance();
    return session && !session->HasFailed() &&
           (session->GetState() != RendezvousManager::STATE_LOGGING_IN || session->HasLoggedInOnce());
}

bool QuazalLoginService::Step()
{
    if (!NetworkManager::Get()->UseSessionThread() && OnlineKit::IsInitialized())
    {
        const ScopedLock lock;
        OnlineKit::RunPendingWork();
    }
    if (RendezvousManager* session = RendezvousManager::Instance())
    {
        RendezvousNotifier notifier;
        session->Update(notifier);
    }
    const RendezvousManager* session = RendezvousManager::Instance();
    if (session && (session->GetState() == RendezvousManager::STATE_GUEST ||
                    session->GetState() == RendezvousManager::STATE_LOGGED_IN))
    {
        mIsConnected = true;
    }
    if (!mIsConnected)
    {
        TryToReconnect();
        return true;
    }
    mLastAttempt = GetSteadySeconds();
    if (!session || session->HasFailed())
    {
        OnConnectionLost();
    }
    return true;
}

void QuazalLoginService::TryToReconnectSoon()
{
    mLastAttempt = GetSteadySeconds() - ReconnectSeconds;
}

void QuazalLoginService::TryToReconnect()
{
    const int64_t passed = GetSteadySeconds() - mLastAttempt;
    if (!mAutoConnects || passed < ReconnectSeconds)
    {
        return;
    }
    const NetworkManager& network = *NetworkManager::Get();
    const AccountInterface& account = *network.GetAccountInterface();
    if (account.IsConnecting() || account.IsLoggingIn() || account.IsSelectingProfile(LocalController) ||
        !network.AllowsAutoReconnect())
    {
        return;
    }
    dbTimeStampedTracefAux("QuazalLoginService: Attempting reconnection to the server every %u seconds",
                           passed);
    mLastAttempt = GetSteadySeconds();
    mObserver->StartConnect(true);
}

void QuazalLoginService::OnConnectionLost()
{
    dbTimeStampedTracefAux(
        "QuazalLoginService: Lost connection to the server, sending connect failure event");
    if (mAutoConnects)
    {
        // So that a service which comes back doesn't meet all its players in the same second.
        const uint32_t stagger = Crt::RandStrong() % ReconnectSeconds;
        mLastAttempt += stagger;
        dbTimeStampedTracefAux(
            "QuazalLoginService: autoconnect is enabled, will reconnect in %u seconds (staggered by %u)",
            ReconnectSeconds + stagger, stagger);
    }
    mIsConnected = false;
    ReportConnect(false, {});
}

}
