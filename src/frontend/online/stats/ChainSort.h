#pragma once

#include <vector>

#include "net/features/UserStats.h"

/// One key that teams are sorted by, with its direction.
struct SortPartyStats
{
    enum Kind : int
    {
        SortStatsPosition = 1,
        SortStatsLevel = 2,
        SortStatsMatchType = 3,
        SortStatsFaction = 4
    };

    /// By their first entries. 1: the first team goes first, -1: the second, 0: they are alike.
    int Compare(const Net::PartyStats& first, const Net::PartyStats& second) const;
    int Key(const Net::StatsEntry& entry) const;

    Kind kind;
    bool isDescending = false;
};

/// The order of a player's teams: by the key that was chosen last, and among equals by those chosen before.
class ChainSort
{
public:
    /// The first key turns round. Another one becomes the first, ascending; where it stood before, the chain
    /// ends.
    void Choose(SortPartyStats::Kind kind);

    bool IsDescending() const { return mKeys.front().isDescending; }
    void Sort(std::vector<Net::PartyStats>& teams) const;

private:
    std::vector<SortPartyStats> mKeys = {{SortPartyStats::SortStatsPosition}};
};
