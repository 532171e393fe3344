#include "net/online/client/LoginJobs.h"

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "net/core/NetworkManager.h"
#include "net/features/account/ChatInternal.h"
#include "net/features/lobby/StatsInternal.h"
#include "net/online/Requests.h"
#include "net/online/ServiceLayer.h"

namespace Net
{

void LeaveAllChatChannels()
{
    ChatInternal::Get().LeaveAllChannels();
}

bool AreFarewellsUnderWay()
{
    const bool isLeaving = IsRequestRunning(ChatService::LeaveJobName);
    const bool isWhispering = IsRequestRunning(ChatService::WhisperJobName);
    dbTimeStampedTracefAux("Leaving channel %d - Sending Whisper %d.", isLeaving, isWhispering);
    return isLeaving || isWhispering;
}

void TellFriends(UserId user, RelationshipCode news)
{
    if (user != UserId::None)
    {
        ServiceLayer::Get().relationship->PostRelationshipNotification(user, news, {});
    }
}

// Connecting

QuazalConnectAsync::QuazalConnectAsync(LoginService& service, bool isAutomatic, std::string host,
                                       uint16_t port)
    : AsyncJob(LoginService::ConnectJobName), QuazalAsyncJob(LoginService::ConnectJobName), mService(service),
      mHost(std::move(host)), mPort(port)
{
    const NetworkManager::Settings& settings = NetworkManager::Get()->GetSettings();
    mInfo.locale = settings.language;
    mInfo.environment = settings.buildKind;
    mInfo.clientMajor = NetworkManager::ServiceMajor;
    mInfo.clientMinor = NetworkManager::ServiceMinor;
    mInfo.isAutomatic = isAutomatic;
}

bool QuazalConnectAsync::Step()
{
    // Only the later of two gives way, so that one is left to report.
    if (FindRequests(GetName()).front() != this)
    {
        dbTimeStampedTracefAux("QuazalConnectAsync : Connect already running.");
        return false;
    }
    RendezvousManager* session = RendezvousManager::Instance();
    if (session && session->HasFailed())
    {
        return Report(false);
    }
    if (mStage == Stage::Start)
    {
        RendezvousManager::Initialize(OnlineKit::AccessKey, mHost, mPort);
        mStage = Stage::GuestLogin;
        return true;
    }
    if (!session)
    {
        dbTimeStampedTracefAux(
            "QuazalConnectAsync - InitCallInProgress: The rendezvous manager no longer exists. Bailing out.");
        return Report(false);
    }
    if (session->GetState() == RendezvousManager::STATE_LOGGING_IN || mCall.IsInProgress())
    {
        return true;
    }
    if (mStage == Stage::GuestLogin)
    {
        dbTimeStampedTracefAux("RendezvousManager initialized");
        Quazal::CallGetCurrentVersion(Begin(), session->GetVersionProtocol(), mInfo.locale, mInfo.environment,
                                      &mInfo.serverMajor, &mInfo.serverMinor);
        mStage = Stage::Version;
        return true;
    }
    if (!RendezvousManager::CheckCallResult(mStage == Stage::Version ? "GetCurrentVersion" : "GetNextPatch",
                                            mCall.Get()))
    {
        return Report(false); // the version that was never told would pass for another one
    }
    if (mStage == Stage::Patch)
    {
        mInfo.patchName = mPatchName.GetText();
        dbTimeStampedTracefAux("Current patch is %ws, size=%u crc=%u", mInfo.patchName, mInfo.patchSize,
                               mInfo.patchChecksum);
    }
    else
    {
        dbTimeStampedTracefAux("Current server %ws:%ws version is %u.%u, client is %u.%u", mInfo.locale,
                               mInfo.environment, mInfo.serverMajor, mInfo.serverMinor, mInfo.clientMajor,
                               mInfo.clientMinor);
        if (mInfo.serverMajor != mInfo.clientMajor || mInfo.serverMinor != mInfo.clientMinor)
        {
            Quazal::CallGetNextPatch(Begin(), session->GetVersionProtocol(), mInfo.locale, mInfo.environment,
                                     mInfo.clientMajor, mInfo.clientMinor, &mPatchName, &mInfo.patchSize,
                                     &mInfo.patchChecksum);
            mStage = Stage::Patch;
            return true;
        }
    }
    return Report(session->GetState() == RendezvousManager::STATE_GUEST);
}

bool QuazalConnectAsync::Report(bool succeeded)
{
    mService.ReportConnect(succeeded, mInfo);
    return false;
}

// Logging in

QuazalLoginAsync::QuazalLoginAsync(LoginObserver& observer, const LoginResult& request,
                                   const std::string& passwordHash)
    : LoginAsync(observer, request), QuazalAsyncJob(Name), mPasswordHash(Fault::ToWide(passwordHash))
{
    mRequest.account.password = mPasswordHash.GetText();
    mRequest.account.isPasswordHashed = true;
}

bool QuazalLoginAsync::Step()
{
    RendezvousManager* session = RendezvousManager::Instance();
    if (!session || session->HasFailed())
    {
        return Finish();
    }
    if (session->IsChangingSession())
    {
        return true;
    }
    if (IsExcluded())
    {
        return Finish();
    }
    if (mCall.IsInProgress())
    {
        return true;
    }
    switch (mStage)
    {
    case Stage::Start:
    {
        const NetworkManager::Settings& settings = NetworkManager::Get()->GetSettings();
        Quazal::CallValidateAccount(Begin(), session->GetAccountProtocol(), mRequest.account.name,
                                    mPasswordHash, NetworkManager::ServiceMajor, NetworkManager::ServiceMinor,
                                    settings.language, settings.buildKind, &mValidation, &mSettings);
        mStage = Stage::Validation;
        return true;
    }
    case Stage::Validation:
        if (!RendezvousManager::CheckCallResult("ValidateAccount", mCall.Get()))
        {
            mValidation = Invalid; // a broken answer may have left anything there
        }
        if (mValidation != AccountValidated)
        {
            return Finish();
        }
        Quazal::CallGetProfiles(Begin(), session->GetProfileProtocol(), mRequest.account.name, mPasswordHash,
                                &mProfiles);
        mStage = Stage::Profiles;
        return true;
    case Stage::Profiles:
        mHasProfiles = RendezvousManager::CheckCallResult("GetProfiles", mCall.Get());
        break;
    }
    return Finish();
}

bool QuazalLoginAsync::IsExcluded() const
{
    const char* complaint = IsRequestRunning(LogoutAsync::Name) ? "%s - failure - logout in progress"
                            : IsRequestRunning(Name, this)      ? "%s - failure - another login in progress"
                                                                : nullptr;
    if (complaint)
    {
        dbTimeStampedTracefAux(complaint, Name);
    }
    return complaint;
}

LoginResult::Code QuazalLoginAsync::GetOutcome() const
{
    using Code = LoginResult::Code;
    const auto named = [](Code code, const char* trace) {
        dbTimeStampedTracefAux(trace);
        return code;
    };
    switch (mValidation)
    {
    case AccountValidated:
        // Without its profiles the account would replace the stored one, which has them.
        return mHasProfiles ? named(Code::Validated, "Login completed: ACCOUNT_VALIDATED") : Code::NoAnswer;
    case UsernameOrPasswordInvalid:
        return named(Code::WrongNameOrPassword, "Login completed: USERNAME_OR_PASSWORD_INVALID");
    case TermsNotAgreed:
        return named(Code::TermsNotAgreed, "Login completed: TERMS_NOT_AGREED");
    case UnsupportedVersion:
        return named(Code::UnsupportedVersion, "Login completed: UNSUPPORTED_VERSION");
    case Invalid:
        return named(Code::Invalid, "Login completed: INVALID");
    default:
        return Code::NoAnswer;
    }
}

bool QuazalLoginAsync::Finish()
{
    const LoginResult::Code outcome = GetOutcome();
    if (!mHasProfiles)
    {
        mProfiles.clear();
    }
    dbTimeStampedTracefAux("Found %d profiles for account %ws", mProfiles.size(), mRequest.account.name);
    std::vector<UserInfo> profiles;
    for (const Quazal::ProfileListElement& listed : mProfiles)
    {
        const std::u16string& name = listed.ProfileName.GetText();
        dbTimeStampedTracefAux("Found profile: %ws", name);
        StatsEntry best;
        best.matchType = uint8_t(listed.ProfileValue1);
        best.army = uint8_t(listed.ProfileValue2);
        best.level = listed.ProfileValue3;
        const UserId id{listed.ProfileID};
        profiles.push_back({id, name, true, false, mRequest.controller, {id, name, StatsKind::Best, {best}}});
    }
    if (mSettings.Values.size() > 1)
    {
        StatsInternal::Get().SetReportPolicy(mSettings.Values[1]);
    }
    Complete(outcome, std::move(profiles));
    return false;
}

// Logging out

bool QuazalLogoutAsync::Step()
{
    RendezvousManager* session = RendezvousManager::Instance();
    if (!session || session->GetState() == RendezvousManager::STATE_UNINITIALIZED || session->HasFailed())
    {
        dbTimeStampedTracefAux(session ? "%s - failure, lost connection to server"
                                       : "%s - failure RV Manager was destroyed",
                               Name);
        return Finish();
    }
    switch (mStage)
    {
    case Stage::Start:
        if (IsRequestRunning(SelectProfileAsync::Name) || IsRequestRunning(LoginAsync::Name))
        {
            return true;
        }
        if (IsRequestRunning(Name, this))
        {
            dbTimeStampedTracefAux("%s - failure - logout in progress", Name);
            return Finish();
        }
        LeaveAllChatChannels();
        mStage = Stage::Farewells;
        return true;
    case Stage::Farewells:
        // A selection that was cut short may still be logging its profile in; that one is to be logged out.
        if (!AreFarewellsUnderWay() && !session->IsChangingSession())
        {
            Quazal::CallLogout(mCall.emplace().Begin(Name), session->GetAccountProtocol(), mUserName);
            mStage = Stage::Call;
        }
        return true;
    case Stage::Call:
        if (!mCall->IsInProgress())
        {
            if (session->GetState() != RendezvousManager::STATE_GUEST)
            {
                session->EndSession();
            }
            mStage = Stage::GuestLogin;
        }
        return true;
    case Stage::GuestLogin:
        break;
    }
    if (session->GetState() != RendezvousManager::STATE_GUEST)
    {
        return true;
    }
    dbTimeStampedTracefAux("Account %ws logged out on controller#%d", mInfo.login.account.name,
                           mInfo.controller);
    return Finish();
}

bool QuazalLogoutAsync::Finish()
{
    mObserver.OnLogout(LogoutEvent(mInfo));
    return false;
}

}
