#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <map>
#include <set>

#include <lua.hpp>

#include "kits/script/LuaSandbox.h"
#include "kits/script/LuaState.h"
#include "kits/vault/Chunky.h"
#include "kits/world/World.h"
#include "kits/world/vesk/LuaHandles.h"
#include "kits/world/vesk/LuaTraits.h"
#include "kits/world/vesk/Vesk.h"
#include "kits/world/vesk/VeskInternal.h"

namespace
{
constexpr const char* OwnGlobals = "vesk own globals"; // registry: set of names
constexpr const char* Origins = "vesk origins";        // registry: see NameOrigins
constexpr int MaxDepth = 100;                          // of tables inside tables in a saved game
constexpr size_t MaxNameLength = 1000;                 // with the names of all tables around
constexpr size_t MaxStateSize = 64u << 20;             // bytes in a saved game, and twice that in memory

constexpr int NoKey = 4; // a rank behind all others

/// Keys in an order that every peer agrees on: numbers, texts, truth values, objects.
struct TableKey
{
    int rank;
    double number = 0;
    std::string_view text = {}; // belongs to Lua

    bool operator<(const TableKey& other) const
    {
        if (rank != other.rank)
        {
            return rank < other.rank;
        }
        return rank == 1 ? text < other.text : number < other.number;
    }
};

TableKey ReadKey(lua_State* L, int index)
{
    switch (lua_type(L, index))
    {
    case LUA_TNUMBER:
        return {0, lua_tonumber(L, index)};
    case LUA_TSTRING:
    {
        size_t length = 0;
        const char* text = lua_tolstring(L, index, &length);
        return {1, 0, {text, length}};
    }
    case LUA_TBOOLEAN:
        return {2, double(lua_toboolean(L, index))};
    case LUA_TLIGHTUSERDATA:
        return {3, double(reinterpret_cast<uintptr_t>(lua_touserdata(L, index)))};
    default:
        LuaBinding::RaiseError("A table whose keys are tables or functions has no order to walk in");
    }
}

void PushKey(lua_State* L, const TableKey& key)
{
    switch (key.rank)
    {
    case 0:
        lua_pushnumber(L, key.number);
        break;
    case 1:
        lua_pushlstring(L, key.text.data(), key.text.size());
        break;
    case 2:
        lua_pushboolean(L, key.number != 0);
        break;
    default:
        lua_pushlightuserdata(L, reinterpret_cast<void*>(uintptr_t(key.number)));
        break;
    }
}

/// Keys that are tables or functions, whose order would be that of their addresses.
enum class Unordered
{
    Refused,
    LeftOut
};

/// Replaces the list by all keys in their order.
void ReadKeys(lua_State* L, int table, std::vector<TableKey>& keys, Unordered unordered)
{
    constexpr size_t lettersForStep = 64;
    keys.clear();
    size_t letters = 0;
    lua_pushnil(L);
    while (lua_next(L, table))
    {
        lua_pop(L, 1);
        const int type = lua_type(L, -1);
        if (unordered == Unordered::LeftOut && type >= LUA_TTABLE)
        {
            continue;
        }
        keys.push_back(ReadKey(L, lua_gettop(L)));
        letters += keys.back().text.size();
    }
    std::sort(keys.begin(), keys.end());
    luax_spend(int64_t((keys.size() + letters / lettersForStep) * size_t(std::bit_width(keys.size()))));
}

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
        luax_spend(1);
    }
}

