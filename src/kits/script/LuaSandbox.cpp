#include "kits/script/LuaSandbox.h"

#include <algorithm>

#include "kits/script/LuaPatternCost.h"
#include "kits/script/LuaState.h"

namespace
{
constexpr int64_t StepAllowance = 5'000'000;
constexpr int CountingInterval = 100;       // instructions
constexpr int64_t MaxKeptMemory = 64 << 20; // bytes
constexpr size_t MaxPatternLength = 400;    // Lua's matcher takes a stack frame for each item

/// Ends the script for good: no pcall catches this.
void Stop(lua_State* L, const char* reason)
{
    LuaConfig::Data& data = *LuaConfig::Data::Of(L);
    data.exhausted = true;
    data.end = FindScriptLine(L) + reason;
    lua_pushstring(L, data.end.c_str());
    lua_error(L);
}

void SpendOrStop(lua_State* L, int64_t steps)
{
    LuaConfig::Data& data = *LuaConfig::Data::Of(L);
    if (!data.limited)
    {
        return;
    }
    data.stepsLeft -= steps + std::exchange(luaWork.steps, 0) + std::exchange(luaWork.spent, 0);
    data.allocated += std::exchange(luaWork.allocated, 0);
    if (data.stepsLeft < 0)
    {
        Stop(L, "the script runs too long");
    }
    // Not what is in use: that depends on when Lua collects garbage.
    if (data.allocated <= MaxKeptMemory && data.memory <= 3 * size_t(MaxKeptMemory))
    {
        return;
    }
    data.allocated = 0;
    lua_gc(L, LUA_GCCOLLECT, 0);
    if (data.memory > size_t(MaxKeptMemory))
    {
        Stop(L, "the script keeps too much memory");
    }
}

void CountInstructions(lua_State* L, lua_Debug*)
{
    SpendOrStop(L, CountingInterval);
}

// What library functions cost, from their arguments ---------------------------------------------------------

using CostFunction = int64_t (*)(lua_State*);

std::string_view GetText(lua_State* L, int index)
{
    size_t size = 0;
    const char* text = luaL_checklstring(L, index, &size);
    return {text, size};
}

int64_t GetPatternCost(lua_State* L, std::string_view text, PatternSearch search, bool hasAnchors)
{
    std::string_view pattern = GetText(L, 2);
    pattern = pattern.substr(0, pattern.find('\0'));
    if (pattern.size() > MaxPatternLength)
    {
        luaL_error(L, "the pattern is too long");
    }
    const bool isAnchored = hasAnchors && pattern.starts_with('^');
    return CountPatternSteps(text, pattern.substr(isAnchored), isAnchored ? PatternSearch::AtStart : search,
                             std::max<int64_t>(LuaConfig::Data::Of(L)->stepsLeft - luaWork.steps, 0));
}

/// From the third argument on, which counts from the end when negative.
std::string_view GetSearchedText(lua_State* L)
{
    const std::string_view text = GetText(L, 1);
    const lua_Integer size = lua_Integer(text.size()), first = luaL_optinteger(L, 3, 1);
    return text.substr(size_t(std::clamp(first < 0 ? size + first : first - 1, lua_Integer(0), size)));
}

int64_t GetMatchCost(lua_State* L)
{
    return GetPatternCost(L, GetSearchedText(L), PatternSearch::First, true);
}

int64_t GetFindCost(lua_State* L)
{
    constexpr size_t bytesAtOnce = 32, placesForStep = 4;
    const std::string_view wanted = GetText(L, 2);
    if (!lua_toboolean(L, 4) && std::strpbrk(wanted.data(), "^$*+?.([%-"))
    {
        return GetMatchCost(L);
    }
    return int64_t(GetSearchedText(L).size() * (1 + wanted.size() / bytesAtOnce) / placesForStep);
}

int64_t GetIterationCost(lua_State* L)
{
    return GetPatternCost(L, GetText(L, 1), PatternSearch::All, false);
}

int64_t GetReplacementCost(lua_State* L)
{
    return GetPatternCost(L, GetText(L, 1), PatternSearch::All, true);
}

int64_t GetLettersCost(lua_State* L)
{
    constexpr int64_t lettersForStep = 4;
    const int64_t size = int64_t(GetText(L, 1).size());
    const int64_t first = luaL_optint(L, 2, 1), last = luaL_optint(L, 3, int(first));
    const bool isCounted = (first < 0) == (last < 0);
    return (isCounted ? std::clamp<int64_t>(last - first, 0, size) : size) / lettersForStep;
}

int64_t GetFormatCost(lua_State* L)
{
    constexpr ptrdiff_t stepsForNumber = 40;
    const std::string_view format = GetText(L, 1);
    return int64_t(format.size()) + stepsForNumber * std::ranges::count(format, '%');
}

int64_t GetRepeatCost(lua_State* L)
{
    constexpr int64_t bytesForStep = 8;
    return std::max<int64_t>(luaL_checkint(L, 2), 0) * (1 + int64_t(GetText(L, 1).size()) / bytesForStep);
}

int64_t GetDigitsCost(lua_State* L)
{
    constexpr size_t digitsForStep = 4;
    return lua_type(L, 1) == LUA_TSTRING ? int64_t(lua_objlen(L, 1) / digitsForStep) : 0;
}

/// Entries behind the given place move.
int64_t GetMoveCost(lua_State* L, int placeArgument)
{
    if (!lua_istable(L, 1) || lua_gettop(L) < placeArgument)
    {
        return 0;
    }
    return std::max<int64_t>(int64_t(lua_objlen(L, 1)) - luaL_checkint(L, 2), 0);
}

int64_t GetInsertCost(lua_State* L)
{
    return GetMoveCost(L, 3);
}

int64_t GetRemoveCost(lua_State* L)
{
    return GetMoveCost(L, 2);
}

int64_t GetListCost(lua_State* L)
{
    constexpr int64_t stepsForEntry = 8; // numbers become text
    return int64_t(lua_objlen(L, 1)) * stepsForEntry;
}

/// Lua counts the functions from the innermost one.
int64_t GetLevelCost(lua_State* L, int argument)
{
    constexpr int levelsForStep = 16, maxLevels = 20000;
    return lua_isnumber(L, argument)
               ? std::clamp<lua_Number>(lua_tonumber(L, argument), 0, maxLevels) / levelsForStep
               : 0;
}

int64_t GetEnvironmentCost(lua_State* L)
{
    return GetLevelCost(L, 1);
}

int64_t GetErrorCost(lua_State* L)
{
    return GetLevelCost(L, 2);
}

/// A thread that ends before the hook's first call would run for nothing.
int64_t GetThreadCost(lua_State*)
{
    return CountingInterval;
}

// Sorting ---------------------------------------------------------------------------------------------------

/// Compares the two entries on top of the stack by the function at 2, or by "<". Leaves them there.
bool IsLess(lua_State* L)
{
    if (lua_isnoneornil(L, 2))
    {
        return lua_lessthan(L, -2, -1) != 0;
    }
    lua_pushvalue(L, 2);
    lua_pushvalue(L, -3);
    lua_pushvalue(L, -3);
    lua_call(L, 2, 1);
    const bool isLess = lua_toboolean(L, -1) != 0;
    lua_pop(L, 1);
    return isLess;
}

/// In a heap no entry is less than the two that follow from it, at twice its place and beside. Puts the entry
/// at `place` where it belongs among those up to `last`.
void SinkEntry(lua_State* L, int place, int last)
{
    constexpr int64_t stepsForEntry = 4;
    lua_rawgeti(L, 1, place);
    for (int next = 2 * place; next <= last; next = 2 * place)
    {
        SpendOrStop(L, stepsForEntry);
        lua_rawgeti(L, 1, next);
        if (next < last)
        {
            lua_rawgeti(L, 1, next + 1);
            const bool isRightLarger = IsLess(L);
            lua_remove(L, isRightLarger ? -2 : -1);
            next += isRightLarger;
        }
        if (!IsLess(L))
        {
            lua_pop(L, 1);
            break;
        }
        lua_rawseti(L, 1, place);
        place = next;
    }
    lua_rawseti(L, 1, place);
}

/// Lua's own takes all pairs of some lists.
int SortList(lua_State* L)
{
    luaL_checktype(L, 1, LUA_TTABLE);
    if (!lua_isnoneornil(L, 2))
    {
        luaL_checktype(L, 2, LUA_TFUNCTION);
    }
    lua_settop(L, 2);
    const int count = int(lua_objlen(L, 1));
    for (int place = count / 2; place > 0; --place)
    {
        SinkEntry(L, place, count);
    }
    for (int last = count; last > 1; --last)
    {
        lua_rawgeti(L, 1, 1);
        lua_rawgeti(L, 1, last);
        lua_rawseti(L, 1, 1);
        lua_rawseti(L, 1, last);
        SinkEntry(L, 1, last - 1);
    }
    return 0;
}

// Counted calls ---------------------------------------------------------------------------------------------

constexpr struct
{
    const char *library, *name;
    CostFunction cost;
} CostlyFunctions[] = {
    {"_G", "getfenv", GetEnvironmentCost},  {"_G", "setfenv", GetEnvironmentCost},
    {"_G", "error", GetErrorCost},          {"_G", "tonumber", GetDigitsCost},
    {"string", "find", GetFindCost},        {"string", "match", GetMatchCost},
    {"string", "gmatch", GetIterationCost}, {"string", "gfind", GetIterationCost},
    {"string", "gsub", GetReplacementCost}, {"string", "rep", GetRepeatCost},
    {"string", "format", GetFormatCost},    {"string", "byte", GetLettersCost},
    {"table", "insert", GetInsertCost},     {"table", "remove", GetRemoveCost},
    {"table", "concat", GetListCost},       {"table", "foreachi", GetListCost},
    {"coroutine", "create", GetThreadCost}, {"coroutine", "wrap", GetThreadCost},
};

/// Upvalues: Lua's own function, which needs none itself, and its place in CostlyFunctions.
int CallCostly(lua_State* L)
{
    SpendOrStop(L, CostlyFunctions[lua_tointeger(L, lua_upvalueindex(2))].cost(L));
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
    {
        lua_pushstring(to, lua_tostring(from, index));
    }
    else if (lua_type(from, index) == LUA_TNUMBER)
    {
        lua_pushnumber(to, lua_tonumber(from, index));
    }
    else if (lua_isboolean(from, index))
    {
        lua_pushboolean(to, lua_toboolean(from, index));
    }
    else
    {
        lua_pushnil(to);
    }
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
        {
            return luaL_error(L, "a map may hand only plain words to '%s'",
                              lua_tostring(L, lua_upvalueindex(2)));
        }
    }
    lua_State* host = GetHostStack(L);
    if (!lua_checkstack(host, count + LUA_MINSTACK))
    {
        return luaL_error(L, "too many arguments");
    }
    lua_pushstring(host, lua_tostring(L, lua_upvalueindex(2)));
    lua_rawget(host, LUA_GLOBALSINDEX);
    for (int i = 1; i <= count; ++i)
    {
        CopyValue(L, i, host);
    }
    if (!luax_callalert(host, count, 1))
    {
        return 0;
    }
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
    {
        return 0;
    }
    lua_pushvalue(L, lua_upvalueindex(1));
    lua_pushvalue(L, 2);
    lua_pushcclosure(L, CallHost, 2);
    return 1;
}
}

