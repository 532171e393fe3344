#include <ctime>

#include <gtest/gtest.h>

#include "kits/script/LuaSandbox.h"

// Scripts that came with a map and want to stop the game. Without bounds each of them runs for minutes, or
// crashes.

namespace
{
struct Attack
{
    const char *name, *code;
};

void PrintTo(const Attack& attack, std::ostream* out)
{
    *out << attack.name;
}

double GetProcessorSeconds()
{
    return double(std::clock()) / CLOCKS_PER_SEC;
}

constexpr Attack AnyScript[] = {
    {"UsesKeysThatShareAPlaceOnceTheTableHasGrown",
     "local P, t, n = 2 ^ 16 - 1, {}, 0 for i = 1, 600 do t['a' .. i] = 1 end "
     "while true do n = n + 1 local e = (n - n % 2 ^ 14) / 2 ^ 14 "
     "t[(2 ^ 52 + (n % 2 ^ 14 * P - e * 2 ^ 20) % 2 ^ 32) * 2 ^ e] = 1 end"},
    {"UnpacksMoreThanAnIntCounts", "unpack({}, 0, 2147483647)"},
    {"CollectsGarbage", "local t = {} for i = 1, 1e5 do t[i] = {} end while true do collectgarbage() end"},
    {"ReadsLongNumbers", "local n = '0' for i = 1, 20 do n = n .. n end local x while true do x = n + 0 end"},
    {"CountsATableWithFarKeys", "local t = {} for i = 1, 2 ^ 17 do t[i] = i end "
                                "local far = 2 ^ 17 + 1 while far < 2 ^ 31 do t[far] = 1 far = far * 2 end "
                                "local x while true do x = #t end"},
    {"MakesATableGrowAgainAndAgain",
     "local t = {} for i = 1, 2 ^ 17 do t[i] = i end local keys = {} for i = 1, 100 do keys[i] = 'k' .. i "
     "end "
     "while true do for i = 1, 98 do local a, b, c = keys[i], keys[i + 1], keys[i + 2] "
     "t[a] = 1 t[b] = 1 t[c] = 1 t[a] = nil t[b] = nil t[c] = nil end end"},
    {"FailsInALongFunction", "local code = 'local t = ... if t then return end ' local line = 't = t ' "
                             "for i = 1, 15 do line = line .. line end "
                             "local f = loadstring('local t = ... if t then ' .. line .. ' end t.x = 1') "
                             "while true do pcall(f) end"},
    {"NestsFunctionsAndNames",
     "local names = 'local a' for i = 1, 180 do names = names .. ',a' .. i end "
     "local head, tail, uses = '', '', 'x=x ' for i = 1, 100 do head = head .. names .. ' function f() ' "
     "tail = tail .. ' end' end for i = 1, 15 do uses = uses .. uses end while true do loadstring(head .. "
     "uses .. tail) end"},
    {"JumpsToOneEndFromEverywhere", "local s = 'do break end ' for i = 1, 16 do s = s .. s end "
                                    "loadstring('while x do ' .. s .. ' end')"},
    {"KeepsAllMemory", "local t = {} while true do t[#t + 1] = {1, 2, 3} end"},
    {"DoublesAText", "local s = 'x' while true do s = s .. s end"},
    {"MakesTextsThatLookAlike", // Lua doesn't look at every letter of a long text
     "local head, t = 'x', {} for i = 1, 9 do head = head .. head end "
     "for i = 1, 1e9 do t[i] = head .. i .. head end"},
};

constexpr Attack WithLibraries[] = {
    {"CallsAFunctionForFarPlaces", "local t, i = {}, 1 while i < 2 ^ 31 do t[i] = 1 i = i * 2 end "
                                   "table.foreachi(t, math.randomseed)"},
    {"MovesFarPlaces", "local t, i = {}, 1 while i < 2 ^ 31 do t[i] = 1 i = i * 2 end table.insert(t, 1, 1)"},
    {"SortsByAFunctionOfLua", "local t = {} for i = 1, 2 ^ 17 do t[i] = 'x' end "
                              "while true do pcall(table.sort, t, rawequal) end"},
    {"TriesAPatternInAMillionWays", "string.find(('b'):rep(1000), '()' .. ('.-'):rep(10) .. '%1')"},
    {"FindsNoEndOfAWord", "string.find('a' .. ('b'):rep(1000), '%f[^a]' .. ('.-'):rep(10) .. '!', 2)"},
    {"ReplacesByNothingAtLength", "(('x'):rep(1e6)):gsub('(y?)', ('%1'):rep(1e6))"},
    {"TakesManyLongNumbers", "local n, t = ('0'):rep(4e6), {} for i = 1, 7000 do t[i] = n end "
                             "math.max(unpack(t))"},
    {"LooksForTheLargestKey",
     "local t = {} for i = 1, 1100 do t['a' .. i] = 1 end for n = 1, 2 ^ 15 - 1100 do "
     "t[2 ^ 52 + n * (2 ^ 16 - 1)] = 1 end t.last = 1 while true do table.maxn(t) end"},
    {"CallsCallsOfCalls", "local p = pcall while true do p(p, p, p, p, p, p, p, p, p, p, p, p, error) end"},
    {"SortsWhatIsWorstForSorting",
     // The order that makes a quicksort with the median of three take all pairs.
     "local n, t = 2 ^ 16, {} for i = 1, n do t[i] = i end "
     "local k = n / 2 for i = 1, k do t[i] = i % 2 == 1 and i or k + i - 1 t[k + i] = 2 * i end "
     "while true do table.sort(t) end"},
    {"MovesPlacesThatWereNeverThere",
     "local t = {} for i = 1, 1023 do t['a' .. i] = 1 end table.insert(t, -4.9e6, 1)"},
    {"RemovesFirstEntries", "local t = {} for i = 1, 1e5 do t[i] = i end "
                            "while true do table.remove(t, 1) t[#t + 1] = 1 end"},
    {"JoinsLists",
     "local t = {} for i = 1, 1e5 do t[i] = i + 0.123456 end while true do table.concat(t) end"},
    {"ReplacesByLongTexts", "(('x'):rep(1e6)):gsub('x', ('y'):rep(1e6))"},
};

class LuaAttacks : public testing::TestWithParam<Attack>
{};
}

