#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "net/core/Event.h"
#include "net/features/UserInfo.h"

namespace Net
{

struct AccountCreateInfo
{
    /// Other results are the service's refusals, 2 to 7; 0 is no answer.
    static constexpr uint32_t Created = 1;

    std::u16string name, password, email;
    uint32_t secretQuestion = 0;
    std::u16string secretAnswer, fullName, address1, address2;
    bool isChecked = false; // the check button of the form
    bool isOffline = false; // on this machine only
    uint32_t result = 0;
};

struct SecretQuestion
{
    uint32_t id = 0;
    std::u16string text;
};

struct ProfileRequest
{
    static constexpr uint32_t Done = 1;
    // Why it was not created; 0 is no answer.
    static constexpr uint32_t NameTaken = 2, TooManyProfiles = 3, BadName = 4, NotCreated = 5;
    // Why it was not deleted.
    static constexpr uint32_t NotDeleted = 2, IsSelected = 3, HasAccountName = 4;

    int controller = NoController;
    std::u16string name;
    uint32_t result = 0;
};

struct AccountDetails
{
    std::u16string email;
    uint32_t secretQuestion = 0;
    std::u16string secretAnswer;
    int controller = NoController;
};

struct PasswordChange
{
    static constexpr uint32_t Changed = 1, Refused = 2, WrongOldPassword = 3;

    std::u16string oldPassword, newPassword;
    std::string newHash;
    uint32_t result = 0;
    int controller = NoController;
};

struct CreateAccountEvent : NumberedEvent<AccountManagementEvent, 1>
{
    explicit CreateAccountEvent(AccountCreateInfo told)
        : NumberedEvent(told.result == AccountCreateInfo::Created), info(std::move(told))
    {}
    AccountCreateInfo info;
};

struct GetTermsAndConditionsEvent : NumberedEvent<AccountManagementEvent, 3>
{
    GetTermsAndConditionsEvent(bool succeeded, std::u16string terms)
        : NumberedEvent(succeeded), text(std::move(terms))
    {}
    std::u16string text;
};

struct GetSecretQuestionListEvent : NumberedEvent<AccountManagementEvent, 4>
{
    GetSecretQuestionListEvent(bool succeeded, std::vector<SecretQuestion> list)
        : NumberedEvent(succeeded), questions(std::move(list))
    {}
    std::vector<SecretQuestion> questions;
};

template<int type> struct ProfileRequestEvent : NumberedEvent<AccountManagementEvent, type>
{
    explicit ProfileRequestEvent(ProfileRequest told)
        : NumberedEvent<AccountManagementEvent, type>(told.result == ProfileRequest::Done),
          request(std::move(told))
    {}
    ProfileRequest request;
};
using CreateProfileEvent = ProfileRequestEvent<5>;
using DeleteProfileEvent = ProfileRequestEvent<6>;

struct ChangePasswordEvent : NumberedEvent<AccountManagementEvent, 7>
{
    explicit ChangePasswordEvent(PasswordChange told)
        : NumberedEvent(told.result == PasswordChange::Changed), change(std::move(told))
    {}
    PasswordChange change;
};

template<int type> struct AccountDetailsEvent : NumberedEvent<AccountManagementEvent, type>
{
    AccountDetailsEvent(bool succeeded, AccountDetails told)
        : NumberedEvent<AccountManagementEvent, type>(succeeded), details(std::move(told))
    {}
    AccountDetails details;
};
using GetAccountDetailsEvent = AccountDetailsEvent<8>;
using SetAccountDetailsEvent = AccountDetailsEvent<9>;

struct GetSecretQuestionEvent : NumberedEvent<AccountManagementEvent, 10>
{
    GetSecretQuestionEvent(bool succeeded, SecretQuestion told)
        : NumberedEvent(succeeded), question(std::move(told))
    {}
    SecretQuestion question;
};

struct ResetPasswordEvent : NumberedEvent<AccountManagementEvent, 11>
{
    /// 2 to 5 are the service's refusals, 0 a failed call.
    static constexpr uint32_t Reset = 1, ConnectionLost = 6;

    ResetPasswordEvent(bool succeeded, uint32_t told) : NumberedEvent(succeeded), result(told) {}
    uint32_t result;
};

/// Makes and changes accounts and their profiles. Each request ends in the event of its name; without the
/// online service all fail but the creation of an offline account.
class AccountManagementInterface : public NetworkMemoryPool
{
public:
    virtual ~AccountManagementInterface() = default;

    /// An offline account has one profile, named after the system's login. One that exists already is kept.
    virtual void CreateAccount(const AccountCreateInfo& info) = 0;

    // These hand out what came last, and ask again.
    virtual void GetTermsAndConditions(std::u16string& text) = 0;
    virtual void GetSecretQuestionList(std::vector<SecretQuestion>& questions) = 0;

    /// Compares with the last login at the service, without a request.
    virtual bool CheckPassword(const std::u16string& password) const = 0;

    virtual void CreateProfile(int controller, const std::u16string& name) = 0;
    virtual void DeleteProfile(int controller, const std::u16string& name) = 0;
    virtual void ChangePassword(int controller, const std::u16string& oldPassword,
                                const std::u16string& newPassword) = 0;
    virtual void GetAccountDetails(int controller) = 0;
    virtual void SetAccountDetails(int controller, const AccountDetails& details) = 0;
    virtual void GetSecretQuestion(const std::string& account) = 0;
    virtual void ResetPassword(const std::string& account, const std::u16string& secretAnswer,
                               const std::u16string& newPassword) = 0;
};

}
