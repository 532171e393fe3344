/*
 * Compares the pattern functions of a confined Lua state with those of an open one on random
 * input. Dice joins random pieces into texts, patterns and replacements, and two Speakers run the
 * same Lua function on them and return everything as one string. The calls go through pcall, so
 * error messages are part of the answer and have to agree too. The dice start from the default
 * seed, so a failure comes back on the next run.
 */
#include <random>

#include <gtest/gtest.h>
#include <lua.hpp>

#include "kits/script/LuaSandbox.h"

// Scripts of maps have functions of their own for patterns, which must answer as Lua's do.

namespace
{
// Show counts with select("#"), so nil results are kept: a find without a match reads "true,nil".
// In the table of replacements the string and the number are put in, false keeps the match, and
// the table under ab is an error. The last find searches for plain text.
constexpr const char* Code = R"(
local find, match, gmatch, gsub, concat = string.find, string.match, string.gmatch, string.gsub, table.concat
local function Show(...)
    local all = { ... }
    for i = 1, select("#", ...) do all[i] = tostring(all[i]) end
    return concat(all, ",")
end
local function Walk(text, pattern)
    local all = {}
    for a, b, c in gmatch(text, pattern) do all[#all + 1] = Show(a, b, c) end
    return concat(all, ";")
end
local replacements = { a = "A", b = false, ["1"] = 2, ab = {} }
function Ask(text, pattern, replacement, place)
    return concat({
        Show(pcall(find, text, pattern, place)),
        Show(pcall(match, text, pattern, place)),
        Show(pcall(Walk, text, pattern)),
        Show(pcall(gsub, text, pattern, replacement, place)),
        Show(pcall(gsub, text, pattern, replacements)),
        Show(pcall(gsub, text, pattern, Show)),
        Show(pcall(find, text, pattern, place, true)),
    }, "\n")
end)";

class Speaker
{
public:
    explicit Speaker(bool isConfined)
    {
        mState.RegisterLibrary(LuaConfig::STDLIB_STRING);
        mState.RegisterLibrary(LuaConfig::STDLIB_TABLE);
        if (isConfined)
        {
            LuaConfine(mState, std::chrono::seconds(10));
        }
        // The code copies the string functions into locals as soon as it runs, so it comes after
        // LuaConfine; run earlier, it would hold on to the functions from before.
        EXPECT_TRUE(mState.RunString(Code, false));
    }

    std::string Ask(const std::string& text, const std::string& pattern, const std::string& replacement,
                    int place)
    {
        lua_State* L = mState.GetLuaState();
        const LuaStackGuard guard(L);
        lua_getglobal(L, "Ask");
        for (const std::string& argument : {text, pattern, replacement})
        {
            // Pushed with its length, because the pieces include a zero byte.
            lua_pushlstring(L, argument.data(), argument.size());
        }
        lua_pushinteger(L, place);
        EXPECT_TRUE(luax_callalert(L, 4, 1));
        size_t size = 0;
        const char* answer = lua_tolstring(L, -1, &size);
        // Copies the answer while its Lua string is still on the stack; the guard clears the stack
        // only afterwards.
        return std::string(answer ? answer : "", size);
    }

private:
    LuaConfig mState;
};

class Dice
{
public:
    // Gives 0 to highest, both included, so highest + 1 must not be 0.
    int Roll(int highest) { return int(mRandom() % unsigned(highest + 1)); }

    // Joins 0 to most pieces, so the result may be empty.
    template<class Parts> std::string Join(const Parts& parts, int most)
    {
        std::string text;
        for (int i = Roll(most); i > 0; --i)
        {
            text += parts[size_t(Roll(int(std::size(parts)) - 1))];
        }
        return text;
    }

private:
    std::minstd_rand mRandom;
};
}

TEST(LuaPattern, AnswersAsLuaDoes)
{
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "the thread sanitizer keeps memory for each Lua error: more than 7 GB here";
#endif
    // The zero byte needs its length given, since a view made from the bare literal would be
    // empty.
    constexpr std::string_view letters[] = {"a", "b", "ab", "1", "(", ")",
                                            "-", "]", "%",  " ", "Z", {"\0", 1}};
    // Many pieces are broken by themselves, such as "[" or "%", and reach the error paths. A piece
    // listed twice is drawn twice as often.
    constexpr std::string_view items[] = {
        "a",     "b",  ".",  "%a",   "%D",   "%s",    "%w",    "%",      "%%",     "%z", "[ab]", "[^a]",
        "[%a-]", "[",  "]",  "[]]",  "[a-",  "[1-b]", "(",     ")",      "()",     "(",  ")",    "(.)",
        "%1",    "%2", "%0", "%b()", "%bab", "%b",    "%f[a]", "%f[^a]", "%f[%z]", "%f", "*",    "+",
        "-",     "?",  "*",  "+",    "-",    "?",     "^",     "$",      {"\0", 1}};
    constexpr std::string_view replacements[] = {"x", "%0", "%1", "%2", "%%", "%", "%a"};
    Speaker lua(false), ours(true);
    Dice dice;
    for (int i = 0; i < 100'000; ++i)
    {
        // Roll(5) is 0 once in six times, and then the pattern gets an anchor in front.
        const std::string text = dice.Join(letters, 10), replacement = dice.Join(replacements, 2),
                          pattern = (dice.Roll(5) ? "" : "^") + dice.Join(items, 7);
        // Runs from -3 to 5: counted from the end, zero, and beyond the end of short texts.
        const int place = dice.Roll(8) - 3;
        ASSERT_EQ(ours.Ask(text, pattern, replacement, place), lua.Ask(text, pattern, replacement, place))
            << "'" << text << "', '" << pattern << "', '" << replacement << "', " << place;
    }
}
