#include "frontend/core/DirectMatch.h"

#include "app/StatsReports.h"
#include "kits/calc/ByteBuffer.h"
#include "kits/fault/Fault.h"
#include "kits/host/Time.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "kits/vault/ByteStream.h"
#include "kits/vault/Chunky.h"
#include "match/GameObj.h"
#include "match/lockstep/P2PNetworkSynchronization.h"
#include "match/peers/NetworkPeers.h"
#include "match/setup/GameInfo.h"
#include "net/core/NetworkManager.h"
#include "world/WorldManager.h"

namespace
{
constexpr std::uint64_t SessionId = 1; // who joins knows the address, not the match
constexpr std::uint32_t Channel = dbChannel("LOBY");

enum MessageKind : std::uint32_t
{
    Introduction = 0, // name, race, team
    Setup = 1         // scenario; the stations of the slots; the setup as saved games hold it
};

/// Only machines with the same game come to the same world.
std::string GetVersion()
{
    return Fault::Format("%08x %08x", ModInterface::i()->SetupGet()->GetChecksum(),
                         StatsReports::CalculateFileCrc());
}
}

class DirectMatch::Listener : public PeerLink::Listener
{
public:
    explicit Listener(DirectMatch& match) : PeerLink::Listener(match.mLink), mMatch(match) {}

private:
    void OnPeerMessage(std::uint32_t channel, StationId sender, PeerLink::Payload payload) override
    {
        ByteReader in(payload);
        std::uint32_t kind = 0;
        if (channel != Channel || !in.ReadU32(kind))
        {
            return;
        }
        if (kind == Introduction)
        {
            mMatch.OnIntroduction(sender, in);
        }
        else if (kind == Setup && sender == mLink.GetHost())
        {
            mMatch.OnSetup(in);
        }
    }
    void OnStationLeft(StationId station, bool isLocal, PeerLink::Cause) override
    {
        mMatch.mPlayers.erase(station);
        mMatch.mHasFailed = mMatch.mHasFailed || isLocal || (station == mMatch.mHost && !mMatch.mSetup);
    }

    DirectMatch& mMatch;
};

DirectMatch::DirectMatch()
    : mLink(*Net::NetworkManager::Get()->GetSessionManager(),
            static_cast<Net::MessageInternal&>(*Net::NetworkManager::Get()->GetMessageInterface()),
            GetVersion()),
      mListener(std::make_unique<Listener>(*this))
{
    AppNetwork::Register(this);
}

DirectMatch::~DirectMatch()
{
    AppNetwork::Register(nullptr);
}

bool DirectMatch::Host(const std::string& name)
{
    if (!mLink.Host(SessionId))
    {
        return false;
    }
    mLink.Show(name);
    return true;
}

bool DirectMatch::Join(const std::string& address)
{
    const bool hasPort = address.find(':') != std::string::npos;
    return mLink.Join(SessionId, "WINaddr:" + address + (hasPort ? ";" : ":6112;"));
}

void DirectMatch::JoinByName(const std::string& name, int seconds)
{
    mLink.JoinWhenFound(name);
    mSearchEnd = Plat::Time::GetSeconds() + seconds;
}

void DirectMatch::Update()
{
    mLink.Update();
    if (mHost == StationId::None && mLink.IsConnected())
    {
        mHost = mLink.GetHost();
        mSearchEnd = INT64_MAX;
    }
    if (Plat::Time::GetSeconds() > mSearchEnd)
    {
        mHasFailed = true;
    }
}

// Who is there --------------------------------------------------------------------------------------------

void DirectMatch::Introduce(const Player& player)
{
    mPlayers[mLink.GetLocalStation()] = player;
    ByteBuffer message;
    message.WriteU32(Introduction);
    message.WriteWideString(player.name);
    message.WriteString(player.race);
    message.WriteU32(player.team);
    mLink.SendToAll(Channel, message.GetBytes());
}

int DirectMatch::GetClientCount() const
{
    return std::max(int(mLink.GetStations().size()) - 1, 0);
}

bool DirectMatch::AreAllReady() const
{
    const std::vector<StationId> stations = mLink.GetStations();
    return std::all_of(stations.begin(), stations.end(),
                       [this](StationId station) { return mPlayers.count(station) != 0; });
}

