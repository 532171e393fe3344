#include "net/online/people/AccountJobs.h"

#include <array>

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "net/core/Listener.h"
#include "net/core/Text.h"
#include "net/features/account/AccountInternal.h"
#include "net/features/account/AccountManagementInternal.h"
#include "net/online/Requests.h"
#include "net/online/ServiceLayer.h"
#include "net/online/people/Accounts.h"
#include "net/online/session/CallJob.h"

namespace Net
{

namespace
{

/// What an event tells for each of the service's codes.
using ResultTable = std::array<uint32_t, 7>;

constexpr uint32_t NoCode = 0xFFFFFFFF; // stays when an answer is cut short

uint32_t Translate(uint32_t code, const ResultTable& table)
{
    return code < table.size() ? table[code] : 0;
}

class AccountJob : public OneCallJob
{
protected:
    /// What a job does about another of its name.
    enum class Overlap
    {
        Allowed,
        Waits,
        Fails
    };

    AccountJob(const char* name, Overlap overlap) : OneCallJob(name, Needs::Connection), mOverlap(overlap) {}

    Readiness Prepare() override
    {
        // Only for those before it: two that waited for each other would never start.
        if (mOverlap == Overlap::Waits && FindRequests(GetName()).front() != this)
        {
            return Readiness::Wait;
        }
        return mOverlap == Overlap::Fails && IsRequestRunning(GetName(), this) ? Readiness::Refused
                                                                               : Readiness::Ready;
    }

    static const std::u16string& GetAccountName() { return ServiceLayer::Get().login->GetUserName(); }
    static std::u16string GetStoredHash()
    {
        return Fault::ToWide(ServiceLayer::Get().login->GetPasswordHash());
    }

private:
    const Overlap mOverlap;
};

class QuazalCreateAccountAsync : public AccountJob
{
public:
    explicit QuazalCreateAccountAsync(AccountCreateInfo info)
        : AccountJob("CreateAccountAsync", Overlap::Waits), mInfo(std::move(info))
    {}

private:
    void StartCall() override
    {
        Quazal::CallCreateAccount(Begin(), Session().GetAccountProtocol(), mInfo.name,
                                  Fault::ToWide(HashPasswordMD5(mInfo.password)), mInfo.email, {},
                                  mInfo.secretQuestion, mInfo.secretAnswer, GetLocale(), mInfo.fullName,
                                  mInfo.address1, mInfo.address2, mInfo.isChecked, &mCode);
    }

    void Finish(bool succeeded) override
    {
        mInfo.result = succeeded ? Translate(mCode, {1, 2, 3, 4, 5, 6, 7}) : 0;
        DispatchEvent(CreateAccountEvent(mInfo));
    }

    AccountCreateInfo mInfo;
    uint32_t mCode = NoCode;
};

class QuazalGetTermsAndConditionsAsync : public AccountJob
{
public:
    QuazalGetTermsAndConditionsAsync() : AccountJob("GetTermsAndConditionsAsync", Overlap::Fails) {}

private:
    void StartCall() override
    {
        Quazal::CallGetTermsAndConditions(Begin(), Session().GetTermsProtocol(), GetLocale(), &mText);
    }

    void Finish(bool succeeded) override
    {
        if (succeeded)
        {
            AccountManagementInternal::Get().StoreTermsAndConditions(mText.GetText());
        }
        DispatchEvent(GetTermsAndConditionsEvent(succeeded, succeeded ? mText.GetText() : u""));
    }

    Quazal::String mText;
};

class QuazalGetSecretQuestionListASync : public AccountJob
{
public:
    QuazalGetSecretQuestionListASync() : AccountJob("GetSecretQuestionListASync", Overlap::Fails) {}

private:
    void StartCall() override
    {
        Quazal::CallGetSecretQuestionList(Begin(), Session().GetQuestionsProtocol(), GetLocale(), &mTexts,
                                          &mIds);
    }

    void Finish(bool succeeded) override
    {
        std::vector<SecretQuestion> questions;
        if (succeeded)
        {
            for (size_t i = 0; i < mIds.size() && mIds.size() == mTexts.size(); ++i)
            {
                questions.push_back({mIds[i], mTexts[i].GetText()});
            }
            AccountManagementInternal::Get().StoreSecretQuestionList(questions);
        }
        DispatchEvent(GetSecretQuestionListEvent(succeeded, std::move(questions)));
    }

    std::vector<Quazal::String> mTexts;
    std::vector<uint32_t> mIds;
};

class QuazalCreateProfileAsync : public AccountJob
{
public:
    explicit QuazalCreateProfileAsync(ProfileRequest request)
        : AccountJob("CreateProfileAsync", Overlap::Allowed), mRequest(std::move(request))
    {}

private:
    void StartCall() override
    {
        Quazal::CallCreateProfile(Begin(), Session().GetProfileProtocol(), mRequest.name, GetStoredHash(),
                                  u"", GetAccountName(), &mCode);
    }

