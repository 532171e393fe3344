#include "app/FeatureNetwork.h"

#include <algorithm>

#include "app/GameAppData.h"
#include "app/config/AppConfigFiles.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/link/GameSettings.h"
#include "kits/script/LuaConfig.h"
#include "match/GameObj.h"
#include "match/lockstep/P2PNetworkSynchronization.h"
#include "match/peers/LobbyLink.h"
#include "match/peers/NetworkPeers.h"
#include "match/setup/GameInfo.h"
#include "net/StandardFeatures.h"
#include "net/core/NetworkManager.h"
#include "net/download/NetAccessors.h"
#include "net/features/AccountInterface.h"
#include "net/features/AccountManagementInterface.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/MessageInterface.h"

namespace
{
Net::NetworkManager& TheNetwork()
{
    return *Net::NetworkManager::Get();
}

void LoadBadWords(Net::ChatInterface& chat)
{
    LuaConfig file;
    if (!LuaConfigSave::LoadLua(file, "data:OnlineConfig\\Badwords.lua") || !file.PushTable("Badwords"))
    {
        return;
    }
    std::vector<std::u16string> words;
    for (auto entry = file.IterateBegin(); entry != file.IterateEnd(); ++entry)
    {
        if (std::string word; entry.GetString(word) && !word.empty())
        {
            words.push_back(Fault::ToWide(word));
        }
    }
    chat.SetFilterWords(std::move(words));
}

void PrepareDefaultAccount(Net::NetworkManager& network)
{
    struct Answer : Net::AccountManagementListener
    {
        void OnAccountManagementEvent(const Net::AccountManagementEvent& event) override
        {
            hasCome |= event.GetType() == Net::CreateAccountEvent::Type;
        }
        bool hasCome = false;
    } answer;

    Net::AccountCreateInfo account;
    account.name = u"%%%DefaultAccountName%%%";
    account.isOffline = true;
    network.GetAccountManagementInterface()->CreateAccount(account);
    constexpr int MaxUpdates = 100; // a bound; one update is normally enough
    for (int i = 0; i < MaxUpdates && !answer.hasCome; ++i)
    {
        network.Update();
    }
}

/// Logging in again would cost a player his seat in a lobby, and disturb a match.
bool IsReconnectAllowed()
{
    const GameAppData* app = GameAppData::Get();
    return (!app || app->state == GameAppData::InFrontEnd) && TheNetwork().GetMatchInterface()->IsIdle();
}

/// Creates and destroys the message channels once. Their users create them again when needed.
void TryChannels(Net::MessageInterface& messages)
{
    constexpr const char* channels[] = {"SMSG", "GMCC", "GOBJ", "MODM", "SYNC"};
    for (const char* channel : channels)
    {
        messages.CreateChannel(dbChannel(channel), true, true);
    }
    for (const char* channel : channels)
    {
        messages.DestroyChannel(dbChannel(channel));
    }
}

FeatureNetwork featureNetwork;
AppNetwork* appNetwork = &featureNetwork;
}

void AppNetwork::Register(AppNetwork* network)
{
    appNetwork = network ? network : &featureNetwork;
}

AppNetwork& AppNetwork::Get()
{
    return *appNetwork;
}

FeatureNetwork::FeatureNetwork() = default;
FeatureNetwork::~FeatureNetwork() = default;

void FeatureNetwork::Start()
{
    Net::NetworkManager::Settings settings;
    settings.game = GetGameSettings();
    Utf8ToWide(AppConfigFiles::Get()->language, settings.language);
    settings.downloadProgram = u"OstraDownloader/OstraDownloader.exe";
    Net::NetworkManager::Create(settings, std::make_unique<Net::StandardFeatures>(),
                                {std::make_unique<NetFileAccessor>("cache"),
                                 std::make_unique<NetMemoryAccessor>(MemPoolShared("NetServicePool")),
                                 std::make_unique<NetMemoryAccessor>(MemPoolShared("NetSessionPool"))});

    Net::NetworkManager& network = TheNetwork();
    LoadBadWords(*network.GetChatInterface());
    PrepareDefaultAccount(network);
    Net::MatchInterface& lobby = *network.GetMatchInterface();
    lobby.SetUpdateSlotRankBehavior(std::make_unique<HvnUpdateSlotRankBehavior>(lobby));
    TryChannels(*network.GetMessageInterface());
    SetAutoReconnectAllowed(IsReconnectAllowed);
}

