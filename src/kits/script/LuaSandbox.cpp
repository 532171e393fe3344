#include "kits/script/LuaSandbox.h"

#include <algorithm>

#include "kits/script/LuaPatternCost.h"
#include "kits/script/LuaState.h"

namespace
{
constexpr std::int64_t CallAllowance = 50'000'000; // instructions, a quarter of a second
constexpr int CountingInterval = 100;              // instructions
constexpr std::size_t MaxKeptMemory = 64u << 20;   // looked at when twice as much is in use
constexpr std::size_t MaxPatternLength = 400;      // Lua's matcher takes a stack frame for each item

int Stop(lua_State* L, int level, const char* reason)
{
    LuaConfig::Data::Of(L)->exhausted = true;
    luaL_where(L, level);
    lua_pushstring(L, reason);
    lua_concat(L, 2);
    return lua_error(L);
}

/// level: of the script's function, for the line in the message.
void SpendOrStop(lua_State* L, std::int64_t instructions, int level)
{
    LuaConfig::Data& data = *LuaConfig::Data::Of(L);
    if (!data.limited)
        return;
    data.instructionsLeft -= instructions;
    if (data.instructionsLeft < 0)
        Stop(L, level, "the script runs without end");
    if (data.memory <= 2 * MaxKeptMemory)
        return;
    lua_gc(L, LUA_GCCOLLECT, 0);
    if (data.memory > MaxKeptMemory)
        Stop(L, level, "the script keeps too much memory");
}

void CountConfined(lua_State* L, lua_Debug*)
{
    SpendOrStop(L, CountingInterval, 0);
}

// What library functions cost, from their arguments ---------------------------------------------------------

using CostFunction = std::int64_t (*)(lua_State*);

std::string_view GetText(lua_State* L, int index)
{
    std::size_t size = 0;
    const char* text = luaL_checklstring(L, index, &size);
    return {text, size};
}

std::int64_t GetPatternCost(lua_State* L, std::string_view text, PatternSearch search, bool hasAnchors)
{
    std::string_view pattern = GetText(L, 2);
    pattern = pattern.substr(0, pattern.find('\0'));
    if (pattern.size() > MaxPatternLength)
        luaL_error(L, "the pattern is too long");
    const bool isAnchored = hasAnchors && pattern.starts_with('^');
    return CountPatternSteps(text, pattern.substr(isAnchored), isAnchored ? PatternSearch::AtStart : search,
                             LuaConfig::Data::Of(L)->instructionsLeft);
}

/// From the third argument on, which counts from the end when negative.
std::string_view GetSearchedText(lua_State* L)
{
    const std::string_view text = GetText(L, 1);
    const lua_Integer size = lua_Integer(text.size()), first = luaL_optinteger(L, 3, 1);
    return text.substr(std::size_t(std::clamp(first < 0 ? size + first : first - 1, lua_Integer(0), size)));
}

std::int64_t GetMatchCost(lua_State* L)
{
    return GetPatternCost(L, GetSearchedText(L), PatternSearch::First, true);
}

std::int64_t GetFindCost(lua_State* L)
{
    constexpr std::size_t bytesAtOnce = 16;
    const std::string_view wanted = GetText(L, 2);
    if (!lua_toboolean(L, 4) && std::strpbrk(wanted.data(), "^$*+?.([%-"))
        return GetMatchCost(L);
    return std::int64_t(GetSearchedText(L).size() * wanted.size() / bytesAtOnce);
}

std::int64_t GetIterationCost(lua_State* L)
{
    return GetPatternCost(L, GetText(L, 1), PatternSearch::All, false);
}

std::int64_t GetReplacementCost(lua_State* L)
{
    return GetPatternCost(L, GetText(L, 1), PatternSearch::All, true);
}

std::int64_t GetRepeatCost(lua_State* L)
{
    return std::max(luaL_checkint(L, 2), 0);
}

std::int64_t GetInsertCost(lua_State* L)
{
    const std::int64_t size = std::int64_t(lua_objlen(L, 1));
    return lua_gettop(L) == 3 ? std::max<std::int64_t>(size - luaL_checkint(L, 2), 0) : 0;
}

std::int64_t GetListCost(lua_State* L)
{
    return std::int64_t(lua_objlen(L, 1));
}

/// A thread that ends before the hook's first call would run for nothing.
std::int64_t GetThreadCost(lua_State*)
{
    return CountingInterval;
}

constexpr struct
{
    const char *library, *name;
    CostFunction cost;
} CostlyFunctions[] = {
    {"string", "find", GetFindCost},        {"string", "match", GetMatchCost},
    {"string", "gmatch", GetIterationCost}, {"string", "gfind", GetIterationCost},
    {"string", "gsub", GetReplacementCost}, {"string", "rep", GetRepeatCost},
    {"table", "insert", GetInsertCost},     {"table", "sort", GetListCost},
    {"table", "concat", GetListCost},       {"coroutine", "create", GetThreadCost},
    {"coroutine", "wrap", GetThreadCost},
};

/// Upvalues: Lua's own function, which needs none itself, and its place in CostlyFunctions.
int CallCostly(lua_State* L)
{
    SpendOrStop(L, CostlyFunctions[lua_tointeger(L, lua_upvalueindex(2))].cost(L), 1);
    return lua_tocfunction(L, lua_upvalueindex(1))(L);
}

// Calls from a sandbox --------------------------------------------------------------------------------------

bool IsPlainWord(std::string_view text)
{
    return std::ranges::all_of(text, [](unsigned char c) { return std::isalnum(c) || c == '_' || c == ' '; });
}

/// What is no plain value arrives as nil.
void CopyValue(lua_State* from, int index, lua_State* to)
{
    if (lua_type(from, index) == LUA_TSTRING)
        lua_pushstring(to, lua_tostring(from, index));
    else if (lua_type(from, index) == LUA_TNUMBER)
        lua_pushnumber(to, lua_tonumber(from, index));
    else if (lua_isboolean(from, index))
        lua_pushboolean(to, lua_toboolean(from, index));
    else
        lua_pushnil(to);
}

lua_State* GetHostStack(lua_State* L)
{
    return static_cast<LuaConfig*>(lua_touserdata(L, lua_upvalueindex(1)))->GetData().GetStack();
}

/// Upvalues: the host, the function's name. It answers with its first result.
int CallHost(lua_State* L)
{
    const int count = lua_gettop(L);
    for (int i = 1; i <= count; ++i)
    {
        if (lua_type(L, i) == LUA_TSTRING && !IsPlainWord(GetText(L, i)))
            return luaL_error(L, "a map may hand only plain words to '%s'",
                              lua_tostring(L, lua_upvalueindex(2)));
    }
    lua_State* host = GetHostStack(L);
    if (!lua_checkstack(host, count + LUA_MINSTACK))
        return luaL_error(L, "too many arguments");
    lua_pushstring(host, lua_tostring(L, lua_upvalueindex(2)));
    lua_rawget(host, LUA_GLOBALSINDEX);
    for (int i = 1; i <= count; ++i)
        CopyValue(L, i, host);
    if (!luax_callalert(host, count, 1))
        return 0;
    CopyValue(host, -1, L);
    lua_pop(host, 1);
    return 1;
}

/// The sandbox's missing globals. Upvalue: the host.
int FindHostFunction(lua_State* L)
{
    const char* name = luaL_checkstring(L, 2);
    lua_State* host = GetHostStack(L);
    lua_pushstring(host, name);
    lua_rawget(host, LUA_GLOBALSINDEX);
    const bool isFunction = lua_isfunction(host, -1);
    lua_pop(host, 1);
    if (!isFunction)
        return 0;
    lua_pushvalue(L, lua_upvalueindex(1));
    lua_pushvalue(L, 2);
    lua_pushcclosure(L, CallHost, 2);
    return 1;
}
}

