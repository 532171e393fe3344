/*
 * Checks the text form of the match settings: what is written reads back the same, a short text
 * changes only part of them, and a damaged one changes nothing.
 */
#include "match/setup/MatchSettings.h"
#include "tests/support/Mutator.h"

#include <gtest/gtest.h>

TEST(MatchSettings, TravelsAsWordsInAFixedOrder)
{
    EXPECT_EQ(MatchSettings().ToString(), "0 -1 0 0 1 0 0 0 ");

    MatchSettings settings;
    settings.winCondition = 2;
    settings.atmosphere = 0;
    settings.options = {{MatchSettings::StartingLocations, 1}};
    settings.mapSize = 1234;
    settings.category = 3;
    settings.strings = {"a", "7"};
    settings.fixedSlots = {4, 7};
    settings.isDebug = true;
    // In order: win condition, atmosphere, one option as key and value, map size, category, two
    // strings, two slots, debug flag. Each list is preceded by its count.
    EXPECT_EQ(settings.ToString(), "2 0 1 1397509955 1 1234 3 2 a 7 2 4 7 1 ");
    EXPECT_EQ(MatchSettings(settings.ToString()), settings);
}

TEST(MatchSettings, KeepsWhatAShortTextDoesNotReach)
{
    MatchSettings settings;
    settings.mapSize = 99;
    settings.fixedSlots = {1};
    EXPECT_TRUE(settings.FromString("\t5\n"));
    EXPECT_EQ(settings.winCondition, 5);
    EXPECT_EQ(settings.mapSize, 99);
    // Single values beyond the end of the text keep their old content, but a list is emptied.
    EXPECT_TRUE(settings.fixedSlots.empty());
}

TEST(MatchSettings, RefusesDamagedTextsAsAWhole)
{
    // Among these are counts that are negative or promise more than follows, a number that
    // overflows and, last, a debug flag of 2.
    for (const char* text : {"1 0 4000000000 1 2", "1 0 2 10 1 11", "1 0 -1", "1 0 0 5 0 9 word",
                             "1 0 0 5 0 0 3 1 2", "1 x", "1 0x10", "99999999999", "1 0 0 5 0 0 0 2"})
    {
        MatchSettings settings;
        EXPECT_FALSE(settings.FromString(text)) << text;
        EXPECT_EQ(settings, MatchSettings()) << text;
    }
}

TEST(MatchSettings, ChangesOnlyOptionsThatItHas)
{
    MatchSettings settings("0 0 1 7 3");
    EXPECT_TRUE(settings.SetOption(7, 4));
    EXPECT_FALSE(settings.SetOption(8, 4));
    EXPECT_EQ(settings.GetOption(7), 4);
    EXPECT_EQ(settings.GetOption(8), 0);
}

TEST(MatchSettings, AMutatedTextIsTakenWholeOrNotAtAll)
{
    MatchSettings good;
    good.SetOption(MatchSettings::Resources, 1);
    good.fixedSlots = {1, 2};
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(3000); ++round)
    {
        MatchSettings settings;
        const std::string text = mutator.MutateText(good.ToString());
        EXPECT_TRUE(settings.FromString(text) || settings == MatchSettings()) << text;
    }
}