void FeatureNetwork::Stop()
{
    SetAutoReconnectAllowed(nullptr);
    featureNetwork.mLink.reset();
    Net::NetworkManager::Destroy();
}

// The online service --------------------------------------------------------------------------------------

AppNetwork::Service FeatureNetwork::GetService() const
{
    const Net::AccountInterface& account = *TheNetwork().GetAccountInterface();
    if (account.IsConnecting())
    {
        return Service::Connecting;
    }
    if (account.IsConnected())
    {
        return Service::Connected;
    }
    return Service::Offline;
}

void FeatureNetwork::Connect()
{
    TheNetwork().GetAccountInterface()->Connect();
}

void FeatureNetwork::Login(const std::u16string& name, const std::u16string& passwordHash)
{
    TheNetwork().GetAccountInterface()->LoginWithPasswordHash(Net::LocalController, name, passwordHash);
}

uint64_t FeatureNetwork::GetUserId() const
{
    Net::UserInfo user;
    TheNetwork().GetAccountInterface()->GetLocalUser(Net::LocalController, user);
    return uint64_t(user.id);
}

void FeatureNetwork::SetVersionInfo(const Net::ModInfo& version)
{
    TheNetwork().GetAdvertisementInterface()->SetVersionInfo(version);
}

Net::StatsInterface* FeatureNetwork::GetStatistics()
{
    return TheNetwork().GetStatsInterface();
}

// The match -----------------------------------------------------------------------------------------------

AppNetwork::Match FeatureNetwork::JoinMatch(GameObj& match)
{
    // The setup names the stations and not the lobby: every machine has the same setup, but one may have
    // heard of a departure that another hasn't.
    std::vector<StationId> stations;
    for (const GameInfo::PlayerSlot& slot : match.GetInfo().players)
    {
        if (slot.IsHuman())
        {
            stations.push_back(slot.stationId);
        }
    }
    Net::MatchInterface& lobby = *TheNetwork().GetMatchInterface();
    Net::StationInfo local;
    if (!lobby.IsConnected() || !lobby.GetLocalStation(local) || !std::ranges::count(stations, local.id))
    {
        return {};
    }
    mLink.reset();
    mLink = std::make_unique<LobbyLink>(TheNetwork(), std::move(stations));
    auto lockstep = std::make_unique<P2PNetworkSynchronization>(*mLink);
    for (const StationId station : mLink->GetStations())
    {
        lockstep->RegisterPeer(station, station == local.id);
    }
    return {std::move(lockstep), std::make_unique<NetworkPeers>(*mLink, match)};
}

void FeatureNetwork::LeaveMatch()
{
    mLink.reset();
    Net::MatchInterface& lobby = *TheNetwork().GetMatchInterface();
    if (lobby.IsConnected())
    {
        lobby.Disconnect(); // that of a skirmish; a networked match has done it itself
    }
    if (lobby.IsDisconnecting())
    {
        TheNetwork().Update(); // the others hear it now
    }
}

bool FeatureNetwork::IsMatchHost() const
{
    return TheNetwork().GetMatchInterface()->IsHost();
}

bool FeatureNetwork::IsLocalNetworkMatch() const
{
    Net::MatchInfo match;
    return TheNetwork().GetMatchInterface()->GetMatchInfo(match) &&
           match.service != Net::AdvertisementInfo::Service::Online;
}

void FeatureNetwork::ReportResults(const Net::MatchResults& results)
{
    TheNetwork().GetMatchInterface()->ReportMatchResults(Net::LocalController, results);
}

void HvnUpdateSlotRankBehavior::UpdateSlotRank(const Net::SlotInfo& slot, const Net::UserStats& stats,
                                               uint8_t& level, uint8_t& matchType)
{
    Net::MatchInfo match;
    if (!slot.HasRank() || !mLobby.GetMatchInfo(match))
    {
        return;
    }
    matchType = uint8_t(match.matchType);
    uint32_t highest = 1;
    for (const Net::StatsEntry& entry : stats.entries)
    {
        if (entry.army == slot.army && entry.matchType == matchType)
        {
            highest = std::max(highest, entry.level);
        }
    }
    level = uint8_t(highest);
}