    void Finish(bool succeeded) override
    {
        using Request = ProfileRequest;
        constexpr ResultTable results = {Request::Done,      Request::NotCreated,      Request::NotCreated,
                                         Request::NameTaken, Request::TooManyProfiles, Request::BadName,
                                         Request::NotCreated};
        mRequest.result = succeeded ? Translate(mCode, results) : 0;
        if (mRequest.result == ProfileRequest::Done)
        {
            AccountInternal::Get().AddProfile(mRequest.controller, mRequest.name);
        }
        DispatchEvent(CreateProfileEvent(mRequest));
    }

    void GiveUp() override
    {
        mRequest.result = ProfileRequest::NotCreated;
        DispatchEvent(CreateProfileEvent(mRequest));
    }

    ProfileRequest mRequest;
    uint32_t mCode = NoCode;
};

class QuazalDeleteProfileAsync : public AccountJob
{
public:
    explicit QuazalDeleteProfileAsync(ProfileRequest request)
        : AccountJob("DeleteProfileAsync", Overlap::Allowed), mRequest(std::move(request))
    {
        mRequest.result = ProfileRequest::NotDeleted;
    }

private:
    Readiness Prepare() override
    {
        AccountInternal& feature = AccountInternal::Get();
        if (UserInfo user; feature.GetLocalUser(mRequest.controller, user) && user.name == mRequest.name)
        {
            mRequest.result = ProfileRequest::IsSelected;
        }
        if (AccountUsers account;
            feature.GetAccount(mRequest.controller, account) && account.name == mRequest.name)
        {
            mRequest.result = ProfileRequest::HasAccountName;
        }
        if (mRequest.result == ProfileRequest::NotDeleted)
        {
            return Readiness::Ready;
        }
        dbTimeStampedTracefAux("%s: Unable to delete currently selected profile %s for playerIndex %u",
                               GetName(), mRequest.name, mRequest.controller);
        return Readiness::Refused;
    }

    void StartCall() override
    {
        Quazal::CallDeleteProfile(Begin(), Session().GetProfileProtocol(), mRequest.name, GetStoredHash(),
                                  &mIsDeleted);
    }

    void Finish(bool succeeded) override
    {
        if (succeeded && mIsDeleted)
        {
            mRequest.result = ProfileRequest::Done;
            AccountInternal::Get().RemoveProfile(mRequest.controller, mRequest.name);
        }
        DispatchEvent(DeleteProfileEvent(mRequest));
    }

    ProfileRequest mRequest;
    bool mIsDeleted = false;
};

class QuazalChangePasswordAsync : public AccountJob
{
public:
    explicit QuazalChangePasswordAsync(PasswordChange change)
        : AccountJob("ChangePasswordAsync", Overlap::Waits), mChange(std::move(change))
    {}

private:
    Readiness Prepare() override
    {
        if (const Readiness readiness = AccountJob::Prepare(); readiness != Readiness::Ready)
        {
            return readiness;
        }
        mChange.newHash = HashPasswordMD5(mChange.newPassword);
        const bool isRight = AccountManagementInternal::Get().CheckPassword(mChange.oldPassword);
        mChange.result = isRight ? PasswordChange::Refused : PasswordChange::WrongOldPassword;
        return isRight ? Readiness::Ready : Readiness::Refused;
    }

    void StartCall() override
    {
        Quazal::CallChangePassword(Begin(), Session().GetAccountProtocol(), GetAccountName(), GetStoredHash(),
                                   Fault::ToWide(mChange.newHash), &mIsChanged);
    }

    void Finish(bool succeeded) override
    {
        if (succeeded && mIsChanged)
        {
            mChange.result = PasswordChange::Changed;
            AccountInternal::Get().UpdatePasswordHash(mChange.controller, mChange.newHash);
        }
        DispatchEvent(ChangePasswordEvent(mChange));
    }

    void GiveUp() override
    {
        mChange.result = 0;
        DispatchEvent(ChangePasswordEvent(mChange));
    }

    PasswordChange mChange;
    bool mIsChanged = false;
};

class QuazalGetAccountDetailsAsync : public AccountJob
{
public:
    explicit QuazalGetAccountDetailsAsync(int controller)
        : AccountJob("GetAccountDetails", Overlap::Fails), mController(controller)
    {}

private:
    void StartCall() override
    {
        Quazal::CallGetAccountDetails(Begin(), Session().GetAccountProtocol(), GetAccountName(),
                                      GetStoredHash(), &mEmail, &mQuestion, &mAnswer);
    }

    void Finish(bool succeeded) override
    {
        AccountDetails details;
        if (succeeded)
        {
            details = {mEmail.GetText(), mQuestion, mAnswer.GetText()};
        }
        details.controller = mController;
        DispatchEvent(GetAccountDetailsEvent(succeeded, std::move(details)));
    }

