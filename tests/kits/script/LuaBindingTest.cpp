#include "kits/script/LuaBinding.h"

#include "kits/fault/Crash.h"
#include "kits/fault/Fault.h"
#include "kits/fault/TestLog.h"

#include <gtest/gtest.h>
#include <lua.hpp>
#include <optional>

namespace
{
/// A state whose errors can be read.
class Script
{
public:
    Script()
    {
        state.SetOnAlert([this](const char* text) { error = text; });
    }

    /// The error of the call without its place, or "".
    std::string Run(const std::string& code)
    {
        error.clear();
        bool ran = state.RunString(code, false);
        EXPECT_EQ(ran, error.empty());
        EXPECT_EQ(lua_gettop(state.GetLuaState()), 1);
        size_t place = error.find(":1: ");
        return place == error.npos ? error : error.substr(place + 4);
    }

    LuaConfig state;
    std::string error;
};

template<class T> std::string Show(T value)
{
    return Fault::Format("%.10g", double(value));
}
std::string Show(const char* value)
{
    return value;
}
std::string Show(std::optional<int> value)
{
    return value ? std::to_string(*value) : "none";
}

/// What a function with one parameter of this type receives, or the type that the error names as expected.
template<class T> std::string Pass(const char* argument)
{
    Script script;
    std::string received = "not called";
    auto binding = LuaBinding::MakeObj(script.state, "take", [&](T value) { received = Show(value); });
    std::string error = script.Run(std::string("take(") + argument + ")");
    if (error.empty())
    {
        return received;
    }
    EXPECT_EQ(received, "not called");
    return error;
}

std::string Refusal(const char* expected, const char* received)
{
    return Fault::Format("Invalid parameter 1 (type expected=%s, received=%s) in function take", expected,
                         received);
}

class CountingLibrary : public LuaLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override
    {
        StoreLuaBindingObj(state, LuaBinding::MakeObj(state, "count", [this] { return ++count; }));
        state.SetNumber("Limit", 10);
        return true;
    }
    int count = 0;
};
}

TEST(LuaBinding, ConvertsOrNamesTheWrongArgument)
{
    struct
    {
        const char *argument, *asInt, *asUnsigned, *asFloat, *asBool, *asText, *type;
    } cases[] = {
        {"2.0", "2", "2", "2", "1", "2", "number"},
        {"2.5", nullptr, nullptr, "2.5", "1", "2.5", "number"},
        {"0", "0", "0", "0", "0", "0", "number"},
        {"'7'", "7", "7", "7", nullptr, "7", "string"},
        {"'x'", nullptr, nullptr, nullptr, nullptr, "x", "string"},
        {"-1", "-1", nullptr, "-1", "1", "-1", "number"},
        {"4294967295", nullptr, "4294967295", "4294967296", "1", "4294967295", "number"},
        {"4294967296", nullptr, nullptr, "4294967296", "1", "4294967296", "number"},
        {"1e300", nullptr, nullptr, "inf", "1", "1e+300", "number"},
        {"true", nullptr, nullptr, nullptr, "1", nullptr, "boolean"},
        {"nil", nullptr, nullptr, nullptr, nullptr, nullptr, "nil"},
        {"", nullptr, nullptr, nullptr, nullptr, nullptr, "no value"},
        {"{}", nullptr, nullptr, nullptr, nullptr, nullptr, "table"},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.argument);
        auto expect = [&](const char* value, const char* type) {
            return value ? std::string(value) : Refusal(type, c.type);
        };
        EXPECT_EQ(Pass<int>(c.argument), expect(c.asInt, "int"));
        EXPECT_EQ(Pass<unsigned>(c.argument), expect(c.asUnsigned, "unsigned int"));
        EXPECT_EQ(Pass<unsigned long>(c.argument), expect(c.asUnsigned, "unsigned long"));
        EXPECT_EQ(Pass<float>(c.argument), expect(c.asFloat, "float"));
        EXPECT_EQ(Pass<bool>(c.argument), expect(c.asBool, "bool"));
        EXPECT_EQ(Pass<const char*>(c.argument), expect(c.asText, "const char*"));
    }
    EXPECT_EQ(Pass<int>("0/0"), Refusal("int", "number"));
    EXPECT_EQ(Pass<bool>("0/0"), "1");
}