std::string FindScriptLine(lua_State* L)
{
    lua_Debug frame;
    for (int level = 0; L && lua_getstack(L, level, &frame) == 1; ++level)
    {
        if (lua_getinfo(L, "Sl", &frame) && frame.currentline > 0)
        {
            return Fault::Format("%s:%d: ", frame.short_src, frame.currentline);
        }
    }
    return {};
}

void CountCall(lua_State* L)
{
    constexpr int64_t steps = 100;
    SpendOrStop(L, steps);
}

void CountBoundCall(lua_State* L)
{
    constexpr size_t longestText = 10'000;
    CountCall(L);
    if (!LuaConfig::Data::Of(L)->confined)
    {
        return;
    }
    for (int i = lua_gettop(L); i > 0; --i)
    {
        if (lua_type(L, i) == LUA_TSTRING && lua_objlen(L, i) > longestText)
        {
            luaL_error(L, "a text of more than %d letters", int(longestText));
        }
    }
}

void CountLibraryCalls(lua_State* L)
{
    const LuaStackGuard guard(L);
    for (size_t i = 0; i < std::size(CostlyFunctions); ++i)
    {
        lua_getglobal(L, CostlyFunctions[i].library);
        if (!lua_istable(L, -1))
        {
            continue;
        }
        lua_getfield(L, -1, CostlyFunctions[i].name);
        const lua_CFunction function = lua_tocfunction(L, -1);
        if (!function || function == CallCostly)
        {
            continue;
        }
        lua_pushinteger(L, lua_Integer(i));
        lua_pushcclosure(L, CallCostly, 2);
        lua_setfield(L, -2, CostlyFunctions[i].name);
    }
    lua_getglobal(L, LUA_TABLIBNAME);
    if (lua_istable(L, -1))
    {
        lua_pushcfunction(L, SortList);
        lua_setfield(L, -2, "sort");
    }
}

