#include "net/features/account/AccountInternal.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"
#include "net/cache/StatsCaches.h"
#include "net/core/Implementation.h"
#include "net/core/NetworkManager.h"
#include "net/features/account/ChatInternal.h"
#include "net/online/Requests.h"
#include "net/online/ServiceLayer.h"

namespace Net
{

AccountInternal& AccountInternal::Get()
{
    return GetImplementation<AccountInternal>(NetworkManager::Get()->GetAccountInterface());
}

namespace
{
/// Null until it is made, which is after this feature.
ChatInternal* FindChat()
{
    return NetworkManager::Get()->GetChatInterface() ? &ChatInternal::Get() : nullptr;
}
}

// The way without the service

class AccountInternal::OfflineLoginAsync : public LoginAsync
{
public:
    OfflineLoginAsync(AccountInternal& account, LoginResult request)
        : LoginAsync(account, std::move(request)), mStore(account.mStore)
    {}

    bool Step() override
    {
        LoginResult result;
        result.controller = mRequest.controller;
        mStore.LoadAccount(result, mRequest.account.name);
        // The service asks for it when it is back.
        result.account.password = mRequest.account.password;
        result.account.isPasswordHashed = mRequest.account.isPasswordHashed;
        mObserver.OnLogin(LoginEvent(result));
        return false;
    }

private:
    const AccountStore& mStore;
};

class AccountInternal::OfflineSelectProfileAsync : public SelectProfileAsync
{
public:
    OfflineSelectProfileAsync(AccountInternal& account, ProfileSelection request)
        : SelectProfileAsync(account, std::move(request)), mLogin(account.mLogin)
    {}

    bool Step() override
    {
        const UserInfo* profile = FindProfile();
        if (profile)
        {
            mRequest.user = profile->id;
            if (auto* statistics = FindCache<UserStatsCache>())
            {
                statistics->StoreStats(profile->stats);
            }
        }
        mObserver.OnSelectProfile(SelectProfileEvent(profile != nullptr, mRequest));
        return false;
    }

private:
    const UserInfo* FindProfile() const
    {
        if (!mLogin)
        {
            return nullptr;
        }
        const auto found = std::ranges::find(mLogin->account.profiles, mRequest.name, &UserInfo::name);
        return found == mLogin->account.profiles.end() ? nullptr : &*found;
    }

    const std::optional<LoginResult>& mLogin;
};

class AccountInternal::OfflineLogoutAsync : public LogoutAsync
{
public:
    OfflineLogoutAsync(AccountInternal& account, LogoutInfo info) : LogoutAsync(account, std::move(info)) {}