TEST(LuaBinding, OnlyAnOptionalArgumentMayBeLeftOut)
{
    EXPECT_EQ(Pass<std::optional<int>>(""), "none");
    EXPECT_EQ(Pass<std::optional<int>>("7"), "7");
    EXPECT_EQ(Pass<std::optional<int>>("'x'"), Refusal("int", "string"));
    EXPECT_EQ(Pass<std::optional<int>>("nil"), "none");
}

TEST(LuaBinding, ReturnsResultsAndNamesTheFirstWrongArgument)
{
    Script script;
    auto join = LuaBinding::MakeObj(script.state, "join", [](const char* a, float b, bool c) -> const char* {
        static std::string text;
        text = Fault::Format("%s %g %d", a, b, c);
        return c ? text.c_str() : nullptr;
    });
    auto quiet = LuaBinding::MakeObj(script.state, "quiet", [](int, int) {});
    EXPECT_EQ(script.Run("assert(join('x', 1.5, true) == 'x 1.5 1' and join('x', 1, 0) == nil)"), "");
    EXPECT_EQ(script.Run("assert(select('#', quiet(1, 2)) == 0)"), "");
    EXPECT_EQ(script.Run("join({}, 'y', nil)"),
              "Invalid parameter 1 (type expected=const char*, received=table) in function join");
    EXPECT_EQ(script.Run("quiet(1)"),
              "Invalid parameter 2 (type expected=int, received=no value) in function quiet");

    auto messy = LuaBinding::MakeObj(script.state, "messy", [] { lua_pushnil(LuaBinding::GetContext()); });
    EXPECT_EQ(script.Run("messy()"), "Invalid Stack");
    EXPECT_EQ(LuaBinding::GetContext(), nullptr);
}

TEST(LuaBinding, TurnsExceptionsIntoLuaErrors)
{
    Script script;
    auto fail = LuaBinding::MakeObj(script.state, "fail", [&](const char* text) {
        std::string alive(1000, 'x'); // the sanitizer tells when it leaks
        script.state.PushTable("entered");
        LuaBinding::RaiseError("%s%s", text, alive);
    });
    const LuaBinding::StaticBound raw[] = {{"raw", [](lua_State* L) -> int {
                                                std::string text = luaL_checkstring(L, 1);
                                                throw std::runtime_error("raw " + text);
                                            }}};
    LuaBinding::StaticBind(script.state, raw, 1);

    EXPECT_EQ(script.Run("local ok, inner = pcall(pcall, fail, 'a'); assert(ok and inner == false)"), "");
    EXPECT_EQ(script.Run("fail('" + std::string(100, 'y') + "')").size(), 1023u);
    EXPECT_EQ(script.Run("raw('z')"), "raw z");
    EXPECT_EQ(script.Run("raw({})"), "bad argument #1 to 'raw' (string expected, got table)");
    script.state.SetNumber("global", 1); // the table that was entered is left
    EXPECT_EQ(script.Run("assert(global == 1)"), "");

    LuaBinding::StaticClear(script.state, raw, 1);
    EXPECT_EQ(script.state.GetType("raw"), LuaConfig::Nil);
}

TEST(LuaBinding, LetsAFatalErrorOfATestThrough)
{
    Fault::TestLog log;
    Script script;
    auto die = LuaBinding::MakeObj(script.state, "die", [] { dbFatalfAux("the end"); });
    EXPECT_THROW(script.state.RunString("pcall(die)", false), dbFatalError);
    EXPECT_EQ(script.Run("x = 1"), "");
}

