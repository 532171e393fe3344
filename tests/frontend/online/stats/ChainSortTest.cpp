/*
 * Checks a sort whose keys build up as columns are clicked. The last key leads, the earlier ones
 * part what it leaves equal, and clicking the leading key again turns it round.
 */
#include "frontend/online/stats/ChainSort.h"

#include <gtest/gtest.h>

TEST(ChainSort, TheLastKeyLeadsAndEarlierOnesPartEquals)
{
    using enum SortPartyStats::Kind;
    const auto team = [](char name, uint8_t type, uint32_t level, uint32_t position) {
        return Net::PartyStats{
            uint64_t(name), {}, {{.matchType = type, .position = position, .level = level}}};
    };
    // The last team has no figures; it comes first in rising and last in falling orders.
    const std::vector<Net::PartyStats> teams = {
        team('a', 5, 2, 9), team('b', 6, 2, 1), team('c', 5, 7, 4), team('d', 5, 2, 3), {'-', {}, {}}};
    const struct
    {
        std::vector<SortPartyStats::Kind> clicks;
        std::string order;
    } cases[] = {
        {{}, "-bdca"},
        {{SortStatsPosition}, "acdb-"},
        {{SortStatsLevel}, "-bdac"},
        {{SortStatsLevel, SortStatsLevel}, "cbda-"},
        {{SortStatsLevel, SortStatsLevel, SortStatsMatchType}, "-cdab"},
        // The chain ends where the level stood, so positions no longer part a and d.
        {{SortStatsLevel, SortStatsMatchType, SortStatsLevel}, "-adbc"},
    };
    // For three clicks on level, level and match type, type 5 (c, d, a) comes before b. Falling
    // levels put c first, and positions 3 and 9 put d before a.
    for (const auto& [clicks, expected] : cases)
    {
        ChainSort chain;
        for (const SortPartyStats::Kind key : clicks)
        {
            chain.Choose(key);
        }
        std::vector<Net::PartyStats> sorted = teams;
        chain.Sort(sorted);
        std::string order;
        for (const Net::PartyStats& each : sorted)
        {
            order += char(each.party);
        }
        EXPECT_EQ(order, expected) << clicks.size() << " clicks";
    }
}
