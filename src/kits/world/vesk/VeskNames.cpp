#include "kits/world/vesk/VeskNames.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <set>

#include "kits/script/LuaSandbox.h"
#include "kits/script/LuaState.h"
#include "kits/world/vesk/VeskInternal.h"
#include "kits/world/vesk/VeskTables.h"

namespace
{
// In the registry:
constexpr const char* OwnGlobals = "vesk own globals"; // set of names
constexpr const char* Names = "vesk names";            // from an object to its name and back
constexpr const char* FirstKeys = "vesk first keys";   // from a table with a name to its first entries
constexpr const char* OwnNames = "vesk own names";     // the last two as they were before any script ran
constexpr const char* OwnEntries = "vesk own entries";
constexpr const char* ListStep = "vesk list step"; // the function that ipairs answers

constexpr const char* Steps = ".#^"; // to a text, a number and a local variable
constexpr int MaxDepth = 100;        // of named tables and functions inside each other
constexpr size_t MaxNameLength = 1000;

/// Walks all that the globals lead to, and calls found(path) with each table or function on top of the stack.
class ObjectWalk
{
public:
    enum Reach
    {
        GlobalsOnly,
        Scripts,      // through tables and the local variables that functions use
        Everything,   // also through metatables and environments, and what belongs to the program
        OldEverything // with the names of saved games before version 4
    };

    /// names: the table that has them, on the stack. With it, Everything is also what stands under keys that
    /// are tables or functions with names.
    ObjectWalk(lua_State* L, Reach reach, int names = 0)
        : L(L), mReach(reach), mIsEverything(reach >= Everything), mNames(names),
          mMaxDepth(reach == GlobalsOnly ? 1 : MaxDepth)
    {}

    template<class F> void Run(const std::vector<LuaConfig::RefFunction>& rules, F&& found)
    {
        lua_pushvalue(L, LUA_GLOBALSINDEX);
        mSeen.insert(lua_topointer(L, -1));
        WalkTable("", found);
        lua_pop(L, 1);
        for (size_t i = 0; mIsEverything && i < rules.size(); ++i)
        {
            luax_getref(L, rules[i]);
            Walk("#" + std::to_string(i), found);
            lua_pop(L, 1);
        }
    }

private:
    /// What is on top of the stack; leaves it there.
    template<class F> void Walk(const std::string& path, F& found)
    {
        const bool isObject = lua_istable(L, -1) || lua_isfunction(L, -1);
        if (!isObject || (lua_iscfunction(L, -1) && !mIsEverything) || mDepth >= mMaxDepth ||
            path.size() > MaxNameLength || !mSeen.insert(lua_topointer(L, -1)).second)
        {
            return;
        }
        luaL_checkstack(L, LUA_MINSTACK, "too many nested tables");
        ++mDepth;
        found(path);
        if (lua_istable(L, -1))
        {
            WalkTable(path, found);
        }
        else if (!lua_iscfunction(L, -1))
        {
            WalkVariables(path, found);
        }
        --mDepth;
    }

    template<class F> void WalkVariables(const std::string& path, F& found)
    {
        for (int i = 1; const char* name = lua_getupvalue(L, -1, i); ++i)
        {
            luax_work(L); // the name may be very long
            Walk(path + "^" + name, found);
            lua_pop(L, 1);
        }
        if (mIsEverything)
        {
            lua_getfenv(L, -1);
            Walk(path + "^(environment)", found);
            lua_pop(L, 1);
        }
    }

    template<class F> void WalkTable(const std::string& path, F& found)
    {
        std::vector<VeskKey> keys;
        ReadKeys(L, lua_gettop(L), keys, KeysWithoutOrder::LeftOut);
        for (size_t i = 0; i < keys.size(); ++i)
        {
            const VeskKey& key = keys[i];
            std::string name = path.empty() ? GetGlobalName(key) : path + GetStep(key);
            if (name.size() == path.size())
            {
                if (!mIsEverything)
                {
                    continue;
                }
                name += "^(" + (mReach == OldEverything ? std::to_string(i) : DescribeKey(key)) + ")";
            }
            key.Push(L);
            lua_rawget(L, -2); // a metatable's code would run unprotected
            Walk(name, found);
            lua_pop(L, 1);
        }
        if (mNames != 0)
        {
            WalkNamedKeys(path, found);
        }
        if (mIsEverything && lua_getmetatable(L, -1))
        {
            Walk(path + "^(metatable)", found);
            lua_pop(L, 1);
        }
    }

