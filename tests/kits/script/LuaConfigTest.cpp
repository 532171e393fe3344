/*
 * Feeds LuaConfig small Lua texts and checks what comes back: typed reads, tables entered and
 * made, walks, saving and loading, refused files and arithmetic. Load and Save pass through
 * LuaConfigSave and a RamStream, so the texts need no file on disk. Tables are reached through a
 * cursor: PushTable goes into one, PopTable goes back, and getters and setters work on the table
 * that is current. That table lies on top of the Lua stack, so a test that uses the raw lua_State
 * must take off whatever it pushes.
 */
#include "kits/script/LuaConfig.h"

#include "kits/calc/Exact.h"
#include "kits/fault/TestLog.h"

#include <gtest/gtest.h>
#include <lua.hpp>

namespace
{
// Hands on the loader's own answer, so a test can expect a refusal as well as a success.
bool Load(LuaConfig& config, std::string_view code)
{
    std::vector<uint8_t> bytes(code.begin(), code.end());
    RamStream stream(bytes);
    return LuaConfigSave::LoadLua(config, stream);
}

// Uses EXPECT_TRUE because gtest's ASSERT macros return without a value and do not compile in a
// function that returns a string.
std::string Save(const LuaConfig& config)
{
    RamStream stream;
    EXPECT_TRUE(LuaConfigSave::SaveLua(stream, config));
    return {stream.GetData().begin(), stream.GetData().end()};
}

// Puts a space after each name, so keys 1 and 3 read "1 3 " and cannot be taken for a key 13.
std::string Walk(const LuaConfig& config)
{
    std::string names;
    for (auto i = config.IterateBegin(); i != config.IterateEnd(); ++i)
    {
        names += std::string(i.GetName()) + " ";
    }
    return names;
}
}

TEST(LuaConfig, ReadsDataWithStrictTypes)
{
    LuaConfig data;
    // The text begins with the UTF-8 byte order mark, which the loader has to skip. In crew the
    // values without a key take the numbers 1, 2 and 3, so 7 gets the number 3, while 'Cy' lies
    // under the string "3", a different key in Lua.
    ASSERT_TRUE(Load(data, "\xEF\xBB\xBFname = 'tank'; speed = 2.9; big = 4294967295; minus = -1; on = true\n"
                           "crew = { 'Ada', 'Bo', [\"3\"] = 'Cy', 7 }"));
    std::string text = "kept";
    float speed = 0;
    int32_t whole = 0;
    uint32_t positive = 0;
    bool on = false;
    EXPECT_TRUE(LCGetString(data, "name", text));
    EXPECT_EQ(text, "tank");
    // Lua itself would turn 2.9 into a string, but this getter refuses. A refused or missing value
    // leaves the caller's variable alone, so text is still "tank" two lines on.
    EXPECT_FALSE(LCGetString(data, "speed", text));
    EXPECT_FALSE(LCGetString(data, "missing", text));
    EXPECT_EQ(text, "tank");
    EXPECT_TRUE(LCGetFloat(data, "speed", speed));
    EXPECT_EQ(speed, 2.9f);
    // Numbers are fitted to the type asked for: 2.9 loses its fraction and gives 2, 4294967295 is
    // held at the highest int32_t, and -1 read as unsigned gives 0.
    EXPECT_TRUE(LCGetInt(data, "speed", whole));
    EXPECT_EQ(whole, 2);
    EXPECT_TRUE(LCGetInt(data, "big", whole));
    EXPECT_EQ(whole, 2147483647);
    EXPECT_TRUE(LCGetULong(data, "minus", positive));
    EXPECT_EQ(positive, 0u);
    EXPECT_FALSE(LCGetBool(data, "big", on));
    EXPECT_TRUE(LCGetBool(data, "on", on));
    EXPECT_TRUE(on);

    char small[4];
    // Four bytes hold three letters and the closing zero. A cut string still counts as read.
    EXPECT_TRUE(LCGetString(data, "name", small, sizeof small));
    EXPECT_STREQ(small, "tan");

    EXPECT_EQ(data.GetType("crew"), LuaConfig::Table);
    ASSERT_TRUE(data.PushTable("crew"));
    EXPECT_TRUE(data.GetString("1", text));
    EXPECT_EQ(text, "Ada");
    // A name made of digits means the number key first: this finds 7, not 'Cy'.
    EXPECT_EQ(data.GetType("3"), LuaConfig::Number);
    data.PopTable();
}

