#pragma once

#include <cstdint>
#include <iterator>

// The types of automatches are 1 to 13; FEHelpers has their names and categories.

constexpr int NoAutomatchType = 0, OneAgainstOne = 1;

/// Players on each side; 1 for what is no such type.
constexpr std::uint32_t MatchTypeTeamSize(int matchType)
{
    constexpr std::uint32_t sizes[] = {1, 1, 2, 3, 4, 2, 3, 4, 2, 2, 3, 2, 2, 3};
    return matchType >= 0 && matchType < std::ssize(sizes) ? sizes[matchType] : 1;
}

/// Players who search together: a whole side in the types for arranged teams, else 1.
constexpr std::uint32_t ArrangedTeamSize(int matchType)
{
    const bool isArranged = matchType >= 5 && matchType != 8 && matchType != 11;
    return isArranged ? MatchTypeTeamSize(matchType) : 1;
}
