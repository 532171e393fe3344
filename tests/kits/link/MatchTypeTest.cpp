/*
 * Derives what each match type should be from its name and compares that with the answers of
 * MatchType's functions. A type added later is covered by the loop, but its name has to follow the
 * same pattern. Numbers that are no type must be answered with nothing, zero or false.
 */
#include "kits/link/MatchType.h"

#include <string_view>

namespace
{
/// The names say what a type is, and are what the online service has stored.
TEST(MatchType, IsWhatItsNameSays)
{
    for (int type = 0; type < MatchType::Count; ++type)
    {
        const MatchType::Info& info = *MatchType::Find(type);
        const std::u16string_view name = info.name;
        const auto has = [&](std::u16string_view word) { return name.find(word) != name.npos; };
        const size_t versus = name.find(u"VS");
        SCOPED_TRACE(type);
        EXPECT_EQ(MatchType::IsAutomatch(type), has(u"AUTOMATCH"));
        EXPECT_NE(MatchType::IsAutomatch(type), MatchType::IsHosted(type));
        EXPECT_EQ(MatchType::IsForArrangedTeams(type), has(u"_TEAM_"));
        // The digit just before "VS" is the number of players, so "2VS2" gives 2. Names without it
        // expect 0.
        EXPECT_EQ(MatchType::GetPlayersOnSide(type), versus == name.npos ? 0u : name[versus - 1] - u'0');
        // The first word found decides, and a name with none of them is Classic.
        EXPECT_EQ(info.category, has(u"ASSAULT")       ? MatchCategory::Assault
                                 : has(u"ZEZEREREDUV") ? MatchCategory::Zezerereduv
                                 : has(u"STONEWALL")   ? MatchCategory::Stonewall
                                 : has(u"SKIRMISH")    ? MatchCategory::Skirmish
                                                       : MatchCategory::Classic);
        if (MatchType::IsHosted(type))
        {
            EXPECT_EQ(MatchType::GetHostedType(info.category), type);
        }
    }
}

TEST(MatchType, NumbersFromOutsideMayBeNoType)
{
    // 256 would turn into type 0 if it were cut to a byte.
    for (const int type : {-1, int(MatchType::Count), int(MatchType::Invalid), 256})
    {
        EXPECT_FALSE(MatchType::Find(type) || MatchType::IsAutomatch(type) || MatchType::IsHosted(type) ||
                     MatchType::IsForArrangedTeams(type) || MatchType::GetPlayersOnSide(type));
    }
    EXPECT_EQ(MatchType::GetHostedType(MatchCategory::Domination), MatchType::Basic);
    EXPECT_EQ(MatchType::GetHostedType(MatchCategory::None), MatchType::Invalid);
    EXPECT_EQ(MatchType::GetHostedType(-1), MatchType::Invalid);
}
}
