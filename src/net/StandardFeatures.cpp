#include "net/StandardFeatures.h"

#include "kits/host/Options.h"
#include "net/core/NetworkManager.h"
#include "net/core/WinTransport.h"
#include "net/download/DownloadInternal.h"
#include "net/features/MessageInternal.h"
#include "net/features/account/AccountInternal.h"
#include "net/features/account/AccountManagementInternal.h"
#include "net/features/account/AchievementInternal.h"
#include "net/features/account/ChatInternal.h"
#include "net/features/account/LeaderboardInternal.h"
#include "net/features/account/NewsInternal.h"
#include "net/features/account/RelationshipInternal.h"
#include "net/features/account/VoiceInternal.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/lobby/InvitationInternal.h"
#include "net/features/lobby/MatchInternal.h"
#include "net/features/lobby/StatsInternal.h"
#include "net/features/matchmaking/AutomatchInternal.h"
#include "net/features/matchmaking/QuickMatchInternal.h"
#include "net/features/party/PartyInternal.h"
#include "net/online/ServiceLayer.h"
#include "net/online/client/QuazalService.h"
#include "net/online/session/RendezvousManager.h"
#include "net/session/SessionManager.h"

namespace Net
{

namespace
{

/// Sessions that work within the network manager's update: only there, or besides on their thread, which
/// keeps them alive while no frames are made.
class SessionsOnMainThread : public SessionManager, public AsyncJob
{
public:
    using SessionManager::operator new;
    using SessionManager::operator delete;

    SessionsOnMainThread(std::unique_ptr<Wire> wire, Ticks ticks)
        : SessionManager(std::move(wire), ticks), AsyncJob("SessionManager"), mTicks(ticks)
    {}

    bool Step() override
    {
        if (mTicks == Ticks::ByCaller)
        {
            PollOnce();
        }
        else
        {
            ProcessSessions();
        }
        return true;
    }

private:
    const Ticks mTicks;
};

// What has been made so far.

NetworkManager& Manager()
{
    return *NetworkManager::Get();
}

ServiceLayer& Services()
{
    return static_cast<ServiceLayer&>(*Manager().GetService());
}

}

StandardFeatures::StandardFeatures() : mServices(QuazalService::CreateServices()) {}

StandardFeatures::StandardFeatures(std::unique_ptr<Wire> wire, std::unique_ptr<ServiceLayer> services)
    : mWire(std::move(wire)), mServices(std::move(services))
{}

StandardFeatures::~StandardFeatures() = default;

std::unique_ptr<ServiceInterface> StandardFeatures::CreateService()
{
    return std::move(mServices);
}

Feature<AccountInterface> StandardFeatures::CreateAccount()
{
    return std::make_unique<AccountInternal>(Services(), Manager().GetDatastore());
}

Feature<NewsInterface> StandardFeatures::CreateNews()
{
    return std::make_unique<NewsInternal>(*Services().news, AccountInternal::Get(), Manager().GetDatastore());
}

Feature<ChatInterface> StandardFeatures::CreateChat()
{
    return std::make_unique<ChatInternal>(*Services().chat, AccountInternal::Get());
}

Feature<RelationshipInterface> StandardFeatures::CreateRelationship()
{
    return std::make_unique<RelationshipInternal>(*Services().relationship, AccountInternal::Get());
}

Feature<LeaderboardInterface> StandardFeatures::CreateLeaderboard()
{
    return std::make_unique<LeaderboardInternal>(*Services().leaderboard, AccountInternal::Get());
}

Feature<AchievementInterface> StandardFeatures::CreateAchievement()
{
    return std::make_unique<AchievementInternal>();
}

Feature<AdvertisementInterface> StandardFeatures::CreateAdvertisement()
{
    return std::make_unique<AdvertisementInternal>(*Services().advertisement, AccountInternal::Get(),
                                                   ChatInternal::Get(), Manager().GetDatastore());
}

Feature<MessageInterface> StandardFeatures::CreateMessage()
{
    return std::make_unique<MessageInternal>();
}

Feature<StatsInterface> StandardFeatures::CreateStats()
{
    return std::make_unique<StatsInternal>(*Services().stats);
}

Feature<AccountManagementInterface> StandardFeatures::CreateAccountManagement()
{
    return std::make_unique<AccountManagementInternal>(Services(), Manager().GetDatastore());
}

Feature<InvitationInterface> StandardFeatures::CreateInvitation()
{
    return std::make_unique<InvitationInternal>(Services(), AccountInternal::Get(),
                                                AdvertisementInternal::Get());
}

Feature<DownloadInterface> StandardFeatures::CreateDownload()
{
    return std::make_unique<DownloadInternal>(Manager());
}

Feature<SessionManager> StandardFeatures::CreateSessionManager()
{
    using Ticks = SessionManager::Ticks;
    const Ticks ticks = mWire ? Ticks::ByCaller : Ticks::OnOwnThread;
    if (!mWire)
    {
        int port = 0;
        Plat::Options::Get("port", port);
        mWire = std::make_unique<WinTransport>(uint16_t(port));
    }
    Feature<SessionManager> sessions;
    if (ticks == Ticks::OnOwnThread && Manager().UseSessionThread())
    {
        sessions = std::make_unique<SessionManager>(std::move(mWire));
    }
    else
    {
        sessions = std::make_unique<SessionsOnMainThread>(std::move(mWire), ticks);
    }
    NatTraversal::Install(sessions.object->GetTransport(),
                          []() -> NatSession* { return RendezvousManager::Instance(); });
    return sessions;
}

Feature<MatchInterface> StandardFeatures::CreateMatch()
{
    return std::make_unique<MatchInternal>(MatchInternal::Neighbours{
        Services(), *Manager().GetSessionManager(), AccountInternal::Get(),
        *Manager().GetLeaderboardInterface(), AdvertisementInternal::Get(), MessageInternal::Get()});
}

Feature<AutomatchInterface> StandardFeatures::CreateAutomatch()
{
    return std::make_unique<AutomatchInternal>(AutomatchInternal::Neighbours{
        *Services().automatch, AccountInternal::Get(), ChatInternal::Get(),
        *Manager().GetLeaderboardInterface(), AdvertisementInternal::Get(), MatchInternal::Get()});
}

Feature<PartyInterface> StandardFeatures::CreateParty()
{
    return std::make_unique<PartyInternal>(PartyContext::Neighbours{
        *Services().party, *Manager().GetSessionManager(), AccountInternal::Get(), MessageInternal::Get()});
}

Feature<QuickMatchInterface> StandardFeatures::CreateQuickMatch()
{
    return std::make_unique<QuickMatchInternal>(AdvertisementInternal::Get(), MatchInternal::Get(),
                                                *Manager().GetMessageInterface());
}

Feature<VoiceInterface> StandardFeatures::CreateVoice()
{
    return std::make_unique<VoiceInternal>(*Services().voice);
}

}
