/*
 * Checks that the list readers stop at the first entry of another type, return how many they read,
 * and leave other data alone.
 */
#include "kits/script/LuaRead.h"

#include "kits/script/LuaConfig.h"

#include <gtest/gtest.h>

TEST(LuaRead, ListsEndWhereSomethingElseBegins)
{
    LuaConfig config("lists");
    config.RunString("texts = { 'x', 'y', 5, 'z' } numbers = { 1, 2, 3, 4, 5, 6 } word = 'x'", false);
    std::vector<std::string> texts{"before"};
    EXPECT_EQ(LuaReadStringList(config, "texts", texts), 2u);
    EXPECT_EQ(texts, (std::vector<std::string>{"before", "x", "y"}));
    EXPECT_EQ(LuaReadStringList(config, "word", texts), 0u);
    EXPECT_EQ(LuaReadStringList(config, "missing", texts), 0u);
    // Looking for a list must not create it, as PushTable would.
    EXPECT_FALSE(config.TableExists("missing"));

    float numbers[5] = {0, 0, 0, 0, 9};
    EXPECT_EQ(LuaReadFloatList("numbers", config, numbers, 4), 4u);
    EXPECT_EQ(numbers[3], 4);
    // The fifth number lies behind the limit of 4 and must survive.
    EXPECT_EQ(numbers[4], 9);
    EXPECT_EQ(LuaReadFloatList("texts", config, numbers, 4), 0u);
}
