#include "net/features/account/AccountManagementInternal.h"

#include <algorithm>

#include "kits/fault/Rand.h"
#include "kits/host/System.h"
#include "net/cache/AccountStore.h"
#include "net/cache/UserCaches.h"
#include "net/core/Datastore.h"
#include "net/core/Text.h"
#include "net/online/Requests.h"
#include "net/online/ServiceLayer.h"

namespace Net
{

namespace
{

/// Above the 32-bit ids of the service. Computers share names and are set up in the same second, and two
/// users with one id can't play together: so the upper half is truly random.
UserId MakeOfflineUserID(std::u16string_view name)
{
    const std::uint64_t high = std::max<std::uint32_t>(Crt::RandStrong() >> 1, 1);
    return UserId((high << 32) + GetNameKey(name));
}

class CreateOfflineAccount : public AsyncJob
{
public:
    CreateOfflineAccount(Datastore& datastore, AccountCreateInfo info)
        : AsyncJob("CreateAccountAsync"), mDatastore(datastore), mInfo(std::move(info))
    {}

    bool Step() override
    {
        if (IsStored() || Create())
        {
            mInfo.result = AccountCreateInfo::Created;
        }
        DispatchEvent(CreateAccountEvent(mInfo));
        return false;
    }

private:
    /// A new one would have a new id, and the player's rewards lie under the old one.
    bool IsStored() const
    {
        LoginResult stored;
        AccountStore(mDatastore).LoadAccount(stored, mInfo.name);
        return stored.account.isOffline && !stored.account.profiles.empty() &&
               stored.account.profiles.front().id != UserId::None;
    }

    bool Create()
    {
        const std::u16string computer = Plat::System::GetComputerName();
        const UserId id = MakeOfflineUserID(computer);
        AccountUsers account;
        account.name = mInfo.name;
        account.isOffline = true;
        account.profiles = {{id, computer, true, true, NoController, {id, computer, StatsKind::Full, {}}}};
        if (!AccountStore(mDatastore).SaveAccount(account))
        {
            return false;
        }
        mDatastore.Save(); // so that the id outlasts a run that ends badly
        return true;
    }

    Datastore& mDatastore;
    AccountCreateInfo mInfo;
};

}

AccountManagementInternal::AccountManagementInternal(ServiceLayer& services, Datastore& datastore)
    : mService(*services.accountManagement), mLogin(*services.login), mDatastore(datastore)
{}

void AccountManagementInternal::CreateAccount(const AccountCreateInfo& info)
{
    AccountCreateInfo request = info;
    request.result = 0;
    StartRequest(info.isOffline ? std::make_unique<CreateOfflineAccount>(mDatastore, request)
                                : mService.CreateCreateAccountAsync(request),
                 CreateAccountEvent(request));
}

void AccountManagementInternal::GetTermsAndConditions(std::u16string& text)
{
    text = mTerms;
    StartRequest(mService.CreateTermsAndConditionsAsync(), GetTermsAndConditionsEvent(false, {}));
}

void AccountManagementInternal::GetSecretQuestionList(std::vector<SecretQuestion>& questions)
{
    questions = mQuestions;
    StartRequest(mService.CreateSecretQuestionListAsync(), GetSecretQuestionListEvent(false, {}));
}

bool AccountManagementInternal::CheckPassword(const std::u16string& password) const
{
    return HashPasswordMD5(password) == mLogin.GetPasswordHash();
}

void AccountManagementInternal::CreateProfile(int controller, const std::u16string& name)
{
    const ProfileRequest request{controller, name, 0};
    StartRequest(mService.CreateCreateProfileAsync(request), CreateProfileEvent(request));
}

void AccountManagementInternal::DeleteProfile(int controller, const std::u16string& name)
{
    const ProfileRequest request{controller, name, 0};
    StartRequest(mService.CreateDeleteProfileAsync(request), DeleteProfileEvent(request));
}

void AccountManagementInternal::ChangePassword(int controller, const std::u16string& oldPassword,
                                               const std::u16string& newPassword)
{
    const PasswordChange change{oldPassword, newPassword, {}, 0, controller};
    StartRequest(mService.CreateChangePasswordAsync(change), ChangePasswordEvent(change));
}

void AccountManagementInternal::GetAccountDetails(int controller)
{
    StartRequest(mService.CreateAccountDetailsAsync(controller),
                 GetAccountDetailsEvent(false, {{}, 0, {}, controller}));
}

void AccountManagementInternal::SetAccountDetails(int controller, const AccountDetails& details)
{
    AccountDetails request = details;
    request.controller = controller;
    StartRequest(mService.CreateSetAccountDetailsAsync(request), SetAccountDetailsEvent(false, request));
}

void AccountManagementInternal::GetSecretQuestion(const std::string& account)
{
    StartRequest(mService.CreateSecretQuestionAsync(account), GetSecretQuestionEvent(false, {}));
}

void AccountManagementInternal::ResetPassword(const std::string& account, const std::u16string& secretAnswer,
                                              const std::u16string& newPassword)
{
    StartRequest(mService.CreateResetPasswordAsync(account, secretAnswer, newPassword),
                 ResetPasswordEvent(false, ResetPasswordEvent::ConnectionLost));
}

}
