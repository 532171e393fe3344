#include "kits/link/MatchType.h"

namespace MatchType
{

const Info* Find(int type)
{
    using namespace MatchCategory;
    static constexpr Info infos[Count] = {
        {u"BASIC_MATCH", Classic},
        {u"AUTOMATCH_1VS1", Classic, 1},
        {u"AUTOMATCH_2VS2", Classic, 2},
        {u"AUTOMATCH_3VS3", Classic, 3},
        {u"AUTOMATCH_4VS4", Classic, 4},
        {u"AUTOMATCH_TEAM_2VS2", Classic, 2, true},
        {u"AUTOMATCH_TEAM_3VS3", Classic, 3, true},
        {u"AUTOMATCH_TEAM_4VS4", Classic, 4, true},
        {u"ASSAULT_AUTOMATCH_2VS2", MatchCategory::Assault, 2},
        {u"ASSAULT_AUTOMATCH_TEAM_2VS2", MatchCategory::Assault, 2, true},
        {u"ASSAULT_AUTOMATCH_TEAM_3VS3", MatchCategory::Assault, 3, true},
        {u"ZEZEREREDUV_AUTOMATCH_2VS2", MatchCategory::Zezerereduv, 2},
        {u"ZEZEREREDUV_AUTOMATCH_TEAM_2VS2", MatchCategory::Zezerereduv, 2, true},
        {u"ZEZEREREDUV_AUTOMATCH_TEAM_3VS3", MatchCategory::Zezerereduv, 3, true},
        {u"CLASSIC_COOP_SKIRMISH", Skirmish},
        {u"ASSAULT", MatchCategory::Assault},
        {u"ZEZEREREDUV", MatchCategory::Zezerereduv},
        {u"STONEWALL", MatchCategory::Stonewall},
    };
    return type >= 0 && type < Count ? &infos[type] : nullptr;
}

bool IsForArrangedTeams(int type)
{
    const Info* info = Find(type);
    return info && info->isForArrangedTeams;
}

size_t GetPlayersOnSide(int type)
{
    const Info* info = Find(type);
    return info ? info->playersOnSide : 0;
}

uint8_t GetHostedType(int32_t category)
{
    for (uint8_t type = CoopSkirmish; type <= Stonewall; ++type)
    {
        if (Find(type)->category == category)
        {
            return type;
        }
    }
    return MatchCategory::IsKnown(category) ? Basic : Invalid;
}

}