void LuaConfine(LuaConfig& state)
{
    lua_State* L = state.GetLuaState();
    for (std::size_t i = 0; i < std::size(CostlyFunctions); ++i)
    {
        const LuaStackGuard guard(L);
        lua_getglobal(L, CostlyFunctions[i].library);
        if (!lua_istable(L, -1))
            continue;
        lua_getfield(L, -1, CostlyFunctions[i].name);
        if (!lua_iscfunction(L, -1))
            continue;
        lua_pushinteger(L, lua_Integer(i));
        lua_pushcclosure(L, CallCostly, 2);
        lua_setfield(L, -2, CostlyFunctions[i].name);
    }
    state.GetData().confined = true;
}

LuaAllowance::LuaAllowance(lua_State* thread)
{
    LuaConfig::Data* data = LuaConfig::Data::Of(thread);
    if (!data->confined || data->limited)
        return;
    mData = data;
    data->limited = true;
    data->instructionsLeft = CallAllowance;
    lua_sethook(thread, CountConfined, LUA_MASKCOUNT, CountingInterval); // new threads inherit the hook
}

LuaAllowance::~LuaAllowance()
{
    if (mData)
        mData->limited = mData->exhausted = false;
}

void luax_spend(lua_State* L, std::int64_t instructions)
{
    LuaConfig::Data::Of(L)->instructionsLeft -= instructions;
}

void luax_resumecounting(lua_State* L)
{
    lua_sethook(L, CountConfined, LUA_MASKCOUNT, CountingInterval);
    SpendOrStop(L, CountingInterval, 0); // what the old count had reached is lost
}

bool LuaRunSandboxed(LuaConfig& host, std::string_view code)
{
    LuaConfig sandbox("sandbox");
    for (const char* library : {LuaConfig::STDLIB_STRING, LuaConfig::STDLIB_MATH, LuaConfig::STDLIB_TABLE})
        sandbox.RegisterLibrary(library);
    LuaConfine(sandbox);
    sandbox.SetOnPrint([&host](const char* text) { host.GetData().Print(text); });
    sandbox.SetOnAlert([&host](const char* text) { host.GetData().Alert(text); });

    lua_State* L = sandbox.GetLuaState();
    lua_newtable(L);
    lua_pushlightuserdata(L, &host);
    lua_pushcclosure(L, FindHostFunction, 1);
    lua_setfield(L, -2, "__index");
    lua_setmetatable(L, LUA_GLOBALSINDEX);
    return sandbox.RunString(code, true);
}