TEST(LuaBinding, FunctionsEndWithTheirObjects)
{
    Script script;
    std::string cleared;
    script.state.SetOnClear([&](const char* name) { cleared += name; });
    auto make = [&](int result) {
        return std::make_unique<LuaBinding::Obj>(
            LuaBinding::MakeObj(script.state, "f", [result] { return result; }));
    };
    auto first = make(1), second = make(2);
    EXPECT_EQ(script.Run("kept = f"), "");
    first.reset(); // the global is the second one's by now
    EXPECT_EQ(script.Run("assert(f() == 2)"), "");
    EXPECT_EQ(cleared, "");
    second.reset();
    EXPECT_EQ(cleared, "f");
    EXPECT_EQ(script.state.GetType("f"), LuaConfig::Nil);
    EXPECT_EQ(script.Run("kept()"), "this function is no longer there");

    auto self = std::make_unique<LuaBinding::Obj>();
    *self = LuaBinding::MakeObj(script.state, "once", [&self, text = std::string(50, 'x')] {
        self.reset();
        return int(text.size());
    });
    EXPECT_EQ(script.Run("assert(once() == 50 and once == nil)"), "");
}

TEST(LuaBinding, CallsKeptFunctionsAsLongAsTheirStateLives)
{
    LuaConfig::RefFunction kept;
    auto script = std::make_unique<Script>();
    auto keep = LuaBinding::MakeObj(script->state, "keep", [&](LuaConfig::RefFunction f) { kept = f; });
    EXPECT_EQ(script->Run("keep(5)"),
              "Invalid parameter 1 (type expected=unknown, received=number) in function keep");
    EXPECT_TRUE(kept.IsNil());
    EXPECT_EQ(script->Run("keep(function(n) if n > 1 then error('too many') end sum = n end)"), "");
    EXPECT_FALSE(kept.IsNil());

    lua_State* L = script->state.GetLuaState();
    auto call = [&](int n) {
        luax_getref(L, kept);
        lua_pushnumber(L, n);
        return luax_callalert(L, 1, 0);
    };
    EXPECT_TRUE(call(1));
    EXPECT_EQ(script->Run("assert(sum == 1)"), "");
    EXPECT_FALSE(call(2));
    EXPECT_NE(script->error.find("too many"), std::string::npos);
    EXPECT_EQ(lua_gettop(L), 1);

    script.reset();
    EXPECT_TRUE(kept.IsNil());
    LuaConfig other;
    L = other.GetLuaState();
    EXPECT_FALSE(call(1));
    EXPECT_EQ(lua_gettop(L), 1);
}

TEST(LuaLibrary, ServesSeveralStatesAndLeavesThem)
{
    CountingLibrary library;
    LuaLibMan::AddLibrary("counting", &library);
    Script one, two;
    EXPECT_TRUE(one.state.RegisterLibrary("counting"));
    EXPECT_TRUE(one.state.RegisterLibrary("counting"));
    EXPECT_TRUE(two.state.RegisterLibrary("counting"));
    Fault::TestLog log;
    EXPECT_FALSE(one.state.RegisterLibrary("unheard of"));
    EXPECT_EQ(one.Run("count()"), "");
    EXPECT_EQ(two.Run("assert(count() == 2)"), "");

    one.state.SetNumber("own", 1);
    RamStream saved;
    EXPECT_TRUE(LuaConfigSave::SaveLua(saved, one.state)); // a library's constants are no data
    EXPECT_EQ(std::string(saved.GetData().begin(), saved.GetData().end()), "own = 1\n");

    EXPECT_TRUE(one.state.DeRegisterLibrary("counting"));
    EXPECT_EQ(one.state.GetType("count"), LuaConfig::Nil);
    EXPECT_EQ(two.Run("count()"), "");
    LuaLibMan::RemLibrary("counting", &library);
    EXPECT_EQ(two.state.GetType("count"), LuaConfig::Nil);
    EXPECT_FALSE(two.state.RegisterLibrary("counting"));
}
