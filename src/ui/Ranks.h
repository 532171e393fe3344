#pragma once

#include <cstdint>
#include <string>

#include "kits/phrase/Localizer.h"

/// As it is made it stands for a rank that isn't known.
struct RankInfo
{
    std::string name = "No Rank";
    std::string texture = "textures\\textures_fe\\No_Rank_Yet";
    LocString displayName = u"?";
    int32_t level = 0;
};

/// Names and images of the levels that players reach with each army, from "data:OnlineConfig/Ranks.lua":
///
///   RankInfo = { { raceID = 0, Ranks = { { name = "", texture = "", level = 1, locstring_id = 1 }, ... } } }
namespace Ranks
{
/// What is incomplete is left out, with a line in the log.
void LoadRankTable();
void UnloadRankTable();

/// Statistics count the sides as the races 100 and 101, which have the ranks of 0 and 1.
const RankInfo& GetRankInfo(int race, int level);
int GetRaceCount();
}