    template<class F> void WalkNamedKeys(const std::string& path, F& found)
    {
        const int table = lua_gettop(L);
        std::set<std::string> keys;
        for (lua_pushnil(L); luax_next(L, table); lua_pop(L, 1))
        {
            if (!VeskKey::HasOrder(L, -2))
            {
                lua_pushvalue(L, -2);
                lua_rawget(L, mNames);
                if (const char* name = lua_tostring(L, -1))
                {
                    keys.emplace(name, lua_objlen(L, -1));
                }
                lua_pop(L, 1);
            }
        }
        for (const std::string& key : keys)
        {
            lua_pushlstring(L, key.data(), key.size());
            lua_rawget(L, mNames);
            lua_rawget(L, table);
            Walk(path + "^[" + key + "]", found);
            lua_pop(L, 1);
        }
    }

    std::string GetGlobalName(const VeskKey& key) const
    {
        const std::string step = key.rank == VeskKey::Text ? GetStep(key) : "";
        const bool isOwn = !step.empty() && VeskNames::IsOwnGlobal(L, key.text);
        if (isOwn)
        {
            return mIsEverything ? "^" + step.substr(1) : "";
        }
        return step.empty() ? "" : step.substr(1);
    }

    /// Empty for a key that no path can hold.
    static std::string GetStep(const VeskKey& key)
    {
        if (key.rank == VeskKey::Number && std::abs(key.number) < 1e9 && key.number == std::floor(key.number))
        {
            return "#" + std::to_string(int(key.number));
        }
        const bool isName = key.rank == VeskKey::Text && !key.text.empty() &&
                            key.text.size() <= MaxNameLength &&
                            key.text.find_first_of(Steps) == key.text.npos;
        return isName ? "." + std::string(key.text) : "";
    }

    /// 2.5, true, "a.b"
    static std::string DescribeKey(const VeskKey& key)
    {
        return key.rank == VeskKey::Text ? '"' + std::string(key.text) + '"'
                                         : Fault::Format("%d %.17g", int(key.rank), key.number);
    }

    lua_State* L;
    Reach mReach;
    bool mIsEverything;
    int mNames;
    int mMaxDepth, mDepth = 0;
    std::set<const void*> mSeen;
};

/// The table on top of the stack has functions or a metatable. Others are as good when they are made anew.
bool HoldsCode(lua_State* L)
{
    if (lua_getmetatable(L, -1))
    {
        lua_pop(L, 1);
        return true;
    }
    const LuaStackGuard guard(L);
    const int table = lua_gettop(L);
    for (lua_pushnil(L); luax_next(L, table); lua_pop(L, 1))
    {
        if (lua_isfunction(L, -1))
        {
            return true;
        }
    }
    return false;
}

/// Replaces the key on top of the stack by what the registry's table holds for it.
void LookUp(lua_State* L, const char* registry)
{
    lua_getfield(L, LUA_REGISTRYINDEX, registry);
    if (!lua_istable(L, -1))
    {
        lua_remove(L, -2);
        return;
    }
    lua_insert(L, -2);
    lua_rawget(L, -2);
    lua_remove(L, -2);
}

/// Enters the keys of the table on top of the stack, and what stands under those of the program.
void KeepKeys(lua_State* L, int firstKeys)
{
    const int table = lua_gettop(L);
    const bool isGlobals = lua_rawequal(L, table, LUA_GLOBALSINDEX), isOwn = VeskNames::IsOwn(L);
    lua_pushvalue(L, table);
    lua_newtable(L);
    for (lua_pushnil(L); luax_next(L, table); lua_pop(L, 1))
    {
        lua_pushvalue(L, -2);
        if (isOwn ||
            (isGlobals && lua_type(L, -3) == LUA_TSTRING && VeskNames::IsOwnGlobal(L, lua_tostring(L, -3))))
        {
            lua_pushvalue(L, -2);
        }
        else
        {
            lua_pushboolean(L, 1);
        }
        lua_rawset(L, -5);
    }
    lua_rawset(L, firstKeys);
}

/// Keys that are tables or functions themselves.
void CollectKeys(lua_State* L, int table, std::set<const void*>& out)
{
    for (lua_pushnil(L); luax_next(L, table); lua_pop(L, 1))
    {
        if (!VeskKey::HasOrder(L, -2))
        {
            out.insert(lua_topointer(L, -2));
        }
    }
}
}

void VeskInternal::MarkOwnGlobals(lua_State* L)
{
    const LuaStackGuard guard(L);
    lua_newtable(L);
    for (lua_pushnil(L); luax_next(L, LUA_GLOBALSINDEX); lua_pop(L, 1))
    {
        lua_pushvalue(L, -2);
        lua_pushboolean(L, 1);
        lua_rawset(L, -5);
    }
    lua_setfield(L, LUA_REGISTRYINDEX, OwnGlobals);
    lua_getglobal(L, "ipairs");
    lua_getupvalue(L, -1, 1);
    lua_setfield(L, LUA_REGISTRYINDEX, ListStep);
    VeskNames::Give(L, {});
    lua_getfield(L, LUA_REGISTRYINDEX, Names);
    lua_setfield(L, LUA_REGISTRYINDEX, OwnNames);
    lua_getfield(L, LUA_REGISTRYINDEX, FirstKeys);
    lua_setfield(L, LUA_REGISTRYINDEX, OwnEntries);
}