void LuaConfine(LuaConfig& state)
{
    CountLibraryCalls(state.GetLuaState());
    state.GetData().confined = true;
}

LuaAllowance::LuaAllowance(lua_State* thread, bool always)
{
    LuaConfig::Data* data = LuaConfig::Data::Of(thread);
    if (!data->confined && !data->limited && !always)
    {
        return;
    }
    if (!lua_gethook(thread))
    {
        lua_sethook(thread, CountInstructions, LUA_MASKCOUNT,
                    CountingInterval); // its threads inherit the hook
    }
    if (data->limited)
    {
        return;
    }
    mData = data;
    mOuterWork = std::exchange(luaWork, {});
    luaWork.longestChain = data->longestChain;
    data->limited = true;
    data->isYielding = false;
    data->stepsLeft = StepAllowance;
    data->end.clear();
}

LuaAllowance::~LuaAllowance()
{
    if (!mData)
    {
        return;
    }
    mData->allocated += luaWork.allocated;
    mData->longestChain = luaWork.longestChain;
    mData->limited = mData->exhausted = false;
    luaWork = mOuterWork;
}

bool LuaAllowance::IsUsedUp() const
{
    return mData && (mData->exhausted || mData->stepsLeft < luaWork.steps + luaWork.spent);
}

int luax_resume(lua_State* thread, int arguments, std::string& error)
{
    LuaConfig::Data& data = *LuaConfig::Data::Of(thread);
    const LuaAllowance allowance(thread);
    luaWork.steps += CountingInterval;
    ++data.running;
    const int status = lua_resume(thread, arguments);
    --data.running;
    if (status != 0 && status != LUA_YIELD)
    {
        error = data.GetError(thread);
    }
    if (data.running == 0 && data.fatal)
    {
        std::rethrow_exception(std::exchange(data.fatal, nullptr));
    }
    return status;
}

void luax_spend(int64_t steps)
{
    luaWork.spent += steps;
}

/// A function can't put its caller to sleep, but the first instruction after its return can.
void luax_yieldsoon(lua_State* thread)
{
    const auto yield = [](lua_State* L, lua_Debug*) {
        lua_sethook(L, CountInstructions, LUA_MASKCOUNT, CountingInterval);
        SpendOrStop(L, CountingInterval); // what the old count had reached is lost
        LuaConfig::Data& data = *LuaConfig::Data::Of(L);
        data.isYielding = true;
        lua_yield(L, 0); // fails inside a pcall, and the script goes on
        data.isYielding = false;
    };
    lua_sethook(thread, yield, LUA_MASKCOUNT, 1);
}

bool LuaRunSandboxed(LuaConfig& host, std::string_view code)
{
    LuaConfig sandbox("sandbox");
    for (const char* library : {LuaConfig::STDLIB_STRING, LuaConfig::STDLIB_MATH, LuaConfig::STDLIB_TABLE})
    {
        sandbox.RegisterLibrary(library);
    }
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
