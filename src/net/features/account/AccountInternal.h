#pragma once

#include <optional>

#include "net/cache/AccountStore.h"
#include "net/cache/UserCaches.h"
#include "net/features/AccountInterface.h"
#include "net/online/LoginService.h"

namespace Net
{

class ServiceLayer;

/// Holds the connection, the login and the selected profile. Requests go to the login service when there is a
/// connection and the account is one of the service's; otherwise the account store answers them.
class AccountInternal : public AccountInterface, public LoginObserver
{
public:
    static AccountInternal& Get();

    AccountInternal(ServiceLayer& services, Datastore& datastore);

    void Connect() override { StartConnect(false); }
    void Login(int controller, const std::u16string& name, const std::u16string& password) override;
    void LoginWithPasswordHash(int controller, const std::u16string& name,
                               const std::u16string& hash) override;
    void SelectProfile(int controller, const std::u16string& name) override;
    void Logout(int controller) override;
    void Disconnect() override;

    bool IsConnecting() const override;
    bool IsConnected() const override { return !IsConnecting() && mService.IsOnline(); }
    bool IsDisconnected() const override { return !IsConnecting() && !IsConnected(); }
    bool IsLoggingIn() const override;
    bool IsSelectingProfile(int controller) const override;
    bool IsLoggedIn(int controller) const override;
    bool HasSelectedProfile(int controller) const override
    {
        return controller == LocalController && mProfile;
    }
    bool IsLoggingOut(int controller) const override;

    bool GetStoredAccounts(std::vector<AccountUsers>& accounts) const override;
    bool GetAccount(int controller, AccountUsers& account) const override;
    bool GetProfiles(int controller, std::vector<UserInfo>& profiles) const override;
    bool GetConnectInfo(ConnectInfo& info) const override;
    bool GetLocalUser(int controller, UserInfo& user) override;
    bool GetLocalUsers(std::vector<UserInfo>& users) override;
    void GetUserID(const std::u16string& name, UserId& id) override;
    void GetUserName(UserId id, std::u16string& name) override { name = LookupUserName(id); }

    // For the other features and for the service's jobs.

    /// Empty until it has been fetched.
    const std::u16string& LookupUserName(UserId id) { return mNames.Lookup(id).name; }
    /// As much as is known of the user of that name.
    UserInfo GetUserInfo(const std::u16string& name);

    // The service has changed the account that is logged in.
    void AddProfile(int controller, const std::u16string& name);
    void RemoveProfile(int controller, const std::u16string& name);
    void UpdatePasswordHash(int controller, const std::string& hash);

    void StartConnect(bool isAutomatic) override;
    void OnConnect(const ConnectEvent& event) override;
    void OnLogin(const LoginEvent& event) override;
    void OnSelectProfile(const SelectProfileEvent& event) override;
    void OnSelectProfileRefused(const ProfileSelection& wanted) override;
    void OnLogout(const LogoutEvent& event) override;
    void OnLinkSeize() override;

private:
    class OfflineLoginAsync;
    class OfflineSelectProfileAsync;
    class OfflineLogoutAsync;

    void StartLogin(int controller, const std::u16string& name, const std::u16string& password,
                    bool isHashed);
    void StartOnlineLogin(const LoginResult& request);
    void StartOnlineSelection(const ProfileSelection& request);
    void LogInAgain();
    void SelectProfileAgain(const LoginResult& previous, const LoginResult& current);
    bool HoldsLogin(int controller) const { return controller == LocalController && mLogin; }

    LoginService& mService;
    AccountStore mStore;
    UserNameCache mNames;
    UserIDCache mIds;
    UserStatusCache mStatuses;

    bool mIsAutomatic = false; // a lost connection is coming back: connect, login and selection in a row
    std::optional<ConnectInfo> mConnection;
    std::optional<LoginResult> mLogin;
    std::optional<ProfileSelection> mProfile;
};

}