bool VeskNames::IsOwn(lua_State* L)
{
    const LuaStackGuard guard(L);
    lua_pushvalue(L, -1);
    lua_getfield(L, LUA_REGISTRYINDEX, OwnNames);
    if (lua_isnil(L, -1))
    {
        return true; // no script has run yet
    }
    lua_insert(L, -2);
    lua_rawget(L, -2);
    return !lua_isnil(L, -1);
}

bool VeskNames::IsAsBefore(lua_State* L, int table)
{
    const LuaStackGuard guard(L);
    const int value = lua_gettop(L), key = value - 1;
    const auto push = [&](const char* registry) {
        lua_pushvalue(L, table);
        LookUp(L, registry);
        if (lua_istable(L, -1))
        {
            lua_pushvalue(L, key);
            lua_rawget(L, -2);
        }
    };
    push(FirstKeys);
    const int first = lua_gettop(L);
    push(OwnEntries);
    // a library that came later has no entry before the scripts', and perhaps none at all
    const bool isLate = lua_rawequal(L, table, LUA_GLOBALSINDEX) && lua_isnil(L, -1);
    return isLate ? lua_isnil(L, first) || lua_rawequal(L, first, value)
                  : lua_rawequal(L, first, value) && lua_rawequal(L, -1, value);
}

bool VeskNames::IsOwnGlobal(lua_State* L, std::string_view name)
{
    if (LuaConfig::FromState(L)->GetData().ownGlobals.count(std::string(name)) > 0) // of a library
    {
        return true;
    }
    lua_pushlstring(L, name.data(), name.size());
    LookUp(L, OwnGlobals);
    const bool isOwn = !lua_isnil(L, -1);
    lua_pop(L, 1);
    return isOwn;
}

void VeskNames::Give(lua_State* L, const std::vector<LuaConfig::RefFunction>& rules)
{
    const LuaStackGuard guard(L);
    lua_newtable(L);
    const int names = lua_gettop(L);
    lua_newtable(L);
    const int firstKeys = lua_gettop(L);
    size_t count = 0;
    std::set<const void*> keys; // a table that is made anew is another key
    const auto name = [&](const std::string& path) {
        lua_pushvalue(L, -1);
        lua_rawget(L, names);
        const bool hasName = !lua_isnil(L, -1);
        lua_pop(L, 1);
        if (hasName || !(lua_isfunction(L, -1) || HoldsCode(L) || keys.contains(lua_topointer(L, -1))))
        {
            return;
        }
        ++count;
        lua_pushvalue(L, -1);
        lua_pushlstring(L, path.data(), path.size());
        lua_rawset(L, names);
        lua_pushlstring(L, path.data(), path.size());
        lua_pushvalue(L, -2);
        lua_rawset(L, names);
        if (lua_istable(L, -1))
        {
            KeepKeys(L, firstKeys);
        }
    };
    ObjectWalk(L, ObjectWalk::GlobalsOnly).Run(rules, name); // these names mean the same in other files, too
    ObjectWalk(L, ObjectWalk::Scripts).Run(rules, name);
    const auto nameAndCollect = [&](const std::string& path) {
        name(path);
        if (lua_istable(L, -1))
        {
            CollectKeys(L, lua_gettop(L), keys);
        }
    };
    ObjectWalk(L, ObjectWalk::Everything).Run(rules, nameAndCollect);
    for (size_t before = 0; !keys.empty() && before < count + keys.size();) // one may lead to the next
    {
        before = count + keys.size();
        ObjectWalk(L, ObjectWalk::Everything, names).Run(rules, nameAndCollect);
    }
    lua_getfield(L, LUA_REGISTRYINDEX, ListStep);
    name("^ipairs^");
    lua_pushvalue(L, LUA_GLOBALSINDEX);
    KeepKeys(L, firstKeys);
    lua_settop(L, firstKeys);
    lua_setfield(L, LUA_REGISTRYINDEX, FirstKeys);
    lua_setfield(L, LUA_REGISTRYINDEX, Names);
}