TEST(LuaConfig, EntersAndMakesTables)
{
    LuaConfig data;
    ASSERT_TRUE(Load(data, "taken = 1"));
    EXPECT_FALSE(data.TableExists("a"));
    // PushTable makes a table where nothing is, as for "a" below, but refuses a name that already
    // holds another kind of value.
    EXPECT_FALSE(data.PushTable("taken"));
    ASSERT_TRUE(data.PushTable("a"));
    // Becomes the number key 1, which is why the script further down finds it as a[1].
    ASSERT_TRUE(data.PushTable("1"));
    data.SetNumber("x", 5);
    EXPECT_TRUE(lua_istable(data.GetLuaState(), -1));
    lua_getfield(data.GetLuaState(), -1, "x");
    EXPECT_EQ(lua_tonumber(data.GetLuaState(), -1), 5);
    lua_pop(data.GetLuaState(), 1);
    data.PopTable();
    data.PopTable();
    data.PopTable(); // at the globals already
    EXPECT_TRUE(data.RunString("assert(a[1].x == 5)", false));
    // One slot stays in use at the top level; any other height means that a push or pop was left
    // unmatched.
    EXPECT_EQ(lua_gettop(data.GetLuaState()), 1);
}

TEST(LuaConfig, WalksListsInOrderWhileTheyChange)
{
    LuaConfig data;
    ASSERT_TRUE(Load(data, "t = {[3]='c', 'a', 'b', x='y'}"));
    data.PushTable("t");
    std::string values, text;
    // The list starts as 1 = a, 2 = b, 3 = c, x = y. The first step clears 2, so the walk goes on
    // to 3 and then x, which gives "acy". The tables added on the way are not visited, else
    // GetString would fail on them.
    for (auto i = data.IterateBegin(); i != data.IterateEnd(); ++i)
    {
        ASSERT_TRUE(i.GetString(text));
        values += text;
        data.SetString(i.GetName(), "new");
        data.PushTable("inner" + text);
        data.PopTable();
        if (text == "a")
        {
            data.ClearVariable("2");
        }
    }
    EXPECT_EQ(values, "acy");
    // Only the numbered keys are compared, since the names behind them are not what matters here.
    EXPECT_EQ(Walk(data).substr(0, 4), "1 3 ");
}

TEST(LuaConfig, SavesWhatItLoads)
{
    LuaConfig first;
    // The float is stored as a double slightly off 0.1; enough digits must be written for the same
    // float to come back.
    first.SetNumber("volume", 0.1f);
    first.SetNumber("big", 4294967295.0);
    first.SetString("quote", "\"a\\b\"\n\tö\x7F");
    // Neither this name nor the reserved word below can stand bare before an equals sign in Lua,
    // so the file has to quote both.
    first.SetString("not a name", "x");
    first.SetString("end", "reserved");
    first.PushTable("Rewards");
    // This is 2^64 - 1, which a double cannot hold exactly. The entry must still be found under
    // the very same name after loading.
    first.SetBoolean("18446744073709551615", true);
    first.SetString("1", "one");
    first.SetString("2", "two");
    first.SetString("4", "four");
    // Overflows to infinity, for which Lua has no literal; the saved file must load all the same.
    first.SetNumber("inf", 1e308 * 10);
    first.PushTable("empty");
    first.PopTable();
    first.PopTable();
    // A function and a table inside itself cannot be written as plain data. Both are left out, so
    // they read as Nil in the second state, and the loop is logged.
    ASSERT_TRUE(first.RunString("f = function() end; Rewards.self = Rewards", false));

    Fault::TestLog log;
    const std::string saved = Save(first);
    EXPECT_TRUE(log.Contains("contains itself"));
    LuaConfig second;
    ASSERT_TRUE(Load(second, saved)) << saved;
    // Lua's own order of keys depends on how a table was filled, so equal text from both states
    // needs an order that does not.
    EXPECT_EQ(Save(second), saved);

    float volume = 0;
    std::string text;
    EXPECT_TRUE(LCGetFloat(second, "volume", volume));
    EXPECT_EQ(volume, 0.1f);
    EXPECT_TRUE(second.GetString("quote", text));
    EXPECT_EQ(text, "\"a\\b\"\n\tö\x7F");
    second.PushTable("Rewards");
    EXPECT_TRUE(second.GetBoolean("18446744073709551615", false));
    EXPECT_TRUE(second.GetString("4", text));
    EXPECT_EQ(second.GetType("self"), LuaConfig::Nil);
    second.PopTable();
    EXPECT_EQ(second.GetType("f"), LuaConfig::Nil);
}

