#pragma once

#include "net/features/AccountManagementInterface.h"

namespace Net
{

class AccountManagementService;
class Datastore;
class LoginService;
class ServiceLayer;

class AccountManagementInternal : public AccountManagementInterface
{
public:
    static AccountManagementInternal& Get();

    AccountManagementInternal(ServiceLayer& services, Datastore& datastore);

    void CreateAccount(const AccountCreateInfo& info) override;
    void GetTermsAndConditions(std::u16string& text) override;
    void GetSecretQuestionList(std::vector<SecretQuestion>& questions) override;
    bool CheckPassword(const std::u16string& password) const override;
    void CreateProfile(int controller, const std::u16string& name) override;
    void DeleteProfile(int controller, const std::u16string& name) override;
    void ChangePassword(int controller, const std::u16string& oldPassword,
                        const std::u16string& newPassword) override;
    void GetAccountDetails(int controller) override;
    void SetAccountDetails(int controller, const AccountDetails& details) override;
    void GetSecretQuestion(const std::string& account) override;
    void ResetPassword(const std::string& account, const std::u16string& secretAnswer,
                       const std::u16string& newPassword) override;

    // For the service's jobs.
    void StoreTermsAndConditions(std::u16string text) { mTerms = std::move(text); }
    void StoreSecretQuestionList(std::vector<SecretQuestion> questions) { mQuestions = std::move(questions); }

private:
    AccountManagementService& mService;
    const LoginService& mLogin;
    Datastore& mDatastore;
    std::u16string mTerms;
    std::vector<SecretQuestion> mQuestions;
};

}