void VeskNames::AddOldNames(lua_State* L, const std::vector<LuaConfig::RefFunction>& rules)
{
    const LuaStackGuard guard(L);
    lua_getfield(L, LUA_REGISTRYINDEX, Names);
    const int names = lua_gettop(L);
    ObjectWalk(L, ObjectWalk::OldEverything).Run(rules, [&](const std::string& path) {
        lua_pushlstring(L, path.data(), path.size());
        lua_pushvalue(L, -1);
        lua_rawget(L, names);
        const bool isTaken = !lua_isnil(L, -1);
        lua_pop(L, 1);
        lua_pushvalue(L, -2);
        isTaken ? lua_pop(L, 2) : lua_rawset(L, names);
    });
}

void VeskNames::AddImport(lua_State* L, const std::string& file)
{
    const LuaStackGuard guard(L);
    const std::string name = "^import " + file; // no name of a global variable
    const int function = lua_gettop(L);
    lua_getfield(L, LUA_REGISTRYINDEX, Names);
    lua_pushvalue(L, function);
    lua_pushlstring(L, name.data(), name.size());
    lua_rawset(L, -3);
    lua_pushlstring(L, name.data(), name.size());
    lua_pushvalue(L, function);
    lua_rawset(L, -3);
}

std::string VeskNames::Find(lua_State* L)
{
    lua_pushvalue(L, -1);
    LookUp(L, Names);
    size_t length = 0;
    const char* name = lua_tolstring(L, -1, &length);
    const std::string result(name ? name : "", length);
    lua_pop(L, 1);
    return result;
}

bool VeskNames::Push(lua_State* L, std::string_view name)
{
    lua_pushlstring(L, name.data(), name.size());
    LookUp(L, Names);
    if (!lua_isnil(L, -1))
    {
        return true;
    }
    lua_pop(L, 1);
    return PushFunctionAt(L, std::string(name)); // in a mended file another way may have given it its name
}

namespace
{
/// Replaces the function on top of the stack by its variable of that name, or nil. What the program's own
/// functions hold is none of the scripts' business.
void EnterVariable(lua_State* L, const std::string& name)
{
    for (int i = 1; const char* found = lua_iscfunction(L, -1) ? nullptr : lua_getupvalue(L, -1, i); ++i)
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
}

bool VeskNames::PushFunctionAt(lua_State* L, const std::string& name)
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
            EnterVariable(L, part);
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

void VeskNames::PushFirstKeys(lua_State* L, int table)
{
    lua_pushvalue(L, table);
    LookUp(L, FirstKeys);
    if (!lua_istable(L, -1))
    {
        lua_pop(L, 1);
        lua_newtable(L);
    }
}

int VeskNames::FindVariable(lua_State* L, int function, std::string_view name, int n)
{
    for (int place = 1; const char* found = lua_getupvalue(L, function, place); ++place)
    {
        lua_pop(L, 1);
        if (name == found && --n == 0)
        {
            return place;
        }
    }
    return 0;
}

VeskNames::Places::Places(lua_State* L) : L(L)
{
    const LuaStackGuard guard(L);
    lua_getfield(L, LUA_REGISTRYINDEX, Names);
    const int names = lua_gettop(L);
    for (lua_pushnil(L); luax_next(L, names); lua_pop(L, 1))
    {
        if (const LuaClosures::Code* code = LuaClosures::GetCode(L, -2))
        {
            size_t length = 0;
            const char* text = lua_tolstring(L, -1, &length);
            const std::string name(text, length);
            const auto [known, isNew] = mNames.emplace(code, name);
            // a loop in a file has made several functions of it
            known->second = std::min(known->second, name);
            AddInner(code);
        }
    }
}

void VeskNames::Places::AddInner(const LuaClosures::Code* outer)
{
    for (uint32_t i = 0; const LuaClosures::Code* code = LuaClosures::GetInner(outer, i); ++i)
    {
        luax_work(L);
        if (!mOuter.emplace(code, std::pair(outer, i)).second)
        {
            return; // all of them are known
        }
        AddInner(code);
    }
}

std::optional<VeskNames::Place> VeskNames::Places::Find(const LuaClosures::Code* code) const
{
    std::vector<uint32_t> way;
    auto name = mNames.find(code);
    for (; name == mNames.end(); name = mNames.find(code))
    {
        const auto outer = mOuter.find(code);
        if (outer == mOuter.end())
        {
            return {};
        }
        code = outer->second.first;
        way.push_back(outer->second.second);
    }
    std::ranges::reverse(way);
    return Place{name->second, way};
}

const LuaClosures::Code* VeskNames::FindCode(lua_State* L, const Place& place)
{
    Push(L, place.outer);
    const LuaClosures::Code* code = LuaClosures::GetCode(L, -1);
    lua_pop(L, 1);
    for (const uint32_t step : place.way)
    {
        code = code ? LuaClosures::GetInner(code, step) : nullptr;
    }
    return code;
}
