#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "match/MatchPeers.h"
#include "match/lockstep/SynchronizationInterface.h"

class GameObj;

namespace Net
{
class StatsInterface;
struct MatchResults;
struct ModInfo;
}

/// What the application asks of the network, while there is a network manager.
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

    // The online service.

    virtual Service GetService() const = 0;
    virtual void Connect() = 0;
    virtual void Login(const std::u16string& name, const std::u16string& passwordHash) = 0;
    virtual uint64_t GetUserId() const = 0; // 0: no profile is selected

    /// What other machines compare before they join.
    virtual void SetVersionInfo(const Net::ModInfo& version) = 0;

    /// Null without statistics.
    virtual Net::StatsInterface* GetStatistics() = 0;

    // The match that the lobby has set up.

    /// Without a synchronisation there is no such match.
    virtual Match JoinMatch(GameObj& match) = 0;
    /// After the end of every match, networked or not, and when it can't start.
    virtual void LeaveMatch() = 0;

    virtual bool IsMatchHost() const = 0;
    /// The online service doesn't know it.
    virtual bool IsLocalNetworkMatch() const = 0;
    virtual void ReportResults(const Net::MatchResults& results) = 0;

    /// For tests; not owned. Null brings the FeatureNetwork back.
    static void Register(AppNetwork* network);
    static AppNetwork& Get();
};
