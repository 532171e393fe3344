#include "frontend/online/stats/ChainSort.h"

#include <algorithm>

int SortPartyStats::Key(const Net::StatsEntry& entry) const
{
    switch (kind)
    {
    case SortStatsPosition:
        return int(entry.position);
    case SortStatsLevel:
        return int(entry.level);
    case SortStatsMatchType:
        return entry.matchType;
    default:
        return entry.army;
    }
}

int SortPartyStats::Compare(const Net::PartyStats& first, const Net::PartyStats& second) const
{
    // No entry is less than any.
    const auto keyOf = [this](const Net::PartyStats& team) {
        return team.entries.empty() ? std::nullopt : std::optional(Key(team.entries.front()));
    };
    const std::optional<int> a = keyOf(first), b = keyOf(second);
    if (a == b)
    {
        return 0;
    }
    if ((a < b) != isDescending)
    {
        return 1;
    }
    return -1;
}

void ChainSort::Choose(SortPartyStats::Kind kind)
{
    if (mKeys.front().kind == kind)
    {
        mKeys.front().isDescending = !mKeys.front().isDescending;
        return;
    }
    mKeys.erase(std::ranges::find(mKeys, kind, &SortPartyStats::kind), mKeys.end());
    mKeys.insert(mKeys.begin(), {kind});
}

void ChainSort::Sort(std::vector<Net::PartyStats>& teams) const
{
    std::ranges::stable_sort(teams, [this](const Net::PartyStats& first, const Net::PartyStats& second) {
        for (const SortPartyStats& key : mKeys)
        {
            if (const int order = key.Compare(first, second))
            {
                return order > 0;
            }
        }
        return false;
    });
}
