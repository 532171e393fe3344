#pragma once

#include "kits/online/OstraRecords.h"

namespace Net
{

struct MatchInfo;

/// The match as the service lists it.
std::unique_ptr<Quazal::OstraMatchGame> BuildMatchGame(const MatchInfo& match, bool withSlotsText);

/// The competition that a match of that type counts for.
Quazal::GatheringHolder& BuildRankingHolder(Quazal::GatheringHolder& holder, uint16_t matchTypeID);

}
