#include "net/core/NetworkManager.h"

#include <utility>

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/link/GameSettings.h"
#include "net/core/Machine.h"

namespace Net
{

namespace
{
NetworkManager*& TheManager()
{
    static NetworkManager* managers[MaxMachines] = {};
    return managers[GetSelectedMachine()];
}
}

NetworkManager* NetworkManager::Create(const Settings& settings, std::unique_ptr<CreateAccessor> factory,
                                       Accessors accessors)
{
    if (TheManager())
    {
        return nullptr;
    }
    dbTimeStampedTracefAux("NetworkManager::Create - creating network manager");
    SetServiceMemoryAccessor(std::move(accessors.serviceMemory));
    SetSessionMemoryAccessor(std::move(accessors.sessionMemory));
    // Features ask for it while they are made.
    TheManager() = new NetworkManager(settings, std::move(accessors.cacheFiles));
    if (factory)
    {
        TheManager()->MakeFeatures(*factory);
    }
    return TheManager();
}

NetworkManager* NetworkManager::Get()
{
    return TheManager();
}

void NetworkManager::Destroy()
{
    if (TheManager())
    {
        dbTimeStampedTracefAux("NetworkManager::Destroy - destroying network manager");
        delete TheManager(); // features ask for it until they are gone
        TheManager() = nullptr;
        SetServiceMemoryAccessor(nullptr);
        SetSessionMemoryAccessor(nullptr);
    }
}

NetworkManager::NetworkManager(const Settings& settings, std::unique_ptr<FileAccessor> cacheFiles)
    : mSettings(settings), mReconnectPolicy(settings.game ? settings.game->CreateReconnectPolicy() : nullptr),
      mDatastore(cacheFiles ? std::move(cacheFiles)
                            : std::make_unique<StandardFileAccessor>(settings.cacheFolder))
{}

void NetworkManager::MakeFeatures(CreateAccessor& factory)
{
    mService = factory.CreateService();
    mAccount = factory.CreateAccount().object;
    mNews = factory.CreateNews().object;
    mChat = factory.CreateChat().object;
    mRelationship = factory.CreateRelationship().object;
    const auto leaderboard = factory.CreateLeaderboard();
    mLeaderboard = leaderboard.object;
    mAchievement = factory.CreateAchievement().object;
    const auto advertisement = factory.CreateAdvertisement();
    mAdvertisement = advertisement.object;
    mMessage = factory.CreateMessage().object;
    mStats = factory.CreateStats().object;
    mAccountManagement = factory.CreateAccountManagement().object;
    const auto invitation = factory.CreateInvitation();
    mInvitation = invitation.object;
    mDownload = factory.CreateDownload().object;

    const auto sessionManager = factory.CreateSessionManager();
    mSessionManager = sessionManager.object;

    const auto match = factory.CreateMatch();
    mMatch = match.object;
    const auto automatch = factory.CreateAutomatch();
    mAutomatch = automatch.object;
    const auto party = factory.CreateParty();
    mParty = party.object;
    const auto quickMatch = factory.CreateQuickMatch();
    mQuickMatch = quickMatch.object;
    const auto voice = factory.CreateVoice();
    mVoice = voice.object;

    for (AsyncJob* job : {sessionManager.job, advertisement.job, match.job, automatch.job, party.job,
                          quickMatch.job, voice.job, invitation.job, leaderboard.job})
    {
        mFeatureDriver.StartJob(job);
    }
}

NetworkManager::~NetworkManager()
{
    if (mService)
    {
        mService->Disconnect();
    }
    // One by one instead of by themselves: those that still live may ask for those that don't, and then get
    // null.
    mVoice.reset();
    mQuickMatch.reset();
    mParty.reset();
    mAutomatch.reset();
    mMatch.reset();
    mSessionManager.reset();
    mDownload.reset();
    mInvitation.reset();
    mAccountManagement.reset();
    mStats.reset();
    mMessage.reset();
    mAdvertisement.reset();
    mAchievement.reset();
    mLeaderboard.reset();
    mRelationship.reset();
    mChat.reset();
    mNews.reset();
    mAccount.reset();
    mFeatureDriver.RemoveAll();
    mCacheDriver.RemoveAll();
    mOnlineDriver.RemoveAll();
    mDatastore.Uninitialize(); // the features leave their last data there
}

void NetworkManager::Update()
{
    AssertMainThread();
    mOnlineDriver.Update();
    mCacheDriver.Update();
    mFeatureDriver.Update();
    if (mService)
    {
        mService->Update();
    }
}

std::vector<std::string> NetworkManager::GetRunningJobNames() const
{
    std::vector<AsyncJob*> jobs = mOnlineDriver.GetJobs();
    for (AsyncJob* cache : mCacheDriver.GetJobs())
    {
        if (const auto* driver = dynamic_cast<const AsyncJobDriver*>(cache))
        {
            const auto fetches = driver->GetJobs();
            jobs.insert(jobs.end(), fetches.begin(), fetches.end());
        }
    }
    std::vector<std::string> names;
    for (const AsyncJob* job : jobs)
    {
        names.push_back(job->GetName());
    }
    return names;
}

bool NetworkManager::GetLongestPendingCall(std::string& name, uint32_t& milliseconds) const
{
    name.clear();
    milliseconds = 0;
    return mService && mService->GetLongestPendingCall(name, milliseconds);
}

bool NetworkManager::UseSessionThread() const
{
    return !Plat::Options::Exist("nosessionthread");
}

bool NetworkManager::AllowsAutoReconnect() const
{
    return !mReconnectPolicy || mReconnectPolicy->AllowsAutoReconnect();
}

}
