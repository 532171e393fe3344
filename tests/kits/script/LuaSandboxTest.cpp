/*
 * Checks the limits set on Lua scripts: which functions they reach, how long they and the host's
 * walks through their tables may run, how long an error text gets and how far a table may be
 * filled. A state first gets its libraries and then a time limit from LuaConfine, or a single text
 * runs through LuaRunSandboxed. Host code that meets a limit throws LuaBinding::Exception, so
 * stack guards put the Lua stack in order on the way out.
 */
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

// Has no way out but the exception that luax_next throws when the time is up. Plain lua_next would
// never look at the time, and this loop would hang.
int WalkForEver(lua_State* L)
{
    const LuaStackGuard guard(L);
    lua_getglobal(L, "t");
    const int table = lua_gettop(L);
    for (;;)
    {
        // Each step pops the value and keeps the key, which the next call needs to go on.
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
    // The host does own os and io, so the calls below fail because of the sandbox and not because
    // the libraries are absent.
    host.RegisterLibrary(LuaConfig::STDLIB_OS);
    host.RegisterLibrary(LuaConfig::STDLIB_IO);
    host.RunString("function add(word, n) return word .. n end function run(code) loadstring(code)() end "
                   "function system() return os end",
                   false);

    EXPECT_TRUE(LuaRunSandboxed(host, "add('rate ', 8)"));
    EXPECT_EQ(output, "rate 8");
    // Tries several ways to os and io: directly, through the environment of a host function,
    // through a table that a host function returns, and through code loaded by the script or by
    // the host. The last one only wastes time.
    for (const char* attack :
         {"os.execute('true')", "io.open('x')", "getfenv(add).os.exit()", "system().exit()",
          "loadstring('os.exit()')()", "run('os.exit()')", "while true do end"})
    {
        // If os.exit were reached, the whole test program would end here.
        EXPECT_FALSE(LuaRunSandboxed(host, attack)) << attack;
    }
}

TEST(LuaSandbox, ListsAndTextsAnswerAsLuasOwnDo)
{
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "the thread sanitizer keeps memory for each Lua error";
#endif
    // Both states roll the same numbers as long as they behave alike; the products stay far below
    // 2^53, so doubles hold them exactly. RollValue mostly picks from the first 10 values and once
    // in 20 from all 13, so odd types turn up without making nearly every call an error. RollPlace
    // gives nil two times in three.
    constexpr const char* code = R"lua(
        local seed = 1 -- the same in each state
        local function Roll(count) seed = seed * 16807 % 2147483647 return seed % count + 1 end
        local values = { "a", "", "bc\0d", "12", 1, -2.5, 1e100, 0.1, 1e15, 2 ^ 53, true, {}, print }
        local places = { 1, 2, 3, 4, 5, 0, -1, "2", 2.7, 1000, "x", {} }
        local betweens = { "", ", ", "\0", 7, false }
        local formats = { "%s", "%q", "%d", "%5.1f", "%%", "%-8s", "%03d", "%.3s", "%", "%y", "% %", "x%",
                          "%+ 9s", "%123s" }
        local function RollValue() return values[Roll(Roll(20) == 1 and #values or 10)] end
        local function RollPlace()
            if Roll(3) > 1 then return nil end
            return places[Roll(Roll(20) == 1 and #places or 7)]
        end
        local function RollBetween() return Roll(3) > 1 and betweens[Roll(#betweens)] or nil end
        local function Show(...)
            local text = ""
            for i = 1, select("#", ...) do text = text .. "," .. tostring((select(i, ...))) end
            return text .. "\n"
        end
        local function Join(...) local r = table.concat(...) return r end -- errors name the function
        local function Insert(...) table.insert(...) end
        local function Remove(...) local r = table.remove(...) return r end
        local function Format(...) local r = string.format(...) return r end
        local others = { string.byte, string.char, string.lower, string.upper, string.reverse, string.sub,
                         string.rep, tonumber, error, assert, unpack }
        function Ask()
            local text = ""
            for i = 1, 100 do
                local t = {}
                for place = 1, Roll(7) - 1 do t[Roll(9) == 1 and Roll(12) - 3 or place] = RollValue() end
                local list = Roll(50) > 1 and t or RollValue()
                text = text .. Show(pcall(Join, list, RollBetween(), RollPlace(), RollPlace()))
                if Roll(2) == 1 then
                    local format = formats[Roll(#formats)] .. formats[Roll(#formats)]
                    text = text .. Show(pcall(Insert, t, RollValue()))
                        .. Show(pcall(Insert, t, RollPlace(), RollValue()))
                        .. Show(pcall(Remove, t)) .. Show(pcall(Remove, t, RollPlace()))
                        .. Show(unpack(t, -2, 12))
                        .. Show(pcall(Format, format, RollValue(), RollValue()))
                        .. Show(pcall(others[Roll(#others)], RollValue(), RollPlace(), RollPlace()))
                end
            end
            return text
        end)lua";
    LuaConfig open, confined;
    for (LuaConfig* state : {&open, &confined})
    {
        state->RegisterLibrary(LuaConfig::STDLIB_STRING);
        state->RegisterLibrary(LuaConfig::STDLIB_TABLE);
    }
    LuaConfine(confined, std::chrono::seconds(10));
    // Returns an empty string when the call leaves no text. The length is passed on because the
    // answers contain zero bytes.
    const auto ask = [](LuaConfig& state) {
        lua_State* L = state.GetLuaState();
        const LuaStackGuard guard(L);
        lua_getglobal(L, "Ask");
        EXPECT_TRUE(luax_callalert(L, 0, 1));
        size_t size = 0;
        const char* answer = lua_tolstring(L, -1, &size);
        return std::string(answer ? answer : "", size);
    };
    // Runs after LuaConfine, since the code collects library functions in a table as it loads.
    ASSERT_TRUE(open.RunString(code, false) && confined.RunString(code, false));
    for (int i = 0; i < 1000; ++i) // a hundred thousand lists
    {
        const std::string answer = ask(open);
        // Without this, two failed calls would count as equal answers.
        ASSERT_FALSE(answer.empty());
        // The seed lives on in each state, so a round depends on all rounds before it.
        ASSERT_EQ(ask(confined), answer);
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
        // Gives the walk from C++ a time limit although no script is running.
        const LuaAllowance allowance(L);
        EXPECT_THROW(WalkForEver(L), LuaBinding::Exception);
    }
    // The exception passed through the guard in WalkForEver, which took the key, the value and the
    // table off again.
    EXPECT_EQ(lua_gettop(L), height);
    EXPECT_FALSE(LuaIsOverdue(state)); // no script's fault: it may go on

    constexpr LuaBinding::StaticBound function{"walk", WalkForEver};
    LuaBinding::StaticBind(state, &function, 1);
    // pcall catches each failure of walk, so this loop ends only if the script itself is stopped.
    // After that the state counts as overdue.
    EXPECT_FALSE(state.RunString("while true do pcall(walk) end", false));
    EXPECT_TRUE(LuaIsOverdue(state));
}

TEST(LuaSandbox, CutsWhatAScriptSaysOfItsErrors)
{
    LuaConfig state;
    std::string error;
    state.SetOnAlert([&](const char* text) { error = text; });
    // Doubling one letter 20 times gives 2^20, or 1048576 letters, of which the message may keep
    // only a small part.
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
    // Lives outside the lambda, so that all calls share it.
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
    // Negative keys are no part of a list and go to the hash part of the table. Half as many of
    // them as the list had entries are already too many.
    EXPECT_THROW(
        for (int i = 1; i <= 100'000; ++i) { add(-i); }, LuaBinding::Exception);
}

TEST(LuaSandbox, OnlyTheThreadsOwnTimeCounts)
{
    using namespace std::chrono_literals;
    const LuaClock clock(50ms);
    std::this_thread::sleep_for(60ms);
    EXPECT_FALSE(clock.IsOver());
    // Keeps the processor busy, since the 60 ms asleep did not count against the 50 ms allowed.
    while (clock.GetSeconds() < 0.051)
    {
    }
    EXPECT_TRUE(clock.IsOver());
    // Asked twice, because a clock that has run out must stay so.
    EXPECT_TRUE(clock.IsOver());
}
