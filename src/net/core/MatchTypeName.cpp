#include "net/core/MatchTypeName.h"

#include <iterator>

const char16_t* MatchTypeName(int type)
{
    static constexpr const char16_t* names[] = {u"BASIC_MATCH",
                                                u"AUTOMATCH_1VS1",
                                                u"AUTOMATCH_2VS2",
                                                u"AUTOMATCH_3VS3",
                                                u"AUTOMATCH_4VS4",
                                                u"AUTOMATCH_TEAM_2VS2",
                                                u"AUTOMATCH_TEAM_3VS3",
                                                u"AUTOMATCH_TEAM_4VS4",
                                                u"ASSAULT_AUTOMATCH_2VS2",
                                                u"ASSAULT_AUTOMATCH_TEAM_2VS2",
                                                u"ASSAULT_AUTOMATCH_TEAM_3VS3",
                                                u"ZEZEREREDUV_AUTOMATCH_2VS2",
                                                u"ZEZEREREDUV_AUTOMATCH_TEAM_2VS2",
                                                u"ZEZEREREDUV_AUTOMATCH_TEAM_3VS3",
                                                u"CLASSIC_COOP_SKIRMISH",
                                                u"ASSAULT",
                                                u"ZEZEREREDUV",
                                                u"STONEWALL"};
    if (type == -1 || type == 255)
    {
        return u"INVALID_MATCH";
    }
    return type >= 0 && type < int(std::size(names)) ? names[type] : u"";
}
