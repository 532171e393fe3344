#pragma once

#include <memory>

#include "app/AppNetwork.h"
#include "net/features/MatchInterface.h"

class LobbyLink;

/// Answers the application from the network manager's features.
class FeatureNetwork : public AppNetwork
{
public:
    FeatureNetwork();
    ~FeatureNetwork() override;

    /// The start-up step: makes the network manager, and the account under which one plays without the online
    /// service.
    static void Start();
    static void Stop();

    Service GetService() const override;
    void Connect() override;
    void Login(const std::u16string& name, const std::u16string& passwordHash) override;
    uint64_t GetUserId() const override;
    void SetVersionInfo(const Net::ModInfo& version) override;
    Net::StatsInterface* GetStatistics() override;

    Match JoinMatch(GameObj& match) override;
    void LeaveMatch() override;
    bool IsMatchHost() const override;
    bool IsLocalNetworkMatch() const override;
    void ReportResults(const Net::MatchResults& results) override;

private:
    std::unique_ptr<LobbyLink> mLink; // while a networked match runs
};

/// A seat shows its user's highest level with that army in this type of match.
class HvnUpdateSlotRankBehavior : public Net::UpdateSlotRankBehavior
{
public:
    explicit HvnUpdateSlotRankBehavior(Net::MatchInterface& lobby) : mLobby(lobby) {}

    void UpdateSlotRank(const Net::SlotInfo& slot, const Net::UserStats& stats, uint8_t& level,
                        uint8_t& matchType) override;

private:
    Net::MatchInterface& mLobby;
};
