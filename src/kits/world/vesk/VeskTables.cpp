#include "kits/world/vesk/VeskTables.h"

#include <algorithm>
#include <bit>

#include "kits/script/LuaSandbox.h"
#include "kits/script/LuaState.h"
#include "kits/world/World.h"
#include "kits/world/vesk/VeskInternal.h"

bool VeskKey::operator<(const VeskKey& other) const
{
    if (rank != other.rank)
    {
        return rank < other.rank;
    }
    return rank == Text ? text < other.text : number < other.number;
}

bool VeskKey::HasOrder(lua_State* L, int index)
{
    const int type = lua_type(L, index);
    return type == LUA_TNUMBER || type == LUA_TSTRING || type == LUA_TBOOLEAN || type == LUA_TLIGHTUSERDATA;
}

VeskKey VeskKey::Read(lua_State* L, int index)
{
    switch (lua_type(L, index))
    {
    case LUA_TNUMBER:
        return {Number, lua_tonumber(L, index)};
    case LUA_TSTRING:
    {
        size_t length = 0;
        const char* text = lua_tolstring(L, index, &length);
        return {Text, 0, {text, length}};
    }
    case LUA_TBOOLEAN:
        return {Boolean, double(lua_toboolean(L, index))};
    case LUA_TLIGHTUSERDATA:
        return {Handle, double(reinterpret_cast<uintptr_t>(lua_touserdata(L, index)))};
    default:
        LuaBinding::RaiseError("A table whose keys are tables or functions has no order to walk in");
    }
}

void VeskKey::Push(lua_State* L) const
{
    switch (rank)
    {
    case Number:
        lua_pushnumber(L, number);
        break;
    case Text:
        lua_pushlstring(L, text.data(), text.size());
        break;
    case Boolean:
        lua_pushboolean(L, number != 0);
        break;
    default:
        lua_pushlightuserdata(L, reinterpret_cast<void*>(uintptr_t(number)));
        break;
    }
}

namespace
{
/// Sorting takes more than a step for each key.
void Sort(std::vector<VeskKey>& keys)
{
    constexpr size_t lettersForStep = 64;
    size_t letters = 0;
    for (const VeskKey& key : keys)
    {
        letters += key.text.size();
    }
    luax_spend(int64_t((keys.size() + letters / lettersForStep) * size_t(std::bit_width(keys.size()))));
    std::sort(keys.begin(), keys.end());
}
}

void ReadKeys(lua_State* L, int table, std::vector<VeskKey>& keys, KeysWithoutOrder withoutOrder)
{
    keys.clear();
    for (lua_pushnil(L); luax_next(L, table); lua_pop(L, 1))
    {
        if (withoutOrder == KeysWithoutOrder::Refused || VeskKey::HasOrder(L, -2))
        {
            keys.push_back(VeskKey::Read(L, -2));
        }
    }
    Sort(keys);
}

namespace
{
void RequireTable(lua_State* L, const char* function)
{
    if (!lua_istable(L, 1))
    {
        LuaBinding::RaiseError("%s: table expected, got %s", function, luaL_typename(L, 1));
    }
}

/// Upvalues: list of keys, position in it. Entries that were removed meanwhile are left out.
int Advance(lua_State* L)
{
    luaL_checktype(L, 1, LUA_TTABLE); // a script may call this itself
    for (int position = int(lua_tointeger(L, lua_upvalueindex(2))) + 1;; ++position)
    {
        lua_pushinteger(L, position);
        lua_replace(L, lua_upvalueindex(2));
        lua_rawgeti(L, lua_upvalueindex(1), position);
        if (lua_isnil(L, -1))
        {
            return 1;
        }
        lua_pushvalue(L, -1);
        lua_rawget(L, 1);
        if (!lua_isnil(L, -1))
        {
            return 2;
        }
        lua_pop(L, 2);
        Spend(L, 1);
    }
}

int Pairs(lua_State* L)
{
    static std::vector<VeskKey> keys; // stays: an error that Lua raises here would skip its destructor
    RequireTable(L, "pairs");
    ReadKeys(L, 1, keys, KeysWithoutOrder::Refused);
    lua_createtable(L, int(keys.size()), 0);
    for (size_t i = 0; i < keys.size(); ++i)
    {
        luax_work(L, 0); // a text among many alike takes long to find
        keys[i].Push(L);
        lua_rawseti(L, -2, int(i) + 1);
    }
    lua_pushinteger(L, 0);
    lua_pushcclosure(L, Advance, 2);
    lua_pushvalue(L, 1);
    lua_pushnil(L);
    return 3;
}

int Next(lua_State* L)
{
    RequireTable(L, "next");
    const bool isFirst = lua_isnoneornil(L, 2);
    const VeskKey before = isFirst ? VeskKey{} : VeskKey::Read(L, 2);
    VeskKey next{VeskKey::None};
    for (lua_pushnil(L); luax_next(L, 1); lua_pop(L, 1))
    {
        const VeskKey key = VeskKey::Read(L, -2);
        if (key < next && (isFirst || before < key))
        {
            next = key;
        }
        luax_spend(int64_t(key.text.size() / 64));
    }
    if (next.rank == VeskKey::None)
    {
        lua_pushnil(L);
        return 1;
    }
    next.Push(L);
    lua_pushvalue(L, -1);
    lua_rawget(L, 1);
    return 2;
}

/// As Lua's own: random() from 0 to below 1, random(n) from 1 to n, random(m, n) from m to n.
int Random(lua_State* L)
{
    World* world = World::Current();
    if (!world)
    {
        LuaBinding::RaiseError("random: there is no match");
    }
    SimRandom& random = world->GetSimManager().GetRandom();
    if (lua_gettop(L) == 0)
    {
        lua_pushnumber(L, double(random.Unit()));
        return 1;
    }
    const double low = lua_gettop(L) > 1 ? lua_tonumber(L, 1) : 1;
    const double high = lua_tonumber(L, lua_gettop(L) > 1 ? 2 : 1);
    if (!(low <= high && high - low < 4294967295.0))
    {
        LuaBinding::RaiseError("random: the interval is empty");
    }
    lua_pushnumber(L, low + double(random.Range(uint32_t(high - low) + 1)));
    return 1;
}

constexpr LuaBinding::StaticBound Replacements[] = {{"pairs", Pairs}, {"next", Next}, {"__random", Random}};

constexpr const char* Closing = R"(
math.random, __random = __random, nil
math.randomseed = function() end
table.foreach = function(t, f) for k, v in pairs(t) do local r = f(k, v) if r ~= nil then return r end end end
)";
}

void VeskInternal::MakeDeterministic(LuaConfig& state, SimManager&)
{
    LuaBinding::StaticBind(state, Replacements, std::size(Replacements));
    state.RunString(Closing, false);
}