    bool Step() override
    {
        mObserver.OnLogout(LogoutEvent(mInfo));
        return false;
    }
};

AccountInternal::AccountInternal(ServiceLayer& services, Datastore& datastore)
    : mService(*services.login), mStore(datastore), mNames([&](Cache::Batch batch) {
          return services.account->CreateGetUserNameAsync(mNames, std::move(batch));
      }),
      mIds(
          [&](Cache::Batch batch) { return services.account->CreateGetUserIDAsync(mIds, std::move(batch)); }),
      mStatuses([&](Cache::Batch batch) {
          return services.account->CreateGetUserStatusAsync(mStatuses, std::move(batch));
      })
{
    mService.SetObserver(*this);
    NetworkManager::Get()->GetFeatureDriver().StartJob(&mService);
}

// The connection

void AccountInternal::StartConnect(bool isAutomatic)
{
    if (!mConnection)
    {
        mIsAutomatic = isAutomatic;
        StartRequest(mService.Connect(isAutomatic));
    }
}

void AccountInternal::Disconnect()
{
    mService.Disconnect();
    mService.DisableAutoConnect();
}

void AccountInternal::OnConnect(const ConnectEvent& event)
{
    mIsAutomatic = false;
    mConnection.reset();
    if (event.success)
    {
        mConnection = event.info;
        mService.EnableAutoConnect();
        dbTimeStampedTracefAux("OnConnect: successful connection established, enabling reconnect");
    }
    else
    {
        dbTimeStampedTracefAux("OnConnect: connect failure");
        mService.Disconnect();
    }

    if (!event.info.isAutomatic)
    {
        DispatchEvent(event);
        dbTimeStampedTracefAux("OnConnect: this wasnt a reconnect, no need for autologin");
    }
    else if (!event.success)
    {
        dbTimeStampedTracefAux("OnConnect: connect failed, no need for autologin");
    }
    else
    {
        LogInAgain();
    }
}

void AccountInternal::LogInAgain()
{
    if (!IsLoggedIn(LocalController))
    {
        dbTimeStampedTracefAux("OnConnect: not logged in on controller#0, no need for autologin");
        return;
    }
    if (mLogin->account.isOffline)
    {
        // The service doesn't know the account: trying would only cost the player his login.
        dbTimeStampedTracefAux("OnConnect: logged in as offline account, forcing disconnect");
        Disconnect();
        return;
    }
    dbTimeStampedTracefAux("OnConnect: auto logging in %s on controller 0", mLogin->account.name);
    mIsAutomatic = true;
    StartOnlineLogin({LocalController, LoginResult::Code::NoAnswer, mLogin->account, true});
}

void AccountInternal::OnLinkSeize()
{
    if (IsLoggedIn(LocalController))
    {
        dbTimeStampedTracefAux(
            "OnLinkSeize: Account %s has logged on elsewhere, forcing logout of controller#%d",
            mLogin->account.name, LocalController);
        DispatchEvent(AccountUsedRemotelyEvent(*mLogin));
        Logout(LocalController);
    }
    Disconnect();
}

// Logging in

void AccountInternal::Login(int controller, const std::u16string& name, const std::u16string& password)
{
    StartLogin(controller, name, password, false);
}

void AccountInternal::LoginWithPasswordHash(int controller, const std::u16string& name,
                                            const std::u16string& hash)
{
    StartLogin(controller, name, hash, true);
}

void AccountInternal::StartLogin(int controller, const std::u16string& name, const std::u16string& password,
                                 bool isHashed)
{
    mIsAutomatic = false;
    const LoginResult request{
        controller, LoginResult::Code::NoAnswer, {name, password, isHashed, {}, false}, false};
    if (IsConnected())
    {
        if (!mStore.IsOfflineAccount(name))
        {
            StartOnlineLogin(request);
            return;
        }
        Disconnect();
    }
    StartRequest(std::make_unique<OfflineLoginAsync>(*this, request));
}

void AccountInternal::StartOnlineLogin(const LoginResult& request)
{
    StartRequest(mService.Login(request), LoginEvent(request));
}

void AccountInternal::OnLogin(const LoginEvent& event)
{
    mIsAutomatic = false;
    const LoginResult& result = event.result;
    const bool isLocal = result.controller == LocalController;
    if (mProfile && !event.success && isLocal && result.isAutomatic && IsConnected())
    {
        dbTimeStampedTracefAux("OnLogin: Relogin failed for account %s, disconnecting", result.account.name);
        Disconnect();
        return;
    }
    const std::optional<LoginResult> previous = isLocal ? std::exchange(mLogin, std::nullopt) : std::nullopt;
    if (event.success && isLocal)
    {
        mLogin = result;
        if (result.code == LoginResult::Code::Validated)
        {
            mStore.SaveAccount(result.account);
        }
    }
    if (!result.isAutomatic)
    {
        DispatchEvent(event);
    }
    if (previous)
    {
        SelectProfileAgain(*previous, result);
    }
    else
    {
        dbTimeStampedTracefAux("OnLogin: no previous login, auto selecting profile not required");
    }
}

// Profiles

void AccountInternal::SelectProfileAgain(const LoginResult& previous, const LoginResult& current)
{
    const char* obstacle = previous.account.name != current.account.name ? "different account selected"
                           : !current.isAutomatic                        ? "not a reconnect"
                           : !mService.IsOnline()                        ? "not connected"
                           : !mProfile                                   ? "no profile selected"
                                                                         : nullptr;
    if (obstacle)
    {
        dbTimeStampedTracefAux("OnLogin: %s, auto selecting profile not required", obstacle);
        return;
    }
    dbTimeStampedTracefAux("OnLogin: auto selecting profile %s on controller 0", mProfile->name);
    mIsAutomatic = true;
    StartOnlineSelection({LocalController, UserId::None, mProfile->name, true});
}

void AccountInternal::SelectProfile(int controller, const std::u16string& name)
{
    // Whoever logged in while there was a connection may play on under his profiles without it.
    const bool isOffline =
        HoldsLogin(controller) && (mLogin->code == LoginResult::Code::Offline || !IsConnected());
    mIsAutomatic = false;
    const ProfileSelection request{controller, UserId::None, name, false};
    if (isOffline)
    {
        mService.TryToReconnectSoon(); // he is about to play, and the service may be back
        StartRequest(std::make_unique<OfflineSelectProfileAsync>(*this, request));
    }
    else
    {
        StartOnlineSelection(request);
    }
}

void AccountInternal::StartOnlineSelection(const ProfileSelection& request)
{
    StartRequest(mService.SelectProfile(request), SelectProfileEvent(false, request));
}

void AccountInternal::OnSelectProfile(const SelectProfileEvent& event)
{
    mIsAutomatic = false;
    if (event.selection.controller == LocalController)
    {
        mProfile = event.success ? std::optional(event.selection) : std::nullopt;
    }
    if (!event.selection.isAutomatic)
    {
        DispatchEvent(event);
    }
    else if (mConnection)
    {
        if (ChatInternal* chat = FindChat())
        {
            chat->RejoinChannels(); // no sooner: the guest can join no channel
        }
        DispatchEvent(ConnectEvent(true, *mConnection)); // only now is everything as before
    }
}

void AccountInternal::OnSelectProfileRefused(const ProfileSelection& wanted)
{
    mIsAutomatic = false;
    DispatchEvent(SelectProfileEvent(false, wanted));
}

void AccountInternal::AddProfile(int controller, const std::u16string& name)
{
    if (HoldsLogin(controller))
    {
        mLogin->account.profiles.push_back(
            {UserId::None, name, true, false, controller, {UserId::None, name, StatsKind::Best, {}}});
    }
}

void AccountInternal::RemoveProfile(int controller, const std::u16string& name)
{
    if (HoldsLogin(controller))
    {
        std::erase_if(mLogin->account.profiles,
                      [&](const UserInfo& profile) { return Crt::WcsICmp(profile.name, name) == 0; });
    }
}

void AccountInternal::UpdatePasswordHash(int controller, const std::string& hash)
{
    if (HoldsLogin(controller))
    {
        mService.SetPasswordHash(hash);
        // A connection that comes back logs in with this one.
        mLogin->account.password = Fault::ToWide(hash);
        mLogin->account.isPasswordHashed = true;
    }
}

// Logging out

void AccountInternal::Logout(int controller)
{
    LogoutInfo info;
    info.controller = controller;
    if (controller == LocalController)
    {
        info.login = std::exchange(mLogin, std::nullopt).value_or(LoginResult());
        info.profile = std::exchange(mProfile, std::nullopt).value_or(ProfileSelection());
    }
    const bool isOnline = info.login.code != LoginResult::Code::Offline && IsConnected();
    std::unique_ptr<LogoutAsync> job = isOnline ? mService.Logout(info) : nullptr;
    StartRequest(job ? std::move(job) : std::make_unique<OfflineLogoutAsync>(*this, info));
}

void AccountInternal::OnLogout(const LogoutEvent& event)
{
    if (ChatInternal* chat = FindChat())
    {
        chat->LeaveAllChannels(); // a logout without a connection has not left them
    }
    if (MatchInterface* match = NetworkManager::Get()->GetMatchInterface())
    {
        match->Disconnect();
    }
    if (PartyInterface* parties = NetworkManager::Get()->GetPartyInterface())
    {
        std::vector<PartyKey> keys;
        parties->GetPartyKeys(keys);
        for (const PartyKey key : keys)
        {
            parties->LeaveParty(key);
        }
    }
    DispatchEvent(event);
}

// Questions

bool AccountInternal::IsConnecting() const
{
    return mIsAutomatic || IsRequestRunning(LoginService::ConnectJobName);
}

bool AccountInternal::IsLoggingIn() const
{
    return IsRequestRunning(LoginAsync::Name);
}

bool AccountInternal::IsSelectingProfile(int controller) const
{
    return IsAnyRequest<SelectProfileAsync>(
        [=](const auto& job) { return job.GetController() == controller; });
}

bool AccountInternal::IsLoggingOut(int controller) const
{
    return IsAnyRequest<LogoutAsync>([=](const auto& job) { return job.GetController() == controller; });
}

bool AccountInternal::IsLoggedIn(int controller) const
{
    return HoldsLogin(controller) && !IsLoggingOut(controller);
}

bool AccountInternal::GetStoredAccounts(std::vector<AccountUsers>& accounts) const
{
    accounts.clear();
    return mStore.LoadAllAccounts(accounts);
}

bool AccountInternal::GetAccount(int controller, AccountUsers& account) const
{
    if (!HoldsLogin(controller))
    {
        return false;
    }
    account = mLogin->account;
    return true;
}

bool AccountInternal::GetProfiles(int controller, std::vector<UserInfo>& profiles) const
{
    const bool isLoggedIn = IsLoggedIn(controller);
    profiles = isLoggedIn ? mLogin->account.profiles : std::vector<UserInfo>();
    return isLoggedIn;
}

bool AccountInternal::GetConnectInfo(ConnectInfo& info) const
{
    if (mConnection)
    {
        info = *mConnection;
    }
    return mConnection.has_value();
}

bool AccountInternal::GetLocalUser(int controller, UserInfo& user)
{
    user = {};
    if (!IsLoggedIn(controller) || !mProfile)
    {
        return false;
    }
    user = {mProfile->user, mProfile->name, true, false, controller, {}};
    if (LeaderboardInterface* leaderboards = NetworkManager::Get()->GetLeaderboardInterface())
    {
        leaderboards->GetUserStats(user.id, true, user.stats);
    }
    return true;
}

bool AccountInternal::GetLocalUsers(std::vector<UserInfo>& users)
{
    users.clear();
    if (UserInfo user; GetLocalUser(LocalController, user) && user.id != UserId::None)
    {
        users.push_back(std::move(user));
    }
    return true;
}

void AccountInternal::GetUserID(const std::u16string& name, UserId& id)
{
    id = mIds.FindByName(name).user.id;
}

UserInfo AccountInternal::GetUserInfo(const std::u16string& name)
{
    UserInfo user;
    if (!GetLocalUser(LocalController, user) || user.name != name)
    {
        user = {};
        user.name = name;
        GetUserID(name, user.id);
    }
    if (auto* statistics = FindCache<UserStatsCache>(); statistics && user.id != UserId::None)
    {
        if (const auto& entry = statistics->FindStats(user.id, false); entry.IsValid())
        {
            user.stats = entry.stats;
        }
    }
    return user;
}

}
