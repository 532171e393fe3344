/*
 * In debug builds, a true condition passes and a false one exits with 246, quoting its text.
 */
#include "kits/fault/Assert.h"

#include <gtest/gtest.h>

#ifndef NDEBUG
TEST(AssertDeathTest, EndsTheProgramAndNamesTheCondition)
{
    const int bones = 3;
    Assert(bones == 3);
    EXPECT_EXIT(Assert(bones < 2), testing::ExitedWithCode(246), "bones < 2");
}
#endif