    const int mController;
    Quazal::String mEmail, mAnswer;
    uint32_t mQuestion = 0;
};

class QuazalSetAccountDetailsAsync : public AccountJob
{
public:
    explicit QuazalSetAccountDetailsAsync(AccountDetails details)
        : AccountJob("SetAccountDetailsAsync", Overlap::Waits), mDetails(std::move(details))
    {}

private:
    void StartCall() override
    {
        Quazal::CallSetAccountDetails(Begin(), Session().GetAccountProtocol(), GetAccountName(),
                                      GetStoredHash(), mDetails.email, mDetails.secretQuestion,
                                      mDetails.secretAnswer, &mIsAccepted);
    }

    void Finish(bool succeeded) override
    {
        DispatchEvent(SetAccountDetailsEvent(succeeded && mIsAccepted, mDetails));
    }

    const AccountDetails mDetails;
    bool mIsAccepted = false;
};

class QuazalGetSecretQuestionAsync : public AccountJob
{
public:
    explicit QuazalGetSecretQuestionAsync(const std::string& account)
        : AccountJob("GetSecretQuestionAsync", Overlap::Waits), mAccount(Fault::ToWide(account))
    {}

private:
    void StartCall() override
    {
        Quazal::CallGetSecretQuestion(Begin(), Session().GetAccountProtocol(), mAccount, &mText, &mId);
    }

    void Finish(bool succeeded) override
    {
        const SecretQuestion question = succeeded ? SecretQuestion{mId, mText.GetText()} : SecretQuestion();
        DispatchEvent(GetSecretQuestionEvent(!question.text.empty(), question));
    }

    const std::u16string mAccount;
    Quazal::String mText;
    uint32_t mId = 0;
};

class QuazalResetPasswordAsync : public AccountJob
{
public:
    QuazalResetPasswordAsync(const std::string& account, std::u16string secretAnswer,
                             std::u16string newPassword)
        : AccountJob("ResetPasswordAsync", Overlap::Waits), mAccount(Fault::ToWide(account)),
          mAnswer(std::move(secretAnswer)), mPassword(std::move(newPassword))
    {}

private:
    void StartCall() override
    {
        Quazal::CallResetPassword(Begin(), Session().GetAccountProtocol(), mAccount, mAnswer, mPassword,
                                  Fault::ToWide(HashPasswordMD5(mPassword)), &mCode);
    }

    void Finish(bool succeeded) override
    {
        const uint32_t result = succeeded ? Translate(mCode, {1, 2, 3, 4, 5, 5, 5}) : 0;
        DispatchEvent(ResetPasswordEvent(result == ResetPasswordEvent::Reset, result));
    }

    void GiveUp() override { DispatchEvent(ResetPasswordEvent(false, ResetPasswordEvent::ConnectionLost)); }

    const std::u16string mAccount, mAnswer, mPassword;
    uint32_t mCode = NoCode;
};

}

FeatureService::Job QuazalAccountManagementService::CreateCreateAccountAsync(const AccountCreateInfo& info)
{
    return std::make_unique<QuazalCreateAccountAsync>(info);
}

FeatureService::Job QuazalAccountManagementService::CreateTermsAndConditionsAsync()
{
    return std::make_unique<QuazalGetTermsAndConditionsAsync>();
}

FeatureService::Job QuazalAccountManagementService::CreateSecretQuestionListAsync()
{
    return std::make_unique<QuazalGetSecretQuestionListASync>();
}

FeatureService::Job QuazalAccountManagementService::CreateCreateProfileAsync(const ProfileRequest& request)
{
    return std::make_unique<QuazalCreateProfileAsync>(request);
}

FeatureService::Job QuazalAccountManagementService::CreateDeleteProfileAsync(const ProfileRequest& request)
{
    return std::make_unique<QuazalDeleteProfileAsync>(request);
}

FeatureService::Job QuazalAccountManagementService::CreateChangePasswordAsync(const PasswordChange& change)
{
    return std::make_unique<QuazalChangePasswordAsync>(change);
}

FeatureService::Job QuazalAccountManagementService::CreateAccountDetailsAsync(int controller)
{
    return std::make_unique<QuazalGetAccountDetailsAsync>(controller);
}

FeatureService::Job
QuazalAccountManagementService::CreateSetAccountDetailsAsync(const AccountDetails& details)
{
    return std::make_unique<QuazalSetAccountDetailsAsync>(details);
}

FeatureService::Job QuazalAccountManagementService::CreateResetPasswordAsync(
    const std::string& account, const std::u16string& secretAnswer, const std::u16string& newPassword)
{
    return std::make_unique<QuazalResetPasswordAsync>(account, secretAnswer, newPassword);
}

FeatureService::Job QuazalAccountManagementService::CreateSecretQuestionAsync(const std::string& account)
{
    return std::make_unique<QuazalGetSecretQuestionAsync>(account);
}

}