TEST(LuaConfig, StopsDataFilesThatMisbehave)
{
    // Each of these must end by itself with a single alert. Some loop for ever, two of them behind
    // pcall or a coroutine that would swallow an error raised inside; others recurse, double a
    // string each round, or spend their time inside library calls. The rest call functions that
    // data files do not have, or do not compile.
    const char* files[] = {
        "while true do end",
        "while true do pcall(function() while true do end end) end",
        "while true do coroutine.resume(coroutine.create(function() while true do end end)) end",
        "function f() return 1 + f() end f()",
        "t = 'x' while true do t = t .. t end",
        "unpack({}, 0, 2147483647)",
        "for i = 1, 1e9 do collectgarbage() end",
        "t = {} for i = 1, 1e5 do t[i] = i end for i = 1, 1e5 do t[i] = nil end while true do next(t) end",
        "os.execute('true')",
        "dofile('/etc/passwd')",
        "x = = 1",
    };
    for (const char* file : files)
    {
        std::vector<std::string> alerts;
        LuaConfig data;
        data.SetOnAlert([&](const char* text) { alerts.push_back(text); });
        EXPECT_FALSE(Load(data, file)) << file;
        ASSERT_EQ(alerts.size(), 1u) << file;
        EXPECT_TRUE(alerts[0].starts_with("(memory):1:")) << alerts[0];
        // The same state takes the next file, so a refusal uses up nothing for later loads.
        EXPECT_TRUE(Load(data, "after = 1")) << file;
    }

    LuaConfig data;
    std::string alert;
    // With no alert hook set, errors arrive at the print hook.
    data.SetOnPrint([&](const char* text) { alert = text; });
    // 2^51 letters to a reader
    EXPECT_FALSE(Load(data, "t = { 'a', 'b' } for i = 1, 50 do t = { t, t } end"));
    // The script itself is done after 50 short rounds and only 51 tables; it is reading the result
    // that explodes. Size or time may run out first, so either message will do.
    EXPECT_TRUE(alert == "(memory): holds too much data" || alert == "(memory): this takes too long")
        << alert;
    EXPECT_EQ(data.GetType("t"), LuaConfig::Nil);
    // The keys have come to share one place: whoever reads all of this walks for minutes.
    EXPECT_FALSE(Load(data, "t = {} for i = 1, 600 do t['a' .. i] = 1 end "
                            "for n = 1, 2 ^ 14 - 600 do t[2 ^ 52 + n * (2 ^ 15 - 1)] = true end t.last = 1 "
                            "list = {} for i = 1, 240 do list[i] = t end"));
    // Here t has 600 + 15784 + 1 = 16385 keys and list names it 240 times, which makes about 3.9
    // million steps, each of them slow.
    EXPECT_EQ(alert, "(memory): this takes too long");
    EXPECT_EQ(data.GetType("list"), LuaConfig::Nil);
    EXPECT_TRUE(Load(data, "after = tostring(1)"));
    // 65 MiB of spaces is valid Lua that does nothing, so only its size can be the reason to
    // refuse it.
    EXPECT_FALSE(Load(data, std::string(65 << 20, ' ')));
    EXPECT_EQ(alert, "(memory): the file is too large");
    EXPECT_FALSE(Load(data, "\x1BLuaQ"));
    EXPECT_EQ(alert, "(memory): byte code is not accepted");
    // Scripts cannot load byte code by themselves either; the doubled backslash lets Lua, not C++,
    // read the escape.
    EXPECT_TRUE(data.RunString("assert(not loadstring('\\27LuaQ'))", false));
    EXPECT_FALSE(LuaConfigSave::LoadLua(data, "no/such/file.lua"));
}

TEST(LuaConfig, ReadsAllThatScriptsMayLeaveInAProfile)
{
    LuaConfig profile, loaded;
    ASSERT_TRUE(profile.PushTable("VESK"));
    for (int i = 0; i < 1000; ++i)
    {
        const std::string text(4092, '\1'); // four letters each in the file
        // A name has 4092 + 4 letters and a value 4092, so the file grows to about 1000 * (2 * 4 *
        // 4092 + 4), or 32.7 million letters, which the loader has to accept.
        profile.SetString(text + std::to_string(1000 + i), text);
    }
    profile.PopTable();
    EXPECT_TRUE(Load(loaded, Save(profile)));
    EXPECT_TRUE(loaded.TableExists("VESK"));
}

