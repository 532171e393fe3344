#pragma once

#include <algorithm>
#include <cstdint>

#include "kits/link/MatchType.h"

// The form searches for automatches alone, so basic matches stand for "none".

constexpr int NoAutomatchType = MatchType::Basic;

/// Players on each side; 1 for what is no automatch.
inline uint32_t MatchTypeTeamSize(int matchType)
{
    return uint32_t(std::max<size_t>(1, MatchType::GetPlayersOnSide(matchType)));
}

/// Players who search together: a whole side in the types for arranged teams, else 1.
inline uint32_t ArrangedTeamSize(int matchType)
{
    return MatchType::IsForArrangedTeams(matchType) ? MatchTypeTeamSize(matchType) : 1;
}