int Pairs(lua_State* L)
{
    static std::vector<TableKey> keys; // stays: an error that Lua raises here would skip its destructor
    RequireTable(L, "pairs");
    ReadKeys(L, 1, keys, Unordered::Refused);
    lua_createtable(L, int(keys.size()), 0);
    for (size_t i = 0; i < keys.size(); ++i)
    {
        PushKey(L, keys[i]);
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
    const TableKey before = isFirst ? TableKey{} : ReadKey(L, 2);
    TableKey next{NoKey};
    lua_pushnil(L);
    while (lua_next(L, 1))
    {
        lua_pop(L, 1);
        const TableKey key = ReadKey(L, lua_gettop(L));
        if (key < next && (isFirst || before < key))
        {
            next = key;
        }
        luax_spend(int64_t(1 + key.text.size() / 64));
    }
    if (next.rank == NoKey)
    {
        lua_pushnil(L);
        return 1;
    }
    PushKey(L, next);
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

// Names of tables and functions ---------------------------------------------------------------------------

constexpr const char* Steps = ".#^"; // to a text, a number and a local variable

bool IsOwnGlobal(lua_State* L, std::string_view name)
{
    if (LuaConfig::FromState(L)->GetData().ownGlobals.count(std::string(name)) > 0) // of a library
    {
        return true;
    }
    lua_getfield(L, LUA_REGISTRYINDEX, OwnGlobals);
    lua_pushlstring(L, name.data(), name.size());
    lua_rawget(L, -2);
    const bool own = !lua_isnil(L, -1);
    lua_pop(L, 2);
    return own;
}

/// Walks all tables and functions that the globals lead to, through tables ("Village.OnTick", "Waves#2") and
/// through the local variables that functions use ("OnInit^Wave"). Calls found(path) with the table or
/// function on top of the stack and stops when it answers true.
class ObjectWalk
{
public:
    explicit ObjectWalk(lua_State* L) : L(L) {}

    template<class F> bool Run(F&& found)
    {
        lua_pushvalue(L, LUA_GLOBALSINDEX);
        mSeen.insert(lua_topointer(L, -1));
        const bool stopped = WalkTable("", found);
        lua_pop(L, 1);
        return stopped;
    }

    /// Only what is global itself.
    template<class F> void RunGlobals(F&& found)
    {
        mDepth = MaxDepth - 1;
        Run(found);
    }

private:
    /// A table or function on top of the stack; leaves it there.
    template<class F> bool Walk(const std::string& path, F& found)
    {
        if (!lua_istable(L, -1) && !(lua_isfunction(L, -1) && !lua_iscfunction(L, -1)))
        {
            return false;
        }
        if (mDepth >= MaxDepth || path.size() > MaxNameLength || !mSeen.insert(lua_topointer(L, -1)).second)
        {
            return false;
        }
        luaL_checkstack(L, 8, "too many nested tables");
        ++mDepth;
        const bool stopped =
            found(path) || (lua_istable(L, -1) ? WalkTable(path, found) : WalkFunction(path, found));
        --mDepth;
        return stopped;
    }

    template<class F> bool WalkFunction(const std::string& path, F& found)
    {
        for (int i = 1; const char* name = lua_getupvalue(L, -1, i); ++i)
        {
            const bool stopped = Walk(path + "^" + name, found);
            lua_pop(L, 1);
            if (stopped)
            {
                return true;
            }
        }
        return false;
    }

    template<class F> bool WalkTable(const std::string& path, F& found)
    {
        std::vector<TableKey> keys;
        ReadKeys(L, lua_gettop(L), keys, Unordered::LeftOut);
        for (const TableKey& key : keys)
        {
            const std::string step = GetStep(key);
            const bool isGlobal = path.empty();
            if (step.empty() || (isGlobal && (key.rank != 1 || IsOwnGlobal(L, key.text))))
            {
                continue;
            }
            PushKey(L, key);
            lua_rawget(L, -2); // a metatable's code would run unprotected
            const bool stopped = Walk(isGlobal ? step.substr(1) : path + step, found);
            lua_pop(L, 1);
            if (stopped)
            {
                return true;
            }
        }
        return false;
    }

    /// Empty for a key that no path can hold.
    static std::string GetStep(const TableKey& key)
    {
        if (key.rank == 0 && std::abs(key.number) < 1e9 && key.number == std::floor(key.number))
        {
            return "#" + std::to_string(int(key.number));
        }
        const bool isName = key.rank == 1 && !key.text.empty() && key.text.size() <= MaxNameLength &&
                            key.text.find_first_of(Steps) == key.text.npos;
        return isName ? "." + std::string(key.text) : "";
    }

    lua_State* L;
    int mDepth = 0;
    std::set<const void*> mSeen;
};

/// Replaces the function on top of the stack by its variable of that name, or nil.
void EnterUpvalue(lua_State* L, const std::string& name)
{
    for (int i = 1; const char* found = lua_getupvalue(L, -1, i); ++i)
    {
        if (name == found)
        {
            return lua_remove(L, -2);
        }
        lua_pop(L, 1);
    }
    lua_pop(L, 1);
    lua_pushnil(L);
}

// Values --------------------------------------------------------------------------------------------------

enum Tag : uint8_t
{
    EndTag,
    NumberTag,
    TextTag,
    FalseTag,
    TrueTag,
    TableTag,
    KnownTableTag, // met before
    GlobalsTag,    // the table of all globals
    ObjectTag,     // player, entity, squad
    NamedTag,      // group, marker
    OriginTag,     // a function that the files have made
    OriginTableTag,
    OtherTableTag, // none of those
    MetatableTag   // the next value
};

/// Replaces the table or function on top of the stack by its name, or a name by what bears it; else by nil.
void LookUpOrigin(lua_State* L)
{
    lua_getfield(L, LUA_REGISTRYINDEX, Origins);
    lua_insert(L, -2);
    lua_rawget(L, -2);
    lua_remove(L, -2);
}

/// Of the value on top of the stack; empty when the files haven't made it.
std::string FindOriginName(lua_State* L)
{
    lua_pushvalue(L, -1);
    LookUpOrigin(L);
    size_t length = 0;
    const char* name = lua_tolstring(L, -1, &length);
    const std::string result(name ? name : "", length);
    lua_pop(L, 1);
    return result;
}

class Saver
{
public:
    Saver(lua_State* L, Vesk& vesk, ByteStreamAdapter& out) : L(L), mVesk(vesk), mOut(out)
    {
        lua_pushvalue(L, LUA_GLOBALSINDEX);
        mGlobals = lua_topointer(L, -1);
        lua_pop(L, 1);
    }

    void Globals()
    {
        lua_pushvalue(L, LUA_GLOBALSINDEX);
        Entries(true);
        lua_pop(L, 1);
    }

    void Upvalues()
    {
        ObjectWalk(L).Run([this](const std::string& path) {
            for (int i = 1; const char* name = lua_getupvalue(L, -1, i); ++i)
            {
                if (CanSave())
                {
                    Count(path.size());
                    mOut.WriteString(std::string_view(path));
                    mOut.WriteU32(uint32_t(i));
                    mOut.WriteString(std::string_view(name));
                    Value();
                }
                lua_pop(L, 1);
            }
            return false;
        });
        mOut.WriteString(std::string_view());
    }

private:
    /// A table may hold one long text a million times.
    void Count(size_t bytes)
    {
        constexpr size_t bytesForValue = 8;
        mSize += bytes + bytesForValue;
        if (mSize > MaxStateSize)
        {
            throw Chunky::Exception("the mission script holds too much to be saved",
                                    Chunky::Exception::BadData);
        }
    }

    bool CanSave() const
    {
        const int type = lua_type(L, -1);
        return type == LUA_TNUMBER || type == LUA_TSTRING || type == LUA_TBOOLEAN ||
               type == LUA_TLIGHTUSERDATA || (type == LUA_TTABLE && mDepth < MaxDepth) ||
               (type == LUA_TFUNCTION && !FindOriginName(L).empty());
    }

    /// The value on top of the stack; leaves it there.
    void Value()
    {
        switch (lua_type(L, -1))
        {
        case LUA_TNUMBER:
            mOut.WriteU8(NumberTag);
            mOut.WriteU64(std::bit_cast<uint64_t>(lua_tonumber(L, -1)));
            break;
        case LUA_TSTRING:
        {
            size_t length = 0;
            const char* text = lua_tolstring(L, -1, &length);
            Count(length);
            mOut.WriteU8(TextTag);
            mOut.WriteString(std::string_view(text, length));
            break;
        }
        case LUA_TBOOLEAN:
            mOut.WriteU8(lua_toboolean(L, -1) ? TrueTag : FalseTag);
            break;
        case LUA_TLIGHTUSERDATA:
            Object(lua_touserdata(L, -1));
            break;
        case LUA_TFUNCTION:
            mOut.WriteU8(OriginTag);
            OriginName(FindOriginName(L));
            break;
        default:
            Table();
            break;
        }
    }

    void OriginName(const std::string& name)
    {
        Count(name.size());
        mOut.WriteString(std::string_view(name));
    }

    void Object(const void* handle)
    {
        const uint32_t kind = LuaHandle::GetKind(handle), number = LuaHandle::GetNumber(handle);
        const char* name = nullptr;
        if (kind == LuaHandle::EGroupHandle && mVesk.GetEGroupManager()->GetAt(number - 1))
        {
            name = mVesk.GetEGroupManager()->GetAt(number - 1)->GetName();
        }
        else if (kind == LuaHandle::SGroupHandle && mVesk.GetSGroupManager()->GetAt(number - 1))
        {
            name = mVesk.GetSGroupManager()->GetAt(number - 1)->GetName();
        }
        else if (kind == LuaHandle::MarkerHandle && mVesk.GetMarkerManager()->GetAt(number - 1))
        {
            name = mVesk.GetMarkerManager()->GetAt(number - 1)->GetName();
        }
        mOut.WriteU8(name ? NamedTag : ObjectTag);
        mOut.WriteU8(uint8_t(kind));
        if (name)
        {
            mOut.WriteString(std::string_view(name));
        }
        else
        {
            mOut.WriteU32(number);
        }
    }

    void Table()
    {
        const void* address = lua_topointer(L, -1);
        if (address == mGlobals)
        {
            return mOut.WriteU8(GlobalsTag);
        }
        const auto [known, isNew] = mTables.emplace(address, uint32_t(mTables.size()));
        if (!isNew)
        {
            mOut.WriteU8(KnownTableTag);
            return mOut.WriteU32(known->second);
        }
        const std::string name = FindOriginName(L);
        mOut.WriteU8(name.empty() ? OtherTableTag : OriginTableTag);
        if (!name.empty())
        {
            OriginName(name);
        }
        ++mDepth;
        Entries(false);
        --mDepth;
    }

    void Entries(bool globals)
    {
        luaL_checkstack(L, 8, "too many nested tables");
        if (!globals && lua_getmetatable(L, -1))
        {
            if (CanSave())
            {
                mOut.WriteU8(MetatableTag);
                Value();
            }
            lua_pop(L, 1);
        }
        std::vector<TableKey> keys;
        ReadKeys(L, lua_gettop(L), keys, Unordered::LeftOut);
        for (const TableKey& key : keys)
        {
            Count(0);
            if (globals && (key.rank != 1 || IsOwnGlobal(L, key.text)))
            {
                continue;
            }
            PushKey(L, key);
            lua_pushvalue(L, -1);
            lua_rawget(L, -3);
            Entry();
            lua_pop(L, 2);
        }
        lua_pushnil(L);
        while (lua_next(L, -2))
        {
            if (!globals && lua_istable(L, -2)) // no script can walk over these, so any order will do
            {
                Entry();
            }
            lua_pop(L, 1);
        }
        mOut.WriteU8(EndTag);
    }

    /// The key and the value on top of the stack; leaves them there.
    void Entry()
    {
        if (!CanSave())
        {
            return;
        }
        lua_pushvalue(L, -2);
        if (CanSave())
        {
            Value();
            lua_pop(L, 1);
            Value();
        }
        else
        {
            lua_pop(L, 1);
        }
    }

    lua_State* L;
    Vesk& mVesk;
    ByteStreamAdapter& mOut;
    const void* mGlobals;
    int mDepth = 0;
    size_t mSize = 0;
    std::map<const void*, uint32_t> mTables;
};

/// Tables that the files have made stay the same objects, wherever they were when the game was saved, so that
/// functions in them and in other variables find them; only their data is replaced.
class Loader
{
public:
    Loader(lua_State* L, Vesk& vesk, ByteStreamAdapter& in) : L(L), mVesk(vesk), mIn(in)
    {
        lua_newtable(L); // all tables in order of reading
        mTables = lua_gettop(L);
    }

    void Globals()
    {
        lua_pushvalue(L, LUA_GLOBALSINDEX);
        Entries(true);
        lua_pop(L, 1);
    }

    void Upvalues()
    {
        for (;;)
        {
            std::string path, name;
            mIn.ReadString(path);
            if (path.empty())
            {
                return;
            }
            const uint32_t place = std::min(mIn.ReadU32(), 255u);
            mIn.ReadString(name);
            // Functions of the program have variables without a name, which hold addresses.
            const bool found = VeskInternal::PushFunction(L, path) && !lua_iscfunction(L, -1);
            const char* present = found ? lua_getupvalue(L, -1, int(place)) : nullptr;
            const bool same = present && name == present;
            if (!present)
            {
                lua_pushnil(L);
            }
            Value(mIn.ReadU8()); // takes the old value's place
            if (!same || !lua_setupvalue(L, -2, int(place)))
            {
                lua_pop(L, 1);
            }
            lua_pop(L, 1);
        }
    }

private:
    [[noreturn]] static void Refuse()
    {
        throw Chunky::Exception("the state of the mission script is damaged", Chunky::Exception::BadData);
    }

    /// Replaces the old value on top of the stack.
    void Value(uint8_t tag)
    {
        if (tag == OtherTableTag && !FindOriginName(L).empty())
        {
            lua_pop(L, 1);
            lua_pushnil(L);
        }
        if (tag == TableTag || tag == OtherTableTag) // the first one is of older saved games
        {
            return Table();
        }
        if (tag == OriginTag)
        {
            Origin();
            return lua_remove(L, lua_isfunction(L, -1) ? -2 : -1); // these may be other files
        }
        lua_pop(L, 1);
        switch (tag)
        {
        case OriginTableTag:
            Origin();
            Table();
            break;
        case NumberTag:
            lua_pushnumber(L, std::bit_cast<double>(mIn.ReadU64()));
            break;
        case TextTag:
        {
            std::string text;
            mIn.ReadString(text);
            lua_pushlstring(L, text.data(), text.size());
            break;
        }
        case FalseTag:
            lua_pushboolean(L, 0);
            break;
        case TrueTag:
            lua_pushboolean(L, 1);
            break;
        case KnownTableTag:
            lua_rawgeti(L, mTables, int(std::min(mIn.ReadU32(), 0x7FFFFFFEu)) + 1);
            if (!lua_istable(L, -1))
            {
                Refuse();
            }
            break;
        case GlobalsTag:
            lua_pushvalue(L, LUA_GLOBALSINDEX);
            break;
        case ObjectTag:
        {
            const uint8_t kind = mIn.ReadU8();
            lua_pushlightuserdata(L, LuaHandle::Make(LuaHandle::Kind(kind), mIn.ReadU32()));
            break;
        }
        case NamedTag:
            Named();
            break;
        default:
            Refuse();
        }
    }

    void Origin()
    {
        std::string name;
        mIn.ReadString(name);
        lua_pushlstring(L, name.data(), name.size());
        LookUpOrigin(L);
    }

    void Named()
    {
        using namespace LuaBinding;
        const uint8_t kind = mIn.ReadU8();
        std::string name;
        mIn.ReadString(name);
        if (kind == LuaHandle::EGroupHandle)
        {
            ParmTraits<EGroup*>::Push(mVesk.GetEGroupManager()->CreateGroup(name.c_str()), L);
        }
        else if (kind == LuaHandle::SGroupHandle)
        {
            ParmTraits<SGroup*>::Push(mVesk.GetSGroupManager()->CreateGroup(name.c_str()), L);
        }
        else
        {
            ParmTraits<const MarkerObj*>::Push(mVesk.GetMarkerManager()->FindMarker(name.c_str()), L);
        }
    }

    void Table()
    {
        if (++mDepth > MaxDepth || LuaConfig::FromState(L)->GetData().memory > 2 * MaxStateSize)
        {
            Refuse();
        }
        if (!lua_istable(L, -1))
        {
            lua_pop(L, 1);
            lua_newtable(L);
        }
        lua_pushvalue(L, -1);
        lua_rawseti(L, mTables, ++mTableCount);
        Entries(false);
        --mDepth;
    }

    /// Fills the table on top of the stack.
    void Entries(bool globals)
    {
        luaL_checkstack(L, 10, "too many nested tables");
        const int table = lua_gettop(L);
        lua_newtable(L); // what was there, for the tables in it
        const int old = lua_gettop(L);
        Empty(table, old, globals);
        for (uint8_t tag = mIn.ReadU8(); tag != EndTag; tag = mIn.ReadU8())
        {
            lua_pushnil(L);
            if (tag == MetatableTag)
            {
                Value(mIn.ReadU8());
                Metatable(table);
                continue;
            }
            Value(tag);
            const bool usable =
                !lua_isnil(L, -1) && !(lua_isnumber(L, -1) && lua_tonumber(L, -1) != lua_tonumber(L, -1));
            if (!usable)
            {
                lua_pushnil(L);
            }
            else
            {
                lua_pushvalue(L, -1);
                lua_rawget(L, old);
            }
            Value(mIn.ReadU8());
            const bool own = globals && lua_type(L, -2) == LUA_TSTRING && IsOwnGlobal(L, lua_tostring(L, -2));
            if (usable && !own && !lua_isnil(L, -1))
            {
                lua_rawset(L, table);
            }
            else
            {
                lua_pop(L, 2);
            }
        }
        lua_pop(L, 1);
    }

    /// Takes it from the stack. A table that the files have given one keeps that.
    void Metatable(int table)
    {
        if (lua_getmetatable(L, table))
        {
            lua_pop(L, 2);
        }
        else if (lua_istable(L, -1))
        {
            lua_setmetatable(L, table);
        }
        else
        {
            lua_pop(L, 1);
        }
    }

    /// Moves all data out; functions stay.
    void Empty(int table, int old, bool globals)
    {
        lua_pushnil(L);
        while (lua_next(L, table))
        {
            const bool isOwn =
                globals && (lua_type(L, -2) != LUA_TSTRING || IsOwnGlobal(L, lua_tostring(L, -2)));
            if (!lua_isfunction(L, -1) && !isOwn)
            {
                lua_pushvalue(L, -2);
                lua_pushvalue(L, -2);
                lua_rawset(L, old);
                lua_pushvalue(L, -2);
                lua_pushnil(L);
                lua_rawset(L, table); // allowed during a walk: the entry exists
            }
            lua_pop(L, 1);
        }
    }

    lua_State* L;
    Vesk& mVesk;
    ByteStreamAdapter& mIn;
    int mTables;
    int mTableCount = 0;
    int mDepth = 0;
};

/// The table on top of the stack has functions or a metatable. Others are as good when they are made anew.
bool HoldsCode(lua_State* L)
{
    if (lua_getmetatable(L, -1))
    {
        lua_pop(L, 1);
        return true;
    }
    lua_pushnil(L);
    while (lua_next(L, -2))
    {
        const bool isFunction = lua_isfunction(L, -1);
        lua_pop(L, 1);
        if (isFunction)
        {
            lua_pop(L, 1);
            return true;
        }
    }
    return false;
}
}

void VeskInternal::MakeDeterministic(LuaConfig& state, SimManager&)
{
    LuaBinding::StaticBind(state, Replacements, std::size(Replacements));
    state.RunString(Closing, false);
}

void VeskInternal::MarkOwnGlobals(lua_State* L)
{
    lua_newtable(L);
    lua_pushnil(L);
    while (lua_next(L, LUA_GLOBALSINDEX))
    {
        lua_pop(L, 1);
        lua_pushvalue(L, -1);
        lua_pushboolean(L, 1);
        lua_rawset(L, -4);
    }
    lua_setfield(L, LUA_REGISTRYINDEX, OwnGlobals);
    NameOrigins(L);
}

/// The registry gets a table that leads from each function, and each table with functions, to its name and
/// from there back.
void VeskInternal::NameOrigins(lua_State* L)
{
    const LuaStackGuard guard(L);
    lua_newtable(L);
    const int origins = lua_gettop(L);
    const auto name = [&](const std::string& path) {
        lua_pushvalue(L, -1);
        lua_rawget(L, origins);
        const bool hasName = !lua_isnil(L, -1);
        lua_pop(L, 1);
        if (!hasName && (lua_isfunction(L, -1) || HoldsCode(L)))
        {
            lua_pushvalue(L, -1);
            lua_pushlstring(L, path.data(), path.size());
            lua_rawset(L, origins);
            lua_pushlstring(L, path.data(), path.size());
            lua_pushvalue(L, -2);
            lua_rawset(L, origins);
        }
        return false;
    };
    ObjectWalk(L).RunGlobals(name); // these names mean the same in other files, too
    ObjectWalk(L).Run(name);
    lua_setfield(L, LUA_REGISTRYINDEX, Origins);
}

void VeskInternal::SaveGlobals(lua_State* L, Vesk& vesk, ByteStreamAdapter& out)
{
    const LuaStackGuard guard(L);
    Saver saver(L, vesk, out);
    saver.Globals();
    saver.Upvalues();
}

void VeskInternal::LoadGlobals(lua_State* L, Vesk& vesk, ByteStreamAdapter& in)
{
    const LuaStackGuard guard(L);
    Loader loader(L, vesk, in);
    loader.Globals();
    loader.Upvalues();
}

std::vector<std::string> VeskInternal::FindFunctionNames(lua_State* L,
                                                         const std::vector<LuaConfig::RefFunction>& functions)
{
    const LuaStackGuard guard(L);
    std::multimap<const void*, size_t> wanted;
    for (size_t i = 0; i < functions.size(); ++i)
    {
        luax_getref(L, functions[i]);
        wanted.emplace(lua_topointer(L, -1), i);
        lua_pop(L, 1);
    }
    std::vector<std::string> names(functions.size());
    ObjectWalk(L).Run([&](const std::string& path) {
        const auto [begin, end] = wanted.equal_range(lua_topointer(L, -1));
        for (auto function = begin; function != end; ++function)
        {
            names[function->second] = path;
        }
        wanted.erase(begin, end);
        return wanted.empty();
    });
    return names;
}

bool VeskInternal::PushFunction(lua_State* L, const std::string& name)
{
    lua_pushvalue(L, LUA_GLOBALSINDEX);
    char step = '.';
    for (size_t at = 0; at <= name.size();)
    {
        const size_t end = std::min(name.find_first_of(Steps, at), name.size());
        const std::string part = name.substr(at, end - at);
        if (step == '.' && lua_istable(L, -1))
        {
            lua_pushlstring(L, part.data(), part.size());
            lua_rawget(L, -2);
            lua_remove(L, -2);
        }
        else if (step == '#' && lua_istable(L, -1))
        {
            lua_rawgeti(L, -1, std::atoi(part.c_str()));
            lua_remove(L, -2);
        }
        else if (step == '^' && lua_isfunction(L, -1))
        {
            EnterUpvalue(L, part);
        }
        else
        {
            break;
        }
        step = end < name.size() ? name[end] : '\0';
        at = end + 1;
    }
    if (step == '\0' && lua_isfunction(L, -1))
    {
        return true;
    }
    lua_pop(L, 1);
    lua_pushnil(L);
    return false;
}