TEST_P(LuaAttacks, AreStopped)
{
    LuaConfig host;
    std::string error;
    host.SetOnAlert([&](const char* text) { error = text; });
    const double start = GetProcessorSeconds();
    EXPECT_FALSE(LuaRunSandboxed(host, GetParam().code));
    EXPECT_LT(GetProcessorSeconds() - start, 2.5);
    EXPECT_NE(error.find(":1:"), error.npos) << error; // where it was
}

INSTANTIATE_TEST_SUITE_P(AnyScript, LuaAttacks, testing::ValuesIn(AnyScript),
                         [](const auto& attack) { return attack.param.name; });
INSTANTIATE_TEST_SUITE_P(WithLibraries, LuaAttacks, testing::ValuesIn(WithLibraries),
                         [](const auto& attack) { return attack.param.name; });

// The number's text shares its place among all texts with thousands that the script keeps.
TEST(LuaAttacks, WhatMakesManyTextsInOneCallIsStopped)
{
    LuaConfig state;
    std::string error;
    state.SetOnAlert([&](const char* text) { error = text; });
    state.RegisterLibrary(LuaConfig::STDLIB_STRING);
    state.RegisterLibrary(LuaConfig::STDLIB_TABLE);
    LuaConfine(state, std::chrono::milliseconds(400));
    ASSERT_TRUE(
        state.RunString("others = {} for i = 1, 33000 do others[i] = 'x' .. i end " // as large as needed
                        "number = 7 first = number .. '' texts = {} head = 'zjzmzfzpzgzazazxzxzxzxzx'",
                        false));
    for (int i = 0; i < 20; ++i)
    {
        ASSERT_TRUE(state.RunString("for i = 1, 1000 do local n = #texts + 1 "
                                    "texts[n] = head .. ('%04x'):format(n):gsub('.', '%0x') end",
                                    false))
            << error;
    }
    for (const char* code :
         {"local t = {} for i = 1, 6e4 do t[i] = number end table.concat(t)",
          "local n = number local function Collect(left, ...) "
          "if left == 0 then return ('%s'):rep(6e4):format(...) end "
          "return Collect(left - 1, n, n, n, n, n, n, n, n, n, n, n, n, n, n, n, n, n, n, n, n, ...) end "
          "Collect(3000)"})
    {
        const double start = GetProcessorSeconds();
        EXPECT_FALSE(state.RunString(code, false)) << code;
        EXPECT_LT(GetProcessorSeconds() - start, 1) << code;
        EXPECT_NE(error.find("too long"), error.npos) << error;
    }
}
