/*
 * Tests a generator whose numbers follow from an index that each draw moves on by one.
 */
#include "kits/core/Random.h"

#include <gtest/gtest.h>

#include <climits>

TEST(Random, TheSameIndexGivesTheSameNumber)
{
    Random random;
    const float expected[] = {0.296998829f, 0.475307941f, 0.593417764f};
    for (float value : expected)
    {
        EXPECT_EQ(random.GetUnitInclusive(), value);
    }
    EXPECT_EQ(random.GetIndex(), 3u);
    random.SetIndex(1);
    EXPECT_EQ(random.GetUnitInclusive(), expected[1]);

    random.GetMax(0);
    random.GetRange(5, 5);
    EXPECT_EQ(random.GetIndex(), 4u); // draws without a choice count too
}

TEST(Random, RangesReachBothEndsAndNothingElse)
{
    Random random(7);
    int seen[4] = {};
    for (int i = 0; i < 1000; ++i)
    {
        // The bounds may come in either order. The four values -1 to 2 fill seen[0] to seen[3],
        // about 250 times each in 1000 draws, so 150 leaves room for chance.
        const int value = random.GetRange(2, -1);
        ASSERT_TRUE(value >= -1 && value <= 2);
        ++seen[value + 1];
        ASSERT_TRUE(random.GetMax(3) < 3);
        random.GetRange(INT_MIN, INT_MAX); // must not overflow
    }
    for (int count : seen)
    {
        EXPECT_GT(count, 150);
    }
    EXPECT_EQ(random.GetMax(-3), 0);
}
