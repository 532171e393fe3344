#pragma once

#include "frontend/core/CollapsibleListPanel.h"
#include "frontend/online/stats/LeaderboardRequest.h"
#include "net/core/Listener.h"

/// The first five of a board by one statistic. Its rows stay until the next answer has come.
class TopLeaderboardPanel final : public CollapsibleListPanel, private Net::LeaderboardListener
{
public:
    /// The prefix stands before the names of the widgets in its rows.
    TopLeaderboardPanel(std::string listName, std::string prefix)
        : CollapsibleListPanel(std::move(listName), OneOpen), mPrefix(std::move(prefix))
    {}

    void Request(Net::Statistic statistic, uint32_t race, uint32_t matchType);

private:
    void OnLeaderboardEvent(const Net::LeaderboardEvent& event) override;

    std::string mPrefix;
    Net::Statistic mStatistic = Net::Statistic::None;
    LeaderboardRequest mRequest;
};
