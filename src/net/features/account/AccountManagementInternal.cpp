#include "net/features/account/AccountManagementInternal.h"

#include <algorithm>

#include "kits/fault/Rand.h"
#include "kits/host/System.h"
#include "net/cache/AccountStore.h"
#include "net/cache/UserCaches.h"
#include "net/core/Datastore.h"
#include "net/core/Implementation.h"
#include "net/core/NetworkManager.h"
#include "net/core/Text.h"
#include "net/online/Requests.h"
#include "net/online/ServiceLayer.h"

namespace Net
{

AccountManagementInternal& AccountManagementInternal::Get()
{
    return GetImplementation<AccountManagementInternal>(
        NetworkManager::Get()->GetAccountManagementInterface());
}

namespace
{

/// Above the 32-bit ids of the service. Players share names and set their computers up in the same second,
/// and two users with one id can't play together: so the upper half is truly random.
UserId MakeOfflineUserID(std::u16string_view name)
{
    const uint64_t high = std::max<uint32_t>(Crt::RandStrong() >> 1, 1);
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
        AccountUsers stored = FindStored();
        if (!stored.profiles.empty() ? NameAfterLogin(stored) : Create())
        {
            mInfo.result = AccountCreateInfo::Created;
        }
        DispatchEvent(CreateAccountEvent(mInfo));
        return false;
    }

private:
    /// A new one would have a new id, and the player's rewards lie under the old one. Without profiles: none.
    AccountUsers FindStored() const
    {
        LoginResult stored;
        AccountStore(mDatastore).LoadAccount(stored, mInfo.name);
        const std::vector<UserInfo>& profiles = stored.account.profiles;
        const bool isUsable =
            stored.account.isOffline && !profiles.empty() && profiles.front().id != UserId::None;
        return isUsable ? stored.account : AccountUsers();
    }

    /// Earlier versions gave it the name of the computer, which many computers share.
    bool NameAfterLogin(AccountUsers& account)
    {
        UserInfo& profile = account.profiles.front();
        const std::u16string login = Plat::System::GetLoginName();
        if (profile.name != Plat::System::GetComputerName() || profile.name == login)
        {
            return true;
        }
        profile.name = profile.stats.name = login;
        return AccountStore(mDatastore).SaveAccount(account);
    }

    bool Create()
    {
        const std::u16string login = Plat::System::GetLoginName();
        const UserId id = MakeOfflineUserID(login);
        AccountUsers account;
        account.name = mInfo.name;
        account.isOffline = true;
        account.profiles = {{id, login, true, true, NoController, {id, login, StatsKind::Full, {}}}};
        return AccountStore(mDatastore).SaveAccount(account);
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
