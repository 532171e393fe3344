#pragma once

#include "net/core/Clock.h"
#include "net/online/LoginService.h"
#include "net/online/Services.h"
#include "net/online/session/QuazalAsyncJob.h"

/// The jobs of QuazalLoginService. Each ends in its event, whatever becomes of the connection.
namespace Net
{

/// Logs in as the guest, and asks whether the program needs a patch.
class QuazalConnectAsync final : public AsyncJob, private QuazalAsyncJob
{
public:
    QuazalConnectAsync(LoginService& service, bool isAutomatic, std::string host, uint16_t port);

    bool Step() override;

private:
    enum class Stage
    {
        Start,
        GuestLogin,
        Version,
        Patch
    };

    bool Report(bool succeeded);

    LoginService& mService;
    const std::string mHost;
    const uint16_t mPort;
    ConnectInfo mInfo;
    Quazal::String mPatchName = u"";
    Stage mStage = Stage::Start;
};

/// Proves the account's password, and fetches its profiles. The session stays the guest's.
class QuazalLoginAsync final : public LoginAsync, private QuazalAsyncJob
{
public:
    QuazalLoginAsync(LoginObserver& observer, const LoginResult& request, const std::string& passwordHash);

    bool Step() override;

private:
    enum class Stage
    {
        Start,
        Validation,
        Profiles
    };
    /// What the service answers.
    enum Validation : uint32_t
    {
        AccountValidated = 0,
        UsernameOrPasswordInvalid = 1,
        TermsNotAgreed = 4,
        UnsupportedVersion = 99,
        Invalid = 100
    };

    bool IsExcluded() const;
    LoginResult::Code GetOutcome() const;
    bool Finish();

    const Quazal::String mPasswordHash;
    uint32_t mValidation = Invalid;
    Quazal::ServerProvidedGameSettings mSettings;
    std::vector<Quazal::ProfileListElement> mProfiles;
    bool mHasProfiles = false;
    Stage mStage = Stage::Start;
};

/// Switches the session to a profile, tells the service how others reach this machine, and fetches what the
/// menus show first.
class QuazalSelectProfileAsync final : public SelectProfileAsync
{
public:
    QuazalSelectProfileAsync(LoginObserver& observer, const ProfileSelection& request,
                             std::string passwordHash)
        : SelectProfileAsync(observer, request), mPasswordHash(std::move(passwordHash))
    {}

    bool Step() override;

private:
    /// A stage answers whether the job goes on, and may name the next one.
    using Stage = bool (QuazalSelectProfileAsync::*)(RendezvousManager& session);

    bool Start(RendezvousManager& session);
    bool WaitForFarewells(RendezvousManager& session);
    bool WaitForSession(RendezvousManager& session);
    bool LookUpUser(RendezvousManager& session);
    bool FetchPublicURL(RendezvousManager& session);
    bool RegisterURLs(RendezvousManager& session);
    bool WaitForStatistics(RendezvousManager& session);
    bool WaitForMaps(RendezvousManager& session);
    bool WaitForFriends(RendezvousManager& session);
    bool Finish(RendezvousManager& session);

    const char* FindObstacle(const RendezvousManager* session) const;
    bool GoTo(Stage stage);
    /// `format` may take the job's name.
    bool Fail(const char* format);

    const std::string mPasswordHash;
    const int64_t mStart = GetSteadySeconds();
    Stage mStage = &QuazalSelectProfileAsync::Start;
    UserId mUser = UserId::None;
    std::optional<RendezvousManager::Context> mCall;
};

/// Leaves the chat channels, and takes the session back to the guest.
class QuazalLogoutAsync final : public LogoutAsync
{
public:
    QuazalLogoutAsync(LoginObserver& observer, const LogoutInfo& info, std::u16string userName)
        : LogoutAsync(observer, info), mUserName(std::move(userName))
    {}

    bool Step() override;

private:
    enum class Stage
    {
        Start,
        Farewells,
        Call,
        GuestLogin
    };

    bool Finish();

    const std::u16string mUserName;
    std::optional<RendezvousManager::Context> mCall;
    Stage mStage = Stage::Start;
};

// What the jobs share.

void LeaveAllChatChannels();
/// Channels are still being left, or friends told.
bool AreFarewellsUnderWay();
/// Whispers to the user's friends that he has come or gone.
void TellFriends(UserId user, RelationshipCode news);

}
