#include "kits/script/LuaSandbox.h"

#include <thread>

#include <gtest/gtest.h>
#include <lua.hpp>

#include "kits/script/LuaBinding.h"

namespace
{
/// Keys that came to share one place when the table grew: from entry to entry it is a long way.
constexpr const char* MakeSlowTable = "t = {} for i = 1, 600 do t['a' .. i] = 1 end "
                                      "for n = 1, 2 ^ 14 - 600 do t[2 ^ 52 + n * (2 ^ 15 - 1)] = true end "
                                      "t.last = 1";

int WalkForEver(lua_State* L)
{
    const LuaStackGuard guard(L);
    lua_getglobal(L, "t");
    const int table = lua_gettop(L);
    for (;;)
    {
        for (lua_pushnil(L); luax_next(L, table); lua_pop(L, 1))
        {
        }
    }
}
}

TEST(LuaSandbox, CallsTheHostsFunctionsButReachesNeitherFilesNorPrograms)
{
    LuaConfig host;
    std::string output;
    host.SetOnPrint([&](const char* text) { output += text; });
    host.RegisterLibrary(LuaConfig::STDLIB_OS);
    host.RegisterLibrary(LuaConfig::STDLIB_IO);
    host.RunString("function add(word, n) return word .. n end function run(code) loadstring(code)() end "
                   "function system() return os end",
                   false);

    EXPECT_TRUE(LuaRunSandboxed(host, "add('rate ', 8)"));
    EXPECT_EQ(output, "rate 8");
    for (const char* attack :
         {"os.execute('true')", "io.open('x')", "getfenv(add).os.exit()", "system().exit()",
          "loadstring('os.exit()')()", "run('os.exit()')", "while true do end"})
    {
        EXPECT_FALSE(LuaRunSandboxed(host, attack)) << attack;
    }
}

TEST(LuaSandbox, EndsOurOwnWalksThroughAScriptsTables)
{
    LuaConfig state;
    std::string error;
    state.SetOnAlert([&](const char* text) { error = text; });
    state.RegisterLibrary(LuaConfig::STDLIB_STRING);
    state.RegisterLibrary(LuaConfig::STDLIB_TABLE);
    LuaConfine(state, std::chrono::milliseconds(400));
    ASSERT_TRUE(state.RunString(MakeSlowTable, false)) << error;
    lua_State* L = state.GetLuaState();
    const int height = lua_gettop(L);

    {
        const LuaAllowance allowance(L);
        EXPECT_THROW(WalkForEver(L), LuaBinding::Exception);
    }
    EXPECT_EQ(lua_gettop(L), height);
    EXPECT_FALSE(LuaIsOverdue(state)); // no script's fault: it may go on

    constexpr LuaBinding::StaticBound function{"walk", WalkForEver};
    LuaBinding::StaticBind(state, &function, 1);
    EXPECT_FALSE(state.RunString("while true do pcall(walk) end", false));
    EXPECT_TRUE(LuaIsOverdue(state));
}

TEST(LuaSandbox, CutsWhatAScriptSaysOfItsErrors)
{
    LuaConfig state;
    std::string error;
    state.SetOnAlert([&](const char* text) { error = text; });
    EXPECT_FALSE(state.RunString("local s = 'x' for i = 1, 20 do s = s .. s end error(s)", false));
    EXPECT_GT(error.size(), 1000u);
    EXPECT_LT(error.size(), 3000u); // it goes to the log and to the screen
}

TEST(LuaSandbox, FillsATableOnlyAsFarAsAScriptCould)
{
    LuaConfig state;
    lua_State* L = state.GetLuaState();
    const LuaStackGuard guard(L);
    lua_newtable(L);
    const int table = lua_gettop(L);
    size_t keys = 0;
    const auto add = [&](double key) {
        lua_pushnumber(L, key);
        lua_pushboolean(L, 1);
        luax_fill(L, table, keys);
    };
    for (int i = 1; i <= 200'000; ++i) // a long list is fine
    {
        add(i);
    }
    EXPECT_EQ(lua_objlen(L, table), 200'000u);
    EXPECT_THROW(
        for (int i = 1; i <= 100'000; ++i) { add(-i); }, LuaBinding::Exception);
}

TEST(LuaSandbox, OnlyTheThreadsOwnTimeCounts)
{
    using namespace std::chrono_literals;
    const LuaClock clock(50ms);
    std::this_thread::sleep_for(60ms);
    EXPECT_FALSE(clock.IsOver());
    while (clock.GetSeconds() < 0.051)
    {
    }
    EXPECT_TRUE(clock.IsOver());
    EXPECT_TRUE(clock.IsOver());
}
