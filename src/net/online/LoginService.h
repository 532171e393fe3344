#pragma once

#include <memory>
#include <string>

#include "net/core/AsyncJob.h"
#include "net/features/AccountInterface.h"

namespace Net
{

/// The account feature, as the login service and its jobs report to it.
class LoginObserver
{
public:
    virtual void StartConnect(bool isAutomatic) = 0;

    virtual void OnConnect(const ConnectEvent& event) = 0;
    virtual void OnLogin(const LoginEvent& event) = 0;
    virtual void OnSelectProfile(const SelectProfileEvent& event) = 0;
    /// The service would not select it: the profile that was selected before still is.
    virtual void OnSelectProfileRefused(const ProfileSelection& wanted) = 0;
    virtual void OnLogout(const LogoutEvent& event) = 0;
    /// The account has logged in elsewhere.
    virtual void OnLinkSeize() = 0;

protected:
    ~LoginObserver() = default;
};

// What the jobs of the online and of the offline way have in common.

class LoginAsync : public AsyncJob
{
public:
    static constexpr char Name[] = "LoginAsync";

protected:
    /// `request`: all but the code and the profiles.
    LoginAsync(LoginObserver& observer, LoginResult request)
        : AsyncJob(Name), mObserver(observer), mRequest(std::move(request))
    {}

    void Complete(LoginResult::Code code, std::vector<UserInfo> profiles);

    LoginObserver& mObserver;
    LoginResult mRequest;
};

class SelectProfileAsync : public AsyncJob
{
public:
    static constexpr char Name[] = "SelectProfileAsync";

    int GetController() const { return mRequest.controller; }
    /// The service has refused the profile, since it plays on another machine.
    void OnConcurrentLoginFailure() { mWasLoggedInElsewhere = true; }

protected:
    /// `request`: all but the user's id.
    SelectProfileAsync(LoginObserver& observer, ProfileSelection request)
        : AsyncJob(Name), mObserver(observer), mRequest(std::move(request))
    {}

    LoginObserver& mObserver;
    ProfileSelection mRequest;
    bool mWasLoggedInElsewhere = false;
};

class LogoutAsync : public AsyncJob
{
public:
    static constexpr char Name[] = "LogoutAsync";

    int GetController() const { return mInfo.controller; }

protected:
    LogoutAsync(LoginObserver& observer, LogoutInfo info)
        : AsyncJob(Name), mObserver(observer), mInfo(std::move(info))
    {}

    LoginObserver& mObserver;
    LogoutInfo mInfo;
};

/// Connects and logs in, and watches the connection in its own step. As it stands here there is no online
/// service: connecting fails with the next update, and nothing else can be started.
class LoginService : public AsyncJob
{
public:
    static constexpr char ConnectJobName[] = "ConnectAsync";

    LoginService() : AsyncJob("LoginService") {}

    /// Before the first request.
    void SetObserver(LoginObserver& observer) { mObserver = &observer; }

    bool Step() override { return true; }

    virtual std::unique_ptr<AsyncJob> Connect(bool isAutomatic);
    /// Remembers the name and the password's hash.
    virtual std::unique_ptr<LoginAsync> Login(const LoginResult& /*request*/) { return nullptr; }
    virtual std::unique_ptr<SelectProfileAsync> SelectProfile(const ProfileSelection&) { return nullptr; }
    /// Forgets them.
    virtual std::unique_ptr<LogoutAsync> Logout(const LogoutInfo&) { return nullptr; }

    virtual void Disconnect() {}
    virtual bool IsOnline() const { return false; }

    // Whether a lost connection is tried again by itself.
    virtual void EnableAutoConnect() {}
    virtual void DisableAutoConnect() {}
    /// At once, not only when it is time to.
    virtual void TryToReconnectSoon() {}

    // Of the last login.
    const std::u16string& GetUserName() const { return mUserName; }
    const std::string& GetPasswordHash() const { return mPasswordHash; }
    void SetPasswordHash(std::string hash) { mPasswordHash = std::move(hash); }

    /// Tells the account feature. Without a connection the service's list of games is empty.
    void ReportConnect(bool succeeded, const ConnectInfo& info);

protected:
    LoginObserver* mObserver = nullptr;
    std::u16string mUserName;
    std::string mPasswordHash;
};

}
