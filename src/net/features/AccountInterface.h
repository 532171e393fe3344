#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "net/core/Event.h"
#include "net/features/UserInfo.h"

namespace Net
{

/// What the online service said when the connection was made.
struct ConnectInfo
{
    std::u16string locale, environment;
    uint32_t clientMajor = 0, clientMinor = 0;
    uint32_t serverMajor = 0, serverMinor = 0;
    std::u16string patchName; // of the next patch, when the versions differ
    uint32_t patchSize = 0, patchChecksum = 0;
    bool isAutomatic = false; // a lost connection came back by itself
};

struct LoginResult
{
    enum class Code : int32_t
    {
        Offline = 0, // found among the accounts that this machine knows
        Validated = 1,
        TermsNotAgreed = 4,
        UnsupportedVersion = 5,
        WrongNameOrPassword = 6,
        Invalid = 7,
        NoAnswer = 9
    };

    int controller = NoController;
    Code code = Code::NoAnswer;
    AccountUsers account;
    bool isAutomatic = false;

    bool HasSucceeded() const { return code == Code::Offline || code == Code::Validated; }
};

struct ProfileSelection
{
    int controller = NoController;
    UserId user = UserId::None;
    std::u16string name;
    bool isAutomatic = false;
};

/// Who was logged in when the logout began.
struct LogoutInfo
{
    int controller = NoController;
    LoginResult login;
    ProfileSelection profile;
};

/// The account has logged in elsewhere; the logout follows.
struct AccountUsedRemotelyEvent : NumberedEvent<AccountEvent, 1>
{
    explicit AccountUsedRemotelyEvent(LoginResult held) : login(std::move(held)) {}
    LoginResult login;
};

/// Fails also when a connection is lost.
struct ConnectEvent : NumberedEvent<AccountEvent, 2>
{
    ConnectEvent(bool succeeded, ConnectInfo told) : NumberedEvent(succeeded), info(std::move(told)) {}
    ConnectInfo info;
};

struct LoginEvent : NumberedEvent<AccountEvent, 3>
{
    explicit LoginEvent(LoginResult told) : NumberedEvent(told.HasSucceeded()), result(std::move(told)) {}
    LoginResult result;
};

struct SelectProfileEvent : NumberedEvent<AccountEvent, 4>
{
    SelectProfileEvent(bool succeeded, ProfileSelection told)
        : NumberedEvent(succeeded), selection(std::move(told))
    {}
    ProfileSelection selection;
};

struct LogoutEvent : NumberedEvent<AccountEvent, 5>
{
    explicit LogoutEvent(LogoutInfo told) : info(std::move(told)) {}
    LogoutInfo info;
};

struct GetUserIDEvent : NumberedEvent<AccountEvent, 7>
{
    explicit GetUserIDEvent(NamedUserID found) : user(std::move(found)) {}
    NamedUserID user;
};

struct GetUserNameEvent : NumberedEvent<AccountEvent, 8>
{
    explicit GetUserNameEvent(NamedUserID found) : user(std::move(found)) {}
    NamedUserID user;
};

/// The way from the start of the program to a player with a name: connect, log in, select a profile. Without
/// a connection the accounts that this machine knows still log in, with any password.
class AccountInterface : public NetworkMemoryPool
{
public:
    virtual ~AccountInterface() = default;

    // Requests. Each ends in the event of its name.

    /// Does nothing while there is a connection.
    virtual void Connect() = 0;
    virtual void Login(int controller, const std::u16string& name, const std::u16string& password) = 0;
    /// `hash`: as HashPasswordMD5 makes it.
    virtual void LoginWithPasswordHash(int controller, const std::u16string& name,
                                       const std::u16string& hash) = 0;
    virtual void SelectProfile(int controller, const std::u16string& name) = 0;
    /// The controller counts as logged out at once. Leaves the match, parties and chat channels.
    virtual void Logout(int controller) = 0;

    /// Ends the connection for good. The next update tells of it as of a lost one.
    virtual void Disconnect() = 0;

    virtual bool IsConnecting() const = 0;
    virtual bool IsConnected() const = 0;
    virtual bool IsDisconnected() const = 0;
    virtual bool IsLoggingIn() const = 0;
    virtual bool IsSelectingProfile(int controller) const = 0;
    virtual bool IsLoggedIn(int controller) const = 0;
    virtual bool HasSelectedProfile(int controller) const = 0;
    virtual bool IsLoggingOut(int controller) const = 0;

    /// Those that have logged in on this machine, or were made on it. False: there is none.
    virtual bool GetStoredAccounts(std::vector<AccountUsers>& accounts) const = 0;
    virtual bool GetAccount(int controller, AccountUsers& account) const = 0;
    virtual bool GetProfiles(int controller, std::vector<UserInfo>& profiles) const = 0;
    virtual bool GetConnectInfo(ConnectInfo& info) const = 0;

    /// The selected profile. False, and an empty record, without one.
    virtual bool GetLocalUser(int controller, UserInfo& user) = 0;
    /// Always true; the list is empty while no profile is selected.
    virtual bool GetLocalUsers(std::vector<UserInfo>& users) = 0;

    // None and empty until the service has answered, which an event tells.
    virtual void GetUserID(const std::u16string& name, UserId& id) = 0;
    virtual void GetUserName(UserId id, std::u16string& name) = 0;
};

}
