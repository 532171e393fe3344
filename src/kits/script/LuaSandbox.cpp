#include "kits/script/LuaSandbox.h"

#include <algorithm>
#include <cmath>

#include "kits/script/LuaBinding.h"
#include "kits/script/LuaPattern.h"
#include "kits/script/LuaState.h"

namespace
{
constexpr int64_t StepAllowance = 5'000'000;
constexpr int CountingInterval = 100;      // instructions
constexpr int64_t StepsForCall = 4;        // of any function
constexpr size_t MaxKeptMemory = 64 << 20; // bytes

double GetThreadSeconds()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

void Stop(lua_State* L, std::string_view reason)
{
    LuaConfig::Data& data = *LuaConfig::Data::Of(L);
    data.Exhaust(L, reason);
    lua_pushstring(L, data.end.c_str());
    lua_error(L);
}

void CountWork(lua_State* L, lua_Debug* event)
{
    Spend(L, event->event == LUA_HOOKCOUNT ? CountingInterval : StepsForCall);
}

void SetCountingHook(lua_State* L)
{
    lua_sethook(L, CountWork, LUA_MASKCOUNT | LUA_MASKCALL, CountingInterval);
}

// What library functions cost, from their arguments ---------------------------------------------------------

using CostFunction = int64_t (*)(lua_State*);

std::string_view GetText(lua_State* L, int index)
{
    size_t size = 0;
    const char* text = luaL_checklstring(L, index, &size);
    return {text, size};
}

constexpr int64_t BytesForStep = 8;

int64_t GetRepeatCost(lua_State* L)
{
    const int64_t costOfOne = 1 + int64_t(GetText(L, 1).size()) / BytesForStep;
    return std::max<int64_t>(luaL_checkint(L, 2), 0) * costOfOne;
}

/// Of values and the letters in them.
int64_t GetValuesCost(lua_State* L, int count)
{
    size_t work = size_t(count);
    for (int i = -count; i < 0; ++i)
    {
        work += lua_type(L, i) == LUA_TSTRING ? lua_objlen(L, i) : 0;
    }
    return int64_t(work) / BytesForStep;
}

int64_t GetArgumentsCost(lua_State* L)
{
    return GetValuesCost(L, lua_gettop(L));
}

/// A number that is written as a text becomes one here: finding its place among all texts can take a
/// thousandth of a second.
int64_t GetFormatCost(lua_State* L)
{
    const std::string_view format = GetText(L, 1);
    int argument = 1;
    for (size_t at = 0; (at = format.find('%', at)) != format.npos;)
    {
        at = format.find_first_not_of("-+ #0123456789.", at + 1);
        const char kind = at < format.size() ? format[at++] : '%';
        argument += kind != '%';
        if ((kind == 's' || kind == 'q') && lua_type(L, argument) == LUA_TNUMBER)
        {
            Spend(L, 1);
            lua_tostring(L, argument);
        }
    }
    return GetArgumentsCost(L);
}

/// Much more than a call, and its first instructions aren't counted.
int64_t GetThreadCost(lua_State*)
{
    return CountingInterval;
}

constexpr struct
{
    const char *library, *name;
    CostFunction cost;
} CostlyFunctions[] = {
    {"string", "rep", GetRepeatCost},     {"string", "format", GetFormatCost},
    {"math", "max", GetArgumentsCost},    {"math", "min", GetArgumentsCost},
    {"_G", "tonumber", GetArgumentsCost}, {"_G", "error", GetArgumentsCost},
    {"_G", "assert", GetArgumentsCost},   {"coroutine", "create", GetThreadCost},
    {"coroutine", "wrap", GetThreadCost},
};

/// Functions of the string library whose work shows in what they answer.
constexpr const char* TextFunctions[] = {"byte", "char", "dump", "lower", "reverse", "sub", "upper"};

/// Upvalues: Lua's own function, which needs none itself, and its place in CostlyFunctions.
int CallCostly(lua_State* L)
{
    Spend(L, CostlyFunctions[lua_tointeger(L, lua_upvalueindex(2))].cost(L));
    return lua_tocfunction(L, lua_upvalueindex(1))(L);
}

/// Upvalue: Lua's own function.
int CallTextFunction(lua_State* L)
{
    const int count = lua_tocfunction(L, lua_upvalueindex(1))(L);
    Spend(L, GetValuesCost(L, count));
    return count;
}

// Lists -----------------------------------------------------------------------------------------------------

// One entry can take a thousandth of a second, so these look at the clock for each.

void AddEntry(lua_State* L, luaL_Buffer& out, int place, size_t sizeBetween)
{
    lua_rawgeti(L, 1, place);
    if (!lua_isstring(L, -1))
    {
        luaL_error(L, "invalid value (%s) at index %d in table for 'concat'", luaL_typename(L, -1), place);
    }
    Spend(L, 1 + int64_t(lua_objlen(L, -1) + sizeBetween) / BytesForStep);
    luaL_addvalue(&out);
}

int JoinEntries(lua_State* L)
{
    size_t size;
    const char* const between = luaL_optlstring(L, 2, "", &size);
    luaL_checktype(L, 1, LUA_TTABLE);
    int place = luaL_optint(L, 3, 1);
    const int last = lua_isnoneornil(L, 4) ? int(lua_objlen(L, 1)) : luaL_checkint(L, 4);
    luaL_Buffer out;
    luaL_buffinit(L, &out);
    for (; place < last; ++place)
    {
        AddEntry(L, out, place, size);
        luaL_addlstring(&out, between, size);
    }
    if (place == last)
    {
        AddEntry(L, out, place, size);
    }
    luaL_pushresult(&out);
    return 1;
}

void MoveEntry(lua_State* L, int from, int to)
{
    Spend(L, 0);
    lua_rawgeti(L, 1, from);
    lua_rawseti(L, 1, to);
}

int InsertEntry(lua_State* L)
{
    luaL_checktype(L, 1, LUA_TTABLE);
    const int count = lua_gettop(L);
    const int64_t end = int64_t(lua_objlen(L, 1)) + 1;
    if (count != 2 && count != 3)
    {
        return luaL_error(L, "wrong number of arguments to 'insert'");
    }
    const int64_t place = count == 2 ? end : luaL_checkint(L, 2);
    Spend(L, std::max<int64_t>(end - place, 0));
    for (int64_t i = end; i > place; --i)
    {
        MoveEntry(L, int(i - 1), int(i));
    }
    lua_rawseti(L, 1, int(place));
    return 0;
}

int RemoveEntry(lua_State* L)
{
    luaL_checktype(L, 1, LUA_TTABLE);
    const int last = int(lua_objlen(L, 1)), place = luaL_optint(L, 2, last);
    if (place < 1 || place > last)
    {
        return 0;
    }
    Spend(L, last - place);
    lua_rawgeti(L, 1, place);
    for (int i = place; i < last; ++i)
    {
        MoveEntry(L, i + 1, i);
    }
    lua_pushnil(L);
    lua_rawseti(L, 1, last);
    return 1;
}

int IsLess(lua_State* L)
{
    lua_pushboolean(L, lua_lessthan(L, 1, 2));
    return 1;
}

/// Upvalue: Lua's own. It takes all pairs of some lists, so that each comparison must be a call, which
/// counts.
int SortList(lua_State* L)
{
    luaL_checktype(L, 1, LUA_TTABLE);
    if (lua_isnoneornil(L, 2))
    {
        lua_settop(L, 1);
        lua_pushcfunction(L, IsLess);
    }
    return lua_tocfunction(L, lua_upvalueindex(1))(L);
}

/// As Lua's own, which walks through the whole table at once.
int FindLargestKey(lua_State* L)
{
    luaL_checktype(L, 1, LUA_TTABLE);
    lua_Number largest = 0;
    for (lua_pushnil(L); lua_next(L, 1); lua_pop(L, 1))
    {
        Spend(L, 1);
        largest = lua_type(L, -2) == LUA_TNUMBER ? std::max(largest, lua_tonumber(L, -2)) : largest;
    }
    lua_pushnumber(L, largest);
    return 1;
}

/// Replaces Lua's own functions that could work without end before they return.
void LimitLibraryCalls(lua_State* L)
{
    const LuaStackGuard guard(L);
    for (size_t i = 0; i < std::size(CostlyFunctions); ++i)
    {
        lua_getglobal(L, CostlyFunctions[i].library);
        if (lua_isnil(L, -1)) // the state does without it
        {
            continue;
        }
        lua_getfield(L, -1, CostlyFunctions[i].name);
        lua_pushinteger(L, lua_Integer(i));
        lua_pushcclosure(L, CallCostly, 2);
        lua_setfield(L, -2, CostlyFunctions[i].name);
    }
    lua_getglobal(L, LUA_STRLIBNAME);
    LuaCountPatterns(L);
    for (const char* name : TextFunctions)
    {
        lua_getfield(L, -1, name);
        lua_pushcclosure(L, CallTextFunction, 1);
        lua_setfield(L, -2, name);
    }
    lua_getglobal(L, LUA_TABLIBNAME);
    lua_getfield(L, -1, "sort");
    lua_pushcclosure(L, SortList, 1);
    lua_setfield(L, -2, "sort");
    constexpr std::pair<const char*, lua_CFunction> listFunctions[] = {
        {"concat", JoinEntries}, {"insert", InsertEntry}, {"remove", RemoveEntry}, {"maxn", FindLargestKey}};
    for (const auto& [name, function] : listFunctions)
    {
        lua_pushcfunction(L, function);
        lua_setfield(L, -2, name);
    }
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

void Spend(lua_State* L, int64_t steps)
{
    LuaConfig::Data& data = *LuaConfig::Data::Of(L);
    if (!data.limited)
    {
        return;
    }
    if (data.exhausted) // the caller has gone on after the error
    {
        Stop(L, {});
    }
    data.stepsLeft -= steps;
    if (data.stepsLeft < 0)
    {
        Stop(L, "the script runs too long");
    }
    // What is kept after a collection is the same on every machine; when Lua collects is not.
    if (data.memory > MaxKeptMemory && (lua_gc(L, LUA_GCCOLLECT, 0), data.memory > MaxKeptMemory))
    {
        Stop(L, "the script keeps too much memory");
    }
    if (data.clock->IsOver())
    {
        Stop(L, LuaConfig::Data::TooLate);
    }
}

void CountBoundCall(lua_State* L)
{
    constexpr int64_t steps = 100;
    constexpr size_t longestText = 10'000;
    Spend(L, steps);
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

LuaClock::LuaClock(std::chrono::milliseconds limit)
    : mLimit(limit), mBegin(GetThreadSeconds()), mEarliestEnd(std::chrono::steady_clock::now() + limit)
{}

double LuaClock::GetSeconds() const
{
    return GetThreadSeconds() - mBegin;
}

bool LuaClock::IsOver() const
{
    const auto now = std::chrono::steady_clock::now();
    if (now <= mEarliestEnd)
    {
        return false;
    }
    const std::chrono::duration<double> left = mLimit - std::chrono::duration<double>(GetSeconds());
    mEarliestEnd = now + std::chrono::duration_cast<std::chrono::steady_clock::duration>(left);
    return left.count() < 0;
}

void LuaConfine(LuaConfig& state, std::chrono::milliseconds time)
{
    LimitLibraryCalls(state.GetLuaState());
    state.GetData().confined = true;
    state.GetData().timeForCall = time;
}

bool LuaIsOverdue(const LuaConfig& state)
{
    return state.GetData().isOverdue;
}

LuaAllowance::LuaAllowance(lua_State* thread, bool always)
    : mData(*LuaConfig::Data::Of(thread)), mOuterThread(std::exchange(mData.thread, thread))
{
    if (!mData.confined && !mData.limited && !always)
    {
        return;
    }
    if (!lua_gethook(thread))
    {
        SetCountingHook(thread); // its threads inherit the hook
    }
    if (mData.limited)
    {
        return;
    }
    mData.clock = &mClock.emplace(mData.timeForCall);
    mData.limited = true;
    mData.isYielding = false;
    mData.stepsLeft = StepAllowance;
    mData.end.clear();
}

LuaAllowance::~LuaAllowance()
{
    mData.thread = mOuterThread;
    if (mClock)
    {
        mData.limited = mData.exhausted = false;
    }
}

bool LuaAllowance::IsUsedUp() const
{
    return mClock && (mData.exhausted || mData.stepsLeft < 0);
}

double LuaAllowance::GetSeconds() const
{
    return mClock ? mClock->GetSeconds() : 0;
}

int luax_resume(lua_State* thread, int arguments, std::string& error)
{
    LuaConfig::Data& data = *LuaConfig::Data::Of(thread);
    const LuaAllowance allowance(thread);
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
    if (lua_State* caller = LuaCallMark::context)
    {
        LuaConfig::Data::Of(caller)->stepsLeft -= steps;
    }
}

void luax_work(lua_State* L, int64_t steps)
{
    LuaConfig::Data& data = *LuaConfig::Data::Of(L);
    if (!data.limited)
    {
        return;
    }
    data.stepsLeft -= steps;
    if (data.clock->IsOver())
    {
        LuaBinding::RaiseError("%s", LuaConfig::Data::TooLate);
    }
}

bool luax_next(lua_State* L, int table)
{
    luax_work(L);
    return lua_next(L, table) != 0;
}

void luax_fill(lua_State* L, int table, size_t& keys)
{
    constexpr double longestList = 1 << 18; // such numbers hardly share places in a table
    constexpr size_t mostOthers = 1 << 16;
    luax_work(L);
    const double number = lua_type(L, -2) == LUA_TNUMBER ? lua_tonumber(L, -2) : 0;
    const bool isPlace = number >= 1 && number <= longestList && number == std::floor(number);
    if (!isPlace && ++keys > mostOthers)
    {
        LuaBinding::RaiseError("a table has too many keys");
    }
    lua_rawset(L, table);
}

/// A function can't put its caller to sleep, but the first instruction after its return can.
void luax_yieldsoon(lua_State* thread)
{
    const auto yield = [](lua_State* L, lua_Debug*) {
        SetCountingHook(L);
        Spend(L, CountingInterval); // what the old count had reached is lost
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
    LuaConfine(sandbox, std::chrono::milliseconds(500));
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