TEST(LuaConfig, PrintsResultsInTheConsole)
{
    std::vector<std::string> lines;
    LuaConfig state;
    state.SetOnPrint([&](const char* text) { lines.push_back(text); });
    EXPECT_TRUE(state.RunString("1+1", true));
    EXPECT_TRUE(state.RunString("x = 5", true));
    EXPECT_TRUE(state.RunString("print(x, nil, 'a')", true));
    EXPECT_FALSE(state.RunString("nothing.at.all", true));
    // Four calls give three lines: the expression prints its value, the assignment prints nothing,
    // and the error of the last call comes through the print hook.
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_EQ(lines[0], "2");
    EXPECT_EQ(lines[1], "5\tnil\ta");
    EXPECT_NE(lines[2].find("nothing"), std::string::npos);
}

TEST(LuaConfig, ClearsEverythingButTheHooks)
{
    int prints = 0;
    LuaConfig state("campaign");
    state.SetOnPrint([&](const char*) { ++prints; });
    state.RegisterLibrary(LuaConfig::STDLIB_MATH);
    // Left open on purpose: Clear has to work while the cursor is inside a table.
    state.PushTable("a");
    state.Clear();
    EXPECT_EQ(Save(state), "");
    EXPECT_EQ(state.GetType("math"), LuaConfig::Nil);
    state.RunString("print(1)", false);
    EXPECT_EQ(prints, 1);
}

TEST(LuaConfig, ComputesLikeTheSimulation)
{
    LuaConfig state;
    state.RegisterLibrary(LuaConfig::STDLIB_MATH);
    ASSERT_TRUE(state.RunString("function f(x, y) return x ^ y, math.sin(x), math.exp(y) end", false));
    lua_State* L = state.GetLuaState();
    int unlikeTheLibrary = 0;
    for (int i = 1; i < 2000; ++i)
    {
        const double x = i * 0.37, y = i * 0.0021;
        lua_getglobal(L, "f");
        lua_pushnumber(L, x);
        lua_pushnumber(L, y);
        ASSERT_TRUE(luax_callalert(L, 2, 3));
        // Compares for exact equality, without a tolerance, so Lua's power operator and math
        // functions must compute just as Calc does.
        ASSERT_EQ(lua_tonumber(L, -3), Calc::Pow(x, y));
        ASSERT_EQ(lua_tonumber(L, -2), Calc::Sin(x));
        ASSERT_EQ(lua_tonumber(L, -1), Calc::Exp(y));
        lua_pop(L, 3);
        unlikeTheLibrary += Calc::Pow(x, y) != std::pow(x, y) || Calc::Sin(x) != std::sin(x);
    }
    EXPECT_GT(unlikeTheLibrary, 0); // else this test proves nothing

    // folded and computed
    EXPECT_TRUE(state.RunString("local x = 2.7; assert(2.7 ^ 0.37 == x ^ 0.37)", false));
    // The quotient of two natural logarithms can fall just short of 3 for 1000, so log10 has to be
    // exact here.
    EXPECT_TRUE(state.RunString("assert(math.log10(1000) == 3 and math.log10(0.5) < 0)", false));
    EXPECT_TRUE(state.RunString("assert(math.abs(math.tanh(0.05) - 0.049958374957880025) < 1e-16)", false));
}

TEST(AttributesLua, ReadsNestedLists)
{
    LuaConfig config;
    ASSERT_TRUE(Load(config, "tips = { {'a', 'b', image = 'x.tga'}, {} }"));
    AttributesLua tips(config);
    // A failed Enter leaves the position as it was, so "tips" is still found from the top.
    EXPECT_FALSE(tips.Enter("missing"));
    EXPECT_FALSE(tips.HasTable("missing"));
    ASSERT_TRUE(tips.Enter("tips"));
    EXPECT_EQ(tips.GetCount(), 2);
    // Indices count from 0 here and from 1 in Lua: Enter(0) opens the first list, and GetString(1)
    // reads its second text. The last Enter(2) is therefore past the two lists.
    ASSERT_TRUE(tips.Enter(0));
    std::string text;
    EXPECT_TRUE(tips.GetString(1, text));
    EXPECT_EQ(text, "b");
    EXPECT_TRUE(tips.GetString("image", text));
    EXPECT_FALSE(tips.GetString(2, text));
    tips.Leave();
    EXPECT_FALSE(tips.Enter(2));
}