void DirectMatch::OnIntroduction(StationId sender, ByteReader& in)
{
    constexpr std::size_t longest = 32;
    Player player;
    if (in.ReadWideString(player.name) && in.ReadString(player.race) && in.ReadU32(player.team) &&
        !player.name.empty() && player.name.size() <= longest)
    {
        mPlayers[sender] = std::move(player);
    }
}

// The setup -----------------------------------------------------------------------------------------------

bool DirectMatch::AssignPlayers(GameInfo& info)
{
    if (mPlayers.size() > info.players.size())
    {
        return false;
    }
    std::size_t index = 0;
    for (const auto& [station, player] : mPlayers)
    {
        GameInfo::PlayerSlot& slot = info.players[index++];
        slot.type = station == mLink.GetLocalStation() ? GameInfo::LocalHuman : GameInfo::RemoteHuman;
        slot.name = player.name;
        slot.raceName = player.race;
        slot.team = player.team;
        slot.stationId = station;
        slot.profileId = index; // which only has to be somebody's own within the match
        slot.ready = true;
    }
    info.localStationId = mLink.GetLocalStation();
    return true;
}

bool DirectMatch::SendSetup(const GameInfo& info)
{
    ByteVector setup;
    {
        RamStream stream(setup);
        Chunky chunks(stream);
        info.WriteChunk(chunks);
    }

    ByteBuffer message;
    message.WriteU32(Setup);
    message.WriteString(info.scenario.baseName);
    for (const GameInfo::PlayerSlot& slot : info.players)
    {
        message.WriteU64(std::uint64_t(slot.stationId));
        message.WriteU64(slot.profileId);
    }
    mLink.Close();
    return message.WriteBytes(setup) && mLink.SendToAll(Channel, message.GetBytes());
}

void DirectMatch::OnSetup(ByteReader& in)
{
    auto info = std::make_unique<GameInfo>();
    std::string name;
    in.ReadString(name);
    const ScenarioDesc scenario = WorldManager::Get()->GetScenarioDesc(name, true, -1);
    std::vector<std::pair<StationId, std::uint64_t>> owners(std::size_t(scenario.GetPlayerCount()));
    for (auto& [station, profile] : owners)
    {
        std::uint64_t id = 0;
        in.ReadU64(id);
        in.ReadU64(profile);
        station = StationId(id);
    }
    ByteVector setup;
    if (scenario.IsNull() || !in.ReadBytes(setup))
    {
        dbTimeStampedTracefAux("NET -- the host's setup is damaged, or its map '%s' unknown", name);
        return;
    }
    try
    {
        RamStream stream(setup);
        Chunky chunks(stream);
        info->LoadFromSaveGame(chunks);
    }
    catch (const std::exception& error)
    {
        dbTimeStampedTracefAux("NET -- the host's setup is damaged: %s", error.what());
        return;
    }
    if (info->players.size() != owners.size())
    {
        dbTimeStampedTracefAux("NET -- the host's setup does not fit its map");
        return;
    }
    info->SetScenario(scenario);
    info->localStationId = mLink.GetLocalStation();
    for (std::size_t i = 0; i < owners.size(); ++i)
    {
        GameInfo::PlayerSlot& slot = info->players[i];
        std::tie(slot.stationId, slot.profileId) = owners[i];
        if (slot.IsPlayer())
        {
            const bool isHere = slot.stationId == info->localStationId;
            slot.type = isHere ? GameInfo::LocalHuman : GameInfo::RemoteHuman;
        }
    }
    mSetup = std::move(info);
}

bool DirectMatch::TakeSetup(GameInfo& info)
{
    if (!mSetup)
    {
        return false;
    }
    info = std::move(*std::exchange(mSetup, nullptr));
    return true;
}

AppNetwork::Match DirectMatch::JoinMatch(GameObj& match)
{
    if (!mLink.IsConnected())
    {
        return {};
    }
    auto lockstep = std::make_unique<P2PNetworkSynchronization>(mLink);
    for (const GameInfo::PlayerSlot& slot : match.GetInfo().players)
    {
        if (slot.IsPlayer())
        {
            lockstep->RegisterPeer(slot.stationId, slot.stationId == mLink.GetLocalStation());
        }
    }
    return {std::move(lockstep), std::make_unique<NetworkPeers>(mLink, match)};
}
