#pragma once

#include "net/online/Services.h"

namespace Net
{

/// The jobs behind the account screens. A guest may run them; those about the account that is logged in prove
/// it with the name and the password's hash of the last login.
class QuazalAccountManagementService : public AccountManagementService
{
public:
    Job CreateCreateAccountAsync(const AccountCreateInfo& info) override;
    Job CreateTermsAndConditionsAsync() override;
    Job CreateSecretQuestionListAsync() override;
    Job CreateCreateProfileAsync(const ProfileRequest& request) override;
    Job CreateDeleteProfileAsync(const ProfileRequest& request) override;
    Job CreateChangePasswordAsync(const PasswordChange& change) override;
    Job CreateAccountDetailsAsync(int controller) override;
    Job CreateSetAccountDetailsAsync(const AccountDetails& details) override;
    Job CreateResetPasswordAsync(const std::string& account, const std::u16string& secretAnswer,
                                 const std::u16string& newPassword) override;
    Job CreateSecretQuestionAsync(const std::string& account) override;
};

}
