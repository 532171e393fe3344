#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kits/world/Player.h"
#include "match/MatchPeers.h"
#include "match/lockstep/SynchronizationInterface.h"

class GameObj;

namespace Net
{
class StatsInterface;
}

/// The outcome of a match as it is told to the online service.
struct MatchResults
{
    struct Player
    {
        std::uint64_t profileId = 0;
        PlayerResult result = PlayerResult::Playing;
        std::uint8_t team = 0, race = 0;
        std::uint32_t simPlayerId = 0;
    };

    std::uint32_t scoreRecord = 0; // of the mod
    std::vector<Player> players;
};

/// What the application asks of the network.
///
/// Whoever brings the network derives from this and registers itself. As long as nobody has, there is none:
/// the neutral answers below.
class AppNetwork
{
public:
    enum class Service
    {
        Offline, // and not busy
        Connecting,
        Connected
    };

    /// The lock-step with the other machines.
    struct Match
    {
        std::unique_ptr<SynchronizationInterface> synchronization;
        std::unique_ptr<MatchPeers> peers;
    };

    virtual ~AppNetwork() = default;

    /// Sends and receives what waits.
    virtual void Update() {}

    // The online service.

    virtual Service GetService() const { return Service::Offline; }
    virtual void Login(const std::u16string& /*name*/, const std::u16string& /*password*/) {}
    virtual std::uint64_t GetUserId() const { return 0; } // 0: nobody is logged in

    /// What other machines compare before they join.
    struct VersionInfo
    {
        std::string modName, build, modVersion;
        std::uint32_t application = 0, dataChecksum = 0, simulationChecksum = 0;
        bool isDeveloper = false;
    };
    virtual void SetVersionInfo(const VersionInfo&) {}

    /// Null without statistics.
    virtual Net::StatsInterface* GetStatistics() { return nullptr; }

    // The match that the lobby has set up.

    /// Without a synchronisation there is no such match.
    virtual Match JoinMatch(GameObj&) { return {}; }

    /// It was found in the local network and not through the service.
    virtual bool IsLocalNetworkMatch() const { return false; }
    virtual void ReportResults(const MatchResults&) {}

    /// Not owned. Null brings the neutral answers back.
    static void Register(AppNetwork* network);
    static AppNetwork& Get();
};
